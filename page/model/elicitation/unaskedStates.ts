import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { isRecord } from '../document/changePlaces';
import { tableMatchesElicitation } from './elicitedTableMark';

interface UnaskedState {
  parent: Node;
  state: string;
}

/**
 * States that parents got after an expert accepted the node's formula, which takes them for the usual ones. A grid
 * has columns for them that wait for numbers.
 */
export function unaskedStates(network: Pick<Network, 'nodes'>, node: Node): UnaskedState[] {
  const { type, elicitation } = node.configuration.table ?? {};
  const accepted = elicitation?.signOff?.fingerprint;
  const before = isRecord(accepted) && isRecord(accepted.parents) ? accepted.parents : undefined;
  if (!elicitation || !before || type !== 'Expression' || !tableMatchesElicitation(node)) return [];
  const { parents, answers } = elicitation;
  return parents.flatMap((factor) => {
    const parent = network.nodes.find(({ id }) => id === factor.id);
    const old = before[factor.id];
    // One answer tells how all steps act.
    if (!parent || !Array.isArray(old) || factor.kind !== 'discrete' || factor.coding === 'equalSteps')
      return [];
    const values = nodeStateValues(parent);
    const isKnown = (state: string, i: number) =>
      old.includes(state) ||
      factor.reference === values[i] ||
      answers.some(({ config }) => config[factor.id] === values[i]);
    return (parent.configuration.states ?? [])
      .filter((state, i) => !isKnown(state, i))
      .map((state) => ({ parent, state }));
  });
}
