import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationArchiveEntry, ElicitationRecord } from '../../../common/document/tableTypes';
import { truthInCell } from '../dataTables/columnTypes';
import { changePlaces } from '../document/changePlaces';
import { networkById } from '../document/modelLookUps';
import { withNodeListed } from './elicitationPlan';
import { elicitationKind } from './elicitationTypes';
import { answersInStates } from './followedTables';

/** After a deletion: the model with the answers that experts gave on the deleted nodes. `network` is as it was before. */
export function archiveDeletedElicitations(
  model: Model,
  network: Network,
  deletedIds: Iterable<string>,
  date = today(),
): Model {
  return archiveElicitations(model, network, deletedIds, 'deleted', date);
}

/** Takes a node's elicitation record out of the model, and the node off the list of nodes to elicit. */
export function removeElicitationFromModel(
  model: Model,
  networkId: string,
  nodeId: string,
  date = today(),
): Model {
  const network = networkById(model, networkId);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  if (!network || !node?.configuration.table?.elicitation) return model;
  const { elicitation: _elicitation, ...table } = node.configuration.table;
  const changed: Network = {
    ...network,
    elicitationPlan: withNodeListed(network.elicitationPlan, nodeId, false),
    nodes: network.nodes.map((each) =>
      each === node ? { ...node, configuration: { ...node.configuration, table } } : each,
    ),
  };
  const networks = model.networks.map((each) => (each === network ? changed : each));
  return archiveElicitations({ ...model, networks }, network, [nodeId], 'removed', date);
}

/** Keeps the nodes' answers. One entry a node: a newer one takes the place of an older, but never without answers. */
export function archiveElicitations(
  model: Model,
  network: Network,
  nodeIds: Iterable<string>,
  why: ElicitationArchiveEntry['why'],
  date = today(),
): Model {
  const ids = new Set(nodeIds);
  const given = new Set(
    (model.elicitationArchive ?? []).flatMap((entry) =>
      entry.network === network.id && isGiven(entry.elicitation) ? entry.node : [],
    ),
  );
  const entries = network.nodes.flatMap((node) => {
    const entry = ids.has(node.id) ? entryOf(network, node, why, date) : [];
    // What was read off a table can be read again; what an expert said cannot.
    return entry.filter(({ elicitation }) => isGiven(elicitation) || !given.has(node.id));
  });
  if (!entries.length) return model;
  const archived = new Set(entries.map(({ node }) => node));
  const others = (model.elicitationArchive ?? []).filter(
    (entry) => entry.network !== network.id || !archived.has(entry.node),
  );
  return { ...model, elicitationArchive: [...others, ...entries] };
}

/** The kept answers that can go back to their node: it is there, asks the same, and nobody has answered for it since. */
export function restorableArchiveEntries(model: Model): ElicitationArchiveEntry[] {
  return (model.elicitationArchive ?? []).filter((entry) => {
    const network = networkById(model, entry.network);
    const node = network?.nodes.find(({ id }) => id === entry.node);
    return node && !node.configuration.table?.elicitation?.answers.length && !!restoredRecord(model, entry);
  });
}

/** The kept answers as their node has its states now; nothing when they answer another question than it asks. */
export function restoredRecord(
  model: Model,
  { network: networkId, node: nodeId, elicitation, asked }: ElicitationArchiveEntry,
): ElicitationRecord | undefined {
  const network = networkById(model, networkId);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  if (!network || !node) return undefined;
  const { answers } = elicitation;
  const isOfNumbers = ['continuous', 'integer'].includes(elicitationKind(node) ?? '');
  if (answers.some(({ typical }) => typical !== undefined) && !isOfNumbers) return undefined;
  // A yes/no parent is known to the answers by the places of its states, others by their labels.
  const isTurned = ({ id, configuration: { type, states = [] } }: Node) => {
    const were = asked?.parents[id]?.map(meaningOf) ?? [];
    return (
      type === 'Boolean' && states.map(meaningOf).some((each, i) => each !== were[i] && were.includes(each))
    );
  };
  if (nodeParents(network, node).some(isTurned)) return undefined;
  const shares = answers.flatMap(({ probabilities }) => (probabilities ? [probabilities] : []));
  if (!shares.length) return elicitation;
  const { type, states = [] } = node.configuration;
  if (!asked) return shares.every(({ length }) => length === states.length) ? elicitation : undefined;
  // No and Yes are the states of a node that says False and True now.
  const nameNow = (label: string) =>
    (type === 'Boolean' && states.find((state) => meaningOf(state) === meaningOf(label))) || label;
  const were = asked.states.map(nameNow);
  if (isOfNumbers || !were.every((state) => states.includes(state))) return undefined;
  const named = changePlaces(elicitation, ['newStates.*', 'parts.*.fixed.state'], (label) =>
    nameNow(label as string),
  );
  return answersInStates(named, were, states);
}

const meaningOf = (label: string) => truthInCell(label) ?? label;

/** Answers computed from a table name no source. */
function isGiven({ answers }: ElicitationRecord) {
  return answers.some(({ source }) => source);
}

function entryOf(
  network: Network,
  node: Node,
  why: ElicitationArchiveEntry['why'],
  removedOn: string,
): ElicitationArchiveEntry[] {
  const { id, name, configuration } = node;
  const elicitation = configuration.table?.elicitation;
  if (!elicitation?.answers?.length) return [];
  const parents = nodeParents(network, node).map((parent) => [parent.id, parent.configuration.states ?? []]);
  const asked = { states: configuration.states ?? [], parents: Object.fromEntries(parents) };
  return [{ network: network.id, node: id, name, elicitation, asked, removedOn, why }];
}

/** As the document's dates are written: 2026-03-31, in UTC. */
export function today(): string {
  return new Date().toISOString().slice(0, 10);
}
