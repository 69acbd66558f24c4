import type { NodeGroup } from '../../../common/document/documentTypes';
import { GROUP_PALETTE } from '../../../common/document/groupColours';
import {
  groupOfNetwork,
  networkGroupColor,
  nodeGroupOfMember,
  nodeGroupsOfNetwork,
} from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';

/*
 * Groups of networks hold the active network, groups of nodes the selected node.
 */

const store = useModelStore.getState;

const NEW_GROUP = { label: 'Group name', value: 'Group' };

export async function newNetworkGroup() {
  const name = await store().askPrompt('New group', NEW_GROUP);
  if (name === null) return;
  store().createGroup(name, [store().activeNetworkId]);
  showWorkspace('model');
}

export async function addNetworkToGroup() {
  const { model, activeNetworkId } = store();
  const groupId = await chooseGroup(model.groups, activeNetworkId);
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
    const group = selected ?? groupOfNetwork(model.groups, activeNetworkId);
    if (!group) return;
    act(group.id);
    showWorkspace('model');
  };
}

export async function newNodeGroup() {
  const { activeNetworkId, selectedNodeId, askPrompt } = store();
  const name = await askPrompt('New node group', NEW_GROUP);
  if (name === null || !selectedNodeId) return;
  store().createNodeGroup(activeNetworkId, name, [selectedNodeId]);
  showWorkspace('data');
}

export async function addNodeToGroup() {
  const { model, activeNetworkId, selectedNodeId } = store();
  if (!selectedNodeId) return;
  const groupId = await chooseGroup(nodeGroupsOfNetwork(model, activeNetworkId), selectedNodeId);
  if (!groupId) return;
  store().addToNodeGroup(groupId, [selectedNodeId]);
  showWorkspace('data');
}

export const removeNodeFromGroup = ofNodeGroup(({ id }, nodeId) => store().removeFromNodeGroup(id, [nodeId]));
export const ungroupNodes = ofNodeGroup(({ id, members }) => store().removeFromNodeGroup(id, members));
export const deleteNodeGroup = ofNodeGroup(({ id }) => store().deleteNodeGroup(id));

export const renameNodeGroup = ofNodeGroup(async ({ id, label }) => {
  const name = await store().askPrompt('Rename group', { label: 'Group name', value: label });
  if (name?.trim()) store().renameNodeGroup(id, name.trim());
});

export const recolourNodeGroup = ofNodeGroup(async ({ id }) => {
  const colours = GROUP_PALETTE.map((color, i) => ({ id: color, label: `Colour ${i + 1}`, color }));
  const chosen = await store().askChoice('Group colour', colours);
  if (chosen) store().setNodeGroupColor(id, chosen);
});

function ofNodeGroup(act: (group: NodeGroup, nodeId: string) => unknown) {
  return async () => {
    const { model, activeNetworkId, selectedNodeId } = store();
    const group = selectedNodeId && nodeGroupOfMember(model, activeNetworkId, selectedNodeId);
    if (!group) return;
    await act(group, selectedNodeId);
    showWorkspace('data');
  };
}

type OfferedGroup = Pick<NodeGroup, 'id' | 'label' | 'color' | 'members'>;

/** A group without the member. The only one is taken unasked; null when there is none or the user cancels. */
async function chooseGroup(groups: OfferedGroup[] = [], member: string): Promise<string | null> {
  const offered = groups.filter(({ members }) => !members.includes(member));
  if (offered.length < 2) return offered[0]?.id ?? null;
  const choices = offered.map((group, i) => ({
    id: group.id,
    label: group.label,
    color: networkGroupColor(group, i),
  }));
  return store().askChoice('Add to group', choices);
}
