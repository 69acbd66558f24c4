import type { Network, Node, ParentLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { NodeTable } from '../../../common/document/tableTypes';
import { conformTables } from '../document/childTables';
import { renameNodeInTable } from '../tables/nodeIdsInTables';
import { withNodeStates } from '../tables/nodeStates';
import type { NodeClipboard } from './clipboardTypes';

/** Copied nodes on their way into a network. */
interface Paste {
  network: Network;
  clipboard: NodeClipboard;
  /** Copied id → its id in the network. */
  newIds: ReadonlyMap<string, string>;
  copies: Node[];
  /** Those that come with them. */
  links: ParentLink[];
}

/** The network with the copies. Their tables, and those of children that they return to, say the same as before. */
export function withPastedNodes(paste: Paste): Network {
  const { network, clipboard, newIds, copies, links } = paste;
  const copied = new Set(newIds.values());
  const children = new Set(links.map(({ child }) => child).filter((id) => !copied.has(id)));
  const back = childrenAsBefore(paste, children);
  const origin = originOf(paste, back.tables);
  const tables = new Map(origin.nodes.map(({ id, configuration }) => [id, configuration.table]));
  const nodes = [...network.nodes, ...copies].map((node) =>
    copied.has(node.id) || back.tables.has(node.id) ? withTable(node, tables.get(node.id)) : node,
  );
  // What came with all its parents fits them.
  const isApart = ({ parent, lag }: ParentLink) =>
    !newIds.has(parent) || (!!lag && !isDynamicNetwork(network));
  const apart = clipboard.links.filter(isApart).flatMap(({ child }) => newIds.get(child) ?? []);
  const fitted = conformTables(
    { ...network, nodes, links: back.links },
    new Set([...apart, ...back.tables.keys()]),
    clipboard.around && origin,
  );
  return conformTables(fitted, new Set([...children].filter((id) => !back.tables.has(id))), network);
}

/** The links with the children's parents in the order before the cut, and the tables that no one has changed since. */
function childrenAsBefore(
  { network, clipboard: { childTables = [] }, newIds, links }: Paste,
  children: ReadonlySet<string>,
) {
  let allLinks = [...network.links, ...links];
  const tables = new Map<string, NodeTable>();
  for (const { id, table, parents, left } of childTables) {
    const order = children.has(id) && parents?.map((parent) => newIds.get(parent) ?? parent);
    const ordered = order && linksInOrder(allLinks, id, order);
    // A grid fits only the parents that it was made for, in their order.
    if (!ordered) continue;
    allLinks = ordered;
    const now = network.nodes.find((node) => node.id === id)!.configuration.table;
    if (left && JSON.stringify(left) !== JSON.stringify(now)) continue;
    tables.set(id, withNewIds(structuredClone(table), [...newIds]));
  }
  return { links: allLinks, tables };
}

/** The links with those into the child in the order of its parents; nothing when it has others. */
function linksInOrder(links: ParentLink[], child: string, parents: string[]): ParentLink[] | undefined {
  const into = links.filter((link) => link.child === child);
  if (into.length !== parents.length) return undefined;
  const ordered = parents.flatMap((parent) => {
    const found = into.findIndex((link) => link.parent === parent);
    return found < 0 ? [] : into.splice(found, 1);
  });
  if (into.length) return undefined;
  return links.map((link) => (link.child === child ? ordered.shift()! : link));
}

/** The copies among the nodes that they come from, which have got the states that they have here. */
function originOf(
  { network, clipboard: { around = { nodes: [], links: [] } }, newIds, copies }: Paste,
  childTables: ReadonlyMap<string, NodeTable>,
): Network {
  const idNow = (id: string) => newIds.get(id) ?? id;
  const origin: Network = {
    ...network,
    nodes: [...copies, ...around.nodes.map((node) => withTable(node, childTables.get(node.id)))],
    links: around.links.map((link) => ({ ...link, parent: idNow(link.parent), child: idNow(link.child) })),
  };
  const here = new Map(network.nodes.map(({ id, configuration }) => [id, configuration]));
  return around.nodes.reduce((changed, { id, configuration: { type, states } }) => {
    const now = here.get(id);
    const steps =
      now?.states?.length && now.type === type ? stepsTo(now.states, states, type === 'Boolean') : [];
    return steps.reduce((each, step) => withNodeStates(each, id, step), changed);
  }, origin);
}

/**
 * From other states to those of now: first what went, then what came. Nobody typed one label over another here, so none
 * takes the place of another. The states of a Boolean node are the false one and the true one, whatever they are called.
 */
function stepsTo(now: string[], before: string[] = [], isBoolean = false): string[][] {
  if (before.join('\0') === now.join('\0')) return [];
  const left = before.filter((label) => now.includes(label));
  return left.length && !isBoolean ? [left, now] : [now];
}

function withTable(node: Node, table: NodeTable | undefined): Node {
  return table ? { ...node, configuration: { ...node.configuration, table } } : node;
}

/** All at once: by way of ids that nothing has, so that x to x_1 and x_1 to x_2 do not run into each other. */
export function withNewIds(table: NodeTable, newIds: [from: string, to: string][]): NodeTable {
  const renames = newIds.filter(([from, to]) => from !== to);
  const words = renames.length ? new Set(JSON.stringify(table).match(/\w+/g)) : undefined;
  const steps = renames
    .filter(([from]) => words?.has(from))
    .map(([from, to], i) => ({ from, between: `__copied_${i}__`, to }));
  const parted = steps.reduce(
    (renamed, { from, between }) => renameNodeInTable(renamed, from, between),
    table,
  );
  return steps.reduce((renamed, { between, to }) => renameNodeInTable(renamed, between, to), parted);
}
