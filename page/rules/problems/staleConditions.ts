/*
 * Warns of rules behind a grid that test a parent that is gone or a state that it lacks. The
 * recorded form decides which rules are read, testsIn flattens them into pairs of parent and
 * state, and these are compared with the present parents.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { parentStates } from '../../../common/document/parentCombinations';
import type { ConditionTree, NodeTable } from '../../../common/document/tableTypes';
import { ruleConditionGroup } from '../../model/tables/conditionTrees';
import { recordedForm } from '../../model/tables/recordedTables';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode } from './problemTypes';

interface StateTest {
  parentId: string;
  state: string;
}

/** Tests in the rules behind a grid that can't hold: for no parent any more, or for a state that it does not have. */
export function checkStaleTests(network: Network, node: Node): NetworkProblem[] {
  const form = recordedForm(network, node);
  if (form !== 'rules' && form !== 'asymmetric') return [];
  const parents = parentStates(network, node);
  const told = new Map<string, NetworkProblem>();
  for (const { parentId, state } of testsIn(node.configuration.table!, form)) {
    const parent = parents.find(({ id }) => id === parentId);
    // A lost parent is told once whatever its states, a present one once for each unknown state.
    // If rules test a lost Rain for Wet and Dry, one warning names Wet.
    const key = parent ? `${parentId}\0${state}` : parentId;
    if (parent?.states.includes(state) || told.has(key)) continue;
    told.set(key, {
      code: parent ? 'npt.unknown-tested-state' : 'npt.stale-tested-parent',
      severity: 'warning',
      message: parent
        ? PROBLEM_TEXTS.unknownTestedState(parent.name || parentId, state)
        : PROBLEM_TEXTS.staleTestedParent(parentId, state),
      ...onNode(node),
      target: { kind: 'npt', form },
    });
  }
  return [...told.values()];
}

function testsIn({ rules, asymmetric }: NodeTable, form: 'rules' | 'asymmetric'): StateTest[] {
  if (form === 'asymmetric') return asymmetric!.rules.flatMap(({ conditions }) => conditions);
  // Groups are opened to any depth. Only discrete conditions name a state, so other kinds give no
  // test.
  const inTree = (tree: ConditionTree): StateTest[] => {
    if (tree.kind === 'group') return tree.children.flatMap(inTree);
    return tree.kind === 'discrete' ? [tree] : [];
  };
  return rules!.rules.map(ruleConditionGroup).flatMap(inTree);
}
