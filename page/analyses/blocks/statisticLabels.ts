const STATISTIC_LABELS: Record<string, string> = {
  mean: 'Mean',
  median: 'Median',
  variance: 'Variance',
  standardDeviation: 'Std dev',
};

interface PercentileSettings {
  sumsLowerPercentileValue?: number;
  sumsUpperPercentileValue?: number;
}

/** A statistic as heads and choices name it. */
export function summaryStatLabel(statistic = '', settings: PercentileSettings = {}): string {
  if (statistic === 'upperPercentile') return `P${settings.sumsUpperPercentileValue ?? ''}`;
  if (statistic === 'lowerPercentile') return `P${settings.sumsLowerPercentileValue ?? ''}`;
  return STATISTIC_LABELS[statistic] ?? statistic;
}
