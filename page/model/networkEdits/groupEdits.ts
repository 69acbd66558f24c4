/*
 * Edits the groups of networks and of nodes that a model carries, as actions over the store. The
 * actions work out new lists, mostly with the pure helpers at the end, and hand them to `write`,
 * which passes them to `guardedUpdate` only when some item differs. That test goes by object
 * identity, so a helper has to return the same group object where nothing in it changes.
 * Collapsing and expanding goes to `guardedUpdate` directly, because one update may also have to
 * place networks and ask for focus.
 */
import type { Model, NetworkGroup, NodeGroup, Position } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { suggestNetworkGroups } from '../networks/groupSuggestions';
import { nextNetworkGroupId, nextNodeGroupId, nodeGroupsOfNetwork } from '../networks/groups';
import type { StoreTools } from '../store/storeActions';
import { nextNonce } from '../store/storeRecords';
import { expandedMemberPositions } from './groupPlacement';
import { movedBy } from './movedItems';

/** Groups only order the view: results stay. A network stands in one group at most, and so does a node. */
export interface GroupActions {
  /** Answers the new group's id, "" when it was refused. */
  createGroup(label?: string, networkIds?: string[]): string;
  renameGroup(groupId: string, label: string): void;
  setGroupColor(groupId: string, color: string): void;
  /** The networks stay. */
  deleteGroup(groupId: string): void;
  clearGroups(): void;
  addToGroup(groupId: string, networkIds: string[]): void;
  removeFromGroup(groupId: string, networkIds: string[]): void;
  /**
   * A positive step moves the network towards the end of the group. A step that would carry it
   * past either end changes nothing; it isn't shortened to fit.
   */
  moveGroupMember(groupId: string, networkId: string, step: number): void;
  /** An expanded group finds room for its networks on the model map. */
  setGroupCollapsed(groupId: string, collapsed: boolean): void;
  /** Groups networks by their names: anew, or only those that stand in no group. */
  applyAutoGroups(mode: 'replace' | 'add', options?: { minMembers?: number }): void;

  /** Members are node ids, or "<node id> <constant name>". */
  createNodeGroup(networkId: string, label?: string, members?: string[]): string;
  renameNodeGroup(groupId: string, label: string): void;
  setNodeGroupColor(groupId: string, color: string): void;
  deleteNodeGroup(groupId: string): void;
  addToNodeGroup(groupId: string, members: string[]): void;
  removeFromNodeGroup(groupId: string, members: string[]): void;
  /** Moves the group among those of its network. */
  moveNodeGroup(groupId: string, step: number): void;
}

