/*
 * Lets the user put a table row into a node group of its network, and draws the line above a
 * group's rows with its folding, renaming, moving and colouring. Groups are read from the model
 * store, and changes go back through store actions that take ids. Making a group from the row menu
 * leaves its id in a variable shared by the module, which the new group's header reads as it
 * mounts so that it opens with the name field showing. The header owns the switch between label
 * and field, and both a double click and the actions menu turn it on.
 */
import {
  Menu,
  MenuDivider,
  MenuGroupHeader,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
} from '@fluentui/react-components';
import {
  ArrowDownRegular,
  ArrowUpRegular,
  ChevronDownRegular,
  ChevronRightRegular,
  GroupRegular,
  MoreHorizontalRegular,
} from '@fluentui/react-icons';
import { useRef, useState } from 'react';
import type { Network, NodeGroup } from '../../../common/document/documentTypes';
import { GROUP_PALETTE } from '../../../common/document/groupColours';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { colorKey, colorName, tintColor } from '../../kit/charts/displayColours';
import { IconButton } from '../../kit/controls/IconButton';
import { isEnteredAgain } from '../../kit/controls/leaveField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { constructOfGroup } from '../../model/networks/constructLookups';
import { nodeGroupColor, nodeGroupOfMember, nodeGroupsOfNetwork } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';

/**
 * The palette grid has four 24px columns with 4px gaps, 108px in all before padding. Its swatches
 * are plain buttons, so they bring their own focus outline.
 */
