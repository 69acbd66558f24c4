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
const MOST_ROUNDS = 2000;
/** A class this narrow has closed in on values that are alike, where the likelihood has no end. */
const NARROWEST = 0.01;

/** The classes that make the values likeliest. */
export function mixtureClassical(spec: DistributionFitSpec, stop: Stop = neverStop): ClassicalFitRecord {
  const { count, shared } = mixtureClasses(spec);
  const values = Float64Array.from(spec.rows, ({ value }) => value).sort();
  const least = NARROWEST * deviationOf(values);
  const found = CUTS.flatMap(
    (cut) => climbed(values, cutAt(values, count, cut), { shared, least, stop }) ?? [],
  );
  if (!found.length)
    throw new Refusal(
      `The values do not part into ${count} classes: the likeliest ones close in on values that are alike.`,
    );
  const { classes, logLik } = found.reduce((a, b) => (b.logLik > a.logLik ? b : a));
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

function cutAt(sorted: Float64Array, count: number, cut: number): Classes {
  const end = (k: number) => Math.round(sorted.length * (k / count) ** cut);
  const parts = Array.from({ length: count }, (_, k) =>
    sorted.subarray(end(k), Math.max(end(k) + 2, end(k + 1))),
  );
  return {
    weights: parts.map(({ length }) => length / sorted.length),
    means: parts.map(meanOf),
    sigmas: parts.map((part) => deviationOf(part) || deviationOf(sorted) / count),
  };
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
function climbed(
  values: Float64Array,
  start: Classes,
  { shared, least, stop }: { shared: boolean; least: number; stop: Stop },
): { classes: Classes; logLik: number } | undefined {
  const count = start.weights.length;
  const parts = new Float64Array(count);
  let classes = start;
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
