import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';

// Tables of ranked nodes with parents: typed by hand, or compiled from an elicitation.

type Maybe<T> = T | null | undefined;

export function isRankedWithParents(network: Maybe<Network>, node: Maybe<Node>): boolean {
  if (!network || node?.configuration.type !== 'Ranked') return false;
  return network.links.some(({ child }) => child === node.id);
}

export function isCompiledRankedTable(network: Maybe<Network>, node: Maybe<Node>): boolean {
  return isManualRankedTable(network, node) && hasCompiledMark(node!);
}

export function isHandRankedTable(network: Maybe<Network>, node: Maybe<Node>): boolean {
  return isManualRankedTable(network, node) && !hasCompiledMark(node!);
}

/** Asks the elicitation fit for the ranked expression behind a grid that was typed by hand. */
export function rankedTableFitRequest(network: Network, node: Node) {
  return {
    child: { id: node.id, type: 'Ranked' as const, states: statesOf(node) },
    parents: nodeParents(network, node).map((parent) => ({
      id: parent.id,
      type: parent.configuration.type,
      states: statesOf(parent),
    })),
    storedTable: (node.configuration.table?.probabilities ?? []).map((row) => [...row]),
    model: { link: 'auto' as const },
  };
}

function isManualRankedTable(network: Maybe<Network>, node: Maybe<Node>) {
  return isRankedWithParents(network, node) && node!.configuration.table?.type === 'Manual';
}

function hasCompiledMark({ configuration }: Node) {
  return String(configuration.table?.elicitation?.compiled ?? '').startsWith('manual:');
}

function statesOf({ configuration }: Node) {
  return [...(configuration.states ?? [])];
}
