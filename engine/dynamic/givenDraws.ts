import type { StepParticlePrior } from '../../common/routes/dynamicTypes';
import { valuesOf } from '../particles/sampling';
import type { Points } from './parameters';

/*
 * What another network hands to a run as draws is known from these few alone. However many particles carry them on,
 * a figure varies with them, and no comparison of the particles among themselves shows it.
 */

/** Which of the given draws some points were made of. */
export interface Origins {
  /** By point; equal draws count as one. */
  of: Int32Array;
  /** How many of the given draws are equal to it. */
  copies: Int32Array;
}

export type OriginsOf = (points: Points) => Origins;

/** `ids`: the nodes that are fixed for the run. */
export function originsOfDraws({ names, draws }: StepParticlePrior, ids: ReadonlySet<string>): OriginsOf {
  const kept = names.flatMap((id, place) => (ids.has(id) ? [place] : []));
  const places = new Map<string, number>();
  const copies: number[] = [];
  for (const draw of draws) {
    const text = kept.map((place) => draw[place]).join();
    const place = places.get(text) ?? places.size;
    places.set(text, place);
    copies[place] = (copies[place] ?? 0) + 1;
  }
  return (points) => {
    const columns = kept.map((place) => valuesOf(points.get(names[place])!));
    const of = Int32Array.from(
      columns[0],
      (_, i) => places.get(columns.map((column) => column[i]).join()) ?? 0,
    );
    return { of, copies: Int32Array.from(copies) };
  };
}

/**
 * The variance that a mean has because its values come from so few draws. Without `weights` the values are draws
 * themselves, whose own noise is left out.
 */
export function varianceFromOrigins(
  values: ArrayLike<number>,
  { of, copies }: Origins,
  weights?: ArrayLike<number>,
): number {
  const [count, shares, sums, squares] = Array.from({ length: 4 }, () => new Float64Array(copies.length));
  let mean = 0;
  for (let i = 0; i < values.length; i++) {
    const weight = weights ? weights[i] : 1 / values.length;
    count[of[i]]++;
    shares[of[i]] += weight;
    sums[of[i]] += weight * values[i];
    squares[of[i]] += weight * values[i] ** 2;
    mean += weight * values[i];
  }
  let variance = 0;
  for (let draw = 0; draw < copies.length; draw++) {
    if (!(shares[draw] > 0)) continue;
    const own = sums[draw] / shares[draw];
    const noise =
      weights || count[draw] < 2 ? 0 : (squares[draw] / shares[draw] - own ** 2) / (count[draw] - 1);
    variance += (shares[draw] ** 2 / copies[draw]) * ((own - mean) ** 2 - noise);
  }
  return Math.max(0, variance);
}
