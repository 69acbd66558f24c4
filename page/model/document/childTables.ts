import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { linkedParents } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { isComputedNode } from '../tables/tableForm';
import { tableFittedToParents, tableWithParentAdded } from '../tables/tableShapes';
import { manualStashOf } from '../tables/tableStash';

/** The node defined by expressions; a grid of the user's is kept for the manual form. */
export function toExpressionTable(node: Node): Node {
  if (isComputedNode(node)) return node;
  const { table } = node.configuration;
  const manualStash = manualStashOf(table);
  return clearCompiledTable(
    withTable(node, {
      ...table,
      type: 'Expression',
      mode: 'expression',
      expressions: table?.expressions ?? [],
      ...(manualStash && { manualStash }),
    }),
  );
}

/** The network after a node changed: its table and those of its children fit their parents again. */
export function conformChildTables(network: Network, nodeId: string): Network {
  const concerned = new Set(
    network.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child),
  );
  concerned.add(nodeId);
  return conformTables(network, concerned);
}

/** The model with other links in a network, all of which end in one node; that node's table follows. */
export function setLinksAndConform(
  model: Model,
  networkId: string,
  nodeId: string,
  links: ParentLink[],
): Model {
  const networks = model.networks.map((network) => {
    if (network.id !== networkId) return network;
    const linked = { ...network, links };
    const added = addedParentPosition(network, linked, nodeId);
    return conformTables(linked, new Set([nodeId]), added);
  });
  return { ...model, networks };
}

function conformTables(network: Network, nodeIds: Set<string>, addedParent?: number): Network {
  const nodes = network.nodes.map((node) =>
    nodeIds.has(node.id) ? conformTable(network, node, addedParent) : node,
  );
  return nodes.every((node, i) => node === network.nodes[i]) ? network : { ...network, nodes };
}

/** The node with a table that fits its parents. `addedParent`: the position of the one that was just linked. */
export function conformTable(network: Network, node: Node, addedParent?: number): Node {
  if (isExpressionTable(node)) return clearCompiledTable(node);
  const parents = linkedParents(network, node);
  if (parents.some(isSimulationNode)) return toExpressionTable(node);

  const { table = {} } = node.configuration;
  const spread = addedParent === undefined ? table : tableWithParentAdded(table, parents, addedParent);
  const probabilities = tableFittedToParents(withTable(node, spread), parents);
  if (table.type && probabilities === table.probabilities) return clearCompiledTable(node);
  const fitted: NodeTable = { ...spread, type: table.type ?? 'Manual', probabilities };
  // Constants bound to cells of a grid that is gone would be written into others.
  if (probabilities !== spread.probabilities) delete fitted.cellRefs;
  return clearCompiledTable(withTable(node, fitted));
}

/** Where exactly one link into the node was added: its position among the node's parents. */
function addedParentPosition(before: Network, after: Network, nodeId: string) {
  const [old, now] = [before, after].map(({ nodes, links }) =>
    links
      .filter(({ parent, child }) => child === nodeId && nodes.some(({ id }) => id === parent))
      .map(({ parent, lag = 0 }) => `${parent} ${lag}`),
  );
  if (now.length !== old.length + 1) return undefined;
  const position = now.findIndex((link, i) => link !== old[i]);
  return now.toSpliced(position, 1).join('\n') === old.join('\n') ? position : undefined;
}

function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}
