import type { PairwiseComparison, ParameterFigures } from '../../../common/routes/hypothesisRouteTypes';

/** What is shown of the difference of two quantities. */
export type PairDifference = Pick<
  PairwiseComparison,
  'a' | 'b' | 'labelA' | 'labelB' | 'pGreater' | 'pEqual' | 'difference' | 'delta'
>;

/** How likely `a` is greater than `b`; ties count for neither. Nothing for a pair that was not compared. */
export function probabilityGreater(
  pairs: readonly PairDifference[],
  a: string,
  b: string,
): number | undefined {
  return differenceOf(pairs, a, b)?.pGreater;
}

/** The pair as `a` − `b`, however it is stored. */
export function differenceOf(
  pairs: readonly PairDifference[],
  a: string,
  b: string,
): PairDifference | undefined {
  const stored = pairs.find((pair) => pair.a === a && pair.b === b);
  if (stored) return stored;
  const other = pairs.find((pair) => pair.a === b && pair.b === a);
  return other && flipPairwise(other);
}

/** The pair seen from the other side. */
function flipPairwise({
  a,
  b,
  labelA,
  labelB,
  pGreater,
  pEqual,
  difference,
  delta,
}: PairDifference): PairDifference {
  const { mean, lo, hi, density } = difference;
  return {
    a: b,
    b: a,
    labelA: labelB,
    labelB: labelA,
    pGreater: probabilityLess({ pGreater, pEqual }),
    pEqual,
    difference: {
      mean: -mean,
      lo: -hi,
      hi: -lo,
      density: density && {
        ...density,
        x: density.x.map((x) => -x).reverse(),
        y: density.y.toReversed(),
        ...(density.points && {
          points: density.points.map(([x, p]): [number, number] => [-x, p]).reverse(),
        }),
      },
    },
    delta,
  };
}

/** How likely the second of a pair is greater. */
export function probabilityLess({
  pGreater,
  pEqual = 0,
}: Pick<PairwiseComparison, 'pGreater' | 'pEqual'>): number {
  return Math.max(0, 1 - pGreater - pEqual);
}

/** Neighbours in the ranking by their means, each pair as larger − smaller. */
export function adjacentPairDifferences(
  parameters: readonly Pick<ParameterFigures, 'node' | 'mean'>[],
  pairs: readonly PairDifference[],
): PairDifference[] {
  const ranked = parameters.toSorted((a, b) => b.mean - a.mean);
  return ranked.slice(1).flatMap(({ node }, i) => differenceOf(pairs, ranked[i].node, node) ?? []);
}
