import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import type { NodeStates } from '../document/networkModel';
import { closedRange } from '../document/states';

/** Probabilities of states on the number line: numbers lie evenly in each. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  return rangesDistribution({ ...rangesOfStates(states), shares, whole });
}

export function rangesOfStates(states: NodeStates): { lower: Float64Array; upper: Float64Array } {
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  return {
    lower: Float64Array.from(ranges, ([from]) => from),
    upper: Float64Array.from(ranges, ([, to]) => to),
  };
}
