import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { tableShape } from './tableShapes';

// Beside an expression a table may keep the grid that was computed from it. That copy never defines the node, and
// it goes with every change of the node.

/** Whether the node is defined by expressions. */
export function isExpressionTable(node: Node): boolean {
  const type = node.configuration.table?.type;
  return isSimulationNode(node) || type === 'Expression' || type === 'Partitioned';
}

export function clearCompiledTable(node: Node): Node {
  const { table } = node.configuration;
  if (!table) return node;
  const { probabilities, ...rest } = table;
  const dropsGrid = isExpressionTable(node) && probabilities !== undefined;
  // Clearing twice changes nothing.
  if (!dropsGrid && !table.nptCompiled) return node;
  const cleared = dropsGrid ? rest : { ...table };
  if (table.nptCompiled !== undefined) cleared.nptCompiled = false;
  return { ...node, configuration: { ...node.configuration, table: cleared } };
}

function clearCompiledTables(network: Network, nodeIds: string[]): Network {
  if (!nodeIds.length) return network;
  const nodes = network.nodes.map((node) => (nodeIds.includes(node.id) ? clearCompiledTable(node) : node));
  return { ...network, nodes };
}

/** Whether the grid kept beside an expression no longer fits the node and its parents. */
export function hasStaleCompiledTable(network: Network, node: Node): boolean {
  const probabilities = node.configuration.table?.probabilities;
  if (!probabilities || !isExpressionTable(node)) return false;
  const shape = tableShape(network, node);
  return (
    !shape || probabilities.length !== shape.rows || probabilities.some((row) => row.length !== shape.cols)
  );
}

/** The model without the computed grids that no longer fit; the same model when there are none. */
export function clearStaleCompiledTables(model: Model): Model {
  const networks = model.networks.map((network) => {
    const stale = network.nodes.filter((node) => hasStaleCompiledTable(network, node));
    return clearCompiledTables(
      network,
      stale.map(({ id }) => id),
    );
  });
  return networks.every((network, i) => network === model.networks[i]) ? model : { ...model, networks };
}
