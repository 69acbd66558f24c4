/*
 * Supplies the items of the menus for a network and for a group of networks; the frame around them
 * belongs to the caller. What is shown comes from the model store through hooks, and each choice
 * calls a store action or a navigation helper with the ids concerned. Items that calculate or
 * change the model are disabled while the model is locked, whereas opening a network and showing a
 * group stay available. The editing items of a network are added in build mode alone.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import type { Network, NetworkGroup } from '../../../common/document/documentTypes';
import { useCalculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { focusCanvas } from '../../canvas/controls/cardKeys';
import { SubMenu } from '../../kit/controls/SubMenu';
import { looksWrittenOut } from '../../model/dynamic/rollUpRules';
import { groupOfNetwork } from '../../model/networks/groups';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { openNetwork, showGroup } from '../../model/views/goToNetworks';
import { useModelLocked } from '../../widgets/useModelLocked';

/** What can be done with a network. One that is only used stays as it is. */
export function NetworkMenuItems({ network }: { network: Network }) {
  const { id } = network;
  const calculating = useModelLocked();
  const calculate = useCalculateWithAncestors();
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  // The same two steps as Enter or a double click on the tree row: the network is opened first,
  // then the keyboard moves to the canvas.
  const open = () => {
    openNetwork(id);
    focusCanvas();
  };
  return (
    <>
      <MenuItem onClick={open}>Open network</MenuItem>
      <MenuItem disabled={calculating} onClick={() => calculate(id)}>
        Calculate with ancestors
      </MenuItem>
      {builds && <EditItems network={network} />}
    </>
  );
}

/**
 * Needs the whole model, because group membership, the place in the list and the roll-up offer all
 * derive from it. A grouped network gets the item that takes it out of its group, an ungrouped one
 * gets the two moves, never both.
 */
function EditItems({ network }: { network: Network }) {
  const { id } = network;
  const model = useModelStore((state) => state.model);
  const calculating = useModelLocked();
  const { duplicateNetwork, removeFromGroup, moveNetwork, deleteNetworks, openRollUp } =
    useModelStore.getState();
  const group = groupOfNetwork(model.groups, id);
  // Decides where moving ends. With A, B, C listed, Move up is disabled for A and Move down for C;
  // a single network has both disabled.
  const listed = userNetworks(model);
  return (
    <>
      <MenuItem disabled={calculating} onClick={() => duplicateNetwork(id)}>
        Duplicate
      </MenuItem>
      {looksWrittenOut(model, [id]) && (
        <MenuItem disabled={calculating} onClick={() => openRollUp([id])}>
          Roll up into a dynamic network…
        </MenuItem>
      )}
      <AddToGroupMenu network={network} disabled={calculating} />
      {group ? (
        <MenuItem disabled={calculating} onClick={() => removeFromGroup(group.id, [id])}>
          Remove from group
        </MenuItem>
      ) : (
        <>
          <MenuItem disabled={calculating || listed[0]?.id === id} onClick={() => moveNetwork(id, -1)}>
            Move up
          </MenuItem>
          <MenuItem disabled={calculating || listed.at(-1)?.id === id} onClick={() => moveNetwork(id, 1)}>
            Move down
          </MenuItem>
        </>
      )}
      <MenuDivider />
      <MenuItem data-danger disabled={calculating} onClick={() => deleteNetworks([id])}>
        Delete
      </MenuItem>
    </>
  );
}

function AddToGroupMenu({ network: { id, name }, disabled }: { network: Network; disabled: boolean }) {
  const groups = useModelStore(({ model }) => model.groups);
  const { addToGroup, createGroup } = useModelStore.getState();
  // A locked model gets a plain disabled item, so there is no submenu to open. It stands after the
  // store hook because hooks must run on each render.
  if (disabled) return <MenuItem disabled>Add to group</MenuItem>;
  return (
    <SubMenu label="Add to group">
      {groups?.map((group) => (
        <MenuItem key={group.id} onClick={() => addToGroup(group.id, [id])}>
          {group.label}
        </MenuItem>
      ))}
      <MenuItem onClick={() => createGroup(name, [id])}>New group</MenuItem>
    </SubMenu>
  );
}

interface GroupMenuItemsProps {
  group: NetworkGroup;
  onRename(): void;
}

/**
 * Collapsing here sets the group's state on the canvas; whether its row is unfolded in the tree is
 * kept apart, in the tree's own state. Ungrouping passes the full member list to the same action
 * that takes out a single network.
 */
export function GroupMenuItems({ group, onRename }: GroupMenuItemsProps) {
  const { id, members, collapsed } = group;
  const calculating = useModelLocked();
  const { setGroupCollapsed, removeFromGroup, deleteGroup } = useModelStore.getState();
  return (
    <>
      <MenuItem onClick={() => showGroup(group)}>Show on canvas</MenuItem>
      <MenuItem disabled={calculating} onClick={onRename}>
        Rename
      </MenuItem>
      <MenuItem disabled={calculating} onClick={() => setGroupCollapsed(id, !collapsed)}>
        {collapsed ? 'Expand on canvas' : 'Collapse on canvas'}
      </MenuItem>
      <MenuItem disabled={calculating} onClick={() => removeFromGroup(id, members)}>
        Ungroup all
      </MenuItem>
      <MenuDivider />
      <MenuItem data-danger disabled={calculating} onClick={() => deleteGroup(id)}>
        Delete group
      </MenuItem>
    </>
  );
}
