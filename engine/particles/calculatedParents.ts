import type { GroupTask } from '../document/groupAnswer';
import type { CalculationGroup, Variable } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import type { ParentColumns } from '../expressions/variableColumns';
import { constantValue, type Sampling, samplingOf } from './sampling';
import { combinationsOf } from './stateLaws';

/** A table over so many cells is made in no time, and is still small for a clique. */
const MOST_CELLS = 50_000;

/**
 * Sampling in which nodes with states have tables also where they read numbers that only follow from other states, as the
 * outcome of a logistic regression reads its score: their chances are then computed, not drawn.
 */
export function samplingWithTables(task: Pick<GroupTask, 'group' | 'setting' | 'feeds'>): Sampling {
  const sampling = samplingOf(task);
  const { group, setting, known, feeds } = sampling;
  const isNumber = (index: number) => !group.variables[index].node.states;
  const readers = group.variables.filter(({ node, parents }) => node.states && parents.some(isNumber));
  if (!readers.length) return sampling;
  const made = kept.get(group) ?? new Map<string, CalculationGroup>();
  kept.set(group, made);
  // Cases that agree in these share the tables, and all that is made of them.
  const key = JSON.stringify([
    [...setting.constants].map(([node, constants]) => [node, ...constants]),
    [...feeds.keys()],
    known.map(({ set, value }, index) => (isNumber(index) ? (set ?? value) : set !== undefined)),
  ]);
  const tabled = made.get(key) ?? withTables(sampling, readers) ?? group;
  made.delete(key);
  made.set(key, tabled);
  if (made.size > KEPT) made.delete(made.keys().next().value!);
  return tabled === group ? sampling : samplingOf({ group: tabled, setting, feeds });
}

const kept = new WeakMap<CalculationGroup, Map<string, CalculationGroup>>();
const KEPT = 4;

function withTables(sampling: Sampling, readers: readonly Variable[]): CalculationGroup | undefined {
  const { group } = sampling;
  const tabled = new Map(
    readers.flatMap((variable): [number, Variable][] => {
      const made = tabledOutcome(sampling, variable);
      return made ? [[variable.index, made]] : [];
    }),
  );
  if (!tabled.size) return undefined;
  const variables = group.variables.map(
    (variable): Variable => ({ ...(tabled.get(variable.index) ?? variable), children: [] }),
  );
  for (const { index, parents } of variables)
    for (const parent of new Set(parents)) variables[parent].children.push(index);
  return { ...group, variables, asWritten: group };
}

function tabledOutcome(sampling: Sampling, variable: Variable): Variable | undefined {
  const { variables } = sampling.group;
  const { node, parents, copies, index } = variable;
  if (!node.states || copies || sampling.feeds.has(index) || readsLaws(variable)) return undefined;
  const origin = originOf(sampling, parents);
  if (!origin) return undefined;
  const { upon, between } = origin;
  const count = upon.reduce((product, each) => product * variables[each].node.states!.labels.length, 1);
  const labels = node.states.labels.length;
  if (count * labels > MOST_CELLS) return undefined;

  const columns: ParentColumns[] = [];
  for (const [each, states] of combinationsOf(sampling, upon)) columns[each] = { states, numbers: states };
  const parentsOf = (each: Variable) => each.parents.map((parent) => columns[parent]);
  for (const each of between) {
    const numbers = new Float64Array(count);
    const value = constantValue(sampling, variables[each]);
    if (value !== undefined) numbers.fill(value);
    else sampling.law(variables[each]).draw(numbers, numbers, parentsOf(variables[each]), count);
    columns[each] = { numbers };
  }
  const cells = new Float64Array(count * labels);
  for (let state = 0; state < labels; state++) {
    const chance = new Float64Array(count);
    const values = new Float64Array(count).fill(state);
    sampling.law(variable).addLogLikelihood(chance, values, parentsOf(variable), count);
    for (let i = 0; i < count; i++) cells[i * labels + state] = Math.exp(chance[i]);
  }
  // What has no value somewhere is counted among the draws.
  if (cells.some(Number.isNaN)) return undefined;
  const table = { kind: 'grid' as const, cells };
  return {
    ...variable,
    parents: upon,
    names: new Map(),
    node: { ...node, parents: upon.map((_, position) => position), table },
  };
}

/** The states from which numbers follow, and the numbers on the way, parents first; nothing where chance decides. */
function originOf(sampling: Sampling, parents: readonly number[]) {
  const { variables } = sampling.group;
  const found = new Set(parents);
  const upon: number[] = [];
  const between: number[] = [];
  for (const index of found) {
    const { node, copies, parents: own } = variables[index];
    const { states } = node;
    if (states) {
      // Of a range, formulas read a number that chance decides.
      if (states.lower?.some((lower, state) => lower < states.upper![state])) return undefined;
      upon.push(index);
      continue;
    }
    between.push(index);
    if (constantValue(sampling, variables[index]) !== undefined) continue;
    if (sampling.feeds.has(index) || readsLaws(variables[index])) return undefined;
    if (!copies && !sampling.law(variables[index]).determined) return undefined;
    for (const parent of own) found.add(parent);
  }
  const ascending = (a: number, b: number) => a - b;
  return { upon: upon.sort(ascending), between: between.sort(ascending) };
}
