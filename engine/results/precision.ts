import type { SharpenRequest } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';

/** Student's t for 90 % intervals, by the number of replicates. */
const FACTORS = [Number.NaN, Number.NaN, 6.314, 2.92, 2.353, 2.132, 2.015, 1.943, 1.895, 1.86, 1.833];

/** Standard errors from so many replicates make a half-width of 90 % when multiplied by it. */
export function intervalFactor(replicates: number): number {
  return FACTORS[replicates] ?? 1.645;
}

/**
 * The standard error of a sampled node against its size: of the mean against the larger of it and the spread, of the
 * states the largest against each. Nothing for an exact or observed node.
 */
export function relativeError({ summaryStatistics = {} }: NodeResult): number | undefined {
  const { mean, standardDeviation, particleSamplingError, particleRelativeError } = summaryStatistics;
  if (particleRelativeError !== undefined) return particleRelativeError;
  if (!particleSamplingError) return undefined;
  const scale = Math.max(Math.abs(mean ?? 0), standardDeviation ?? 0);
  return scale > 1e-9 ? particleSamplingError / scale : undefined;
}

/** The value that a share of the sorted list does not exceed; 0 for none. */
export function highShare(values: readonly number[], share: number): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.max(0, Math.ceil(share * sorted.length) - 1))] ?? 0;
}

/** One figure of a result with its half-width, both in its own units; nothing when the node has no such figure. */
export function sharpenedFigure(
  { resultValues, summaryStatistics = {} }: NodeResult,
  { statistic, percentile, state }: SharpenRequest,
  factor: number,
): { value: number; halfWidth: number } | undefined {
  const { mean, percentiles, particleSamplingError, percentileSamplingErrors, stateSamplingErrors } =
    summaryStatistics;
  const figure = (value: number | null | undefined, error = 0) =>
    typeof value === 'number' ? { value, halfWidth: factor * error } : undefined;
  switch (statistic) {
    case 'mean':
      return figure(mean, particleSamplingError);
    case 'percentile':
      return figure(percentiles?.[String(percentile)], percentileSamplingErrors?.[String(percentile)]);
    case 'state': {
      const position = resultValues.findIndex(({ label }) => label === state);
      return figure(resultValues[position]?.value, stateSamplingErrors?.[position]);
    }
  }
}
