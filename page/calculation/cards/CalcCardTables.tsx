/*
 * Shows the figures of a finished calculation as compact tables and lists. The two tables take the
 * same card facts, have calcCardRows turn them into rows and lay header and rows out with one
 * shared grid class, so that the columns line up. The surprise list works from log probabilities
 * instead and does its own sorting. Long lists are handed to GrowingList as a count and a function
 * from index to row, so the row arrays must keep their order while they are shown.
 */
import { makeStyles, mergeClasses, Select } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { useMemo, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { countOf } from '../../../common/text/countTexts';
import { accuracyDisplayLabel } from '../../engine/figures/figureAccuracy';
import { formatProbability, formatTwoSignificant } from '../../engine/figures/figureTexts';
import { GrowingList } from '../../kit/controls/GrowingList';
import { AppTooltip, DelayedTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import {
  CARD_STATISTICS,
  type CalcCardFacts,
  type CardRow,
  type CardStatistic,
  type ConvergenceRow,
  cardStatisticLabel,
  convergenceRows,
  isDeepTail,
  isUnconverged,
  nodeTable,
} from './calcCardRows';
import { type FactRow, SURPRISE_TIP } from './calcCardTexts';

/** In a narrow pane the node's name has a line of its own, so that no figure is cut. */
const NAME_ABOVE = {
  gridTemplateColumns: 'minmax(0, 1fr) 96px',
  '& > :first-child': { gridColumn: '1 / -1' },
};

/**
 * The lists are inline-size containers, so the narrow layout follows the width of the pane and not
 * of the browser window. A grid class must have as many columns as its rows have cells: three for
 * nodes and errors, two for entropy and surprise.
 */
const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  list: {
    containerType: 'inline-size',
    minWidth: 0,
    overflowX: 'hidden',
    fontVariantNumeric: 'tabular-nums',
  },
  row: {
    display: 'grid',
    alignItems: 'center',
    columnGap: '8px',
    minHeight: '22px',
    borderTop: '1px dashed var(--colorNeutralStroke3)',
  },
  nodes: {
    gridTemplateColumns: 'minmax(72px, 1fr) fit-content(50%) 92px',
    '@container (width < 250px)': NAME_ABOVE,
  },
  errors: {
    gridTemplateColumns: 'minmax(0, 1fr) 84px 96px',
    '@container (width < 250px)': NAME_ABOVE,
  },
  entropy: { gridTemplateColumns: 'minmax(0, 1fr) 108px' },
  surprise: { gridTemplateColumns: 'minmax(0, 1fr) max-content' },
  head: {
    position: 'sticky',
    top: 0,
    zIndex: 1,
    borderTop: 'none',
    borderBottom: '1px solid var(--colorNeutralStroke1)',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground2)',
  },
  cell: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  name: { minWidth: 0, padding: '3px 0', overflowWrap: 'anywhere' },
  right: { textAlign: 'right' },
  exact: { color: 'var(--colorStatusSuccessForeground1)', fontWeight: 600 },
  unreadable: { color: 'var(--colorNeutralForeground3)' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  strong: { fontWeight: 600 },
  title: { fontWeight: 600 },
  fact: { display: 'flex', alignItems: 'baseline', gap: '12px', minHeight: '22px' },
  label: { flexShrink: 0, color: 'var(--colorNeutralForeground3)' },
  value: {
    flex: 1,
    minWidth: 0,
    textAlign: 'right',
    whiteSpace: 'pre-wrap',
    fontVariantNumeric: 'tabular-nums',
  },
  choice: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: '8px' },
});

/** Facts of a calculation; a long one takes more than a line. */
export function FactLine({ label, value, tip }: FactRow) {
  const styles = useStyles();
  return (
    <AppTooltip relationship="description" content={tip}>
      <div className={styles.fact}>
        <span className={styles.label}>{label}</span>
        <span className={styles.value}>{value}</span>
      </div>
    </AppTooltip>
  );
}

/**
 * When floating is false the table is capped in height and scrolls inside its card; the sticky
 * header then stays in view.
 */
interface TableProps {
  facts: CalcCardFacts;
  /** A window has room for all rows. */
  floating: boolean;
}

