/*
 * Gives the label of a statistic, taking the percentiles' numbers from the settings.
 */
import { SWEPT_STATISTICS, statisticNamed } from '../../../common/results/statistics';

interface PercentileSettings {
  sumsLowerPercentileValue?: number;
  sumsUpperPercentileValue?: number;
}

/** A statistic as heads and choices name it. */
export function summaryStatLabel(statistic = '', settings: PercentileSettings = {}): string {
  // An upper value of 95 gives "P95"; without a value only "P" remains.
  if (statistic === 'upperPercentile') return `P${settings.sumsUpperPercentileValue ?? ''}`;
  if (statistic === 'lowerPercentile') return `P${settings.sumsLowerPercentileValue ?? ''}`;
  // A statistic that is not listed is returned unchanged.
  const key = SWEPT_STATISTICS.find((each) => each === statistic);
  return key ? statisticNamed(key).label : statistic;
}
