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
import type { NodeTable } from '../../../common/document/tableTypes';
import { conformTables } from '../document/childTables';
import { memberNodeId } from '../networks/constructLookups';
import { nextNodeGroupId } from '../networks/groups';
import { isOwnConstant } from '../networks/nodeIdRenames';
import { networkById } from '../store/storeModelHelpers';
import { clearCompiledTable } from '../tables/compiledTables';
import { renameNodeInTable } from '../tables/nodeIdsInTables';
import { booleanStateOrder } from '../tables/stateReorders';
import type { NodeClipboard } from './clipboardTypes';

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
  const payload = { network: network.id, nodes, links };
  if (!cut) return structuredClone(payload);
  const children = new Set(links.filter(({ child }) => !copied.has(child)).map(({ child }) => child));
  const childTables = network.nodes.flatMap(({ id, configuration: { table } }) => {
    if (!table || !children.has(id)) return [];
    const parents = network.links.filter(({ child }) => child === id).map(({ parent }) => parent);
    return [{ id, table, parents }];
  });
  return structuredClone({ ...payload, restoreOutgoing: true, childTables });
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

/** Adds copied nodes to a network, with their links, findings and groups, under ids and names that are free. */
export function pasteNodeClipboard(
  model: Model,
  networkId: string,
  clipboard: NodeClipboard,
  offset: Position,
): { model: Model; newIds: string[] } {
  const network = networkById(model, networkId);
  if (!network) return { model, newIds: [] };
  const newIds = freeIds(network, clipboard.nodes);
  const nodes = copiesOf(network, clipboard, newIds, offset);
  const pasted = withCopies(network, nodes, clipboard, newIds);
  const nodeGroups = withGroups(model, networkId, clipboard, newIds);
  const changed: Model = {
    ...model,
    networks: model.networks.map((each) => (each === network ? pasted : each)),
    dataSets: model.dataSets.map((each) => {
      const data = (clipboard.data?.[each.id] ?? []).flatMap((observation): Observation[] => {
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

/** Copied id → its id in the network: the same, or with the first free number. */
function freeIds(network: Network, copied: Node[]): Map<string, string> {
  const taken = new Set(network.nodes.map(({ id }) => id.toLowerCase()));
  return new Map(
    copied.map(({ id }) => {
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
): Node[] {
  const names = new Set(network.nodes.map(({ name }) => name));
  const renames = [...newIds].filter(([from, to]) => from !== to);
  return copied.map((original) => {
    const node = structuredClone(original);
    const { table } = node.configuration;
    const own = renames.filter(([from]) => !isOwnConstant(from, original, links));
    if (table && own.length) node.configuration.table = withNewIds(table, own);
    const position = node.graphics?.graph?.position;
    return clearCompiledTable({
      ...node,
      id: newIds.get(node.id)!,
      name: freeName(node.name, names),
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

/** All at once: by way of ids that nothing has, so that x to x_1 and x_1 to x_2 do not run into each other. */
function withNewIds(table: NodeTable, renames: [from: string, to: string][]): NodeTable {
  const words = new Set(JSON.stringify(table).match(/\w+/g));
  const steps = renames
    .filter(([from]) => words.has(from))
    .map(([from, to], i) => ({ from, between: `__copied_${i}__`, to }));
  const parted = steps.reduce(
    (renamed, { from, between }) => renameNodeInTable(renamed, from, between),
    table,
  );
  return steps.reduce((renamed, { between, to }) => renameNodeInTable(renamed, between, to), parted);
}

function withCopies(
  network: Network,
  copies: Node[],
  clipboard: NodeClipboard,
  newIds: Map<string, string>,
): Network {
  const present = new Set(network.nodes.map(({ id }) => id));
  const returns = clipboard.restoreOutgoing && clipboard.network === network.id;
  const isLinked = ({ parent, child }: ParentLink) =>
    network.links.some((link) => link.parent === parent && link.child === child);
  const links: ParentLink[] = [];
  /** Nodes whose parents are others than before. */
  const toFit = new Set<string>();
  const restored = new Set<string>();
  for (const link of clipboard.links) {
    const child = newIds.get(link.child);
    const parent = newIds.get(link.parent) ?? (present.has(link.parent) ? link.parent : undefined);
    // Outside dynamic networks nothing can be read from an earlier step.
    const isLost = !!link.lag && !isDynamicNetwork(network);
    if (child && parent && !isLost) links.push({ ...link, parent, child });
    else if (child) toFit.add(child);
    else if (returns && parent && present.has(link.child) && !isLinked(link)) {
      links.push({ ...link, parent });
      restored.add(link.child);
    }
  }
  const saved = new Map(clipboard.childTables?.map((each) => [each.id, each]));
  let allLinks = [...network.links, ...links];
  const nodes = [...network.nodes, ...copies].map((node) => {
    const before = restored.has(node.id) ? saved.get(node.id) : undefined;
    if (!before) return node;
    const order = before.parents?.map((id) => newIds.get(id) ?? id);
    const ordered = order && linksInOrder(allLinks, node.id, order);
    // A grid fits only the parents that it was made for, in their order.
    if (!ordered) return node;
    allLinks = ordered;
    const renames = [...newIds].filter(([from, to]) => from !== to);
    const table = withNewIds(structuredClone(before.table), renames);
    return { ...node, configuration: { ...node.configuration, table } };
  });
  const pasted = { ...network, nodes, links: allLinks };
  for (const id of restored) toFit.add(id);
  return toFit.size ? conformTables(pasted, toFit) : pasted;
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

/** The node groups with the copies in groups of the same labels; nothing when no group was copied. */
function withGroups(
  model: Model,
  networkId: string,
  { nodeGroups = [] }: NodeClipboard,
  newIds: Map<string, string>,
): NodeGroup[] | undefined {
  let groups = model.nodeGroups ?? [];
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
  return groups === (model.nodeGroups ?? groups) ? undefined : groups;
}
