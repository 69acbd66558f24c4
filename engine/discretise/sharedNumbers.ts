import type { GroupTask } from '../document/groupAnswer';
import type { CalculationGroup, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';

/** Readers of more numbers would have too large tables if each of these had bins. */
const MOST_NUMBERS = 2;

/** Whether the variable reads the number in a parent's range, not only which range it is. */
export function readsNumbers({ variables }: CalculationGroup, { node, parents, copies }: Variable): boolean {
  const isNumeric = (parent: number) => !variables[parent].node.states;
  const isCalculated = copies || node.table.kind === 'expressions';
  if (!isCalculated || (node.states && !parents.some(isNumeric))) return false;
  return (
    parents.filter((parent) => isNumeric(parent) || variables[parent].node.states?.lower).length <=
    MOST_NUMBERS
  );
}

/**
 * Variables with ranges as states of which several others read the number, and of those something is known, or another
 * reads them together: then the number must be the same for all.
 */
export function sharedNumbers({ group, feeds, setting }: GroupTask): ReadonlySet<number> {
  const { variables } = group;
  const isFound = ({ as }: Variable) => as.some((node) => setting.findings.has(nodeKey(node)));
  const isCut = ({ index, as }: Variable) =>
    feeds.has(index) || as.some((node) => setting.interventions.has(nodeKey(node)));
  const found = new Set<number>();
  for (const { index, node, children } of variables) {
    const { lower, upper } = node.states ?? {};
    if (children.length < 2 || !lower?.some((from, state) => from < upper![state])) continue;
    const readers = children.filter(
      (child) => !isCut(variables[child]) && readsNumbers(group, variables[child]),
    );
    if (readers.length < 2) continue;
    const reached = new Set<number>();
    const meets = readers.some((reader) => {
      const below = new Set([reader]);
      for (const each of below) {
        if (reached.has(each) || isFound(variables[each])) return true;
        for (const child of variables[each].children) if (!isCut(variables[child])) below.add(child);
      }
      for (const each of below) reached.add(each);
      return false;
    });
    if (meets) found.add(index);
  }
  return found;
}
