/*
 * Shows mean, median and mode of several cases side by side, with optional columns for a
 * percentile interval and the cursor's percentile, and copies the same figures as tab-separated
 * text. The table and caseStatisticsTsv both take their cells from caseFigures, so a copied figure
 * reads as it does on screen. They differ in the interval, which is one joined cell in the table
 * and two columns in the text. The copy button gets a function, so the text is built at the click.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { CheckmarkRegular, CopyRegular } from '@fluentui/react-icons';
import { useEffect, useRef, useState } from 'react';
import { binsSummary } from '../../../common/results/binsSummary';
import { quantileAt } from '../../../common/results/percentileReading';
import { quantileReadText } from '../../../common/results/resultTexts';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard, tsvFromRows } from '../../kit/text/clipboardText';
import type { ListedCase } from './nodeChartView';
import { useInk } from './useInk';

const COPIED_MS = 1500;

const useStyles = makeStyles({
  head: { display: 'flex', justifyContent: 'flex-end', marginBottom: '4px' },
  table: { width: '100%', '& th, & td': { whiteSpace: 'nowrap' } },
  // The figures beside a long name stay in sight.
  name: { display: 'flex', alignItems: 'center', gap: '6px', maxWidth: '110px' },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' },
  dot: { flexShrink: 0, width: '7px', height: '7px', borderRadius: '50%' },
});

interface CaseStatisticsTableProps {
  /**
   * Each must have bins, as caseFigures uses them without a check.
   */
  cases: readonly ListedCase[];
  /**
   * The row with this id is set in bold and gets a dot after its name; an id that matches no row
   * marks nothing.
   */
  focusId: string;
  /** Two percentiles; absent when they are not shown. */
  interval?: readonly [number, number];
  /** Of the cursor. */
  percentile?: number;
  format(value: number): string;
}

/** The figures of the cases drawn together. */
export function CaseStatisticsTable(props: CaseStatisticsTableProps) {
  const { cases, focusId, interval, percentile } = props;
  const styles = useStyles();
  const tableStyles = useTableStyles();
  const ink = useInk();
  const heads = ['Case', 'mean', 'median', 'mode'];
  // Must keep the order in which a row spreads its cells, because a cell takes its key from the
  // head one place further on, the first head being that of the row names. With interval [5, 95]
  // and percentile 50 the last two heads are P5–P95 and P50.
  const shownHeads = [
    ...heads,
    ...(interval ? [`P${interval[0]}–P${interval[1]}`] : []),
    ...(percentile === undefined ? [] : [percentileHead(percentile)]),
  ];
  return (
    <div>
      <div className={styles.head}>
        <CopyButton text={() => caseStatisticsTsv(props)} />
      </div>
      <div className={tableStyles.frame}>
        <table ref={alignFigures} className={mergeClasses(tableStyles.table, styles.table)}>
          <thead>
            <tr>
              {shownHeads.map((head, i) => (
                <th key={head} scope="col" align={i ? 'right' : undefined}>
                  {head}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {cases.map((each) => {
              const { figures, ends, atCursor } = caseFigures(each, props);
              const isFocus = each.id === focusId;
              // Beside the cells' own weight a class would not count.
              const weight = isFocus ? { fontWeight: 600 } : undefined;
              return (
                <tr key={each.id}>
                  <th scope="row" style={weight}>
                    <span className={styles.name}>
                      <span className={styles.dot} style={{ background: ink(each.color) }} />
                      <TruncationTooltip content={each.id}>
                        <span className={styles.cut}>{each.id}</span>
                      </TruncationTooltip>
                      {isFocus && '·'}
                    </span>
                  </th>
                  {[...figures, ...(ends ? [ends.join(' – ')] : []), ...atCursor].map((figure, i) => (
                    <td key={shownHeads[i + 1]} align="right" style={weight}>
                      {figure}
                    </td>
                  ))}
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
    </div>
  );
}

/**
 * At most two decimals, and the trip through Number drops trailing zeros: 50 gives P50, 33.333
 * gives P33.33.
 */
const percentileHead = (percent: number) => `P${Number(percent.toFixed(2))}`;

/**
 * Works out the texts of one row. Without an interval ends is undefined, and without a percentile
 * atCursor is empty, so no cell is made for a column that has no head.
 */
function caseFigures(each: ListedCase, { interval, percentile, format }: CaseStatisticsTableProps) {
  const { mean, median, mode } = binsSummary(each.bins!, each.statistics);
  const at = (percent: number) => quantileReadText(quantileAt(percent, each).read, format);
  return {
    figures: [mean, median, mode].map((value) => (Number.isFinite(value) ? format(value) : '—')),
    ends: interval?.map(at),
    atCursor: percentile === undefined ? [] : [at(percentile)],
  };
}

/** The table as it shows, with a column for each end of the interval. */
export function caseStatisticsTsv(props: CaseStatisticsTableProps): string {
  const { cases, interval = [], percentile } = props;
  // One entry for each column after the mode, which keeps heads and cells equal in number: [5, 95]
  // and 50 give P5, P95 and P50.
  const percents = [...interval, ...(percentile === undefined ? [] : [percentile])];
  const rows = cases.map((each) => {
    const { figures, ends = [], atCursor } = caseFigures(each, props);
    return [each.id, ...figures, ...ends, ...atCursor];
  });
  return tsvFromRows(['Case', 'mean', 'median', 'mode', ...percents.map(percentileHead)], rows) ?? '';
}

function CopyButton({ text }: { text(): string }) {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Drops the pending reset when the button goes, so that no state is set after that.
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async () => {
    // When the copy does not succeed, the button keeps its label.
    if (!(await copyToClipboard(text()))) return;
    setCopied(true);
    // Without this, the timer of an earlier click would end the notice of a later one too soon.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), COPIED_MS);
  };
  return (
    <Button
      size="small"
      appearance="subtle"
      icon={copied ? <CheckmarkRegular /> : <CopyRegular />}
      onClick={copy}
    >
      {copied ? 'Copied' : 'Copy'}
    </Button>
  );
}
