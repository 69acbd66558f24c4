import type { MixtureComponent } from '../../common/document/resultTypes';
import type { Variable } from '../document/networkModel';
import { parentsRead } from '../exact/expressionFactors';
import type { LinearNode } from '../exact/gaussian';
import { columnRunner } from '../expressions/columns';
import { stateNumbers } from '../expressions/stateNumbers';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { compileVariable } from '../expressions/variableTable';
import { type Degree, formulaDegree, valueDegree } from './affine';
import { constantValue, type Sampling } from './sampling';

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

/** Formulas read a number inside a state that is a range: it is not the same in all draws. */
export function readsRanges({ group }: Sampling, variable: Variable): boolean {
  const { table } = variable.node;
  if (table.kind !== 'expressions') return false;
  return [...parentsRead({ ...table, partitions: [] }, variable)].some((position) => {
    const { states } = group.variables[variable.parents[position]].node;
    return states?.lower?.some((lower, i) => states.upper![i] > lower);
  });
}

/** The states of some variables, for each of their combinations: the first changes slowest. */
export function combinationsOf({ group }: Sampling, variables: readonly number[]): Map<number, Float64Array> {
  const sizes = variables.map((index) => group.variables[index].node.states!.labels.length);
  const count = sizes.reduce((product, size) => product * size, 1);
  let inner = count;
  return new Map(
    variables.map((index, k) => {
      inner /= sizes[k];
      const step = inner;
      return [index, Float64Array.from({ length: count }, (_, i) => Math.floor(i / step) % sizes[k])];
    }),
  );
}

/** The results of a variable's expressions, for each combination of states and the values given of other parents. */
export function evaluated(
  sampling: Sampling,
  variable: Variable,
  states: ReadonlyMap<number, Float64Array>,
  rows: number,
  otherwise: (parent: number) => number,
): { expression: number; results: number[] }[] {
  const { group, setting } = sampling;
  const { node, parents } = variable;
  const { table } = node;
  if (table.kind !== 'expressions') throw new Error('Expressions were expected.');
  const positions = parents.map((parent) => {
    const source = group.variables[parent];
    const known = constantValue(sampling, source);
    return states.get(parent) ?? new Float64Array(rows).fill(known ?? otherwise(parent));
  });
  const inputs = parents.map((parent, k) => {
    const numbers = stateNumbers(group.variables[parent].node);
    return numbers ? positions[k].map((state) => numbers[state]) : positions[k];
  });
  const sizes = table.partitions.map(
    (position) => group.variables[parents[position]].node.states?.labels.length ?? 1,
  );
  const outs = table.expressions.map((expression) => {
    const { program } = compileVariable(group, variable, expression, setting, NOTHING_OUTSIDE);
    const columns = program.results.map(() => new Float64Array(rows));
    columnRunner(program)(inputs, columns, rows);
    return columns;
  });
  return Array.from({ length: rows }, (_, row) => {
    const expression = table.partitions.reduce(
      (at, position, k) => at * sizes[k] + positions[position][row],
      0,
    );
    return { expression, results: outs[expression].map((column) => column[row]) };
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
