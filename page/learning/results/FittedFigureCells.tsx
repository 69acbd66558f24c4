/*
 * Builds the heading and body cells for the learned figures of a fitted model, with the classical
 * ones beside them. One set of column choices steers the heads, the cells and the least width of
 * the table, so the three have to change together: a column added to one alone puts figures under
 * the wrong heading. The tables place these fragments in rows of their own, after the name cells.
 * A figure that is missing still leaves its cell in place, so that the later columns stay under
 * their heads.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { formatParameterNumber, isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { figureMarks } from './figureMarks';
import type { FittedModelSummary, FittedTerm } from './fittedModel';
import { fittedIntervalText } from './fittedModelText';
import { type CoefficientAxis, IntervalMark } from './IntervalMark';

const useStyles = makeStyles({
  figure: { whiteSpace: 'nowrap' },
  ratio: { fontWeight: 600 },
  classical: { whiteSpace: 'nowrap', color: 'var(--colorNeutralForeground3)' },
  /** Parts the classical columns from what was learned. */
  first: { borderLeft: '1px solid var(--colorNeutralStroke2)' },
});

/** Which columns stand behind the learned figures. */
export interface FittedColumns {
  /** The coefficients share a unit, so they can be drawn on one axis. */
  axis?: CoefficientAxis;
  /**
   * Serves both as the switch for the ratio column and as the text of its heading.
   */
  ratio?: FittedModelSummary['ratio'];
  classical: boolean;
  /** The classical standard errors are still to come. */
  seComing?: boolean;
}

/** With room for the names before the figures. */
export function fittedTableWidth({ axis, ratio, classical }: FittedColumns): number {
  // The learned figures take 66 + 72 + 140 = 278, and the names have the other 138 of the 416. The
  // classical columns add 72 + 70 + 140 = 282 beside a ratio, or 292 without one, as their
  // interval is then 150 wide. With axis, ratio and classical figures the sum is 416 + 100 + 154 +
  // 282 = 952.
  return 416 + (axis ? 100 : 0) + (ratio ? 154 : 0) + (classical ? (ratio ? 282 : 292) : 0);
}

/**
 * Order and number of the heads must match the cells that FittedFigureCells draws for the same
 * columns. Only the first heading can be renamed: the table of levels passes "effect", the table
 * of terms keeps "mean".
 */
export function FittedFigureHeads({ effect = 'mean', ...columns }: FittedColumns & { effect?: string }) {
  const styles = useStyles();
  return (
    <>
      <Head width={66}>{effect}</Head>
      <Head width={72}>sd</Head>
      <Head width={140}>95% interval</Head>
      {columns.axis && <th aria-label="Drawn" style={{ width: 100 }} />}
      {columns.ratio && <Head width={154}>{columns.ratio}</Head>}
      {columns.classical && (
        <>
          <Head width={72} className={styles.first}>
            Classical estimate
          </Head>
          <Head width={70}>SE</Head>
          <Head width={columns.ratio ? 140 : 150}>95% CI</Head>
        </>
      )}
    </>
  );
}

/** The widths are fixed, so that the figures of both tables stand in line. */
function Head({ width, className, children }: { width: number; className?: string; children: ReactNode }) {
  return (
    <th align="right" className={className} style={{ width }}>
      {children}
    </th>
  );
}

interface FittedFigureCellsProps extends FittedColumns {
  term: FittedTerm;
  /** It is no coefficient: neither drawn beside them nor a ratio. */
  plain?: boolean;
}

/** The figures of a learned coefficient or parameter, with the classical ones beside them. */
export function FittedFigureCells({ term, plain, ...columns }: FittedFigureCellsProps) {
  const styles = useStyles();
  const { id: quantity, scale, mean, sd } = term;
  // Shared by the three learned cells; each adds its own stat to say which figure of the term it
  // holds.
  const marks = { source: 'posterior' as const, scale, quantity };
  return (
    <>
      <td align="right" className={styles.figure} {...figureMarks({ ...marks, stat: 'mean' })}>
        {formatParameterNumber(mean)}
      </td>
      <td align="right" {...figureMarks({ ...marks, stat: 'sd' })}>
        {formatParameterNumber(sd)}
      </td>
      <td
        align="right"
        className={styles.figure}
        {...figureMarks({ ...marks, stat: 'interval', level: 0.95 })}
      >
        {fittedIntervalText(term)}
      </td>
      {columns.axis && (
        <td style={{ padding: 0 }}>{!plain && <IntervalMark term={term} axis={columns.axis} />}</td>
      )}
      {columns.ratio && <td align="right">{!plain && <Ratio term={term} />}</td>}
      {columns.classical && <ClassicalCells term={term} seComing={columns.seComing} />}
    </>
  );
}

