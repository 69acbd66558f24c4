import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { NptTooLargeError } from '../../../common/document/tableSize';
import type { NodeTable } from '../../../common/document/tableTypes';

/**
 * Replaces tables of a model in place; those that would be too large stay as they are. Answers the networks in which
 * a table says something else than before.
 */
export function refreshTables(
  model: Model,
  refreshed: (network: Network, node: Node, table: NodeTable) => NodeTable | undefined,
): string[] {
  const changed = new Set<string>();
  for (const network of model.networks) {
    for (const node of network.nodes) {
      const { table } = node.configuration;
      if (!table) continue;
      try {
        const next = refreshed(network, node, table) ?? table;
        node.configuration.table = next;
        if (!saysTheSame(table, next)) changed.add(network.id);
      } catch (error) {
        if (!(error instanceof NptTooLargeError)) throw error;
      }
    }
  }
  return [...changed];
}

/** Other versions may have written the same numbers with other last digits, or the same table in another form. */
function saysTheSame(before: NodeTable, { probabilities: grid }: NodeTable): boolean {
  const old = before.probabilities;
  if (old === grid || !old || !grid) return true;
  return (
    old.length === grid.length &&
    grid.every(
      (row, i) => row.length === old[i].length && row.every((p, k) => Math.abs(p - old[i][k]) < 1e-9),
    )
  );
}