export function groupActions({ get, guardedUpdate }: StoreTools): GroupActions {
  const networkGroups = () => get().model.groups ?? [];
  const nodeGroups = () => get().model.nodeGroups ?? [];
  // Answers whether the change was stored: false when both lists hold the same objects as before,
  // else what `guardedUpdate` says. A list left out of `changes` falls back to the model's own and
  // so counts as unchanged.
  function write(changes: Partial<Pick<Model, 'groups' | 'nodeGroups'>>) {
    const { model } = get();
    const { groups = model.groups, nodeGroups: ofNodes = model.nodeGroups } = changes;
    if (sameItems(groups, model.groups) && sameItems(ofNodes, model.nodeGroups)) return false;
    return guardedUpdate({ model: { ...model, ...changes } });
  }
  const editGroup = (groupId: string, change: (group: NetworkGroup) => NetworkGroup) =>
    write({ groups: withGroup(networkGroups(), groupId, change) });
  const editNodeGroup = (groupId: string, change: (group: NodeGroup) => NodeGroup) =>
    write({ nodeGroups: withGroup(nodeGroups(), groupId, change) });

  return {
    // The id is taken before emptied groups are dropped, so their ids still count as used. The
    // default label counts only the groups that are kept: with two of them the new one is "Group
    // 3". The new group joins after `withoutEmpty`, so it may itself start with no members.
    createGroup(label, networkIds = []) {
      const id = nextNetworkGroupId(networkGroups());
      const others = networkIds.length ? withoutMembers(networkGroups(), networkIds) : networkGroups();
      const kept = withoutEmpty(others);
      const group = { id, label: label ?? `Group ${kept.length + 1}`, members: [...new Set(networkIds)] };
      return write({ groups: [...kept, group] }) ? id : '';
    },
    renameGroup(groupId, label) {
      editGroup(groupId, (group) => (group.label === label ? group : { ...group, label }));
    },
    setGroupColor(groupId, color) {
      editGroup(groupId, (group) => (group.color === color ? group : { ...group, color }));
    },
    deleteGroup(groupId) {
      write({ groups: networkGroups().filter(({ id }) => id !== groupId) });
    },
    clearGroups() {
      write({ groups: [] });
    },
    addToGroup(groupId, networkIds) {
      // Without the length check, an empty list would still run through `withoutEmpty` and drop
      // groups that were created without members.
      if (networkIds.length) write({ groups: withMovedMembers(networkGroups(), groupId, networkIds) });
    },
    removeFromGroup(groupId, networkIds) {
      const group = networkGroups().find(({ id }) => id === groupId);
      if (!group) return;
      const [without] = withoutMembers([group], networkIds);
      // A group that loses its last network goes too.
      write({ groups: withoutEmpty(withGroup(networkGroups(), groupId, () => without)) });
    },
    moveGroupMember(groupId, networkId, step) {
      editGroup(groupId, (group) => withMovedMember(group, networkId, step));
    },
    setGroupCollapsed(groupId, collapsed) {
      const { model, focusNetworksRequest } = get();
      const group = networkGroups().find(({ id }) => id === groupId);
      if (!group) return;
      // Collapsing needs neither places nor focus, so it goes on with no members. Ids that name no
      // network in the model are skipped.
      const members = collapsed ? [] : group.members.flatMap((id) => networkById(model, id) ?? []);
      const positions = members.length
        ? expandedMemberPositions(model, group, members)
        : new Map<string, Position>();
      const groups = withGroup(networkGroups(), groupId, (each) =>
        !!each.collapsed === collapsed ? each : { ...each, collapsed },
      );
      // Expanding a group that is already open, with members that lie well, leaves the model alone
      // and only asks for focus on them again.
      const isSame = sameItems(groups, model.groups) && !positions.size;
      guardedUpdate({
        ...(!isSame && {
          model: {
            ...model,
            groups,
            ...(positions.size && {
              networks: model.networks.map((network) => {
                const mapPosition = positions.get(network.id);
                return mapPosition ? { ...network, mapPosition } : network;
              }),
            }),
          },
        }),
        ...(members.length && {
          focusNetworksRequest: {
            ids: members.map(({ id }) => id),
            nonce: nextNonce(focusNetworksRequest),
            select: true,
          },
        }),
      });
    },
    applyAutoGroups(mode, options) {
      const suggested = suggestNetworkGroups(get().model, options);
      write({ groups: mode === 'replace' ? suggested : withSuggestedGroups(networkGroups(), suggested) });
    },

    // Unlike a network group, the new group keeps the plain label "Group" when none is given. An
    // unknown network is refused with "".
    createNodeGroup(networkId, label = 'Group', members = []) {
      const id = nextNodeGroupId(nodeGroups());
      if (!networkById(get().model, networkId)) return '';
      // Only groups of the same network give up these members: the same node id may stand in a
      // group of another network, and means another node there.
      const others = withoutMembers(nodeGroups(), members, ({ network }) => network === networkId);
      const group = { id, network: networkId, label, members: [...new Set(members)] };
      return write({ nodeGroups: [...withoutEmpty(others), group] }) ? id : '';
    },
    renameNodeGroup(groupId, label) {
      editNodeGroup(groupId, (group) => (group.label === label ? group : { ...group, label }));
    },
    setNodeGroupColor(groupId, color) {
      editNodeGroup(groupId, (group) => (group.color === color ? group : { ...group, color }));
    },
    deleteNodeGroup(groupId) {
      write({ nodeGroups: nodeGroups().filter(({ id }) => id !== groupId) });
    },
    addToNodeGroup(groupId, members) {
      const group = nodeGroups().find(({ id }) => id === groupId);
      // The group has to be found first, because its network decides which other groups give up
      // the members.
      if (!group || !members.length) return;
      write({
        nodeGroups: withMovedMembers(
          nodeGroups(),
          groupId,
          members,
          ({ network }) => network === group.network,
        ),
      });
    },
    removeFromNodeGroup(groupId, members) {
      const group = nodeGroups().find(({ id }) => id === groupId);
      if (!group) return;
      const [without] = withoutMembers([group], members);
      write({ nodeGroups: withoutEmpty(withGroup(nodeGroups(), groupId, () => without)) });
    },
    moveNodeGroup(groupId, step) {
      const group = nodeGroups().find(({ id }) => id === groupId);
      if (!group) return;
      const own = nodeGroupsOfNetwork(get().model, group.network);
      // With A1, B1, A2 in the model and `own` as A1, A2, a step of 1 gives A2, A1 and the model's
      // list becomes A2, B1, A1. The lookup goes by identity, so `own` has to hold the model's own
      // group objects. A step past the end gives the same list back, and `write` then stores
      // nothing.
      const moved = movedBy(own, (each) => each === group, step);
      // Groups of other networks keep their places.
      write({
        nodeGroups: nodeGroups().map((each) => (own.includes(each) ? moved[own.indexOf(each)] : each)),
      });
    },
  };
}

