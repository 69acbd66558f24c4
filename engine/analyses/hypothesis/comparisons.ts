/*
 * Compares parameters with each other: how probably one exceeds another, by how much, and which is
 * the largest. Each pair goes through `pairOf` twice where priors exist, once for the learned
 * beliefs and once for the priors, and the two sets of odds together give the Bayes factors.
 * Parameters learned apart are compared by their laws where these are smooth; otherwise shares of
 * draws are counted. Draws are matched by index, so all parameters must come from equally long,
 * aligned samples. `largestOf` takes the finished pairs as input, so `pairwiseComparisons` has to
 * run first.
 */
import type { ExactForm, MixtureComponent } from '../../../common/document/resultTypes';
import { standardNormalCdf, standardNormalMass } from '../../../common/laws/standardNormal';
import type { Distribution } from '../../../common/results/distribution';
import { exactDistribution } from '../../../common/results/exactForm';
import type { LargestChance, PairwiseComparison } from '../../../common/routes/hypothesisRouteTypes';
import {
  areSmooth,
  compared,
  differenceBelow,
  greatestOf,
  logAgreement,
  nearness,
} from '../../results/compared';
import { type Odds, oddsFactor, oddsOf, pointFactor } from './bayesFactors';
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
  // Each pair appears once, with the earlier parameter as `a`: three parameters give ab, ac and
  // bc.
  return parameters.flatMap((a, i) => parameters.slice(i + 1).map((b) => comparisonOf(a, b, settings)));
}

function comparisonOf(a: Parameter, b: Parameter, settings: ComparisonSettings): PairwiseComparison {
  const { credibleLevel, margin, chances, independent } = settings;
  // The chance left out on each side: 0.025 for a level of 0.95.
  const tail = (1 - credibleLevel) / 2;
  const { difference, near, logSame, ...after } = pairOf(a, b, independent);
  // Both need a prior; with one missing there are no prior odds to set against the learned ones.
  const before = a.prior && b.prior && pairOf(a.prior, b.prior, independent);
  const exact = independent && a.exact && b.exact;
  // The weakest of the three sample sizes sets the precision claimed for the pair.
  const effective = Math.min(a.effective, b.effective, difference.draws.length);
  const interval = ({ law: { quantile } }: Belief) => ({
    median: quantile(0.5),
    lo: quantile(tail),
    hi: quantile(1 - tail),
  });
  // An exact law may begin at 0 itself; draws that are 0 have no ratio.
  const positive = [a, b].every(
    ({ law, draws }) => law.quantile(0) >= 0 && draws.every((value) => value > 0),
  );
  const { greater, equal } = after;
  const ends = interval(difference);
  const isExact = exact && after.isKnown;
  // The ends read from the draws are final unless the laws are known; then they serve as starting
  // points for the exact quantiles.
  const [lo, hi] = [ends.lo, ends.hi].map((end, i) =>
    isExact ? differenceQuantile([a.law, b.law], i ? 1 - tail : tail, end, ends.hi - ends.lo) : end,
  );
  const within = margin === undefined ? undefined : near(margin);
  // Optional fields are left out rather than set to undefined or 0, so readers have to supply
  // defaults, such as 0 for `pEqual`. The standard error is that of a share: 0.9 from 400
  // effective draws gives √(0.09 / 400) = 0.015. It becomes 0 when every draw falls on one side,
  // which is where the normal tail is added.
  return {
    a: a.node,
    b: b.node,
    labelA: a.label,
    labelB: b.label,
    pGreater: greater,
    ...(equal > 0 && { pEqual: equal }),
    ...(exact ? { exact } : { pGreaterSe: Math.sqrt((greater * (1 - greater)) / effective) }),
    // No draw on one side: how the difference goes on there.
    ...(!exact && (greater === 0 || greater === 1) && { pGreaterTail: normalTail(difference) }),
    difference: {
      ...{ mean: a.law.mean - b.law.mean, lo, hi },
      density: curveOf(difference, { whole: a.law.discrete && b.law.discrete, effective }),
      exact: !!isExact,
    },
    ...(within && {
      delta: margin,
      pEquivalent: within.yes,
      ...(!after.isKnown &&
        (!within.yes || !within.no) && { pEquivalentTail: normalShare(difference, margin!) }),
      ...oddsFactor('bfEquivalent', within, before?.near(margin!), after.isKnown ? Infinity : effective),
    }),
    ...(positive && { ratio: { ...interval(beliefFrom(combined(a, b, (x, y) => x / y))), exact: false } }),
    ...(positive &&
      chances && {
        oddsRatio: {
          ...interval(beliefFrom(combined(a, b, (x, y) => x / (1 - x) / (y / (1 - y))))),
          exact: false,
        },
      }),
    ...oddsFactor(
      'bfGreater',
      greaterOdds(after),
      before && greaterOdds(before),
      exact ? Infinity : effective,
    ),
    ...pointFactor('bfDiffer', logSame, before?.logSame, { exact: exact && before?.isKnown }),
  };
}