/** By what a unit more multiplies the odds or the rate. */
function Ratio({ term: { mean, median, lo, hi } }: { term: FittedTerm }) {
  const styles = useStyles();
  // Without a mean the ratio stays empty, even if a median is given.
  if (!isFiniteNumber(mean)) return null;
  const hasEnds = isFiniteNumber(lo) && isFiniteNumber(hi);
  // Taking exp keeps the order of values, so the median of a coefficient becomes the median of the
  // ratio. That does not hold for a mean, which is used only where there is no median. A median of
  // 0.693 shows as about 2, and an interval from 0 to 1.1 as about 1 to 3.
  return (
    <>
      <span className={styles.ratio}>{formatParameterNumber(Math.exp(median ?? mean))}</span>
      {hasEnds && (
        <>
          {' '}
          <span className={styles.figure}>{fittedIntervalText({ lo: Math.exp(lo), hi: Math.exp(hi) })}</span>
        </>
      )}
    </>
  );
}

function ClassicalCells({ term, seComing }: { term: FittedTerm; seComing?: boolean }) {
  const styles = useStyles();
  const { classical } = term;
  // A level can have a conditional SD where it has no standard error. The SD then goes into the SE
  // column and its explanation into the interval column, aligned left so that it follows the
  // number. A finite se wins over it. A term without classical figures still gets its three cells,
  // empty, to hold the columns.
  const isConditional = !isFiniteNumber(classical?.se) && isFiniteNumber(classical?.conditionalSd);
  const marks = { source: 'classical' as const, scale: classical?.scale, quantity: term.id };
  return (
    <>
      <td
        align="right"
        className={mergeClasses(styles.classical, styles.first)}
        {...figureMarks({ ...marks, stat: 'estimate' })}
      >
        {classical && formatParameterNumber(classical.estimate)}
      </td>
      <td align="right" className={styles.classical} {...figureMarks({ ...marks, stat: 'se' })}>
        {classical && <StandardError classical={classical} seComing={seComing} />}
      </td>
      <td
        align={isConditional ? 'left' : 'right'}
        className={styles.classical}
        {...figureMarks({ ...marks, stat: 'interval', level: 0.95 })}
      >
        {isConditional ? CONDITIONAL_SD : classical && <ClassicalInterval classical={classical} />}
      </td>
    </>
  );
}

interface ClassicalProps {
  classical: NonNullable<FittedTerm['classical']>;
}

function StandardError({
  classical: { se, conditionalSd },
  seComing,
}: ClassicalProps & { seComing?: boolean }) {
  if (isFiniteNumber(se)) return formatParameterNumber(se);
  // The promise of a later SE counts only when neither number is there; a conditional SD is shown
  // at once, even while standard errors are coming.
  if (!isFiniteNumber(conditionalSd)) return seComing ? <MutedText>coming</MutedText> : NO_FIGURE;
  return formatParameterNumber(conditionalSd);
}

/** Behind the number, where such a level has no interval. */
const CONDITIONAL_SD = (
  <AppTooltip
    content="The level's conditional SD given the estimates - not a standard error"
    relationship="description"
  >
    <span>(conditional SD)</span>
  </AppTooltip>
);

function ClassicalInterval({ classical }: ClassicalProps) {
  const { ciMethod, wilson } = classical;
  // The pair holds the low and the high end. Its text stands as a second line under the main
  // interval and again in the tooltip, after the method. If one of the two is missing, the tooltip
  // drops it together with the semicolon.
  const wilsonText = wilson && `Wilson ${fittedIntervalText({ lo: wilson[0], hi: wilson[1] })}`;
  return (
    <AppTooltip content={[ciMethod, wilsonText].filter(Boolean).join('; ')} relationship="description">
      <span>
        {fittedIntervalText(classical)}
        {wilsonText && <div>{wilsonText}</div>}
      </span>
    </AppTooltip>
  );
}