/**
 * The part that network groups and node groups share, so that one set of helpers serves both.
 */
interface Group {
  id: string;
  members: string[];
}

/**
 * Compares by position and identity, not by content. A missing list equals an empty one, so
 * clearing a model without groups writes nothing.
 */
function sameItems<T>(items: T[] = [], others: T[] = []) {
  return items.length === others.length && items.every((item, i) => item === others[i]);
}

function withGroup<T extends Group>(groups: T[], groupId: string, change: (group: T) => T): T[] {
  return groups.map((group) => (group.id === groupId ? change(group) : group));
}

function withoutEmpty<T extends Group>(groups: T[]): T[] {
  return groups.filter(({ members }) => members.length);
}

/**
 * Takes the members out of those groups that `concerns` picks, and leaves emptied groups in the
 * list for the caller to drop. Groups that hold none of the members stay the same objects.
 */
function withoutMembers<T extends Group>(
  groups: T[],
  members: string[],
  concerns = (_group: T) => true,
): T[] {
  return groups.map((group) =>
    concerns(group) && group.members.some((member) => members.includes(member))
      ? { ...group, members: group.members.filter((member) => !members.includes(member)) }
      : group,
  );
}

/** The members leave the other groups and stand at the end of this one, where they are not in it already. */
function withMovedMembers<T extends Group>(
  groups: T[],
  groupId: string,
  members: string[],
  concerns = (_group: T) => true,
): T[] {
  const others = withoutMembers(groups, members, (group) => group.id !== groupId && concerns(group));
  return withoutEmpty(
    withGroup(others, groupId, (group) => {
      // Adding b, c, c to a group of a, b gives a, b, c: b keeps its place, and the double c
      // counts once.
      const added = [...new Set(members)].filter((member) => !group.members.includes(member));
      return added.length ? { ...group, members: [...group.members, ...added] } : group;
    }),
  );
}

/**
 * `movedBy` returns the very same array when nothing moves, so the group can stay the same object
 * as well.
 */
function withMovedMember<T extends Group>(group: T, member: string, step: number): T {
  const members = movedBy(group.members, (each) => each === member, step);
  return members === group.members ? group : { ...group, members };
}

/** Networks that stand in a group stay there; fewer than two make no new one. */
function withSuggestedGroups(groups: NetworkGroup[], suggested: NetworkGroup[]): NetworkGroup[] {
  const known = [...groups];
  const grouped = new Set(groups.flatMap(({ members }) => members));
  for (const suggestion of suggested) {
    // If a is already grouped, a suggestion of a, b, c becomes a group of b, c, while one of a, b
    // leaves only b and is skipped.
    const members = suggestion.members.filter((id) => !grouped.has(id));
    if (members.length < 2) continue;
    // The id is worked out from the growing list, so groups added earlier in this loop count as
    // well.
    known.push({ ...suggestion, id: nextNetworkGroupId(known), members });
    // Later suggestions can no longer claim these networks, which keeps each in one group at most.
    for (const id of members) grouped.add(id);
  }
  return known;
}
