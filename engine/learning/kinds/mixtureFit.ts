import type { DistributionFitSpec } from '../../../common/document/learningTypes';
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { deviationOf, meanOf } from '../../numeric/moments';
import { inverse } from '../../numeric/optimise';
import { Refusal } from '../../work/refusal';
import { neverStop, type Stop } from '../../work/stop';
import { waldTerm } from '../classicalTerms';
import { digits } from '../normalChain';
import type { FittedLaw } from './kindRules';
import { mixtureClasses } from './normalMixture';

interface Classes {
  weights: number[];
  means: number[];
  /** One for each class, also where they share it. */
  sigmas: number[];
}

/** Ways to cut the sorted values into first classes: even shares, and more in the first or the last. */
const CUTS = [1, 0.5, 2];
/** So many values, evenly taken, show where the classes lie. */
const SHOWING = 2000;
const MOST_ROUNDS = 2000;
/** A class this narrow has closed in on values that are alike, where the likelihood has no end. */
const NARROWEST = 0.01;

/** The classes that make the values likeliest. */
export function mixtureClassical(spec: DistributionFitSpec, stop: Stop = neverStop): ClassicalFitRecord {
  const { count, shared } = mixtureClasses(spec);
  const values = Float64Array.from(spec.rows, ({ value }) => value).sort();
  const climb: Climb = { shared, least: NARROWEST * deviationOf(values), stop };
  const every = values.length / Math.min(values.length, SHOWING);
  const showing = Float64Array.from(
    { length: values.length / every },
    (_, i) => values[Math.floor(i * every)],
  );
  const likely = likeliestClasses(showing, count, climb);
  const found = likely && (every > 1 ? climbed(values, likely.classes, climb) : likely);
  if (!found)
    throw new Refusal(
      `The values do not part into ${count} classes: the likeliest ones close in on values that are alike.`,
    );
  const { classes, logLik } = found;
  const { weights, means, sigmas } = classes;
  const errors = errorsOf(values, classes, shared);
  const free = 2 * count - 1 + (shared ? 1 : count);
  return {
    method: 'maximum likelihood, by expectation and maximisation',
    failures: [],
    terms: [
      ...weights.map((estimate, k) => waldTerm({ id: `weight_${k + 1}`, estimate, se: errors.weights[k] })),
      ...means.map((estimate, k) => waldTerm({ id: `mu_${k + 1}`, estimate, se: errors.means[k] })),
      ...(shared ? sigmas.slice(0, 1) : sigmas).map((estimate, k) =>
        waldTerm({
          ...{ id: shared ? 'sigma' : `sigma_${k + 1}`, estimate, se: errors.sigmas[k] },
          positive: true,
        }),
      ),
    ],
    fitStats: { logLik, aic: 2 * free - 2 * logLik, nUsed: values.length },
  };
}

/** The classes with the estimates written in. */
export function mixtureLaw(spec: DistributionFitSpec, estimate: (id: string) => number): FittedLaw {
  const { count, shared } = mixtureClasses(spec);
  const classes = Array.from({ length: count }, (_, k) => k + 1);
  return {
    id: 'value',
    name: 'Value',
    groups: classes.map((k) => `class ${k}`),
    chances: classes.map((k) => estimate(`weight_${k}`)),
    laws: classes.map(
      (k) => `Normal(${estimate(`mu_${k}`)}, ${digits(estimate(shared ? 'sigma' : `sigma_${k}`) ** 2)})`,
    ),
  };
}

/** How classes are climbed to. */
interface Climb {
  /** They have one spread. */
  shared: boolean;
  least: number;
  stop: Stop;
}

interface Climbed {
  classes: Classes;
  logLik: number;
}

/**
 * The likelihood has lesser peaks: it is climbed from several cuts, and from the best classes that are one fewer, with
 * each of them parted in turn.
 */
