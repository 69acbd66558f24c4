import type { BinsSummary } from './binsSummary';

/** A figure that sums up a distribution, as people read it. */
export interface Statistic {
  label: string;
  /** In place of the label where there is room. */
  longLabel?: string;
  /** Which errors are its own, in a result that carries any. */
  error?: {
    /** Of a sampled result: the error of the mean, or of a percentile by its percent. */
    sampled?: 'mean' | number;
    /** Of an exact result: the bound of the numerical error. */
    exact: 'mean' | 'sd' | 'percentile';
  };
  /** What a distribution lacks that has no such figure. */
  missing?: string;
}

interface StatisticRow extends Statistic {
  /** As files and the engine name it. */
  key: string;
  read(summary: Pick<BinsSummary, 'mean' | 'median' | 'mode' | 'std' | 'variance'>): number;
}

const ROWS = [
  {
    key: 'mean',
    label: 'Mean',
    read: ({ mean }) => mean,
    error: { sampled: 'mean', exact: 'mean' },
    missing: 'no finite mean',
  },
  {
    key: 'median',
    label: 'Median',
    read: ({ median }) => median,
    error: { sampled: 50, exact: 'percentile' },
  },
  { key: 'mode', label: 'Mode', read: ({ mode }) => mode },
  {
    key: 'standardDeviation',
    label: 'Std dev',
    longLabel: 'Standard deviation',
    read: ({ std }) => std,
    error: { exact: 'sd' },
    missing: 'no finite variance',
  },
  { key: 'variance', label: 'Variance', read: ({ variance }) => variance, missing: 'no finite variance' },
] as const satisfies readonly StatisticRow[];

export type StatisticKey = (typeof ROWS)[number]['key'];

/** The statistics of a distribution on the number line, in the order in which a node's card shows them. */
export const STATISTICS: readonly (StatisticRow & { key: StatisticKey })[] = ROWS;

/** Those that analyses follow through the values of an input, in the order shown. A few draws have no mode. */
export const SWEPT_STATISTICS: readonly StatisticKey[] = ['mean', 'median', 'variance', 'standardDeviation'];

export function statisticNamed(key: StatisticKey): StatisticRow {
  return STATISTICS.find((row) => row.key === key)!;
}

/** The percentile at a percent, as a statistic. */
export function percentileStatistic(percent: number): Statistic {
  return { label: `P${percent}`, error: { sampled: percent, exact: 'percentile' } };
}
