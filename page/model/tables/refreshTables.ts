import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { NptTooLargeError } from '../../../common/document/tableSize';
import type { NodeTable } from '../../../common/document/tableTypes';

/** Replaces tables of a model in place; those that would be too large stay as they are. */
export function refreshTables(
  model: Model,
  refreshed: (network: Network, node: Node, table: NodeTable) => NodeTable | undefined,
) {
  for (const network of model.networks) {
    for (const node of network.nodes) {
      const { table } = node.configuration;
      if (!table) continue;
      try {
        node.configuration.table = refreshed(network, node, table) ?? table;
      } catch (error) {
        if (!(error instanceof NptTooLargeError)) throw error;
      }
    }
  }
}
