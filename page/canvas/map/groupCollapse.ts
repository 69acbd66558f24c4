/*
 * Turns the model into the one that the map shows while groups are collapsed. Members are first
 * assigned to the card of their group, then the links are sorted into those kept and those
 * bundled, and from the bundles come new port nodes and links. A bundle's link and its two port
 * nodes find each other because both take their ids from bundlePortId. The given model is not
 * altered, and a network that loses and gains no node stays the same object.
 */
import type { Model, Network, NetworkLink, Node, Position } from '../../../common/document/documentTypes';
import { networkGroupColor } from '../../model/networks/groups';
import { groupRef, isGroupRef } from '../../model/views/mapCards';
import { LINK_MECHANISM_LABELS, type LinkMechanism } from '../../rules/links/linkMechanism';
import { type PortRole, portKey } from './mapPorts';

type LinkKindCounts = Record<LinkMechanism, number>;

/** A link of the map; one that stands for several counts their kinds. */
export type MapLink = NetworkLink & { aggKinds?: LinkKindCounts };

/**
 * The null character after the role keeps an ordinary id such as "agg-input" from matching.
 * bundlePortId has to produce this very form.
 */
export function isAggregatePortId(id: string): boolean {
  return /^agg-(in|out)\0/.test(id);
}

export function isAggregateLink({ sourceNode, targetNode }: NetworkLink): boolean {
  return isAggregatePortId(sourceNode) || isAggregatePortId(targetNode);
}

/**
 * The order settles ties, since sorting is stable: with one feed and one join, feed comes first
 * and is taken as the main kind.
 */
const KINDS: LinkMechanism[] = ['feed', 'join', 'statistic'];

/** The most frequent kind, and all of them in words: "3 links - 2 One-way, 1 Combined". */
export function linkKindSummary(counts: LinkKindCounts): {
  kind: LinkMechanism;
  mixed: boolean;
  counts: string;
} {
  // Kinds that do not occur are left out, so more than one entry means a mixed bundle. If nothing
  // was counted the list is empty and join stands in as the kind.
  const kinds = KINDS.filter((kind) => counts[kind] > 0).sort((a, b) => counts[b] - counts[a]);
  const total = counts.join + counts.feed + counts.statistic;
  const words = kinds.map((kind) => `${inWords(counts[kind])} ${LINK_MECHANISM_LABELS[kind]}`);
  return {
    kind: kinds[0] ?? 'join',
    mixed: kinds.length > 1,
    counts: `${inWords(total)} ${total === 1 ? 'link' : 'links'} - ${words.join(', ')}`,
  };
}

/**
 * The fixed locale gives "1,200" whatever the language of the browser.
 */
const inWords = (count: number) => count.toLocaleString('en-GB');

interface GroupCard {
  groupId: string;
  label: string;
  color: string;
  memberCount: number;
}

export interface CollapsedModel {
  model: Model & { links?: MapLink[] };
  /** By the ids of their cards. */
  groupNodes: Map<string, GroupCard>;
}

/** The model with a single network in the place of each collapsed group; links into and out of it are bundled. */
export function collapseNetworkGroups(
  model: Model,
  classify: (link: NetworkLink) => LinkMechanism = () => 'join',
): CollapsedModel {
  // A collapsed group without members is passed over and gets no card.
  const groups = (model.groups ?? []).filter(({ collapsed, members }) => collapsed && members.length);
  // Handing back the same object lets a comparison by reference see that nothing changed.
  if (!groups.length) return { model, groupNodes: new Map() };
  // A network listed in two collapsed groups ends up in the later one, as the Map keeps the last
  // entry for a key.
  const cardOf = new Map(groups.flatMap(({ id, members }) => members.map((each) => [each, groupRef(id)])));
  const { kept, bundles, bundledPorts } = sortedLinks(model.links ?? [], cardOf, classify);
  const ports = bundlePorts(bundles, cardNames(model));
  const keptPorts = new Set(kept.flatMap(portKeysOf));
  // An input or output node goes when bundles have taken over its links, because a bundle's port
  // now stands in its place. One kept link in either role is enough to keep it, and a node that
  // never had a link stays too.
  const gone = (networkId: string, { id, configuration }: Node) =>
    (configuration.input || configuration.output) &&
    ROLES.some((role) => bundledPorts.has(portKey(networkId, id, role))) &&
    !ROLES.some((role) => keptPorts.has(portKey(networkId, id, role)));

  const networks = model.networks
    .filter(({ id }) => !cardOf.has(id))
    .map((network) => {
      const nodes = network.nodes.filter((node) => !gone(network.id, node));
      const added = ports.get(network.id) ?? [];
      return nodes.length === network.nodes.length && !added.length
        ? network
        : { ...network, nodes: [...nodes, ...added] };
    });
  const positionOf = new Map(model.networks.map(({ id, mapPosition }) => [id, mapPosition]));
  const groupNetworks = groups.map((group): Network => {
    const id = groupRef(group.id);
    // The group's own position comes first. Otherwise it is the mean of its members, where those
    // without a position add nothing: x of 0 and 100 gives 50. If none has one, the field is left
    // out.
    const mapPosition =
      group.mapPosition ?? meanPosition(group.members.flatMap((each) => positionOf.get(each) ?? []));
    return {
      id,
      name: group.label,
      nodes: ports.get(id) ?? [],
      links: [],
      ...(mapPosition && { mapPosition }),
    };
  });
  // The colour goes by the group's place among all groups, not among the collapsed ones, so
  // collapsing another group does not change it.
  return {
    model: {
      ...model,
      networks: [...networks, ...groupNetworks],
      links: [...kept, ...bundles.map(bundleLink)],
    },
    groupNodes: new Map(
      groups.map((group) => [
        groupRef(group.id),
        {
          groupId: group.id,
          label: group.label,
          color: networkGroupColor(group, model.groups!.indexOf(group)),
          memberCount: group.members.length,
        },
      ]),
    ),
  };
}

