import type {
  Model,
  Network,
  Node,
  NodeGroup,
  Observation,
  ParentLink,
  Position,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { uniqueIdentifier } from '../../../common/document/identifiers';
import { networkById } from '../document/modelLookUps';
import { memberNodeId } from '../networks/constructLookups';
import { nextNodeGroupId } from '../networks/groups';
import { isOwnConstant } from '../networks/nodeIdRenames';
import { clearCompiledTable } from '../tables/compiledTables';
import { booleanStateOrder } from '../tables/stateReorders';
import type { NodeClipboard } from './clipboardTypes';
import { withNewIds, withPastedNodes } from './pastedTables';

/** Copies of the nodes with the links into them; when they are cut, also what their children lose. */
export function nodeClipboardPayload(
  network: Network,
  nodeIds: string[],
  cut: boolean,
): NodeClipboard | null {
  const copied = new Set(nodeIds);
  const nodes = network.nodes.filter(({ id }) => copied.has(id));
  if (!nodes.length) return null;
  const links = network.links.filter(({ parent, child }) => copied.has(child) || (cut && copied.has(parent)));
  const children = new Set(links.filter(({ child }) => !copied.has(child)).map(({ child }) => child));
  const payload = { network: network.id, nodes, links, around: nodesAround(network, copied, children) };
  if (!cut) return structuredClone(payload);
  const childTables = network.nodes.flatMap(({ id, configuration: { table } }) => {
    if (!table || !children.has(id)) return [];
    const parents = network.links.filter(({ child }) => child === id).map(({ parent }) => parent);
    return [{ id, table, parents }];
  });
  return structuredClone({ ...payload, restoreOutgoing: true, childTables });
}

function nodesAround(
  network: Network,
  copied: ReadonlySet<string>,
  children: ReadonlySet<string>,
): NodeClipboard['around'] {
  const links = network.links.filter(({ child }) => copied.has(child) || children.has(child));
  const ids = new Set([...children, ...links.map(({ parent }) => parent)]);
  const nodes = network.nodes.flatMap(({ id, name, configuration: { type, states, simulated } }) =>
    ids.has(id) && !copied.has(id) ? [{ id, name, configuration: { type, states, simulated } }] : [],
  );
  return nodes.length ? { nodes, links } : undefined;
}

/** Case id → the findings on the nodes; a finding without a network holds in every network. */
export function caseDataOfNodes(
  model: Model,
  networkId: string,
  nodeIds: ReadonlySet<string>,
): NonNullable<NodeClipboard['data']> {
  const data = model.dataSets.map(({ id, observations }) => {
    const own = observations.filter(
      ({ network = networkId, node }) => network === networkId && nodeIds.has(node),
    );
    return [id, own.map(({ network, ...observation }) => structuredClone(observation))] as const;
  });
  return Object.fromEntries(data.filter(([, observations]) => observations.length));
}

/** The node groups that hold some of the nodes, with those members only. */
export function nodeGroupsOfNodes(
  model: Model,
  networkId: string,
  nodeIds: string[],
): NodeClipboard['nodeGroups'] {
  const copied = new Set(nodeIds);
  const groups = (model.nodeGroups ?? []).flatMap(({ network, label, color, members }) => {
    const memberKeys = members.filter((key) => copied.has(memberNodeId(key)));
    return network === networkId && memberKeys.length ? [{ label, color, memberKeys }] : [];
  });
  return groups.length ? groups : undefined;
}

/**
 * Adds copied nodes to a network, with their links, findings and groups, under ids and names that are free. `isReturn`
 * says that it is the network of the open model that they come from.
 */
export function pasteNodeClipboard(
  model: Model,
  networkId: string,
  copied: NodeClipboard,
  offset: Position,
  isReturn = copied.network === networkId,
): { model: Model; newIds: string[] } {
  const network = networkById(model, networkId);
  if (!network) return { model, newIds: [] };
  const clipboard = isReturn ? copied : apartFromStrangers(network, copied);
  const newIds = freeIds(network, clipboard);
  const nodes = copiesOf(network, clipboard, newIds, offset, isReturn);
  const pasted = withCopies(network, nodes, clipboard, newIds, isReturn);
  const nodeGroups = withGroups(model, networkId, clipboard, newIds);
  const changed: Model = {
    ...model,
    networks: model.networks.map((each) => (each === network ? pasted : each)),
    dataSets: model.dataSets.map((each) => {
      const data = (entryOf(clipboard.data, each.id) ?? []).flatMap((observation): Observation[] => {
        const node = newIds.get(observation.node);
        return node ? [{ ...structuredClone(observation), node, network: networkId }] : [];
      });
      return data.length ? { ...each, observations: [...each.observations, ...data] } : each;
    }),
    ...(nodeGroups && { nodeGroups }),
  };
  return {
    model: booleanStateOrder(changed),
    newIds: clipboard.nodes.map(({ id }) => newIds.get(id)!),
  };
}

/**
 * Every network has a "node_1": elsewhere than where the copies come from, a node around them is the same only when it
 * also has the same name. Else their formulas would read a stranger; they name theirs by what it was called.
 */
function apartFromStrangers(network: Network, clipboard: NodeClipboard): NodeClipboard {
  const { nodes, links, around = { nodes: [], links: [] } } = clipboard;
  const apart = around.nodes.filter(({ id, name }) =>
    network.nodes.some((node) => node.id === id && node.name !== name),
  );
  if (!apart.length) return clipboard;
  const taken = new Set([...network.nodes, ...nodes, ...around.nodes].map(({ id }) => id));
  const newIds = new Map(apart.map(({ id, name }) => [id, uniqueIdentifier(name, taken)]));
  const idNow = (id: string) => newIds.get(id) ?? id;
  const inLink = (link: ParentLink) => ({ ...link, parent: idNow(link.parent), child: idNow(link.child) });
  return {
    ...clipboard,
    nodes: nodes.map((node) => withIdsRead(node, links, [...newIds])),
    links: links.map(inLink),
    around: {
      nodes: around.nodes.map((node) => ({ ...node, id: idNow(node.id) })),
      links: around.links.map(inLink),
    },
  };
}

/** The node with other nodes' new ids in its table. */
function withIdsRead(node: Node, links: ParentLink[], newIds: [from: string, to: string][]): Node {
  const { table } = node.configuration;
  const read = newIds.filter(([from, to]) => from !== to && !isOwnConstant(from, node, links));
  if (!table || !read.length) return node;
  return { ...node, configuration: { ...node.configuration, table: withNewIds(table, read) } };
}

/** Copied id → its id in the network: the same, or with the first number that is free here and where it comes from. */
function freeIds(network: Network, { nodes, around }: NodeClipboard): Map<string, string> {
  const taken = new Set([...network.nodes, ...(around?.nodes ?? [])].map(({ id }) => id.toLowerCase()));
  return new Map(
    nodes.map(({ id }) => {
      let free = id;
      for (let n = 1; taken.has(free.toLowerCase()); n++) free = `${id}_${n}`;
      taken.add(free.toLowerCase());
      return [id, free];
    }),
  );
}

function copiesOf(
  network: Network,
  { nodes: copied, links }: NodeClipboard,
  newIds: Map<string, string>,
  offset: Position,
  isReturn: boolean,
): Node[] {
  const names = new Set(network.nodes.map(({ name }) => name));
  return copied.map((original) => {
    const { givenLaw, ...node } = withIdsRead(structuredClone(original), links, [...newIds]);
    const position = node.graphics?.graph?.position;
    return clearCompiledTable({
      ...node,
      id: newIds.get(node.id)!,
      name: freeName(node.name, names),
      // A copy beside the node that follows the data is the user's own.
      ...(givenLaw && isReturn && newIds.get(node.id) === node.id && { givenLaw }),
      ...(node.forecastOf && { forecastOf: newIds.get(node.forecastOf) ?? node.forecastOf }),
      ...(position && {
        graphics: {
          ...node.graphics,
          graph: {
            ...node.graphics!.graph,
            position: { x: position.x + offset.x, y: position.y + offset.y },
          },
        },
      }),
    });
  });
}

/** "Risk", "Risk (copy)", "Risk (copy 2)"; the name joins the taken ones. */
function freeName(name: string, taken: Set<string>): string {
  let free = name;
  for (let n = 1; taken.has(free); n++) free = n === 1 ? `${name} (copy)` : `${name} (copy ${n})`;
  taken.add(free);
  return free;
}

function withCopies(
  network: Network,
  copies: Node[],
  clipboard: NodeClipboard,
  newIds: ReadonlyMap<string, string>,
  isReturn: boolean,
): Network {
  const present = new Set(network.nodes.map(({ id }) => id));
  const isLinked = ({ parent, child }: ParentLink) =>
    network.links.some((link) => link.parent === parent && link.child === child);
  const links = clipboard.links.flatMap((link): ParentLink[] => {
    const isBack = isReturn && clipboard.restoreOutgoing && present.has(link.child) && !isLinked(link);
    const child = newIds.get(link.child) ?? (isBack ? link.child : undefined);
    const parent = newIds.get(link.parent) ?? (present.has(link.parent) ? link.parent : undefined);
    // Outside dynamic networks nothing can be read from an earlier step.
    const isLost = !!link.lag && !isDynamicNetwork(network);
    return child && parent && !isLost ? [{ ...link, parent, child }] : [];
  });
  return withPastedNodes({ network, clipboard, newIds, copies, links });
}

/** The node groups with the copies in groups of the same labels; nothing when no group was copied. */
function withGroups(
  model: Model,
  networkId: string,
  { nodeGroups = [] }: NodeClipboard,
  newIds: Map<string, string>,
): NodeGroup[] | undefined {
  const before = model.nodeGroups ?? [];
  let groups = before;
  for (const { label = 'Group', color, memberKeys } of nodeGroups) {
    const members = memberKeys.flatMap((key) => {
      const node = memberNodeId(key);
      const id = newIds.get(node);
      return id ? [id + key.slice(node.length)] : [];
    });
    if (!members.length) continue;
    const same = groups.find((group) => group.network === networkId && group.label === label);
    groups = same
      ? groups.map((group) =>
          group === same ? { ...group, members: [...new Set([...group.members, ...members])] } : group,
        )
      : [
          ...groups,
          { id: nextNodeGroupId(groups), network: networkId, label, ...(color && { color }), members },
        ];
  }
  return groups === before ? undefined : groups;
}
