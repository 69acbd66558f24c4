import type { SummaryStatistics } from '../../common/document/resultTypes';
import type { Distribution } from '../../common/results/distribution';

/** The percentiles of every particle result, in per cent. */
const PERCENTILES = [
  0, 0.01, 0.05, 0.1, 0.5, 1, 2, 2.5, 5, 7.5, 10, 15, 20, 25, 30, 40, 50, 60, 70, 75, 80, 85, 90, 92.5, 95,
  97.5, 98, 99, 99.5, 99.9, 99.95, 99.99, 100,
];

/** The figures of a node on the number line; with the percentiles where its engine tells them. */
export function numericStatistics(distribution: Distribution, percentiles: boolean): SummaryStatistics {
  const { mean, variance, mode, entropy, quantile } = distribution;
  const reason = Number.isNaN(mean)
    ? 'no finite mean'
    : Number.isNaN(variance)
      ? 'no finite variance'
      : undefined;
  return {
    mean: finite(mean),
    variance: finite(variance),
    standardDeviation: finite(Math.sqrt(variance)),
    median: finite(quantile(0.5)),
    mode: finite(mode),
    lowerPercentile: finite(quantile(0.25)),
    upperPercentile: finite(quantile(0.75)),
    entropy: finite(entropy),
    ...(reason && { momentsReason: reason }),
    ...(percentiles && { percentiles: percentileFigures((share) => quantile(share)) }),
  };
}

/** Figures by per cent; those that are not finite are left out. */
export function percentileFigures(figure: (share: number, i: number) => number): Record<string, number> {
  const figures: Record<string, number> = {};
  PERCENTILES.forEach((percent, i) => {
    const value = figure(percent / 100, i);
    if (Number.isFinite(value)) figures[percent] = value;
  });
  return figures;
}

function finite(value: number): number | null {
  return Number.isFinite(value) ? value : null;
}
