/*
 * Turns the standard errors in a dynamic result into 90% intervals per step, relative in
 * stepErrorFigures and absolute in stepMeanIntervals. Both take their multiplier from
 * intervalFactor, which uses a t quantile if the run gives degrees of freedom and the normal value
 * otherwise. Relative errors are withheld for single runs and observed steps; the absolute
 * intervals have no such checks.
 */
import type { DbnPrecision } from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnNodeSeries, DbnResult } from '../../../common/document/resultTypes';
import { INTERVAL_Z, tQuantileFor } from '../../engine/figures/figureAccuracy';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { observedAtStep } from '../../model/dynamic/dbnNodeResults';

/** How wide the 90% interval of a figure is against the figure; `state` for the probability of a state. */
export interface StepError {
  /**
   * A share and not a percentage: 0.082 is shown as ±8.2%.
   */
  rel: number;
  state?: string;
}

/** What is known of a node's precision at a step: it is exact or observed, its error, or nothing. */
export type StepFigure = StepError | 'exact' | 'data' | null;

/**
 * The diagnostics hold either a whole record or just a verdict with its half-width beside it. Both
 * come out as a record, which is empty if nothing is known, so callers can read its members
 * directly.
 */
export function precisionRecordOf(result: DbnResult): DbnPrecision {
  const { precision, relCi } = result.diagnostics ?? {};
  if (typeof precision === 'object') return precision ?? {};
  return precision ? { precision, ...(isFiniteNumber(relCi) && { relCi }) } : {};
}

/** One run alone says nothing of its error. */
export function isSingleRun(result: DbnResult): boolean {
  const { replicates } = result.diagnostics ?? {};
  return (replicates ?? precisionRecordOf(result).replicates) === 1;
}

function intervalFactor(result: DbnResult) {
  const { errorDf } = result.diagnostics ?? {};
  return isFiniteNumber(errorDf) && errorDf >= 1 ? tQuantileFor(errorDf + 1) : INTERVAL_Z;
}

/** The relative half-width of each step's 90% interval, of the widest state for a node with states. */
export function stepErrorFigures(
  result: DbnResult,
  nodeId: string,
  isInterval: boolean,
): (StepError | null)[] {
  const series = entryOf(result.nodes, nodeId);
  if (!series) return [];
  const { mean = [], probabilities } = series;
  const isDiscrete = !isInterval && !!series.states && !!probabilities;
  const steps = isDiscrete ? probabilities : mean;
  // The nulls keep one entry per step, so indexes still match the steps.
  if (isSingleRun(result)) return (probabilities ?? mean).map(() => null);
  const errorAt = isDiscrete ? stateError : meanError;
  const factor = intervalFactor(result);
  return steps.map((_, step) =>
    observedAtStep(result, nodeId, step) === null ? errorAt(series, step, factor) : null,
  );
}

function stateError(series: DbnNodeSeries, step: number, factor: number): StepError | null {
  const errors = series.probabilitiesSe?.[step];
  const shares = series.probabilities?.[step];
  if (!errors?.some(Boolean) || !shares) return null;
  let widest: StepError | null = null;
  shares.forEach((p, i) => {
    // A share below one half is measured against its standard deviation, or rare states would
    // dominate. With p = 0.01, an error of 0.002 and a factor of 1.645, the result is about 3.3%,
    // where dividing by p would give 33%.
    const scale = Math.max(p, Math.sqrt(Math.max(0, p * (1 - p))));
    const error = errors[i];
    if (!isFiniteNumber(error) || scale <= 1e-12) return;
    const rel = (factor * error) / scale;
    if (!widest || rel > widest.rel) widest = { rel, state: series.states![i] };
  });
  return widest;
}

function meanError(
  { mean, sd, meanSe, mcSe }: DbnNodeSeries,
  step: number,
  factor: number,
): StepError | null {
  const value = mean?.[step];
  const own = meanSe?.[step];
  // mcSe stands in if meanSe is missing, and then takes the normal factor, since the degrees of
  // freedom are applied to meanSe only.
  const error = own ?? mcSe?.[step];
  if (!error || !isFiniteNumber(error) || !isFiniteNumber(value)) return null;
  // The spread replaces a mean near zero as the yardstick, which keeps the ratio from growing
  // without limit. If both are practically zero there is no figure.
  const scale = Math.max(Math.abs(value), sd?.[step] ?? 0);
  return scale > 1e-12 ? { rel: ((isFiniteNumber(own) ? factor : INTERVAL_Z) * error) / scale } : null;
}

/** The 90% interval of a node's mean at each step. */
export function stepMeanIntervals(result: DbnResult, nodeId: string): ({ lo: number; hi: number } | null)[] {
  const { mean = [], meanSe, mcSe } = entryOf(result.nodes, nodeId) ?? {};
  const factor = intervalFactor(result);
  return mean.map((value, step) => {
    const own = meanSe?.[step];
    const error = own ?? mcSe?.[step];
    // Without a positive error there is no interval, rather than one of zero width. A mean of 10
    // with an error of 0.2 and a factor of 1.645 gives 9.671 to 10.329.
    if (!isFiniteNumber(value) || !isFiniteNumber(error) || error <= 0) return null;
    const half = (isFiniteNumber(own) ? factor : INTERVAL_Z) * error;
    return { lo: value - half, hi: value + half };
  });
}
