import type { NetworkGroup } from '../../../common/document/documentTypes';
import { groupOfNetwork } from '../networks/groups';
import { useModelStore } from '../store/modelStore';
import { groupRef } from './mapCards';
import { hasView, showWorkspace } from './workspaceViews';

/** Makes the network the active one and shows it on the model map; the tables of the data stay in view. */
export function selectNetwork(networkId: string): void {
  const { model, workspace, setActiveNetwork, setDataScopeGroupId, focusNetworks } = useModelStore.getState();
  setActiveNetwork(networkId);
  setDataScopeGroupId(null);
  if (workspace === 'data') return;
  showWorkspace('model');
  const group = groupOfNetwork(model.groups, networkId);
  focusNetworks([group?.collapsed ? groupRef(group.id) : networkId]);
}

export function openNetwork(networkId: string): void {
  const { setActiveNetwork, setDataScopeGroupId, setWorkspace } = useModelStore.getState();
  setActiveNetwork(networkId);
  setDataScopeGroupId(null);
  setWorkspace('network');
}

export function showGroup(group: NetworkGroup): void {
  const { workspace, setActiveNetwork, setDataScopeGroupId, setHighlight } = useModelStore.getState();
  setDataScopeGroupId(group.id);
  if (group.members.length) setActiveNetwork(group.members[0]);
  if (workspace === 'data') return;
  showWorkspace('model');
  setHighlight(group.members, [], null);
  focusGroup(group);
}

/** Brings the group into view on the model map: its card, or its networks while it is expanded. */
export function focusGroup(group: NetworkGroup): void {
  const targets = group.collapsed ? [groupRef(group.id)] : group.members;
  if (targets.length) useModelStore.getState().focusNetworks(targets);
}

/** A network that an analysis owns is shown inside it; until that has a view, on the canvas. */
export function showGeneratedNetwork(networkId: string): void {
  if (hasView('analyses')) useModelStore.getState().showOwnedNetwork(networkId);
  else openNetwork(networkId);
}
