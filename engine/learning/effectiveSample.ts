import type { LearnedNode } from '../../common/document/resultTypes';

/** Figures of fewer independent draws are unreliable. */
const ENOUGH = 100;

type Summary = NonNullable<LearnedNode['summary']>;

/** What a record says of how many independent draws the figures rest on, `sizes` by node id. */
export function effectiveSample(
  sizes: ReadonlyMap<string, number>,
  count: number,
): Pick<
  Summary,
  'effectiveSampleSize' | 'nodeEffectiveSampleSize' | 'lowEffectiveSample' | 'lowEffectiveSampleWhy'
> {
  const low = [...sizes].filter(([, size]) => size < ENOUGH).map(([node]) => node);
  return {
    effectiveSampleSize: Math.min(count, ...new Set(sizes.values())),
    ...(sizes.size && { nodeEffectiveSampleSize: Object.fromEntries(sizes) }),
    ...(low.length && {
      lowEffectiveSample: low,
      lowEffectiveSampleWhy:
        'A few draws carry nearly all of the weight. Calculate with more particles, or give the parameters narrower priors.',
    }),
  };
}

/** How many independent draws there are at most among weighted ones of a continuous parameter: equal ones count once. */
export function differentDraws(column: Float64Array, weights?: ArrayLike<number>): number {
  const shares = new Map<number, number>();
  let sum = 0;
  column.forEach((value, i) => {
    const weight = weights?.[i] ?? 1;
    sum += weight;
    shares.set(value, (shares.get(value) ?? 0) + weight);
  });
  let squares = 0;
  for (const share of shares.values()) squares += share ** 2;
  return sum ** 2 / squares;
}