function likeliestClasses(sorted: Float64Array, count: number, climb: Climb): Climbed | undefined {
  const { classes: fewer } = (count > 2 && likeliestClasses(sorted, count - 1, climb)) || {};
  const ends = CUTS.map((cut) =>
    Array.from({ length: count + 1 }, (_, k) => Math.round(sorted.length * (k / count) ** cut)),
  );
  const starts = [
    ...[...ends, closestCut(sorted, count)].map((each) => classesBetween(sorted, each)),
    ...(fewer?.means.map((_, k) => parted(fewer, k)) ?? []),
  ];
  return starts
    .flatMap((start) => climbed(sorted, start, climb) ?? [])
    .reduce<Climbed | undefined>(
      (best, each) => (best && best.logLik >= each.logLik ? best : each),
      undefined,
    );
}

function classesBetween(sorted: Float64Array, ends: readonly number[]): Classes {
  const count = ends.length - 1;
  const parts = Array.from({ length: count }, (_, k) =>
    sorted.subarray(ends[k], Math.max(ends[k] + 2, ends[k + 1])),
  );
  return {
    weights: parts.map(({ length }) => length / sorted.length),
    means: parts.map(meanOf),
    sigmas: parts.map((part) => deviationOf(part) || deviationOf(sorted) / count),
  };
}

/** The cut whose classes hold the values closest together: the least squares within them. */
function closestCut(sorted: Float64Array, count: number): number[] {
  const { length } = sorted;
  const middle = meanOf(sorted);
  const [sums, squares] = [new Float64Array(length + 1), new Float64Array(length + 1)];
  sorted.forEach((value, i) => {
    sums[i + 1] = sums[i] + value - middle;
    squares[i + 1] = squares[i] + (value - middle) ** 2;
  });
  const within = (from: number, to: number) =>
    squares[to] - squares[from] - (sums[to] - sums[from]) ** 2 / (to - from);
  // The least of so many classes up to each value, and where the last of them begins.
  let least = Float64Array.from({ length: length + 1 }, (_, to) => (to ? within(0, to) : 0));
  const begins: Int32Array[] = [];
  for (let classes = 2; classes <= count; classes++) {
    const begin = new Int32Array(length + 1);
    const next = new Float64Array(length + 1).fill(Infinity);
    for (let to = classes; to <= length; to++)
      for (let from = classes - 1; from < to; from++) {
        const sum = least[from] + within(from, to);
        if (sum < next[to]) [next[to], begin[to]] = [sum, from];
      }
    least = next;
    begins.push(begin);
  }
  const ends = [length];
  for (const begin of begins.reverse()) ends.unshift(begin[ends[0]]);
  return [0, ...ends];
}

function parted({ weights, means, sigmas }: Classes, which: number): Classes {
  const split = (each: readonly number[], ...pair: number[]) => each.toSpliced(which, 1, ...pair);
  const [weight, mean, sigma] = [weights[which] / 2, means[which], sigmas[which]];
  return {
    weights: split(weights, weight, weight),
    means: split(means, mean - sigma, mean + sigma),
    sigmas: split(sigmas, sigma / 2, sigma / 2),
  };
}

/** With one spread for all classes where they share it: a start that fits better than any such could not be climbed from. */
function withSpread({ weights, means, sigmas }: Classes, shared: boolean): Classes {
  if (!shared) return { weights, means, sigmas };
  const common = Math.sqrt(sigmas.reduce((sum, sigma, k) => sum + weights[k] * sigma ** 2, 0));
  return { weights, means, sigmas: sigmas.map(() => common) };
}

/** Writes how much of the value belongs to each class; answers the density there. */
function partsOf(value: number, { weights, means, sigmas }: Classes, parts: Float64Array): number {
  let sum = 0;
  for (let k = 0; k < parts.length; k++) {
    parts[k] =
      (weights[k] / (sigmas[k] * Math.sqrt(2 * Math.PI))) *
      Math.exp(-0.5 * ((value - means[k]) / sigmas[k]) ** 2);
    sum += parts[k];
  }
  for (let k = 0; k < parts.length; k++) parts[k] /= sum;
  return sum;
}