const useStyles = makeStyles({
  header: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 8px 0 5px',
  },
  label: {
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontWeight: 600,
    userSelect: 'none',
  },
  count: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  name: {
    width: '160px',
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    font: 'inherit',
  },
  colours: {
    display: 'grid',
    gridTemplateColumns: 'repeat(4, 24px)',
    gap: '4px',
    padding: '2px 10px 6px 32px',
  },
  colour: {
    width: '24px',
    height: '24px',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

/**
 * The row key is what the store keeps as a group's member, so it must be the same key that the
 * table uses for the row.
 */
interface NodeGroupMenuProps {
  network: Network;
  rowKey: string;
  disabled: boolean;
}

/** The id of the node group just made, whose name the user types as soon as it shows. */
let added = '';

/** Puts a row into a node group, or takes it out. */
export function NodeGroupMenu({ network, rowKey, disabled }: NodeGroupMenuProps) {
  const ink = useInk();
  // This subscription redraws the menu when the model changes. The actions below come from
  // getState, which subscribes to nothing.
  const model = useModelStore((state) => state.model);
  const groups = nodeGroupsOfNetwork(model, network.id);
  const held = nodeGroupOfMember(model, network.id, rowKey);
  const { addToNodeGroup, removeFromNodeGroup, createNodeGroup } = useModelStore.getState();
  const add = () => {
    // The number is one more than the groups now present, so with two groups the new one is
    // labelled "Group 3". The id is noted only after the store has returned it, which still comes
    // before the new header renders, as React renders after the click handler.
    added = createNodeGroup(network.id, `Group ${groups.length + 1}`, [rowKey]);
    // The timer runs once the render caused by this click is done, so the new header has seen the
    // id by then. Without the reset, a header that mounts again later, for example after scrolling
    // or a change of page, would open its name field unasked.
    setTimeout(() => {
      added = '';
    });
  };
  // Both indexOf here and the tick in the list compare by reference, so the held group must be the
  // very object found in the list, not a copy. A row in no group gives no colour, and the icon
  // keeps its default one.
  const color = held && ink(nodeGroupColor(held, groups.indexOf(held)));
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton
          icon={<GroupRegular />}
          name="Add to group"
          tip={held ? `In group “${held.label}” — change` : 'Add to group'}
          disabledFocusable={disabled}
          style={color ? { color } : undefined}
        />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuGroupHeader>Group</MenuGroupHeader>
          {groups.map((group, i) => (
            <MenuItem
              key={group.id}
              icon={<ColorSwatch size={10} color={nodeGroupColor(group, i)} />}
              onClick={() => addToNodeGroup(group.id, [rowKey])}
            >
              {group.label}
              {group === held && '  ✓'}
            </MenuItem>
          ))}
          <MenuItem onClick={add}>New group</MenuItem>
          {held && (
            <>
              <MenuDivider />
              <MenuItem onClick={() => removeFromNodeGroup(held.id, [rowKey])}>Remove from group</MenuItem>
            </>
          )}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/**
 * The header keeps only its editing state. Whether the group is collapsed, and where it stands,
 * belongs to the caller.
 */
interface NodeGroupHeaderProps {
  group: NodeGroup;
  /** Its place among the node groups of the network. */
  index: number;
  /**
   * First and last switch off the arrow that would move the group past its end of the list.
   */
  first: boolean;
  last: boolean;
  /**
   * Stops renaming, moving and the actions menu. Folding stays possible, as it goes through
   * onToggle alone.
   */
  disabled: boolean;
  collapsed: boolean;
  onToggle(): void;
}

/** The line over the rows of a node group. */
export function NodeGroupHeader(props: NodeGroupHeaderProps) {
  const { group, index, first, last, disabled, collapsed, onToggle } = props;
  const styles = useStyles();
  const color = useInk()(nodeGroupColor(group, index));
  // The initial value counts only at mount, so clearing the shared id later does not close the
  // field. A header that was already mounted does not start editing when another group is made.
  const [editing, setEditing] = useState(group.id === added);
  const { moveNodeGroup } = useModelStore.getState();
  return (
    <div
      className={styles.header}
      style={{
        background: tintColor(color, 'var(--colorNeutralBackground1)', 8),
        boxShadow: `inset 0 1px 0 ${color}, inset 3px 0 0 ${color}`,
      }}
    >
      <IconButton
        icon={collapsed ? <ChevronRightRegular /> : <ChevronDownRegular />}
        tip={collapsed ? 'Expand group' : 'Collapse group'}
        aria-expanded={!collapsed}
        onClick={onToggle}
      />
      <ColorSwatch size={10} color={nodeGroupColor(group, index)} />
      {editing ? (
        <GroupNameField group={group} onEnd={() => setEditing(false)} />
      ) : (
        <AppTooltip content="Double-click to rename" relationship="description">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu renames by keyboard */}
          <span className={styles.label} onDoubleClick={() => !disabled && setEditing(true)}>
            {group.label}
          </span>
        </AppTooltip>
      )}
      <span className={styles.count}>{group.members.length}</span>
      <IconButton
        icon={<ArrowUpRegular />}
        tip="Move group up"
        disabledFocusable={disabled || first}
        onClick={() => moveNodeGroup(group.id, -1)}
      />
      <IconButton
        icon={<ArrowDownRegular />}
        tip="Move group down"
        disabledFocusable={disabled || last}
        onClick={() => moveNodeGroup(group.id, 1)}
      />
      <GroupActionsMenu group={group} index={index} disabled={disabled} onRename={() => setEditing(true)} />
    </div>
  );
}

/**
 * Edits a draft of the label and saves it in one place, the blur handler. Enter and Escape both
 * work by leaving the field, and clicking elsewhere saves just as Enter does. Focus selects the
 * whole label, so typing replaces it.
 */
function GroupNameField({ group, onEnd }: { group: NodeGroup; onEnd(): void }) {
  const styles = useStyles();
  const [text, setText] = useState(group.label);
  // A ref and not state, because blur() runs the blur handler at once, before React could render a
  // new state value. The handler would still see the old value and save a cancelled name.
  const cancelled = useRef(false);
  return (
    <input
      className={styles.name}
      aria-label="Group name"
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to rename the group
      autoFocus
      value={text}
      onFocus={(event) => event.currentTarget.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => {
        // A blank draft is dropped and the old label stays. Otherwise the ends are trimmed, so "
        // North " is saved as "North".
        if (!cancelled.current && text.trim())
          useModelStore.getState().renameNodeGroup(group.id, text.trim());
        // Ending the edit unmounts the field and its draft, so it waits while isEnteredAgain
        // reports true.
        if (!isEnteredAgain()) onEnd();
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        // Keeps Enter and Escape from handlers on the elements around the field, which might act
        // on the same key press.
        event.stopPropagation();
        // Must be set before the blur below, which reads it straight away.
        cancelled.current = event.key === 'Escape';
        event.currentTarget.blur();
      }}
    />
  );
}

interface GroupActionsMenuProps {
  group: NodeGroup;
  index: number;
  disabled: boolean;
  /**
   * Renaming is handed up because the name field takes the label's place in the header, outside
   * this menu.
   */
  onRename(): void;
}

function GroupActionsMenu({ group, index, disabled, onRename }: GroupActionsMenuProps) {
  const styles = useStyles();
  const ink = useInk();
  // The menu is controlled so that a click on a swatch can close it. The change handler also
  // refuses to open while disabled, since the trigger stays focusable then.
  const [open, setOpen] = useState(false);
  // A snapshot taken at render, without a subscription: the construct found below is as fresh as
  // the last render of the header. When the group has none, the entry for editing it is left out.
  const store = useModelStore.getState();
  const construct = constructOfGroup(store.model, group.id);
  // Both sides of the comparison go through colorKey, so a swatch is marked by its key and not by
  // how its colour is written.
  const current = colorKey(nodeGroupColor(group, index));
  return (
    <Menu surfaceMotion={fadeMotion} open={open} onOpenChange={(_, data) => setOpen(data.open && !disabled)}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton icon={<MoreHorizontalRegular />} tip="Group actions" disabledFocusable={disabled} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {construct && (
            <>
              <MenuItem onClick={() => store.openConstructDialog(construct.id)}>Edit construct</MenuItem>
              <MenuDivider />
            </>
          )}
          <MenuItem onClick={onRename}>Rename</MenuItem>
          <MenuGroupHeader>Colour</MenuGroupHeader>
          <div className={styles.colours}>
            {GROUP_PALETTE.map((color) => (
              <button
                key={color}
                type="button"
                aria-label={colorName(color)}
                aria-pressed={colorKey(color) === current}
                className={styles.colour}
                style={{
                  background: ink(color),
                  border:
                    colorKey(color) === current ? '2px solid var(--colorNeutralForeground1)' : undefined,
                }}
                onClick={() => {
                  // A swatch is no MenuItem, so choosing it would leave the menu open without the
                  // explicit close that follows.
                  store.setNodeGroupColor(group.id, color);
                  setOpen(false);
                }}
              />
            ))}
          </div>
          <MenuDivider />
          <MenuItem onClick={() => store.removeFromNodeGroup(group.id, group.members)}>Ungroup all</MenuItem>
          <MenuItem
            style={{ color: 'var(--colorStatusDangerForeground1)' }}
            onClick={() => store.deleteNodeGroup(group.id)}
          >
            Delete group
          </MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
