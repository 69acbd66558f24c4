import type { NodeResult } from '../document/resultTypes';

/** How far off the probability of each state may be, as the result tells it. */
export function toldShareErrors({
  resultValues,
  summaryStatistics: { stateSamplingErrors = [], unresolvedState } = {},
}: Pick<NodeResult, 'resultValues' | 'summaryStatistics'>): number[] {
  return resultValues.map(({ label }, state) =>
    label === unresolvedState?.state ? unresolvedState.bound : (stateSamplingErrors[state] ?? 0),
  );
}
