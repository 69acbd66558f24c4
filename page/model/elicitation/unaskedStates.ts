import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { stateCount } from '../../../common/document/nodePredicates';
import { nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { nodeParents } from '../../../common/document/parentCombinations';
import { renameIdentifiers } from '../tables/identifierRenames';
import { testedStates } from './elicitedFormulas';
import { tableMatchesElicitation } from './elicitedTableMark';

interface UnaskedState {
  parent: Node;
  state: string;
}

/**
 * States that parents got after a formula was written from an expert's answers. It does not test them, and so takes them
 * for the usual ones. A grid has columns for them that wait for numbers.
 */
export function unaskedStates(network: Pick<Network, 'nodes'>, node: Node): UnaskedState[] {
  const { type, elicitation, expressions = [], partitions = [] } = node.configuration.table ?? {};
  if (!elicitation || type === 'Manual' || !tableMatchesElicitation(node)) return [];
  const usual = elicitation.answers.filter(({ role }) => role === 'baseline');
  return elicitation.parents.flatMap(({ id, kind, reference }) => {
    const parent = network.nodes.find((each) => each.id === id);
    if (!parent || kind !== 'discrete' || partitions.includes(id)) return [];
    const tested = new Set(expressions.flatMap((text) => [...testedStates(text, id)]));
    if (!tested.size) return [];
    const isKnown = (value: string | number) =>
      tested.has(String(value)) ||
      value === reference ||
      usual.some(({ config }) => entryOf(config, id) === value);
    return nodeStateValues(parent).flatMap((value, i) =>
      isKnown(value) ? [] : [{ parent, state: parent.configuration.states![i] }],
    );
  });
}

/** Parents that a formula written from an expert's answers does not read: they came, or came back, after it. */
export function unreadParents(network: Network, node: Node): Node[] {
  const { type, elicitation, expressions } = node.configuration.table ?? {};
  if (!elicitation || type !== 'Expression' || !tableMatchesElicitation(node)) return [];
  return nodeParents(network, node).filter(
    (parent) => stateCount(parent) > 1 && !isRead(parent.id, expressions),
  );
}

/**
 * Parents that went after a formula was written from an expert's answers and read them: it is now that of their usual
 * values. Who accepts it since then knows that.
 */
export function lostParents(network: Network, node: Node): string[] {
  const { type, elicitation } = node.configuration.table ?? {};
  if (!elicitation?.former || type === 'Manual' || !tableMatchesElicitation(node)) return [];
  const { parents, table } = elicitation.former;
  const left = nodeParents(network, node).map(({ id }) => id);
  const accepted = elicitation.signOff?.fingerprint as { parents?: Record<string, string[]> } | undefined;
  return parents
    .map(({ id }) => id)
    .filter((id) => !left.includes(id) && (!accepted || accepted.parents?.[id]))
    .filter((id) => table.partitions?.includes(id) || isRead(id, table.expressions));
}

function isRead(nodeId: string, expressions: readonly string[] = []) {
  return expressions.some((text) => renameIdentifiers(text, new Map([[nodeId, '']])) !== text);
}