/** Shares out the values among the classes, then fits the classes to them, until nothing is won any more. */
function climbed(values: Float64Array, start: Classes, { shared, least, stop }: Climb): Climbed | undefined {
  const count = start.weights.length;
  const parts = new Float64Array(count);
  let classes = withSpread(start, shared);
  let before = -Infinity;
  for (let round = 0; round < MOST_ROUNDS; round++) {
    stop.check();
    const [sums, first, second] = [0, 0, 0].map(() => new Float64Array(count));
    let logLik = 0;
    for (const value of values) {
      logLik += Math.log(partsOf(value, classes, parts));
      for (let k = 0; k < count; k++) {
        const off = value - classes.means[k];
        sums[k] += parts[k];
        first[k] += parts[k] * off;
        second[k] += parts[k] * off * off;
      }
    }
    if (!Number.isFinite(logLik)) return undefined;
    if (logLik - before < 1e-9 * values.length) return { classes: inOrder(classes), logLik };
    before = logLik;
    const squares = Array.from(second, (square, k) => square - first[k] ** 2 / sums[k]);
    const all = Math.sqrt(squares.reduce((sum, each) => sum + each, 0) / values.length);
    classes = {
      weights: Array.from(sums, (sum) => sum / values.length),
      means: classes.means.map((mean, k) => mean + first[k] / sums[k]),
      sigmas: squares.map((square, k) => (shared ? all : Math.sqrt(square / sums[k]))),
    };
    if (!classes.sigmas.every((sigma) => sigma > least)) return undefined;
  }
  return { classes: inOrder(classes), logLik: before };
}

/** By their means, as the network has them. */
function inOrder({ weights, means, sigmas }: Classes): Classes {
  const order = means.map((_, k) => k).sort((a, b) => means[a] - means[b]);
  const ordered = (each: number[]) => order.map((k) => each[k]);
  return { weights: ordered(weights), means: ordered(means), sigmas: ordered(sigmas) };
}

/** From how sharply the likelihood bends at the estimates. */
function errorsOf(values: Float64Array, { weights, means, sigmas }: Classes, shared: boolean) {
  const count = weights.length;
  const at = [...weights.slice(0, -1), ...means, ...(shared ? sigmas.slice(0, 1) : sigmas)];
  const size = at.length;
  const steps = at.map((_, i) => 1e-4 * (i < count - 1 ? Math.min(...weights) : Math.min(...sigmas)));
  const information = new Float64Array(size * size);
  at.forEach((value, i) => {
    const [above, below] = [1, -1].map((sign) =>
      slopesAt(values, at.with(i, value + sign * steps[i]), count, shared),
    );
    for (let j = 0; j < size; j++) {
      const bend = (below[j] - above[j]) / (4 * steps[i]);
      information[i * size + j] += bend;
      information[j * size + i] += bend;
    }
  });
  const covariance = inverse(information, size);
  const errorAt = (i: number) => Math.sqrt(covariance[i * size + i]);
  // The last share is what the others leave.
  let last = 0;
  for (let i = 0; i < count - 1; i++) for (let j = 0; j < count - 1; j++) last += covariance[i * size + j];
  return {
    weights: weights.map((_, k) => (k < count - 1 ? errorAt(k) : Math.sqrt(last))),
    means: means.map((_, k) => errorAt(count - 1 + k)),
    sigmas: sigmas.map((_, k) => errorAt(2 * count - 1 + (shared ? 0 : k))),
  };
}

/** How steeply the logarithm of the likelihood rises with each share but the last, each mean and each spread. */
function slopesAt(values: Float64Array, at: number[], count: number, shared: boolean): Float64Array {
  const others = at.slice(0, count - 1);
  const weights = [...others, 1 - others.reduce((sum, weight) => sum + weight, 0)];
  const means = at.slice(count - 1, 2 * count - 1);
  const sigmas = means.map((_, k) => at[2 * count - 1 + (shared ? 0 : k)]);
  const parts = new Float64Array(count);
  const slopes = new Float64Array(at.length);
  for (const value of values) {
    partsOf(value, { weights, means, sigmas }, parts);
    for (let k = 0; k < count; k++) {
      const off = (value - means[k]) / sigmas[k];
      if (k < count - 1) slopes[k] += parts[k] / weights[k] - parts[count - 1] / weights[count - 1];
      slopes[count - 1 + k] += (parts[k] * off) / sigmas[k];
      slopes[2 * count - 1 + (shared ? 0 : k)] += (parts[k] * (off * off - 1)) / sigmas[k];
    }
  }
  return slopes;
}