/** The figures that a calculation with particles gave, with their precision. */
export function NodeFiguresTable({ facts, floating }: TableProps) {
  const styles = useStyles();
  const display = useModelStore((state) => state.accuracyDisplay);
  // The chosen statistic lives in the component, so it returns to the mean when the table is
  // mounted again.
  const [statistic, setStatistic] = useState<CardStatistic>('mean');
  // The rows are built again only when the facts object, the statistic or the display of accuracy
  // changes. A caller that passes a new facts object on each render loses this saving.
  const { sampled, exact, remaining, hasPercentileErrors } = useMemo(
    () => nodeTable({ ...facts, statistic, display }),
    [facts, statistic, display],
  );
  // The order is fixed: sampled nodes first, then exact ones, then the rest. GrowingList reads
  // this joined array by index.
  const rows = [...sampled, ...exact, ...remaining];
  // Observed nodes are counted rather than listed. With none, the text is empty and both places
  // that show it leave it out.
  const notListed = facts.observed.size ? `${countOf(facts.observed.size, 'observed node')} not listed` : '';
  const label = cardStatisticLabel(statistic);
  // The short message replaces the table for the mean only. If a percentile gives no rows, the
  // table stays, because the statistic selector is part of it and the user needs it to switch
  // back.
  if (!rows.length && statistic === 'mean')
    return (
      <MutedText>
        Nothing to act on: every node is exact, observed or within the precision target.
        {notListed && ` ${notListed}.`}
      </MutedText>
    );
  // The selector is offered when percentile errors exist, and also while something other than the
  // mean is chosen, so that a choice can still be undone after its errors are gone.
  return (
    <div className={styles.part}>
      {(hasPercentileErrors || statistic !== 'mean') && (
        <AppTooltip
          relationship="description"
          content="Choose which statistic the table reports the value and sampling error of — the mean, or a percentile of the marginal (e.g. P95 for an upper tail)."
        >
          <div className={styles.choice}>
            Statistic
            <Select
              size="small"
              aria-label="Statistic"
              value={statistic}
              onChange={(_, { value }) => setStatistic(value as CardStatistic)}
            >
              {CARD_STATISTICS.map(([key, text]) => (
                <option key={key} value={key}>
                  {text}
                </option>
              ))}
            </Select>
          </div>
        </AppTooltip>
      )}
      {isDeepTail(statistic, facts.particles) && (
        <MutedText>
          {`${label} is a deep-tail estimate: its sampling error is limited by how few particles reach the tail, not by run size — roughly 4× the particles to halve it, ~10× per extra tail decade — so more sampling won’t practically clear it. Judge it on the value, not the ± band.`}
        </MutedText>
      )}
      <div className={styles.list} style={floating ? undefined : { maxHeight: 260, overflowY: 'auto' }}>
        <div className={mergeClasses(styles.row, styles.nodes, styles.head)}>
          <span>Node</span>
          <span className={styles.right}>{label}</span>
          <span className={styles.right}>± {accuracyDisplayLabel(display)}</span>
        </div>
        <GrowingList count={rows.length} item={(i) => <NodeFigureRow row={rows[i]} />} />
      </div>
      {notListed && <MutedText>{notListed}</MutedText>}
    </div>
  );
}

function NodeFigureRow({ row }: { row: CardRow }) {
  const styles = useStyles();
  // The tooltip of the value falls back to the value itself, so a text cut by the column can still
  // be read in full. The mark, if there is one, is used as a key of the styles and must therefore
  // name one of the classes above.
  const { name, value, valueTip = value, error, errorTip, mark, warning } = row;
  return (
    <>
      <div className={mergeClasses(styles.row, styles.nodes)}>
        <span className={styles.name}>{name}</span>
        <TruncationTooltip content={valueTip}>
          <span className={mergeClasses(styles.name, styles.right)}>{value}</span>
        </TruncationTooltip>
        <DelayedTooltip content={errorTip}>
          <span className={mergeClasses(styles.cell, styles.right, mark && styles[mark])}>{error}</span>
        </DelayedTooltip>
      </div>
      {warning && <div className={styles.warning}>{warning}</div>}
    </>
  );
}

