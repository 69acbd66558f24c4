import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import type { NodeStates } from '../document/networkModel';
import { closedRange } from '../document/states';

/** Probabilities of states on the number line: numbers lie evenly in each. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  return rangesDistribution({
    lower: ranges.map(([from]) => from),
    upper: ranges.map(([, to]) => to),
    shares,
    whole,
  });
}
