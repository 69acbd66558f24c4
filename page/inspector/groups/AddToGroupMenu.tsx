/*
 * Shows one ungrouped network as a line with a menu that puts it into an existing group or into a
 * new one. Both ways go straight to actions of the model store. The line keeps no state of its
 * own: the groups come from the parent, which draws the lines again when the model changes.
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
import { AddRegular } from '@fluentui/react-icons';
import type { NetworkGroup } from '../../../common/document/documentTypes';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '6px' },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

interface AddToGroupMenuProps {
  netId: string;
  name: string;
  /**
   * Offered in the order given. When it is empty, the menu still has "New group", which makes a
   * group that carries the network's name and has it as first member.
   */
  groups: NetworkGroup[];
}

/** A network that stands in no group, and the groups that it can join. */
export function AddToGroupMenu({ netId, name, groups }: AddToGroupMenuProps) {
  const styles = useStyles();
  // Only actions are taken here, so the line does not subscribe to the store.
  const { addToGroup, createGroup } = useModelStore.getState();
  return (
    <div className={styles.line}>
      <TruncationTooltip content={name}>
        <span className={styles.name}>{name}</span>
      </TruncationTooltip>
      <Menu surfaceMotion={fadeMotion}>
        <MenuTrigger disableButtonEnhancement>
          <Button size="small" appearance="subtle" aria-label={`Add to group: ${name}`}>
            Add to group
          </Button>
        </MenuTrigger>
        <MenuPopover>
          <MenuList>
            {groups.map(({ id, label }) => (
              <MenuItem key={id} onClick={() => addToGroup(id, [netId])}>
                {label}
              </MenuItem>
            ))}
            <MenuItem icon={<AddRegular />} onClick={() => createGroup(name, [netId])}>
              New group
            </MenuItem>
          </MenuList>
        </MenuPopover>
      </Menu>
    </div>
  );
}
