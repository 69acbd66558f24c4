import type { MixtureComponent } from '../../common/document/resultTypes';
import type { Variable } from '../document/networkModel';
import type { LinearNode } from '../exact/gaussian';
import { type Degree, formulaDegree, valueDegree } from './affine';
import { constantValue, type Sampling } from './sampling';
import { isSummed } from './statedNumbers';
import { evaluated, readsRanges } from './stateLaws';

/**
 * Whether a variable is a sum of multiples of its parents on the number line, with normal noise of a fixed size or none,
 * for each combination of the states above it.
 */
export function isLinear(sampling: Sampling, variable: Variable): boolean {
  const { group, feeds, known } = sampling;
  const { node, index, parents, names, copies } = variable;
  const { ranges, weights } = known[index];
  if (node.states || node.type !== 'ContinuousInterval' || feeds.has(index) || ranges || weights)
    return false;
  const degreeOf = (parent: number): Degree =>
    group.variables[parent].node.states || constantValue(sampling, group.variables[parent]) !== undefined
      ? 0
      : 1;
  // A number that is known by its states is no normal one any more.
  if (isSummed(sampling, index) || parents.some((parent) => isSummed(sampling, parent))) return false;
  if (copies) return !group.variables[parents[0]].node.states;
  const { table } = node;
  if (table.kind !== 'expressions') return false;
  if (readsRanges(sampling, variable)) return false;
  const byName = (name: string) => {
    const position = names.get(name);
    return position === undefined ? 0 : degreeOf(parents[position]);
  };
  const listed = node.parents.some((_, position) => degreeOf(parents[position])) ? 1 : 0;
  return table.expressions.every((expression) => {
    if (expression.kind === 'value') return valueDegree(variable, degreeOf) < 2;
    if (expression.kind !== 'law' || expression.law.name !== 'Normal' || expression.window) return false;
    const [mean, variance] = expression.parameters.map((part) => formulaDegree(part, byName, listed));
    return mean < 2 && variance === 0;
  });
}

/** A linear variable in numbers; nothing when they make no law somewhere. `places`: positions of the part's nodes. */
export function linearNode(
  sampling: Sampling,
  variable: Variable,
  places: ReadonlyMap<number, number>,
  states: ReadonlyMap<number, Float64Array>,
  configurations: number,
): LinearNode | undefined {
  const { index, copies, node } = variable;
  const parents = [...new Set(variable.parents)].filter((parent) => places.has(parent));
  const observed = sampling.known[index].value;
  if (copies) {
    const known = constantValue(sampling, sampling.group.variables[variable.parents[0]]);
    return {
      parents: parents.map((parent) => places.get(parent)!),
      constant: new Float64Array(configurations).fill(known ?? 0),
      factors: parents.map(() => new Float64Array(configurations).fill(1)),
      variance: new Float64Array(configurations),
      observed,
    };
  }
  const { table } = node;
  const at = (single?: number) =>
    evaluated(sampling, variable, states, configurations, (parent) => Number(parent === single));
  const base = at();
  const constant = Float64Array.from(base, ({ results }) => results[0]);
  const noisy = (expression: number) =>
    table.kind === 'expressions' && table.expressions[expression].kind === 'law';
  const variance = Float64Array.from(base, ({ expression, results }) => (noisy(expression) ? results[1] : 0));
  const factors = parents.map((parent) =>
    Float64Array.from(at(parent), ({ results }, i) => results[0] - constant[i]),
  );
  const usable =
    base.every(({ expression }, i) => !noisy(expression) || variance[i] > 0) &&
    [constant, ...factors].every((column) => column.every(Number.isFinite));
  return usable
    ? { parents: parents.map((parent) => places.get(parent)!), constant, factors, variance, observed }
    : undefined;
}

/** From here on, laws that lie so close that one looks like both are joined. */
const MANY_COMPONENTS = 64;
/** In standard deviations. Laws further apart, and points, stay: one in their place would lie where nothing can. */
const WIDEST_GAP = 0.5;

/** A mixture of normal laws; equal ones count once. */
export function normalMixture(
  means: Float64Array,
  variances: Float64Array,
  weights: ArrayLike<number>,
): MixtureComponent[] {
  const scale = Math.max(...variances, ...means.map(Math.abs)) || 1;
  let parts = Array.from(means, (mean, i) => ({ mean, variance: variances[i], weight: weights[i] }))
    .filter(({ weight }) => weight > 0)
    .sort((a, b) => a.mean - b.mean || a.variance - b.variance);
  const join = (near: (a: Part, b: Part) => boolean) => {
    const kept: Part[] = [];
    for (const part of parts) {
      const last = kept[kept.length - 1];
      if (last && near(last, part)) kept[kept.length - 1] = joined(last, part);
      else kept.push(part);
    }
    parts = kept;
  };
  join(
    (a, b) =>
      Math.abs(a.mean - b.mean) <= 1e-12 * scale && Math.abs(a.variance - b.variance) <= 1e-12 * scale,
  );
  for (let gap = 0.01; parts.length > MANY_COMPONENTS && gap <= WIDEST_GAP; gap *= 1.5) {
    join(
      (a, b) =>
        a.variance > 0 &&
        b.variance > 0 &&
        b.mean - a.mean <= gap * Math.sqrt(Math.min(a.variance, b.variance)),
    );
  }
  return parts.map(({ mean, variance, weight }) =>
    variance > 0
      ? { family: 'Normal', params: [mean, variance], weight }
      : { family: 'Atom', params: [mean], weight },
  );
}

interface Part {
  mean: number;
  variance: number;
  weight: number;
}

/** One normal law with the mean and variance of two. */
function joined(a: Part, b: Part): Part {
  const weight = a.weight + b.weight;
  const [first, second] = [a.weight / weight, b.weight / weight];
  return {
    // Equal numbers stay what they are.
    mean: a.mean + second * (b.mean - a.mean),
    variance: first * a.variance + second * b.variance + first * second * (a.mean - b.mean) ** 2,
    weight,
  };
}