/** How far dynamic discretisation refined each simulation node. */
export function ConvergenceTable({ facts, floating }: TableProps) {
  const styles = useStyles();
  const rows = convergenceRows(facts);
  // One row with an entropy error switches the whole table to target and error columns. Rows
  // without an error then show a dash. If no row has one, the marginal entropy is shown instead.
  const showsErrors = hasEntropyErrors(rows);
  // Used by the header and by the rows alike; the number of cells in both depends on showsErrors
  // and has to change along with this class.
  const columns = showsErrors ? styles.errors : styles.entropy;
  if (!rows.length)
    return <MutedText>No simulation (dynamically-discretised) nodes in this network.</MutedText>;
  // A target of 0.01 reads "1e-2" here, as toExponential(0) keeps no decimals.
  const line = (row: ConvergenceRow) => (
    <div className={mergeClasses(styles.row, columns)}>
      <span className={styles.name}>{row.name}</span>
      {showsErrors && <span className={styles.right}>{row.target.toExponential(0)}</span>}
      {showsErrors ? (
        <EntropyError row={row} />
      ) : (
        <span className={styles.right}>{formatTwoSignificant(row.entropy)}</span>
      )}
    </div>
  );
  return (
    <div className={styles.part}>
      <MutedText>
        {showsErrors
          ? "Dynamic Discretisation — each simulation node's convergence: the entropy error it settled at against its target. A node beyond ~2× target hit the iteration limit without converging."
          : "Dynamic Discretisation — each simulation node's marginal entropy (the spread of its distribution; higher = more uncertain). A descriptive statistic, not a convergence measure."}
      </MutedText>
      <div className={styles.list} style={floating ? undefined : { maxHeight: 300, overflowY: 'auto' }}>
        <div className={mergeClasses(styles.row, columns, styles.head)}>
          <span>Node</span>
          {(showsErrors ? ['target', 'entropy error'] : ['marginal entropy']).map((head) => (
            <span key={head} className={styles.right}>
              {head}
            </span>
          ))}
        </div>
        <GrowingList count={rows.length} item={(i) => line(rows[i])} />
      </div>
    </div>
  );
}

export function hasEntropyErrors(rows: readonly ConvergenceRow[]): boolean {
  // A missing error is read as -1 and so does not count, while an error of exactly 0 does. For
  // example, errors of undefined and 0 give true, and undefined alone gives false.
  return rows.some(({ entropyError = -1 }) => entropyError >= 0);
}

function EntropyError({ row }: { row: ConvergenceRow }) {
  const styles = useStyles();
  // One decimal is kept: 0.0123 becomes "1.2e-2". A row without an error gets a dash.
  const text = row.entropyError?.toExponential(1) ?? '—';
  // isUnconverged alone decides on the warning; the text is the same with and without it.
  if (!isUnconverged(row)) return <span className={styles.right}>{text}</span>;
  return (
    <AppTooltip
      relationship="description"
      content="Hit the iteration/state limit without reaching the target"
    >
      <span className={mergeClasses(styles.right, styles.warning, styles.strong)}>
        <WarningRegular fontSize={12} aria-hidden /> {text}
      </span>
    </AppTooltip>
  );
}

/**
 * The values are natural logarithms, so they are at most 0 for a probability, and a more negative
 * one means a more surprising finding.
 */
interface SurpriseProps {
  /** Node id → ln P(finding given the findings before it). */
  surprise: Record<string, number>;
  network: Network;
}

/** How plausible each observation was in the light of the others. */
export function ObservationSurpriseList({ surprise, network }: SurpriseProps) {
  const styles = useStyles();
  // Ascending order puts the least plausible observation first. With a at -0.7 and b at -4.6, b
  // leads with a probability of about 0.01 and a follows with about 0.5.
  const entries = Object.entries(surprise).sort(([, a], [, b]) => a - b);
  if (!entries.length) return null;
  // The first entry after sorting is the smallest. A single observation has nothing to be compared
  // with, so it is not highlighted.
  const smallest = entries.length > 1 ? entries[0][1] : undefined;
  return (
    <div>
      <AppTooltip relationship="description" content={SURPRISE_TIP}>
        <span className={styles.title}>Observation surprise</span>
      </AppTooltip>
      <GrowingList
        count={entries.length}
        item={(i) => {
          const [nodeId, log] = entries[i];
          // The comparison is by value, so observations that tie for the smallest are all
          // highlighted. The logarithm is turned back into a probability just for display.
          return (
            <div className={mergeClasses(styles.row, styles.surprise, log === smallest && styles.warning)}>
              <span className={styles.cell}>
                {network.nodes.find(({ id }) => id === nodeId)?.name || nodeId}
              </span>
              <span>{formatProbability(Math.exp(log))}</span>
            </div>
          );
        }}
      />
    </div>
  );
}