function greaterOdds({ greater, less, equal }: Pick<Pair, 'greater' | 'less' | 'equal'>): Odds {
  // A tie counts against "greater", so both sides together still cover every case.
  return { yes: greater, no: less + equal };
}

interface Pair {
  greater: number;
  less: number;
  equal: number;
  difference: Belief;
  /** Whether they are less than a margin apart. */
  near(margin: number): Odds;
  /** The logarithm of the density of their difference at 0. */
  logSame: number;
  /** All this follows from their laws, not from draws. */
  isKnown: boolean;
}

function pairOf(a: Belief, b: Belief, independent = false): Pair {
  // Built from draws even when the laws are known, because the density curve and the first guess
  // at the interval need it.
  const difference = beliefFrom(combined(a, b, (x, y) => x - y));
  const laws = [a.law, b.law];
  const isKnown = independent && areSmooth(laws);
  const share = (holds: (value: number) => boolean) => shareOf(difference.draws, holds);
  return {
    ...(independent
      ? compared(a.law, b.law)
      : {
          greater: share((value) => value > 0),
          less: share((value) => value < 0),
          equal: share((value) => value === 0),
        }),
    difference,
    // On draws the bound is strict: a difference of exactly the margin is not near.
    near: (margin) =>
      isKnown ? nearness(a.law, b.law, margin) : oddsOf(share((value) => Math.abs(value) < margin)),
    logSame: independent ? logAgreement(laws) : logDifference(a, b, difference),
    isKnown,
  };
}

/** The logarithm of the density at 0 of the difference of two quantities of one network. */
function logDifference(a: Belief, b: Belief, difference: Belief): number {
  const [first, second] = [a, b].map(({ form }) => normalParts(form));
  // Equal weights, one by one, are taken as the sign that both mixtures run over the same spreads,
  // so that component i of one belongs to component i of the other.
  const isShared =
    first?.length === second?.length && first?.every(({ weight }, i) => weight === second![i].weight);
  if (!first || !second || !isShared) return difference.law.logDensity(0);
  // Coefficients of one regression are jointly normal for each spread of what is left over.
  const shared = (a.law.variance + b.law.variance - difference.law.variance) / 2;
  // The variance of a difference is the sum of both less twice the covariance. With variances 4
  // and 9 and a difference of variance 7, the covariance is 3 and the correlation 3 / 6 = 0.5.
  const correlation = shared / Math.sqrt(a.law.variance * b.law.variance);
  const components = first.map(({ params: [mean, variance], weight }, i) => {
    const [other, own] = second[i].params;
    return {
      family: 'Normal',
      params: [mean - other, variance + own - 2 * correlation * Math.sqrt(variance * own)],
      weight,
    };
  });
  return exactDistribution({ kind: 'mixture', components }).logDensity(0);
}

/**
 * Undefined unless every component is an untruncated normal, since the formula for the difference
 * holds for those alone.
 */
function normalParts(form: ExactForm | undefined): MixtureComponent[] | undefined {
  const components = form?.kind === 'mixture' ? form.components : [];
  return components.length && components.every(({ family, truncation }) => family === 'Normal' && !truncation)
    ? components
    : undefined;
}

