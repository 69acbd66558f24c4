import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import type { NodeStates } from '../document/networkModel';
import { closedRange } from '../expressions/stateNumbers';
import { densityCurve } from './drawnDensity';
import { smoothShape } from './sortedDraws';

/** Probabilities of states on the number line, with what is known of their contents. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  const law = rangesDistribution({ ...rangesOfStates(states, shares, whole), whole });
  return states.inside?.some(Boolean) ? withSmoothShape(law, whole) : law;
}

/** Where the numbers of states lie, with the probability of each range. */
export function rangesOfStates(states: NodeStates, shares: ArrayLike<number>, whole: boolean) {
  const ranges = states.labels.flatMap((_, state) => {
    const inside = states.inside?.[state];
    return inside
      ? rangesInside(inside, shares[state], whole)
      : [[...closedRange(states, state), shares[state]]];
  });
  return {
    lower: ranges.map(([from]) => from),
    upper: ranges.map(([, to]) => to),
    shares: ranges.map(([, , share]) => share),
  };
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

/** A single value with so much of the probability is the most frequent one, however close others lie. */
const STANDS_OUT = 0.1;
/** The numbers inside of states tell as much as so many draws, or more. */
const WORTH = 1000;

/** How close two of the numbers lie is chance, so the density is taken from many of them together. */
function withSmoothShape(law: Distribution, whole: boolean): Distribution {
  if (law.mass(law.mode) >= STANDS_OUT) return law;
  const { mode, entropy } = smoothShape(law.quantile);
  if (whole) return { ...law, mode: Math.round(mode) };
  let density: ((x: number) => number) | undefined;
  return {
    ...law,
    mode,
    entropy,
    logDensity(x) {
      density ??= densityCurve({ ...law, source: 'drawn', effective: WORTH });
      return Math.log(density(x));
    },
  };
}
