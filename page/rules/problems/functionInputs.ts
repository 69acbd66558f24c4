import type { Network, Node } from '../../../common/document/documentTypes';
import {
  booleanParents,
  functionOfParents,
  isUnaryBooleanFunction,
  lostInputs,
} from '../../model/tables/booleanFunctions';
import { classifyTableForm } from '../../model/tables/tableForm';
import { readSteps } from '../expressions/lagChecks';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode, type ProblemFix } from './problemTypes';

// What is wrong with the inputs of a Boolean function. `local`: the node with its parents alone.

const TARGET = { kind: 'npt', form: 'boolean' } as const;

/** A function that has lost its last input: nobody knows what it gives now. */
export function checkLostInputs(network: Network, local: Network, node: Node): NetworkProblem[] {
  const lost = lostInputs(local, node);
  if (!lost.length) return checkGate(local, node);
  const known = lost.flatMap((id) => network.nodes.find((each) => each.id === id) ?? []);
  const names = lost.map((id) => known.find((each) => each.id === id)?.name || id);
  const isFree = ({ id, configuration }: Node) =>
    configuration.type === 'Boolean' && !local.nodes.some((each) => each.id === id);
  // A parent that came since is to take the place of the lost ones.
  const back = booleanParents(local, node).length ? undefined : known.find(isFree);
  const [expression = ''] = node.configuration.table?.expressions ?? [];
  return [
    {
      code: 'npt.lost-input',
      severity: 'error',
      message: PROBLEM_TEXTS.lostInput(names),
      ...onNode(node),
      target: TARGET,
      ...(back && { fix: linkFix(network, node, back.id, expression) }),
    },
  ];
}

/** A gate that asks for more true inputs than it has left is never true. */
function checkGate(local: Network, node: Node): NetworkProblem[] {
  const { boolean: spec, mode } = node.configuration.table ?? {};
  if (mode !== 'boolean' || spec?.fn !== 'mfromn' || !spec.parentIds.length) return [];
  const { m = 1, parentIds } = functionOfParents(local, node, spec);
  if (m <= parentIds.length) return [];
  const message = PROBLEM_TEXTS.tooFewInputs(m, parentIds.length);
  return [{ code: 'npt.few-inputs', severity: 'error', message, ...onNode(node), target: TARGET }];
}

/** Links a node that the expression reads, at the steps at which it does. */
export function linkFix(network: Network, node: Node, parent: string, expression: string): ProblemFix {
  const name = network.nodes.find(({ id }) => id === parent)?.name || parent;
  const read = network.kind === 'dynamic' && readSteps(network, node.id, expression).get(parent);
  return {
    kind: 'add-link',
    label: `Add link ${name} → ${node.name || node.id}`,
    networkId: network.id,
    parent,
    child: node.id,
    ...(read && !read.has(0) && { lags: [...read] }),
  };
}

/** A Boolean parent that is linked to a function and not chosen as an input of it. */
export function unusedInput(
  local: Network,
  node: Node,
  parent: Node,
): Pick<NetworkProblem, 'message' | 'target'> | undefined {
  if (!booleanParents(local, node).some(({ id }) => id === parent.id)) return undefined;
  const { form, liveBooleanStash, recognisedBoolean } = classifyTableForm(local, node);
  const spec = liveBooleanStash ?? recognisedBoolean;
  // One that was chosen and has no input yet has not written the table.
  if (form !== 'boolean' || !spec?.parentIds.length) return undefined;
  const isFull = isUnaryBooleanFunction(spec.fn) && !lostInputs(local, node).length;
  return { message: PROBLEM_TEXTS.unusedInput(parent.name || parent.id, isFull), target: TARGET };
}
