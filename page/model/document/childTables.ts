import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { linkedParents, parentLinksOf } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { elicitedGridAfter } from '../tables/elicitedGrids';
import { rankedMeanWithout } from '../tables/rankedTables';
import { type RecordedForm, recordedForm, tableFromRecord } from '../tables/recordedTables';
import { isComputedNode } from '../tables/tableForm';
import { tableFittedToParents, tableWithParentAdded } from '../tables/tableShapes';
import { manualStashOf } from '../tables/tableStash';

/** The node defined by expressions; a grid of the user's is kept for the manual form. */
function toExpressionTable(node: Node): Node {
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

/**
 * The network after a node changed: its table and those of its children follow. `before` is the network before that,
 * which tells a record that wrote its table from one that the table has left.
 */
export function conformChildTables(network: Network, nodeId: string, before = network): Network {
  const concerned = new Set(
    network.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child),
  );
  concerned.add(nodeId);
  return conformTables(network, concerned, before);
}

/** The model with other links in a network, all of which end in one node; that node's table follows. */
export function setLinksAndConform(
  model: Model,
  networkId: string,
  nodeId: string,
  links: ParentLink[],
): Model {
  const networks = model.networks.map((network) =>
    network.id === networkId ? conformTables({ ...network, links }, new Set([nodeId]), network) : network,
  );
  return { ...model, networks };
}

/** The network with the tables of some nodes as their parents and states want them. */
export function conformTables(network: Network, nodeIds: ReadonlySet<string>, before?: Network): Network {
  const nodes = network.nodes.map((node) =>
    nodeIds.has(node.id) ? conformTable(network, node, before) : node,
  );
  return nodes.every((node, i) => node === network.nodes[i]) ? network : { ...network, nodes };
}

/** The node with a table that follows its parents and states: written anew where a record of its form writes it. */
function conformTable(network: Network, node: Node, before?: Network): Node {
  const old = before?.nodes.find(({ id }) => id === node.id) ?? node;
  const form = recordedForm(before, old);
  // With another type a node starts anew, without its records.
  const isRecorded = form && node.configuration.table?.[form];
  const written = isRecorded ? withTableFromRecord(network, node, form) : withoutGeneratedGrid(node);
  return fitTable(network, before ? withRankedMean(network, written, before) : written, before);
}

/** A ranked node's mean without the parents that went. */
function withRankedMean(network: Network, node: Node, before: Network): Node {
  const { type, table } = node.configuration;
  if (type !== 'Ranked' || !table?.expressions || before.links === network.links) return node;
  const parents = linkedParents(network, node).map(({ id }) => id);
  const gone = linkedParents(before, node)
    .map(({ id }) => id)
    .filter((id) => !parents.includes(id));
  const expressions = table.expressions.map((text) => rankedMeanWithout(text, new Set(gone)));
  return expressions.every((text, i) => text === table.expressions![i])
    ? node
    : withTable(node, { ...table, expressions });
}

/** A grid that was computed from the node's expression no longer says what the expression does. */
function withoutGeneratedGrid(node: Node): Node {
  const { exprGenerated, ...table } = node.configuration.table ?? {};
  if (!exprGenerated || !table.expressions?.length) return node;
  const partitioned = !!table.partitions?.length;
  return withTable(node, {
    ...table,
    type: partitioned ? 'Partitioned' : 'Expression',
    mode: partitioned ? 'partitioned' : 'expression',
  });
}

function withTableFromRecord(network: Network, node: Node, form: RecordedForm): Node {
  const { partitions, cellRefs, ...table } = node.configuration.table ?? {};
  const written = tableFromRecord(network, node, form);
  const isSame = written.type === 'Expression' && written.expressions[0] === table.expressions?.[0];
  return isSame && table.type === 'Expression' ? node : withTable(node, { ...table, ...written });
}

/** The node with a table that its parents allow, and a grid as wide as they make it. */
export function fitTable(network: Network, node: Node, before = network): Node {
  if (isExpressionTable(node)) return clearCompiledTable(node);
  const parents = linkedParents(network, node);
  if (parents.some(isSimulationNode)) return toExpressionTable(node);

  const { table = {} } = node.configuration;
  const added = addedParentPositions(before, network, node.id);
  const spread = added.reduce((grid, position, i) => {
    const parentsSoFar = parents.filter((_, place) => !added.includes(place, i + 1));
    return tableWithParentAdded(grid, parentsSoFar, position);
  }, table);
  let probabilities = tableFittedToParents(withTable(node, spread), parents);
  if (table.type && probabilities === table.probabilities) return clearCompiledTable(node);
  if (probabilities !== spread.probabilities)
    probabilities = elicitedGridAfter(before, network, node) ?? probabilities;
  const fitted: NodeTable = { ...spread, type: table.type ?? 'Manual', probabilities };
  // Constants bound to cells of a grid that is gone would be written into others.
  if (probabilities !== spread.probabilities) delete fitted.cellRefs;
  return clearCompiledTable(withTable(node, fitted));
}

/** Where links into the node were added and none went: their positions among the node's parents. */
function addedParentPositions(before: Network, after: Network, nodeId: string): number[] {
  if (before.links === after.links) return [];
  const [old, now] = [before, after].map((network) =>
    parentLinksOf(network, nodeId).map(({ parent, lag = 0 }) => `${parent} ${lag}`),
  );
  let kept = 0;
  const added = now.flatMap((link, position) => {
    if (link !== old[kept]) return position;
    kept++;
    return [];
  });
  return kept === old.length ? added : [];
}

function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}
