import type { Model, Network, NetworkGroup, Node, NodeGroup } from '../../../common/document/documentTypes';
import { GROUP_PALETTE } from '../../../common/document/groupColours';
import { memberNodeId } from './constructLookups';

type MaybeGroups<T> = T[] | null | undefined;

export function groupOfNetwork(
  groups: MaybeGroups<NetworkGroup>,
  networkId: string,
): NetworkGroup | undefined {
  return groups?.find(({ members }) => members.includes(networkId));
}

export function ungroupedNetworks(model: Model): Network[] {
  const grouped = new Set(model.groups?.flatMap(({ members }) => members));
  return model.networks.filter(({ id }) => !grouped.has(id));
}

export function networkGroupColor(group: Pick<NetworkGroup, 'color'>, index: number): string {
  return group.color || GROUP_PALETTE[index % GROUP_PALETTE.length];
}

export function nodeGroupColor(group: Pick<NodeGroup, 'color'>, index: number): string {
  return networkGroupColor(group, index);
}

export function nextNetworkGroupId(groups: MaybeGroups<NetworkGroup>): string {
  return nextId('grp-', groups);
}

export function nextNodeGroupId(groups: MaybeGroups<NodeGroup>): string {
  return nextId('ngrp-', groups);
}

function nextId(prefix: string, groups: MaybeGroups<{ id: string }>) {
  const taken = new Set(groups?.map(({ id }) => id));
  let n = taken.size + 1;
  while (taken.has(prefix + n)) n++;
  return prefix + n;
}

/** Groups as read from a file, without strangers: each network stands in one group, and none has lost all its members. */
export function normalizeNetworkGroups(model: Model): NetworkGroup[] {
  const networks = new Set(model.networks.map(({ id }) => id));
  return withoutStrangers(model.groups, () => networks);
}

export function normalizeNodeGroups(model: Model): NodeGroup[] {
  const members = new Map(model.networks.map((network) => [network.id, new Set(groupableMembers(network))]));
  return withoutStrangers(model.nodeGroups, ({ network }) => members.get(network));
}

/** A member that is taken leaves the free ones, so that later groups cannot have it. */
function withoutStrangers<T extends { id: string; label: string; members: string[] }>(
  groups: MaybeGroups<T>,
  freeMembers: (group: T) => Set<string> | undefined,
): T[] {
  const ids = new Set<string>();
  return (groups ?? []).flatMap((group) => {
    if (typeof group?.id !== 'string' || ids.has(group.id)) return [];
    const free = freeMembers(group);
    const members = (group.members ?? []).filter((member) => free?.delete(member));
    // One that was empty is still to be filled.
    const isToFill = free && group.members?.length === 0;
    if (!members.length && !isToFill) return [];
    ids.add(group.id);
    return { ...group, label: group.label || group.id, members };
  });
}

export function nodeGroupsOfNetwork(model: Model, networkId: string): NodeGroup[] {
  return (model.nodeGroups ?? []).filter(({ network }) => network === networkId);
}

/** The group that holds the member; a constant that none holds belongs to its node's group. */
export function nodeGroupOfMember(model: Model, networkId: string, key: string): NodeGroup | undefined {
  const groups = nodeGroupsOfNetwork(model, networkId);
  const holding = (member: string) => groups.find(({ members }) => members.includes(member));
  return holding(key) ?? holding(memberNodeId(key));
}

/** How node groups name a node's constant. */
export function variableKey(nodeId: string, constantName: string): string {
  return `${nodeId} ${constantName}`;
}

/** Everything that a node group of the network may hold: the nodes, each followed by its constants. */
export function groupableMembers(network: Network): string[] {
  return network.nodes.flatMap(nodeWithConstants);
}

function nodeWithConstants({ id, configuration }: Node) {
  return [id, ...(configuration.variables ?? []).map(({ name }) => variableKey(id, name))];
}

interface NodeGroupSection {
  /** Absent for what no group holds. */
  group?: NodeGroup;
  keys: string[];
}

/** The sections of the case grid: one a group, and a last one for the rest. */
export function nodeGroupSections(model: Model, network: Network): NodeGroupSection[] {
  const free = new Set(groupableMembers(network));
  const ofNode = new Map(network.nodes.map((node) => [node.id, nodeWithConstants(node)]));
  const sections: NodeGroupSection[] = nodeGroupsOfNetwork(model, network.id).map((group) => ({
    group,
    // A node brings its constants along.
    keys: group.members.flatMap((key) => (ofNode.get(key) ?? [key]).filter((each) => free.delete(each))),
  }));
  return [...sections, { keys: [...free] }];
}
