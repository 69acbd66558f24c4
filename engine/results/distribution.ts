import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import type { NodeStates } from '../document/networkModel';
import { closedRange } from '../expressions/stateNumbers';

/** Probabilities of states on the number line, with what is known of their contents. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  const ranges = states.labels.flatMap((_, state) => {
    const inside = states.inside?.[state];
    return inside
      ? rangesInside(inside, shares[state], whole)
      : [[...closedRange(states, state), shares[state]]];
  });
  return rangesDistribution({
    lower: ranges.map(([from]) => from),
    upper: ranges.map(([, to]) => to),
    shares: ranges.map(([, , share]) => share),
    whole,
  });
}

/**
 * Ranges with their shares around numbers that stand for equal ones: each in the middle, so that their mean stays. Numbers
 * that come again are single values.
 */
function rangesInside(inside: Float64Array, share: number, whole: boolean): number[][] {
  const single = [...new Set(inside)];
  const counts = new Map<number, number>();
  for (const number of inside) counts.set(number, (counts.get(number) ?? 0) + 1);
  return single.map((number, i) => {
    const gaps = [i - 1, i + 1].flatMap((other) => Math.abs(single[other] - number) || []);
    const count = counts.get(number)!;
    const reach = whole || count > 1 || !gaps.length ? 0 : Math.min(...gaps) / 2;
    return [number - reach, number + reach, (share * count) / inside.length];
  });
}
