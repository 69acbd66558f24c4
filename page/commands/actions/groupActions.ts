/*
 * Carries out the commands on groups: each one finds its targets, asks the user for a name, colour
 * or group where needed, changes the store, and shows the workspace in which the groups are seen.
 * That is 'model' for groups of networks and 'data' for groups of nodes. Commands on nodes take
 * their targets from ringedNodes, and those on a whole node group go through ofNodeGroup, which
 * acts on the group that shownNodeGroup finds.
 */
import type { NodeGroup } from '../../../common/document/documentTypes';
import { GROUP_PALETTE } from '../../../common/document/groupColours';
import { asOneStep } from '../../canvas/controls/asOneStep';
import { networkById } from '../../model/document/modelLookUps';
import {
  groupOfNetwork,
  networkGroupColor,
  nodeGroupOfMember,
  nodeGroupsOfNetwork,
} from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { showWorkspace } from '../../model/views/workspaceViews';

/*
 * Groups of networks hold the active network, groups of nodes all nodes that have the ring.
 */

const store = useModelStore.getState;

const NEW_GROUP = { label: 'Group name', value: 'Group' };

export async function newNetworkGroup() {
  const name = await store().askPrompt('New group', NEW_GROUP);
  // Only null, a cancelled prompt, stops here. The active network is read after the answer, not
  // before the question.
  if (name === null) return;
  store().createGroup(name, [store().activeNetworkId]);
  showWorkspace('model');
}

export async function addNetworkToGroup() {
  const { model, activeNetworkId } = store();
  // The network is fixed before the question, since the groups offered are those that lack this
  // very network.
  const groupId = await chooseGroup(model.groups, [activeNetworkId]);
  if (!groupId) return;
  store().addToGroup(groupId, [activeNetworkId]);
  showWorkspace('model');
}

/** Whatever group is selected on the map. */
export function removeNetworkFromGroup() {
  const { model, activeNetworkId, removeFromGroup } = store();
  const group = groupOfNetwork(model.groups, activeNetworkId);
  if (!group) return;
  removeFromGroup(group.id, [activeNetworkId]);
  showWorkspace('model');
}

/** An action on the group that is selected on the map, else on that of the active network. */
export function ofShownGroup(act: (groupId: string) => unknown) {
  return () => {
    const { model, activeNetworkId, selectedGroupId } = store();
    const selected = model.groups?.find(({ id }) => id === selectedGroupId);
    // A selected id whose group is gone finds nothing, and the active network's group takes its
    // place.
    const group = selected ?? groupOfNetwork(model.groups, activeNetworkId);
    if (!group) return;
    // Not awaited, unlike in ofNodeGroup: the map shows at once, even while act still waits for
    // the user.
    act(group.id);
    showWorkspace('model');
  };
}

/** The nodes that have the ring, which notes may have too; first the one whose properties show. */
export function ringedNodes({
  model,
  activeNetworkId,
  selectedNodeId,
  selectedNodeIds,
}: StoreState): string[] {
  // A Set keeps the order of insertion and drops repeats: with b selected and a, b ringed, the
  // result is b, a.
  const ringed = new Set([selectedNodeId ?? '', ...selectedNodeIds]);
  const nodes = networkById(model, activeNetworkId)?.nodes.filter(({ id }) => ringed.has(id));
  const known = new Set(nodes?.map(({ id }) => id));
  // Filters the ringed ids, not the network's nodes, to keep that order. Ids of notes fall out
  // here, and without a network the list is empty.
  return [...ringed].filter((id) => known.has(id));
}

export async function newNodeGroup() {
  const { activeNetworkId, askPrompt } = store();
  // Taken before the prompt, together with the network, so that both belong to the same moment.
  const nodes = ringedNodes(store());
  const name = await askPrompt('New node group', NEW_GROUP);
  if (name === null || !nodes.length) return;
  store().createNodeGroup(activeNetworkId, name, nodes);
  showWorkspace('data');
}

export async function addNodeToGroup() {
  const { model, activeNetworkId } = store();
  const nodes = ringedNodes(store());
  // With no ringed nodes every group counts as holding them all, so nothing is offered and the
  // command ends.
  const groupId = await chooseGroup(nodeGroupsOfNetwork(model, activeNetworkId), nodes);
  if (!groupId) return;
  store().addToNodeGroup(groupId, nodes);
  showWorkspace('data');
}

export function removeNodeFromGroup() {
  const nodes = ringedNodes(store());
  // The ringed nodes may sit in different groups, so each group of the network is given the whole
  // list, and all removals count as one step.
  asOneStep(() => {
    for (const { id } of nodeGroupsOfNetwork(store().model, store().activeNetworkId))
      store().removeFromNodeGroup(id, nodes);
  });
  showWorkspace('data');
}

/**
 * These constants call ofNodeGroup while the module loads, before its own line is reached. It must
 * stay a function declaration, which is hoisted.
 */
export const ungroupNodes = ofNodeGroup(({ id, members }) => store().removeFromNodeGroup(id, members));
export const deleteNodeGroup = ofNodeGroup(({ id }) => store().deleteNodeGroup(id));

export const renameNodeGroup = ofNodeGroup(async ({ id, label }) => {
  const name = await store().askPrompt('Rename group', { label: 'Group name', value: label });
  // A cancelled prompt and a name of nothing but spaces both leave the label as it was.
  if (name?.trim()) store().renameNodeGroup(id, name.trim());
});

export const recolourNodeGroup = ofNodeGroup(async ({ id }) => {
  // The colour serves as the id of its choice, so the answer can be stored as it is.
  const colours = GROUP_PALETTE.map((color, i) => ({ id: color, label: `Colour ${i + 1}`, color }));
  const chosen = await store().askChoice('Group colour', colours);
  if (chosen) store().setNodeGroupColor(id, chosen);
});

/** The group of the first ringed node that has one. */
export function shownNodeGroup(state: StoreState): NodeGroup | undefined {
  const { model, activeNetworkId } = state;
  const groupOf = (id: string) => nodeGroupOfMember(model, activeNetworkId, id);
  // As ringedNodes puts the selected node first, its group wins over those of the other ringed
  // nodes.
  return groupOf(ringedNodes(state).find(groupOf) ?? '');
}

function ofNodeGroup(act: (group: NodeGroup) => unknown) {
  return async () => {
    const group = shownNodeGroup(store());
    if (!group) return;
    // Awaited, so that the workspace changes only after a prompt in act has closed; it changes
    // after a cancelled one too.
    await act(group);
    showWorkspace('data');
  };
}

type OfferedGroup = Pick<NodeGroup, 'id' | 'label' | 'color' | 'members'>;

/** A group that lacks one of them. The only one is taken unasked; null when there is none or the user cancels. */
async function chooseGroup(groups: OfferedGroup[] = [], wanted: string[]): Promise<string | null> {
  // For a and b wanted, a group that holds only a is offered, and one that holds both is not.
  const offered = groups.filter(({ members }) => !wanted.every((id) => members.includes(id)));
  if (offered.length < 2) return offered[0]?.id ?? null;
  const choices = offered.map((group, i) => ({
    id: group.id,
    label: group.label,
    color: networkGroupColor(group, i),
  }));
  return store().askChoice('Add to group', choices);
}
