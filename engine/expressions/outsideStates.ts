import type { GroupTask } from '../document/groupAnswer';
import { type CaseSetting, type NodeStates, nodeKey, type Variable } from '../document/networkModel';
import { isNumber } from '../document/states';
import type { ReadNode } from './compile';

/** A smaller share of a law that lies in none of its node's states tells in few figures. */
export const LEAST_OUTSIDE = 0.01;
/** So rare a combination of states does too. */
const RARE = 0.005;

export function coversLine({ lower, upper }: NodeStates): boolean {
  return lower![0] === -Infinity && upper![upper!.length - 1] === Infinity;
}

/** What was found or set lies in a state, whatever its law says. */
export function isKnown({ as }: Variable, { findings, interventions }: CaseSetting): boolean {
  return as.some((node) => findings.has(nodeKey(node)) || interventions.has(nodeKey(node)));
}

const outsideTables = new WeakMap<Float64Array, Float64Array>();

/** Remembers with a table what its making left out, as a share by column. */
export function keepOutside(node: ReadNode, cells: Float64Array, outside: Float64Array) {
  if (isNumber(node) && outside.some((share) => share >= LEAST_OUTSIDE)) outsideTables.set(cells, outside);
}

/** A table over some variables, the one that it is of standing last. */
interface VariableTable {
  variables: readonly number[];
  table: Float64Array;
  child?: number;
}

/**
 * How much of what tables were made from lies outside of their variables' states, at most; without those where that is too
 * little to matter. `marginals`: how likely each state of a variable is.
 */
export function outsideByVariable(
  { group: { variables: all }, setting }: Pick<GroupTask, 'group' | 'setting'>,
  tables: readonly VariableTable[],
  marginals: readonly ArrayLike<number>[],
): Map<number, number> {
  // What stands between the variables of the group holds numbers.
  const isNamed = (index: number) => !!all[index]?.node.states && !isNumber(all[index].node);
  const found = new Map<number, number>();
  for (const { variables, table, child } of tables) {
    const outside = outsideTables.get(table);
    const variable = all[child ?? -1];
    if (!outside || !variable || isKnown(variable, setting)) continue;
    const axes = variables.slice(0, -1).map((each) => ({ shares: marginals[each], named: isNamed(each) }));
    axes.reverse();
    const most = outsideCounter();
    outside.forEach((share, column) => {
      let [rest, chance, combination] = [column, 1, 0];
      for (const { shares, named } of axes) {
        const state = rest % shares.length;
        rest = (rest - state) / shares.length;
        chance *= shares[state];
        if (named) combination = combination * shares.length + state;
      }
      most.add(share, chance, combination);
    });
    const share = most.share();
    if (share) found.set(variable.index, share);
  }
  return found;
}

/**
 * Takes shares that lie outside, each with its chance and the combination of named states in which it is so. Gives the
 * share of all, or the greatest given such a combination: the edges of ranges that others read are no cases of their own.
 */
export function outsideCounter() {
  const byNamed = new Map<number, { chance: number; outside: number }>();
  return {
    add(share: number, chance: number, named: number) {
      const sum = byNamed.get(named) ?? { chance: 0, outside: 0 };
      byNamed.set(named, sum);
      sum.chance += chance;
      sum.outside += chance * share;
    },
    share(): number {
      const sums = [...byNamed.values()];
      const all = sums.reduce((total, { chance }) => total + chance, 0);
      const outside = sums.reduce((total, each) => total + each.outside, 0);
      const given = sums.map((each) => (each.chance >= RARE * all ? each.outside / each.chance : 0));
      const most = Math.max(outside / all, ...given);
      return most >= LEAST_OUTSIDE ? most : 0;
    },
  };
}