function combined(a: Pick<Belief, 'draws'>, b: Pick<Belief, 'draws'>, of: (x: number, y: number) => number) {
  // Draw i of one is paired with draw i of the other, which keeps any dependence between them.
  return a.draws.map((x, i) => of(x, b.draws[i]));
}

function normalTail({ law: { mean, variance } }: Belief) {
  // The chance that a normal law with this mean and variance lies above 0: mean −4 and variance 1
  // give about 0.00003, where counting draws may give 0.
  return standardNormalCdf(mean / Math.sqrt(variance));
}

function normalShare({ law: { mean, variance } }: Belief, margin: number) {
  const [from, to] = [-margin, margin].map((end) => (end - mean) / Math.sqrt(variance));
  return standardNormalMass(from, to);
}

/** The value below which a − b lies with this chance: two steps lead there from near it. */
function differenceQuantile([a, b]: Distribution[], share: number, near: number, width: number): number {
  // Positive when x lies too high, negative when too low.
  const missOf = (x: number) => differenceBelow(a, b, x) - share;
  let [last, x] = [near + 0.01 * width, near];
  let before = missOf(last);
  for (let step = 0; step < 2; step++) {
    const miss = missOf(x);
    // Equal misses would divide by 0 below. This also ends the search when the interval has no
    // width, as both starting points then coincide.
    if (miss === before) return x;
    // A secant step: misses of 0.004 at 2.05 and 0.002 at 2 lead to 1.95, where the line through
    // both reaches 0.
    [last, x, before] = [x, x - (miss * (x - last)) / (miss - before), miss];
  }
  return x;
}

export function shareOf(draws: Float64Array, holds: (value: number) => boolean): number {
  let count = 0;
  for (const value of draws) if (holds(value)) count++;
  return count / draws.length;
}

/** How likely each parameter is the largest, and which place it takes on average. */
export function largestOf(
  parameters: readonly Parameter[],
  pairwise: readonly PairwiseComparison[],
  independent?: boolean,
): LargestChance[] {
  const priors = parameters.flatMap(({ prior }) => prior ?? []);
  // Parameters without a prior dropped out above, so equal lengths mean that all have one;
  // otherwise the indices would not match.
  const before = priors.length === parameters.length ? shares(priors, independent) : undefined;
  const exact = independent && areSmooth(parameters.map(({ law }) => law));
  const after = shares(parameters, independent);
  return parameters.map(({ node, label, effective }, k) => ({
    node,
    label,
    p: after[k],
    ...(exact && { exact }),
    // One place for each that is greater.
    expectedRank: pairwise.reduce((rank, { a, b, pGreater, pEqual = 0 }) => {
      // Starting from place 1, chances of 0.9 and 0.8 to exceed two others give 1 + 0.1 + 0.2 =
      // 1.3. Ties do not cost a place.
      if (a === node) return rank + 1 - pGreater - pEqual;
      return b === node ? rank + pGreater : rank;
    }, 1),
    ...oddsFactor(
      'bf',
      { yes: after[k], no: exact ? sumOfOthers(after, k) : 1 - after[k] },
      before && oddsOf(before[k]),
      exact ? Infinity : Math.min(parameters[0].draws.length, effective),
    ),
  }));
}

function sumOfOthers(all: readonly number[], own: number) {
  // Keeps tiny remainders: a share that rounds to 1 would leave 0 in 1 − share, while the other
  // shares may still add up to 1e-20.
  return all.reduce((sum, share, i) => (i === own ? sum : sum + share), 0);
}

/** How likely each is the largest. */
function shares(beliefs: readonly Belief[], independent?: boolean): number[] {
  const laws = beliefs.map(({ law }) => law);
  if (independent && areSmooth(laws)) return greatestOf(laws);
  const { length } = beliefs[0].draws;
  const first = beliefs.map(() => 0);
  for (let i = 0; i < length; i++) {
    const most = beliefs.reduce((greatest, { draws }) => Math.max(greatest, draws[i]), -Infinity);
    const best = beliefs.flatMap(({ draws }, k) => (draws[i] === most ? k : []));
    // A tie splits the draw evenly: two equal leaders among 1000 draws get 0.0005 each, so the
    // shares still sum to 1.
    for (const k of best) first[k] += 1 / best.length / length;
  }
  return first;
}
