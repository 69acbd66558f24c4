import type { Variable } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import { isLinear } from './linearForms';
import { isFoundLaw } from './ownLaws';
import { joinedParts } from './particlePlan';
import { aboveFindings, isConstant, type Sampling } from './sampling';
import { isSummed, statesWithTables } from './statedNumbers';

/**
 * It has a table of states, is linear, or is known and weighs no more than states; whether its parents are as good is
 * another question.
 */
export function isAble(sampling: Sampling, variable: Variable): boolean {
  const { group, feeds, known } = sampling;
  const { node, index, parents } = variable;
  const feed = feeds.get(index);
  if (!node.states) {
    if (known[index].set !== undefined || isSummed(sampling, index)) return true;
    return isLinear(sampling, variable) || isFoundLaw(sampling, variable);
  }
  if (statesWithTables(sampling).has(index)) return true;
  if (feed) return feed.marginal.kind === 'states' && !feed.draws && !feed.joint;
  if (readsLaws(variable)) return false;
  return known[index].set !== undefined || parents.every((parent) => group.variables[parent].node.states);
}

/** Variables whose whole law, with all findings that reach them, follows from able ones. */
export function cleanVariables(sampling: Sampling, able: boolean[]): boolean[] {
  const { group, known } = sampling;
  const { variables } = group;
  const tabled = statesWithTables(sampling);
  const parentsOf = ({ index, parents }: Variable) => {
    if (known[index].set !== undefined) return [];
    // The state of a number that is drawn first hangs on what stands above that.
    return isSummed(sampling, parents[0]) ? parents : (tabled.get(index)?.parents ?? parents);
  };
  const above = aboveFindings(sampling);
  const free = (variable: Variable) =>
    [variable.index, ...parentsOf(variable)].filter((each) => !isConstant(sampling, variables[each]));
  const parts = joinedParts(variables.length);
  for (const index of above) {
    const members = free(variables[index]);
    for (const each of members) parts.join(each, members[0]);
  }
  const spoilt = new Set<number>();
  for (const index of above) {
    const [first] = free(variables[index]);
    if (!able[index] && first !== undefined) spoilt.add(parts.of(first));
  }
  const clean: boolean[] = [];
  for (const variable of variables) {
    const { index } = variable;
    const [first] = free(variable);
    clean[index] =
      able[index] && (above.has(index) ? first === undefined || !spoilt.has(parts.of(first)) : true);
    clean[index] &&= parentsOf(variable).every(
      (parent) => clean[parent] || isConstant(sampling, variables[parent]),
    );
  }
  return clean;
}
