/*
 * Shows one group of networks as a card whose head names, collapses, highlights and deletes the
 * group, and whose body colours it and orders its members. Two kinds of state meet here: whether
 * the card is open or being renamed lives in the component, while the group itself, including
 * whether it is collapsed on the diagram, lives in the model store. Each change to the group goes
 * through a store action and comes back as a new `group` prop. The list of ungrouped networks
 * feeds the picker that adds members.
 */
import {
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import {
  ArrowCollapseAllRegular,
  ArrowDownRegular,
  ArrowExpandAllRegular,
  ArrowUpRegular,
  ChevronDownRegular,
  ChevronRightRegular,
  DeleteRegular,
  DismissRegular,
  MoreHorizontalRegular,
  TargetRegular,
} from '@fluentui/react-icons';
import { useState } from 'react';
import type { Network, NetworkGroup } from '../../../common/document/documentTypes';
import { GROUP_PALETTE } from '../../../common/document/groupColours';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { colorName, tintColor } from '../../kit/charts/displayColours';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { DelayedTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { networkGroupColor } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { focusGroup } from '../../model/views/goToNetworks';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { SearchPicker } from '../SearchPicker';

/**
 * The plain class names `zm-tools` and `zm-collapsed` tie the head to its children, because the
 * generated class names can't be written into a nested selector here. On hover or focus within the
 * head, the tools appear and the collapsed mark gives way to them. Renaming either plain name
 * means changing it in the markup too.
 */
const useStyles = makeStyles({
  card: {
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
  },
  head: { display: 'flex', alignItems: 'center', gap: '6px', minHeight: '32px', padding: '0 6px 0 2px' },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  label: { fontWeight: 600 },
  // They take no room before the pointer is there, and the keyboard finds them too.
  tools: { display: 'none' },
  headWithTools: {
    ':hover': { '& .zm-tools': { display: 'flex' }, '& .zm-collapsed': { display: 'none' } },
    ':focus-within': { '& .zm-tools': { display: 'flex' }, '& .zm-collapsed': { display: 'none' } },
  },
  mark: { display: 'inline-flex', fontSize: '14px' },
  members: { display: 'flex', flexDirection: 'column', gap: '4px', padding: '4px 8px 8px' },
  colours: { display: 'flex', gap: '4px', paddingBottom: '4px' },
  colour: {
    width: '24px',
    height: '24px',
    padding: 0,
    border: 'none',
    borderRadius: '3px',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  present: {
    boxShadow: '0 0 0 1px var(--colorNeutralBackground1), 0 0 0 3px var(--colorNeutralForeground1)',
  },
  member: { display: 'flex', alignItems: 'center' },
});

/**
 * Serves the card and its open body alike; the body makes no use of `isNew`.
 */
interface NetworkGroupCardProps {
  group: NetworkGroup;
  /** Its place among the groups. */
  index: number;
  /**
   * The networks that the picker in the open card offers. The parent works them out once for all
   * cards.
   */
  ungrouped: Network[];
  /** It was just made, and the user types its name. */
  isNew?: boolean;
}

/** A group of networks with its members. */
export function NetworkGroupCard({ group, index, ungrouped, isNew = false }: NetworkGroupCardProps) {
  const styles = useStyles();
  const ink = useInk();
  // Opening the card lists the members in this pane and has nothing to do with `collapsed`, which
  // is about the diagram and is stored with the group.
  const [isOpen, setOpen] = useState(false);
  // `isNew` counts only when the card is first mounted. The parent can therefore take it back
  // right after that render without closing the name field.
  const [isRenaming, setRenaming] = useState(isNew);
  const { id, label, members, collapsed = false } = group;
  // The index goes along because the colour depends on the group's place as well as on the group.
  // The ink version is for the border, tint and mark, while the swatch below takes the colour as
  // it is.
  const color = ink(networkGroupColor(group, index));
  const { setGroupCollapsed, renameGroup } = useModelStore.getState();
  // Only a group collapsed on the diagram gets a coloured border and a tint. Without an inline
  // style the card keeps the border and background of its class.
  const look = collapsed
    ? { border: `1px solid ${color}`, background: tintColor(color, 'var(--colorNeutralBackground1)', 7) }
    : undefined;
  return (
    <div className={styles.card} style={look}>
      <div className={mergeClasses(styles.head, styles.headWithTools)}>
        <IconButton
          tip={isOpen ? 'Collapse' : 'Expand'}
          aria-expanded={isOpen}
          icon={isOpen ? <ChevronDownRegular /> : <ChevronRightRegular />}
          onClick={() => setOpen(!isOpen)}
        />
        <ColorSwatch color={networkGroupColor(group, index)} size={10} />
        {isRenaming ? (
          <InlineNameField
            name={label}
            ariaLabel="Group name"
            appearance="underline"
            onCommit={(name) => renameGroup(id, name)}
            onClose={() => setRenaming(false)}
          />
        ) : (
          <TruncationTooltip content={label}>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu renames too */}
            <span className={mergeClasses(styles.name, styles.label)} onDoubleClick={() => setRenaming(true)}>
              {label}
            </span>
          </TruncationTooltip>
        )}
        {collapsed && (
          <DelayedTooltip content="Collapsed on the diagram">
            <span className={mergeClasses('zm-collapsed', styles.mark)} style={{ color }}>
              <ArrowCollapseAllRegular />
            </span>
          </DelayedTooltip>
        )}
        <MutedText>{members.length}</MutedText>
        <span className={mergeClasses('zm-tools', styles.tools)}>
          <IconButton
            tip={collapsed ? 'Expand on the diagram' : 'Collapse on the diagram'}
            name={collapsed ? 'Expand on diagram' : 'Collapse on diagram'}
            icon={collapsed ? <ArrowExpandAllRegular /> : <ArrowCollapseAllRegular />}
            onClick={() => setGroupCollapsed(id, !collapsed)}
          />
          <IconButton
            tip="Highlight on the diagram"
            name="Show on diagram"
            icon={<TargetRegular />}
            onClick={() => showOnMap(group)}
          />
          <GroupMenu group={group} onRename={() => setRenaming(true)} />
        </span>
      </div>
      {isOpen && <GroupMembers group={group} index={index} ungrouped={ungrouped} />}
    </div>
  );
}

/**
 * Goes to the model workspace first, then marks the members and brings the group into view. The
 * highlight is given the group's networks alone, with an empty list and null for its other two
 * arguments.
 */
function showOnMap(group: NetworkGroup) {
  const { setWorkspace, setHighlight } = useModelStore.getState();
  setWorkspace('model');
  setHighlight(group.members, [], null);
  focusGroup(group);
}

/**
 * Repeats the rename and collapse of the head in a menu, which also makes them reachable without a
 * double click. Renaming is handed back to the card, since the card owns the name field.
 */
function GroupMenu({ group, onRename }: { group: NetworkGroup; onRename(): void }) {
  // `collapsed` may be missing, which counts as not collapsed: the first click then passes true.
  const { id, members, collapsed } = group;
  const { setGroupCollapsed, removeFromGroup, deleteGroup } = useModelStore.getState();
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton tip="Group actions" icon={<MoreHorizontalRegular />} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem onClick={onRename}>Rename</MenuItem>
          <MenuItem onClick={() => setGroupCollapsed(id, !collapsed)}>
            {collapsed ? 'Expand on diagram' : 'Collapse on diagram'}
          </MenuItem>
          <MenuItem onClick={() => removeFromGroup(id, members)}>Ungroup all</MenuItem>
          <MenuItem icon={<DeleteRegular />} onClick={() => deleteGroup(id)}>
            Delete group
          </MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/**
 * The body of an open card. The order of `members` is the order shown, and the arrows move a
 * member by one place: with three members, the first can't go up (index 0) and the last can't go
 * down (index 2).
 */
function GroupMembers({ group, index, ungrouped }: NetworkGroupCardProps) {
  const styles = useStyles();
  // The group holds only ids, so the model is needed for the names, and subscribing to it keeps
  // them current when a network is renamed.
  const model = useModelStore((state) => state.model);
  const { id, members } = group;
  // Compared with the palette as it stands, before any ink is applied, so that the pressed button
  // is found by plain equality. A colour outside the palette leaves no button pressed.
  const present = networkGroupColor(group, index);
  const { setGroupColor, moveGroupMember, removeFromGroup, addToGroup } = useModelStore.getState();
  return (
    <div className={styles.members}>
      <div className={styles.colours}>
        {GROUP_PALETTE.map((color) => (
          <button
            key={color}
            type="button"
            aria-label={colorName(color)}
            aria-pressed={color === present}
            className={mergeClasses(styles.colour, color === present && styles.present)}
            style={{ background: color }}
            onClick={() => setGroupColor(id, color)}
          />
        ))}
      </div>
      {members.map((member, i) => {
        // An id that no network answers to, or a network without a name, shows as the id, so the
        // line can still be read and removed.
        const name = networkById(model, member)?.name || member;
        return (
          <div key={member} className={styles.member}>
            <TruncationTooltip content={name}>
              <span className={styles.name}>{name}</span>
            </TruncationTooltip>
            <IconButton
              tip="Move up in group"
              icon={<ArrowUpRegular />}
              disabled={i === 0}
              onClick={() => moveGroupMember(id, member, -1)}
            />
            <IconButton
              tip="Move down in group"
              icon={<ArrowDownRegular />}
              disabled={i === members.length - 1}
              onClick={() => moveGroupMember(id, member, 1)}
            />
            <IconButton
              tip="Remove from group"
              icon={<DismissRegular />}
              onClick={() => removeFromGroup(id, [member])}
            />
          </div>
        );
      })}
      <SearchPicker
        placeholder="Add a network…"
        candidates={ungrouped}
        onPick={(networkId) => addToGroup(id, [networkId])}
      />
    </div>
  );
}
