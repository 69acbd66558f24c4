/*
 * Searches a model for a text and returns one flat list of results, ordered by kind. findInModel
 * prepares the query once and hands it, with a test for names, to a helper for each sort of thing.
 * Nodes and networks fall back to their description through matchOf and findSnippet, and such a
 * result carries a snippet in via. That field then decides the order within a kind.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import { memberNodeId } from '../../model/networks/constructLookups';

/** A place in a text, with a little of what stands around it. */
export interface FindSnippet {
  /** What text it is. */
  field: string;
  before: string;
  match: string;
  after: string;
}

export type FindResult = {
  /** Like no other result's. */
  key: string;
  primary: string;
  secondary: string;
  /** Present when only the description holds what is sought. */
  via?: FindSnippet;
} & (
  | { kind: 'node' | 'constant'; networkId: string; nodeId: string }
  | { kind: 'network'; networkId: string }
  | { kind: 'modelGroup'; groupId: string }
  | { kind: 'nodeGroup'; networkId: string; nodeIds: string[] }
);

export type FindKind = FindResult['kind'];

/** In the order of the results. */
export const FIND_KINDS: readonly (readonly [kind: FindKind, label: string])[] = [
  ['node', 'Nodes'],
  ['constant', 'Constants'],
  ['network', 'Networks'],
  ['modelGroup', 'Model groups'],
  ['nodeGroup', 'Node groups'],
];

/** Everything in the model whose name, id or description holds the text; descriptions come last in each kind. */
export function findInModel(model: Model, text: string): FindResult[] {
  const query = text.trim().toLowerCase();
  // Every text includes the empty string, so a blank query would otherwise find the whole model.
  if (!query) return [];
  const holds = (name: string | undefined) => !!name?.toLowerCase().includes(query);
  // The helpers may add results in any order, since the return below sorts them by kind.
  const found = [
    ...model.networks.flatMap((network) => nodeResults(network, query, holds)),
    ...model.networks.flatMap((network) =>
      network.nodes.flatMap((node) => constantResults(network, node, holds)),
    ),
    ...model.networks.flatMap((network) => networkResult(network, query, holds) ?? []),
    ...groupResults(model, holds),
  ];
  // Each kind is split into results without and with a snippet, and both halves keep the order of
  // the model. A kind missing from FIND_KINDS would vanish from the results here.
  return FIND_KINDS.flatMap(([kind]) => {
    const ofKind = found.filter((each) => each.kind === kind);
    return [...ofKind.filter(({ via }) => !via), ...ofKind.filter(({ via }) => via)];
  });
}

type Holds = (name: string | undefined) => boolean;
type Named = Pick<Node, 'id' | 'name' | 'description'>;

/** Nothing where neither names nor description hold the text. */
function matchOf({ id, name, description }: Named, query: string, holds: Holds) {
  // The empty object is truthy and means a match that needs no snippet; undefined means no match.
  // Callers test for that difference and spread the object into their result.
  if (holds(name) || holds(id)) return {};
  const via = findSnippet(meaningfulName(description, name), query, 'Description');
  return via && { via };
}

function nodeResults(network: Network, query: string, holds: Holds): FindResult[] {
  return network.nodes.flatMap((node) => {
    const match = matchOf(node, query, holds);
    if (!match) return [];
    return {
      kind: 'node',
      key: `${network.id}:${node.id}`,
      primary: node.name,
      secondary: node.id === node.name ? network.name : `${node.id} · ${network.name}`,
      networkId: network.id,
      nodeId: node.id,
      ...match,
    };
  });
}

/**
 * Constants are sought by name alone and so never carry a snippet. The prefix in the key keeps
 * them apart from nodes, just as mg: and ng: do for groups.
 */
function constantResults(network: Network, node: Node, holds: Holds): FindResult[] {
  return (node.configuration.variables ?? [])
    .filter(({ name }) => holds(name))
    .map(({ name }) => ({
      kind: 'constant',
      key: `c:${network.id}:${node.id}:${name}`,
      primary: name,
      secondary: `${node.name} · ${network.name}`,
      networkId: network.id,
      nodeId: node.id,
    }));
}

function networkResult(network: Network, query: string, holds: Holds): FindResult | undefined {
  const match = matchOf(network, query, holds);
  const { id, name } = network;
  return (
    match && {
      kind: 'network',
      key: id,
      primary: name,
      secondary: id === name ? '' : id,
      networkId: id,
      ...match,
    }
  );
}

/**
 * Groups are matched by label only. Members of a node group can be constants, so they are turned
 * into node ids and freed of duplicates: 'sea' and 'sea rate' give ['sea']. A network that is not
 * found is shown by its id.
 */
function groupResults(model: Model, holds: Holds): FindResult[] {
  const ofNetworks = (model.groups ?? []).filter(({ label }) => holds(label));
  const ofNodes = (model.nodeGroups ?? []).filter(({ label }) => holds(label));
  return [
    ...ofNetworks.map(
      ({ id, label, members }): FindResult => ({
        kind: 'modelGroup',
        key: `mg:${id}`,
        primary: label,
        secondary: counted(members.length, 'network'),
        groupId: id,
      }),
    ),
    ...ofNodes.map(
      ({ id, label, network, members }): FindResult => ({
        kind: 'nodeGroup',
        key: `ng:${id}`,
        primary: label,
        secondary: networkById(model, network)?.name ?? network,
        networkId: network,
        nodeIds: [...new Set(members.map(memberNodeId))],
      }),
    ),
  ];
}

/**
 * Most characters shown on either side of the match, before the cut is moved to a blank.
 */
const BEFORE = 24;
const AFTER = 48;

/** The first place of a lower-case text, cut at whole words. */
export function findSnippet(text: string, query: string, field: string): FindSnippet | undefined {
  // Line breaks become single blanks first, so a query of several words is found across them and
  // the snippet stays on one line.
  const line = text.replace(/\s+/g, ' ');
  const at = line.toLowerCase().indexOf(query);
  if (at < 0) return undefined;
  const matchEnd = at + query.length;
  let start = Math.max(0, at - BEFORE);
  let end = Math.min(line.length, matchEnd + AFTER);
  const blank = line.indexOf(' ', start);
  // Moves the cut forward to the next word, but only if a blank comes before the match; a single
  // long word is cut inside instead.
  if (start > 0 && blank >= 0 && blank < at) start = blank + 1;
  // The search includes the position of the cut itself, so a word that ends exactly there is kept
  // whole.
  const lastBlank = line.lastIndexOf(' ', end);
  if (end < line.length && lastBlank > matchEnd) end = lastBlank;
  return {
    field,
    before: (start > 0 ? '…' : '') + line.slice(start, at),
    match: line.slice(at, matchEnd),
    after: line.slice(matchEnd, end) + (end < line.length ? '…' : ''),
  };
}
