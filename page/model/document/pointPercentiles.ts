/*
 * Shortens a result whose percentiles all equal its median to a single number, and builds the full
 * set again from that number. Both directions rely on the same key list, so a changed key alters
 * what can be shortened and what is restored.
 */
import type { NodeResult, SummaryStatistics } from '../../../common/document/resultTypes';

/** The percentiles that the particle engine gives of a result. */
export const STANDARD_PERCENTILE_KEYS: readonly string[] = (
  '0 1 2 5 10 15 20 25 30 40 50 60 70 75 80 85 90 95 98 99 100 ' +
  '99.99 0.05 99.95 0.01 99.9 0.1 0.5 2.5 92.5 99.5 7.5 97.5'
).split(' ');

/** The one value that all percentiles of a result have; null when they differ. */
function pointPercentileValue(statistics: SummaryStatistics | null | undefined): number | null {
  const { median, percentiles, percentileSamplingErrors: errors } = statistics ?? {};
  if (typeof median !== 'number' || !percentiles) return null;
  // Relative for large medians, absolute for small ones: 5000 allows 0.000005, while 0.2 allows
  // 0.000000001.
  const tolerance = 1e-9 * Math.max(1, Math.abs(median));
  for (const key of STANDARD_PERCENTILE_KEYS)
    if (!(Math.abs(percentiles[key] - median) <= tolerance)) return null;
  const count = STANDARD_PERCENTILE_KEYS.length;
  // Further keys would be lost, since expanding restores just the standard ones.
  if (Object.keys(percentiles).length !== count) return null;
  if (!errors) return median;
  const values = Object.values(errors);
  // Expanding writes zero errors, so any other error keeps the full form.
  return values.length === count && values.every((error) => error === 0) ? median : null;
}

/** For files: the value once, in place of all percentiles. */
export function compactPointPercentiles(result: NodeResult): NodeResult {
  const pointPercentiles = pointPercentileValue(result.summaryStatistics);
  if (pointPercentiles === null) return result;
  const { percentiles, percentileSamplingErrors, ...statistics } = result.summaryStatistics!;
  return { ...result, summaryStatistics: { ...statistics, pointPercentiles } };
}

export function expandPointPercentiles(result: NodeResult): NodeResult {
  const { pointPercentiles, ...statistics } = result.summaryStatistics ?? {};
  // A result without the single number is returned as the same object.
  if (typeof pointPercentiles !== 'number') return result;
  const all = (value: number) =>
    Object.fromEntries(STANDARD_PERCENTILE_KEYS.map((key) => [key, value] as const));
  return {
    ...result,
    summaryStatistics: {
      ...statistics,
      percentiles: all(pointPercentiles),
      percentileSamplingErrors: all(0),
    },
  };
}
