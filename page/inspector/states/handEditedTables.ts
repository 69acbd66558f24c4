import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';

/** Whether the user typed the node's probabilities, so that a change of its states would lose them. */
function hasHandEditedTable(node: Node): boolean {
  const { table } = node.configuration;
  if (!table || isSimulationNode(node)) return false;
  if ((table.mode ?? 'manual') !== 'manual') return false;
  if (table.type === 'Expression' || table.type === 'Partitioned') return false;
  return table.manualEdited === true || (table.probabilities?.[0]?.length ?? 0) > 1;
}

/** The names of the tables, the node's own and its children's, that a change of its states resets. */
export function handEditedTablesAffected(network: Network, nodeId: string): string[] {
  const children = network.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child);
  return [...new Set([nodeId, ...children])]
    .map((id) => network.nodes.find((node) => node.id === id))
    .filter((node) => node !== undefined && hasHandEditedTable(node))
    .map((node) => node!.name || node!.id);
}
