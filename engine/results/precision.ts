import type { SharpenRequest } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { percentileGrid } from '../../common/results/percentileGrid';
import { gridValueAt } from '../../common/results/percentileReading';
import type { GroupAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { distributionOf } from './nodeResult';

/**
 * The standard error of a sampled node against its size: of the mean against the larger of it and the spread, of the
 * states the largest against each. Nothing for an exact or observed node.
 */
export function relativeError({ summaryStatistics = {} }: NodeResult): number | undefined {
  const { mean, standardDeviation, particleSamplingError, particleRelativeError } = summaryStatistics;
  if (particleSamplingError === undefined) return particleRelativeError;
  const scale = Math.max(Math.abs(mean ?? 0), standardDeviation ?? 0);
  return scale > 1e-9 ? particleSamplingError / scale : undefined;
}

/** The value that a share of the sorted list does not exceed; 0 for none. */
export function highShare(values: readonly number[], share: number): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.max(0, Math.ceil(share * sorted.length) - 1))] ?? 0;
}

/**
 * One figure of a result with its half-width, both in its own units; nothing when the node has no such figure. A figure
 * without a half-width is exact, or nobody knows how precise it is.
 */
export function sharpenedFigure(
  { resultValues, summaryStatistics = {} }: NodeResult,
  { statistic, percentile, state }: SharpenRequest,
  factor: number,
): { value: number; halfWidth?: number } | undefined {
  const { mean, percentiles, particleSamplingError, percentileSamplingErrors, stateSamplingErrors } =
    summaryStatistics;
  const figure = (value: number | null | undefined, error?: number) =>
    typeof value === 'number'
      ? { value, ...(error !== undefined && { halfWidth: factor * error }) }
      : undefined;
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

/** The result with a percentile that results don't tell by themselves. */
export function withPercentile(
  result: NodeResult,
  percent: number,
  variable: Variable,
  answer: GroupAnswer,
): NodeResult {
  const { summaryStatistics = {} } = result;
  const { percentiles, percentileSamplingErrors } = summaryStatistics;
  const key = String(percent);
  const value = distributionOf(variable, answer)?.quantile(percent / 100);
  if (!percentiles || key in percentiles || value === undefined || !Number.isFinite(value)) return result;
  // A percentile between two others is about as uncertain as they are.
  const error = gridValueAt(percentileGrid({ percentiles: percentileSamplingErrors }), percent);
  return {
    ...result,
    summaryStatistics: {
      ...summaryStatistics,
      percentiles: { ...percentiles, [key]: value },
      ...(Number.isFinite(error) && {
        percentileSamplingErrors: { ...percentileSamplingErrors, [key]: error },
      }),
    },
  };
}
