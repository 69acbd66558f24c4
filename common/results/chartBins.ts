import type { ResultValue, SummaryStatistics } from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';
import { joinedCounts } from './joinedCounts';
import { type MarginalBins, marginalBins } from './marginalBins';

interface ChartLook {
  integer: boolean;
  type?: 'line' | 'histogram';
}

/** The bins that a chart draws. */
export function chartBins(
  values: readonly ResultValue[] | null | undefined,
  statistics: SummaryStatistics | null | undefined,
  { integer }: ChartLook,
): MarginalBins | null {
  if (integer) return marginalBins(values && countsOf(values, statistics), integer);
  return marginalBins(values);
}

/** Whole numbers drawn a few times each would show hills that chance has made. */
function countsOf(values: readonly ResultValue[], statistics: SummaryStatistics | null | undefined) {
  return statistics?.effective && !statistics.exact ? drawnCounts(statistics)(values) : values;
}

const drawnCounts = keptFor(({ effective = 0 }: SummaryStatistics) =>
  keptFor((values: readonly ResultValue[]) => joinedCounts(values, effective)),
);
