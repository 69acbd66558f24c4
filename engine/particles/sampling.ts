import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import type { GroupTask } from '../document/groupAnswer';
import type { CalculationGroup, CaseSetting, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import type { BuilderRouting } from '../exact/builderColumns';
import { type ParentColumns, type VariableColumns, variableColumns } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import type { RandomKey } from '../numeric/random';
import type { Stop } from '../work/stop';
import { type Knowledge, knowledgeOf } from './knowledge';

/** What all draws of a group in one case have in common. */
export interface Sampling {
  group: CalculationGroup;
  setting: CaseSetting;
  feeds: GroupTask['feeds'];
  /** By variable. */
  known: Knowledge[];
  /** By variable: all the values that one stands for, of which `known` says the first. */
  held?: ReadonlyMap<number, Float64Array>;
  /** What a variable is given its parents. Not for those that earlier groups pass on, nor for builders. */
  law(variable: Variable): VariableColumns;
}

/** Draws of the variables of a group, some or all. Position i is the same joint draw in all columns. */
export interface Draws {
  count: number;
  /** By variable. */
  columns: ParentColumns[];
  /** Log-likelihood of the findings. */
  weight: Float64Array;
  /**
   * How far a draw lies outside of ranges that it should lie in, squared and in units of their tolerance. 0 inside.
   * It shows the way to ranges that no first draw reaches.
   */
  outside: Float64Array;
  /** The draw of earlier groups that each takes. */
  rows: Float64Array;
  /** Only weights are wanted: a variable that nothing else needs may be left undrawn. */
  weighing?: boolean;
  /** How units were counted and events summed, by variable. */
  built: Map<number, BuilderRouting>;
  /** For builders, which draw numbers of their own. Without `node` and `purpose`. */
  key: RandomKey;
  /** The seeds of these numbers, by the first variable that draws the same. */
  seeds: ReadonlyMap<number, readonly Float64Array[]>;
  stop: Stop;
}

export function samplingOf({
  group,
  setting,
  feeds,
}: Pick<GroupTask, 'group' | 'setting' | 'feeds'>): Sampling {
  const known = group.variables.map((variable) => knowledgeOf({ group, setting }, variable));
  const laws = lawsOf(group, setting);
  return {
    group,
    setting,
    feeds,
    known,
    law(variable) {
      let law = laws.get(variable.index);
      if (!law) laws.set(variable.index, (law = variableColumns(group, variable, setting, NOTHING_OUTSIDE)));
      return law;
    },
  };
}

/** Compiled variables are kept for further cases with the same constants. */
const kept = new WeakMap<CalculationGroup, { constants: string; laws: Map<number, VariableColumns> }>();

function lawsOf(group: CalculationGroup, setting: CaseSetting) {
  const constants = setting.constants.size
    ? JSON.stringify(group.variables.map(({ node }) => [...(setting.constants.get(nodeKey(node)) ?? [])]))
    : '';
  const found = kept.get(group);
  if (found?.constants === constants) return found.laws;
  const laws = new Map<number, VariableColumns>();
  kept.set(group, { constants, laws });
  return laws;
}

const places = new WeakMap<Variable, boolean>();

/** Whether formulas read a number inside the variable's states, which are ranges. */
export function readsPlace({ variables }: CalculationGroup, variable: Variable): boolean {
  const known = places.get(variable);
  if (known !== undefined) return known;
  const { states } = variable.node;
  const ranges = states?.lower?.some((lower, i) => states.upper![i] > lower);
  const read = !!ranges && variable.children.some((child) => readsNumbers(variables, variables[child]));
  places.set(variable, read);
  return read;
}

/** It calculates with its parents' numbers, in place of a table over their states. */
function readsNumbers(variables: Variable[], variable: Variable) {
  const { node, parents } = variable;
  if (node.table.kind === 'grid') return false;
  if (readsLaws(variable)) return true;
  const cells = parents.reduce(
    (product, parent) => product * (variables[parent].node.states?.labels.length ?? Infinity),
    node.states?.labels.length ?? Infinity,
  );
  return cells > NPT_CELL_LIMIT;
}

/** The value that a variable has in every draw. */
export function constantValue({ known }: Sampling, { index }: Variable): number | undefined {
  return known[index].set ?? known[index].value;
}

/** Known for certain, down to the number that formulas read: it connects nothing. */
export function isConstant(sampling: Sampling, variable: Variable): boolean {
  return constantValue(sampling, variable) !== undefined && !readsPlace(sampling.group, variable);
}

/** It has a finding; do() is none. */
export function isFound({ set, value, weights, ranges }: Knowledge): boolean {
  return set === undefined && (value !== undefined || weights !== undefined || ranges !== undefined);
}

/** Variables that findings say something about: those found and all above them, but for what is `given`. */
export function aboveFindings({ group, known }: Sampling, given?: ReadonlySet<number>): Set<number> {
  const above = new Set<number>();
  for (const { index } of group.variables) if (isFound(known[index]) && !given?.has(index)) above.add(index);
  for (const index of above) {
    if (known[index].set !== undefined || given?.has(index)) continue;
    for (const parent of group.variables[index].parents) above.add(parent);
  }
  return above;
}

/** Room for the draws of a variable; `out`: where its values, or the positions of its states, shall stand. */
export function columnsFor(group: CalculationGroup, variable: Variable, out: Float64Array): ParentColumns {
  if (!variable.node.states) return { numbers: out };
  return { states: out, numbers: readsPlace(group, variable) ? new Float64Array(out.length) : out };
}

/** The values of a variable, positions for one with states. */
export function valuesOf({ states, numbers }: ParentColumns): Float64Array {
  return states ?? numbers;
}
