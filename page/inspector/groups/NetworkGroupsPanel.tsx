/*
 * Lists the groups of the open model as cards and, below them, the networks that belong to none.
 * Groups and ungrouped networks are both derived from the model in the store at each render, so a
 * change made in a card or a menu shows up here without further work. The only local state is the
 * id of a group just made, which lives long enough to open that card with its name field ready.
 */
import {
  Button,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
} from '@fluentui/react-components';
import { AddRegular, DeleteRegular, MoreHorizontalRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import type { NetworkGroup } from '../../../common/document/documentTypes';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';
import { ungroupedNetworks } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { AddToGroupMenu } from './AddToGroupMenu';
import { NetworkGroupCard } from './NetworkGroupCard';

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '8px', padding: '10px', fontSize: '12px' },
  tools: { display: 'flex', alignItems: 'center', gap: '6px' },
  last: { marginLeft: 'auto' },
});

/**
 * A constant rather than a new array at each render, so a model without groups keeps giving the
 * same reference.
 */
const NO_GROUPS: NetworkGroup[] = [];

/** The groups of networks, and the networks that stand in none. */
export function NetworkGroupsPanel() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const { groups = NO_GROUPS } = model;
  // One list for three uses: the pickers in the cards, the block at the bottom and the count in
  // its title.
  const ungrouped = ungroupedNetworks(model);
  const { createGroup, setGroupDialogOpen } = useModelStore.getState();
  // Holds the id that `createGroup` returns, or an empty string when there is no new group to
  // name.
  const [added, setAdded] = useState('');
  // Redo brings the same group, which has its name by then.
  useEffect(() => {
    // Runs after the render in which the new card was mounted. The card has copied `isNew` into
    // its own state by then, so its name field stays open.
    if (added) setAdded('');
  }, [added]);
  return (
    <div className={styles.panel}>
      <div className={styles.tools}>
        <Button
          size="small"
          appearance="primary"
          icon={<AddRegular />}
          onClick={() => setAdded(createGroup())}
        >
          New group
        </Button>
        <Button size="small" onClick={() => setGroupDialogOpen(true)}>
          Group networks
        </Button>
        {groups.length > 0 && (
          <span className={styles.last}>
            <GroupOptions groups={groups} />
          </span>
        )}
      </div>
      {!groups.length && (
        <MutedText>
          No groups yet. Create one with <b>New group</b>, or use <b>Group networks</b> to organise them (it
          can suggest modules from the network names). Grouping is presentational and fully reversible —
          deleting a group never deletes its networks.
        </MutedText>
      )}
      {groups.map((group, i) => (
        <NetworkGroupCard
          key={group.id}
          group={group}
          index={i}
          ungrouped={ungrouped}
          isNew={group.id === added}
        />
      ))}
      {groups.length > 0 && ungrouped.length > 0 && (
        <TitledBlock title={`Ungrouped (${ungrouped.length})`}>
          {ungrouped.map(({ id, name }) => (
            <AddToGroupMenu key={id} netId={id} name={name || id} groups={groups} />
          ))}
        </TitledBlock>
      )}
    </div>
  );
}

/**
 * Acts on all groups at once. The caller shows it only when there is a group, which matters
 * because `every` is true for an empty list.
 */
function GroupOptions({ groups }: { groups: NetworkGroup[] }) {
  // One expanded group is enough to make this false. With two of three groups collapsed, the menu
  // offers to collapse all, and only when all three are does it offer to expand them.
  const areCollapsed = groups.every(({ collapsed }) => collapsed);
  const { setGroupCollapsed, clearGroups } = useModelStore.getState();
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton tip="Group options" icon={<MoreHorizontalRegular />} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem
            onClick={() => {
              // Taken before the loop, since `squashUndoSince` needs the model and the undo steps
              // from before the first change to make one step of them all.
              const { model, past, squashUndoSince, focusNetworks } = useModelStore.getState();
              // Each group is set to the same target, not toggled, so groups that are already
              // there stay as they are.
              for (const { id } of groups) setGroupCollapsed(id, !areCollapsed);
              squashUndoSince(model, past);
              // In place of the request for the last group alone.
              if (areCollapsed)
                focusNetworks(
                  groups.flatMap(({ members }) => members),
                  true,
                );
            }}
          >
            {areCollapsed ? 'Expand all on diagram' : 'Collapse all on diagram'}
          </MenuItem>
          <MenuItem icon={<DeleteRegular />} onClick={clearGroups}>
            Clear all groups
          </MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
