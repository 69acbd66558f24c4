import type { ResultValue } from '../../../common/document/resultTypes';
import { formatIntervalState, parseBound } from '../../../common/document/stateIntervals';
import { tsvCell } from '../../kit/text/clipboardText';

/** How many rows a card draws at first, and how many more each time. */
export const MARGINAL_PAGE_SIZES = { first: 200, more: 1000 } as const;

interface MarginalRow {
  label: string;
  /** As the engine wrote it. */
  raw: string;
  probability: number;
  /** Absent for a range that has an open end. */
  middle?: number;
  /** Absent for a single value too. */
  density?: number;
}

/** An interval with its middle and its density. */
export function intervalRow({ label: raw, value: probability }: ResultValue, integer: boolean): MarginalRow {
  const label = formatIntervalState(raw, integer);
  const ends = label.split(' - ').map(parseBound);
  const [lo, hi = lo] = ends.length <= 2 ? ends : [Number.NaN];
  if (!Number.isFinite(lo) || !Number.isFinite(hi)) return { label, raw, probability };
  const width = integer ? hi - lo + 1 : hi - lo;
  const density = hi > lo ? { density: probability / width } : {};
  return { label, raw, probability, middle: (lo + hi) / 2, ...density };
}

/** The whole distribution for a spreadsheet, its numbers in full. */
export function marginalsTsv(
  values: readonly ResultValue[],
  { intervals, integer }: { intervals: boolean; integer: boolean },
): string {
  const rows = intervals
    ? values.map((value) => {
        const { label, middle = '', probability, density = '' } = intervalRow(value, integer);
        return [tsvCell(label), middle, probability, density];
      })
    : values.map(({ label, value }) => [tsvCell(label), value]);
  const heads = intervals ? ['Interval', 'Mid point', 'Probability', 'Density'] : ['State', 'Probability'];
  return [heads, ...rows].map((row) => row.join('\t')).join('\n');
}