const ROLES: PortRole[] = ['in', 'out'];

function portKeysOf({ sourceNetwork, sourceNode, targetNetwork, targetNode }: NetworkLink) {
  return [portKey(sourceNetwork, sourceNode, 'out'), portKey(targetNetwork, targetNode, 'in')];
}

/** All links between two cards, at least one of which is a group's. */
interface Bundle {
  source: string;
  target: string;
  kinds: LinkKindCounts;
}

function sortedLinks(
  links: readonly NetworkLink[],
  cardOf: ReadonlyMap<string, string>,
  classify: (link: NetworkLink) => LinkMechanism,
) {
  const kept: NetworkLink[] = [];
  const bundles = new Map<string, Bundle>();
  const bundledPorts = new Set<string>();
  for (const link of links) {
    const [source, target] = [link.sourceNetwork, link.targetNetwork].map((id) => cardOf.get(id) ?? id);
    // A link with both ends in the same collapsed group meets neither condition and disappears
    // with its networks.
    if (!isGroupRef(source) && !isGroupRef(target)) kept.push(link);
    else if (source !== target) {
      // The ends inside a group name no card, so they do no harm here.
      for (const key of portKeysOf(link)) bundledPorts.add(key);
      // Direction counts: links from A to B and from B to A make two bundles.
      const key = `${source}\0${target}`;
      const bundle = bundles.get(key) ?? { source, target, kinds: { join: 0, feed: 0, statistic: 0 } };
      // The kind is asked of the original link, which still names the real networks and nodes.
      bundle.kinds[classify(link)]++;
      bundles.set(key, bundle);
    }
  }
  return { kept, bundles: [...bundles.values()], bundledPorts };
}

const bundlePortId = (role: PortRole, { source, target }: Bundle) => `agg-${role}\0${source}\0${target}`;

/** Card id → the nodes that stand for the ends of its bundles. */
function bundlePorts(bundles: readonly Bundle[], nameOf: (card: string) => string): Map<string, Node[]> {
  const ports = new Map<string, Node[]>();
  for (const bundle of bundles) {
    const { source, target, kinds } = bundle;
    const { kind, mixed } = linkKindSummary(kinds);
    const count = kinds.join + kinds.feed + kinds.statistic;
    // Each end is named after the card at the other end. Two feeds and a join from A to group G
    // give A an output "G ×3 (mixed)" and G an input "A ×3 (mixed)".
    const add = (card: string, other: string, role: PortRole) => {
      const node: Node = {
        id: bundlePortId(role, bundle),
        name: `${nameOf(other)} ×${count} ${mixed ? '(mixed)' : LINK_MECHANISM_LABELS[kind]}`,
        configuration: { type: 'Labelled', states: [], [role === 'in' ? 'input' : 'output']: true },
      };
      ports.set(card, [...(ports.get(card) ?? []), node]);
    };
    add(source, target, 'out');
    add(target, source, 'in');
  }
  return ports;
}

function cardNames({ networks, groups = [] }: Model) {
  const names = new Map([
    ...networks.map(({ id, name }) => [id, name] as const),
    ...groups.map(({ id, label }) => [groupRef(id), label] as const),
  ]);
  // An empty name falls back to the id as well, not only a missing one.
  return (card: string) => names.get(card) || card;
}

function bundleLink(bundle: Bundle): MapLink {
  return {
    sourceNetwork: bundle.source,
    sourceNode: bundlePortId('out', bundle),
    targetNetwork: bundle.target,
    targetNode: bundlePortId('in', bundle),
    type: 'Marginals',
    aggKinds: bundle.kinds,
  };
}

function meanPosition(positions: readonly Position[]): Position | undefined {
  // Without this the division by zero would give NaN as the position.
  if (!positions.length) return undefined;
  const mean = (axis: 'x' | 'y') => positions.reduce((sum, each) => sum + each[axis], 0) / positions.length;
  return { x: mean('x'), y: mean('y') };
}
