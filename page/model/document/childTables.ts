import type { Model, Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { linkedParents } from '../../../common/document/parentCombinations';
import type { NodeTable } from '../../../common/document/tableTypes';
import { elicitedOverParents } from '../elicitation/followedTables';
import { carriedTable } from '../tables/carriedGrids';
import { clearCompiledTable, isExpressionTable } from '../tables/compiledTables';
import { withoutNotes } from '../tables/gridFrames';
import { rankedMeanWithout } from '../tables/rankedTables';
import { isRecordedForm, type RecordedForm, recordedForm, tableFromRecord } from '../tables/recordedTables';
import { isComputedNode } from '../tables/tableForm';
import { tableFittedToParents } from '../tables/tableShapes';
import { manualStashOf, restoredGrid } from '../tables/tableStash';

/** The node defined by expressions; a grid of the user's is kept with what it stood for in the network before. */
function toExpressionTable(before: Network, node: Node): Node {
  if (isComputedNode(node)) return node;
  const { table } = node.configuration;
  const manualStash = manualStashOf(before, node);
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
  if (isRecorded) return fitTable(network, withTableFromRecord(network, node, form));
  const written = withoutGeneratedGrid(node);
  if (!before) return fitTable(network, written);
  return fitTable(
    network,
    withRankedMean(network, elicitedOverParents(before, network, written), before),
    before,
  );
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
  const { partitions, ...table } = withoutNotes(node.configuration.table ?? {});
  const written = tableFromRecord(network, node, form);
  const isSame = written.type === 'Expression' && written.expressions[0] === table.expressions?.[0];
  return isSame && table.type === 'Expression' ? node : withTable(node, { ...table, ...written });
}

/** The node with a table that its parents allow, and a grid over them. `before`: the network before links changed. */
export function fitTable(network: Network, node: Node, before = network): Node {
  const parents = linkedParents(network, node);
  const hasSimulationParent = parents.some(isSimulationNode);
  if (isExpressionTable(node))
    return clearCompiledTable(hasSimulationParent ? node : withGridAgain(network, node, before));
  if (hasSimulationParent) return toExpressionTable(before, node);
  const carried =
    before.links === network.links ? node.configuration.table : carriedTable(before, network, node);
  const table = carried ?? {};
  const probabilities = tableFittedToParents(withTable(node, table), parents);
  if (table.type && probabilities === node.configuration.table?.probabilities)
    return clearCompiledTable(node);
  // What was noted of a grid that is gone would be said of another.
  const others = probabilities === table.probabilities ? table : withoutNotes(table);
  return clearCompiledTable(withTable(node, { ...others, type: table.type ?? 'Manual', probabilities }));
}

/** Without its simulated parents a node for which nobody wrote an expression has its rules or its grid again. */
function withGridAgain(network: Network, node: Node, before: Network): Node {
  const { expressions = [], mode, ...table } = node.configuration.table ?? {};
  const old = before.nodes.find(({ id }) => id === node.id) ?? node;
  const isAgain = linkedParents(before, old).some(isSimulationNode) && !isSimulationNode(node);
  if (!isAgain || expressions.some((text) => text.trim())) return node;
  const plain = withTable(node, { ...table, type: 'Manual' });
  const form = table.authored?.filter(isRecordedForm).findLast((each) => table[each]);
  if (form && !table.manualEdited)
    return fitTable(network, withTableFromRecord(network, withTable(plain, { ...table, mode: form }), form));
  const kept = restoredGrid(network, node);
  if (!kept) return fitTable(network, plain);
  const { manualStash, ...others } = table;
  return withTable(node, { ...others, type: 'Manual', ...kept });
}

function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}
