import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import { piecesOf } from '../document/foundRanges';
import type { NodeStates } from '../document/networkModel';

/** Probabilities of states on the number line: numbers lie evenly in each. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  return rangesDistribution({ ...rangesOfStates(states, shares), whole });
}

/** Where the numbers lie of which the states are known. */
export function rangesOfStates(states: NodeStates, shares: ArrayLike<number>) {
  const pieces = states.labels.flatMap((_, state) =>
    piecesOf(states, state).map((piece) => ({ ...piece, share: piece.share * shares[state] })),
  );
  return {
    lower: Float64Array.from(pieces, ({ lower }) => lower),
    upper: Float64Array.from(pieces, ({ upper }) => upper),
    shares: Float64Array.from(pieces, ({ share }) => share),
  };
}
