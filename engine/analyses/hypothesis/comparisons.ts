import { standardNormalCdf } from '../../../common/laws/standardNormal';
import type { LargestChance, PairwiseComparison } from '../../../common/routes/hypothesisRouteTypes';
import { oddsFactor, pointFactor } from './bayesFactors';
import { type Belief, beliefFrom, curveOf, type Parameter } from './parameter';

interface ComparisonSettings {
  credibleLevel: number;
  /** Differences below this count as none. */
  margin?: number;
  /** The parameters are chances, so that their odds can be compared too. */
  chances?: boolean;
  /** They were learned apart, so their laws alone tell how they compare. */
  independent?: boolean;
}

/** Every pair of parameters: which is greater, and by how much. */
export function pairwiseComparisons(
  parameters: readonly Parameter[],
  settings: ComparisonSettings,
): PairwiseComparison[] {
  return parameters.flatMap((a, i) => parameters.slice(i + 1).map((b) => comparisonOf(a, b, settings)));
}

function comparisonOf(a: Parameter, b: Parameter, settings: ComparisonSettings): PairwiseComparison {
  const { credibleLevel, margin, chances, independent } = settings;
  const tail = (1 - credibleLevel) / 2;
  const difference = beliefFrom(combined(a, b, (x, y) => x - y));
  const prior = a.prior && b.prior && beliefFrom(combined(a.prior, b.prior, (x, y) => x - y));
  const { pGreater, pEqual } = independent ? apart(a, b) : together(difference.draws);
  const exact = independent && a.exact && b.exact;
  const effective = Math.min(a.effective, b.effective, difference.draws.length);
  const within = ({ draws }: Belief) => shareOf(draws, (value) => Math.abs(value) < margin!);
  const interval = ({ law: { quantile } }: Belief) => ({
    median: quantile(0.5),
    lo: quantile(tail),
    hi: quantile(1 - tail),
  });
  // An exact law may begin at 0 itself; draws that are 0 have no ratio.
  const positive = [a, b].every(
    ({ law, draws }) => law.quantile(0) >= 0 && draws.every((value) => value > 0),
  );
  const factors = {
    ...oddsFactor('bfGreater', pGreater, prior && together(prior.draws).pGreater, effective),
    ...pointFactor('bfDiffer', difference, prior),
  };
  const { lo, hi } = interval(difference);
  return {
    a: a.node,
    b: b.node,
    labelA: a.label,
    labelB: b.label,
    pGreater,
    ...(pEqual > 0 && { pEqual }),
    ...(exact ? { exact } : { pGreaterSe: Math.sqrt((pGreater * (1 - pGreater)) / effective) }),
    // No draw on one side: how the difference goes on there.
    ...(!exact && (pGreater === 0 || pGreater === 1) && { pGreaterTail: normalTail(difference) }),
    difference: {
      mean: a.law.mean - b.law.mean,
      lo,
      hi,
      density: curveOf(difference.law, difference.density),
    },
    ...(margin !== undefined && {
      delta: margin,
      pEquivalent: within(difference),
      ...oddsFactor('bfEquivalent', within(difference), prior && within(prior), effective),
    }),
    ...(positive && { ratio: interval(beliefFrom(combined(a, b, (x, y) => x / y))) }),
    ...(positive &&
      chances && { oddsRatio: interval(beliefFrom(combined(a, b, (x, y) => x / (1 - x) / (y / (1 - y))))) }),
    ...factors,
  };
}

function combined(a: Pick<Belief, 'draws'>, b: Pick<Belief, 'draws'>, of: (x: number, y: number) => number) {
  return a.draws.map((x, i) => of(x, b.draws[i]));
}

function together(difference: Float64Array) {
  return {
    pGreater: shareOf(difference, (value) => value > 0),
    pEqual: shareOf(difference, (value) => value === 0),
  };
}

/** From the law of one at every draw of the other, which uses all pairs of their draws. */
function apart(a: Parameter, b: Parameter) {
  let [greater, equal] = [0, 0];
  for (const x of a.draws) {
    const upTo = b.law.cdf(x);
    const below = a.whole && b.whole ? b.law.cdf(x - 1) : upTo;
    greater += below;
    equal += upTo - below;
  }
  return { pGreater: greater / a.draws.length, pEqual: equal / a.draws.length };
}

function normalTail({ law: { mean, variance } }: Belief) {
  return standardNormalCdf(mean / Math.sqrt(variance));
}

export function shareOf(draws: Float64Array, holds: (value: number) => boolean): number {
  let count = 0;
  for (const value of draws) if (holds(value)) count++;
  return count / draws.length;
}

/** How likely each parameter is the largest, and which place it takes on average. */
export function largestOf(parameters: readonly Parameter[]): LargestChance[] {
  const places = (beliefs: readonly Pick<Belief, 'draws'>[]) => {
    const { length } = beliefs[0].draws;
    const first = beliefs.map(() => 0);
    const ranks = beliefs.map(() => 0);
    for (let i = 0; i < length; i++) {
      const above = beliefs.map(({ draws }) => beliefs.filter((other) => other.draws[i] > draws[i]).length);
      const best = above.filter((count) => count === 0).length;
      above.forEach((count, k) => {
        ranks[k] += (1 + count) / length;
        if (count === 0) first[k] += 1 / best / length;
      });
    }
    return { first, ranks };
  };
  const { first, ranks } = places(parameters);
  const priors = parameters.flatMap(({ prior }) => prior ?? []);
  const before = priors.length === parameters.length ? places(priors).first : undefined;
  return parameters.map(({ node, label, effective }, k) => ({
    node,
    label,
    p: first[k],
    expectedRank: ranks[k],
    ...oddsFactor('bf', first[k], before?.[k], Math.min(parameters[0].draws.length, effective)),
  }));
}
