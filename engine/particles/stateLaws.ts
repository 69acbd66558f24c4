import { type Formula, formulaNames } from '../../common/expressions/formula';
import type { Variable } from '../document/networkModel';
import { formulasOf } from '../document/nodeExpression';
import { parentsRead } from '../exact/expressionFactors';
import { columnRunner } from '../expressions/columns';
import { stateNumbers } from '../expressions/stateNumbers';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { compileVariable } from '../expressions/variableTable';
import { formulaDegree } from './affine';
import { constantValue, type Sampling } from './sampling';

/** Combinations of states that numbers may depend on, where something is calculated for each. */
export const MOST_COMBINATIONS = 512;

/** Something that depends on combinations of states of discrete variables. */
export interface Dependent {
  upon: number[];
  /** Where there are several: the variable that stands for their combination, behind all others. */
  choice?: number;
  /** How likely each combination makes what is known, and what was taken out of it, as a logarithm. */
  likelihood?: Float64Array;
  offset?: number;
}

/** Likelihoods from their logarithms, the highest being 1. */
export function likelihoodOf(logarithms: Float64Array): Required<Pick<Dependent, 'likelihood' | 'offset'>> {
  const offset = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
  return { offset, likelihood: logarithms.map((each) => Math.exp(each - offset) || 0) };
}

/**
 * A law on the number line that is fixed by the states above it, and by constants; with `others` also a single number or
 * a sum of multiples of these.
 */
export function isLawOfStates(
  sampling: Sampling,
  variable: Variable,
  others?: ReadonlyMap<number, unknown>,
): boolean {
  const { node, copies, index, names, parents } = variable;
  const { table } = node;
  if (node.states || copies || sampling.feeds.has(index) || table.kind !== 'expressions') return false;
  if (readsRanges(sampling, variable)) return false;
  const { variables } = sampling.group;
  const numbers = new Set(
    uncertainParents(sampling, variable).filter((parent) => !variables[parent].node.states),
  );
  const isClosed = (parent: number) => others?.has(parent) && variables[parent].node.type === node.type;
  if (![...numbers].every(isClosed)) return false;
  const readsNumber = (formula: Formula) =>
    formulaNames(formula).some((name) => numbers.has(parents[names.get(name) ?? -1]));
  return table.expressions.every((expression) => {
    if (expression.kind === 'law') return !formulasOf(expression).some(readsNumber);
    if (expression.kind !== 'value' || !others) return false;
    const degreeOf = (name: string) => (numbers.has(parents[names.get(name) ?? -1]) ? 1 : 0);
    return formulaDegree(expression.formula, degreeOf, numbers.size ? 1 : 0) < 2;
  });
}

export function uncertainParents(sampling: Sampling, { parents }: Variable): number[] {
  const { variables } = sampling.group;
  return [...new Set(parents)].filter((parent) => constantValue(sampling, variables[parent]) === undefined);
}

export function combinationCount({ group }: Sampling, upon: number[]) {
  return upon.reduce((product, parent) => product * group.variables[parent].node.states!.labels.length, 1);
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
