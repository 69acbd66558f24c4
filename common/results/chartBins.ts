import type { ResultValue, SummaryStatistics } from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';
import { joinedCounts } from './joinedCounts';
import { type MarginalBins, marginalBins } from './marginalBins';
import { type PercentileGrid, percentileGrid } from './percentileGrid';

interface ChartLook {
  integer: boolean;
  type?: 'line' | 'histogram';
}

/**
 * The bins that a chart draws. A histogram shows a node's own states; but one of them may hold nearly everything, so a
 * line is drawn from the percentiles, which tell where the values lie.
 */
export function chartBins(
  values: readonly ResultValue[] | null | undefined,
  statistics: SummaryStatistics | null | undefined,
  { integer, type = 'line' }: ChartLook,
): MarginalBins | null {
  if (integer) return marginalBins(values && countsOf(values, statistics), integer);
  const grid = percentileGrid(statistics);
  const isRough = type === 'line' && values?.some(({ within }) => within);
  return marginalBins(isRough && grid.length ? rangesBetween(grid) : values);
}

/** Whole numbers drawn a few times each would show hills that chance has made. */
function countsOf(values: readonly ResultValue[], statistics: SummaryStatistics | null | undefined) {
  return statistics?.effective && !statistics.exact ? drawnCounts(statistics)(values) : values;
}

const drawnCounts = keptFor(({ effective = 0 }: SummaryStatistics) =>
  keptFor((values: readonly ResultValue[]) => joinedCounts(values, effective)),
);

/** Between closer ones chance would make humps. */
const PERCENTS = new Set([0.1, 1, 5, 10, 20, 30, 40, 50, 60, 70, 80, 90, 95, 99, 99.9]);

const rangesBetween = keptFor((grid: PercentileGrid): ResultValue[] => {
  const told = grid.filter(([percent], i) => !i || i === grid.length - 1 || PERCENTS.has(percent));
  const shares = new Map<string, number>();
  for (const [i, [percent, value]] of told.slice(1).entries()) {
    const [before, from] = told[i];
    // Several percentiles that are one value are its probability.
    const label = from === value ? String(value) : `${from} - ${value}`;
    shares.set(label, (shares.get(label) ?? 0) + (percent - before) / 100);
  }
  const found = [...shares].map(([label, value]) => ({ label, value }));
  return found;
});
