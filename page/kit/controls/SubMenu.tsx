/*
 * Shows a menu row as the trigger of a nested menu whose open state is held here, so that a press
 * on the row can be treated differently from other reasons to close.
 */
import { Menu, MenuItem, MenuList, MenuPopover, MenuTrigger, makeStyles } from '@fluentui/react-components';
import { type ReactElement, type ReactNode, type SyntheticEvent, useState } from 'react';
import { fadeMotion } from '../blocks/fadeMotion';

/**
 * A list taller than the window scrolls.
 */
const useStyles = makeStyles({
  list: { maxHeight: 'calc(100vh - 40px)', maxWidth: '360px', overflowY: 'auto' },
});

interface SubMenuProps {
  label: ReactNode;
  icon?: ReactElement;
  children: ReactNode;
}

/** A row that opens a further menu beside it. Pressing it leaves both open: the pointer has opened the further one. */
export function SubMenu({ label, icon, children }: SubMenuProps) {
  const styles = useStyles();
  // Hovering has set this to true, so a press asks for false; the test for the trigger click turns
  // that into true again. Other requests to close pass.
  const [open, setOpen] = useState(false);
  return (
    <Menu
      surfaceMotion={fadeMotion}
      open={open}
      onOpenChange={(_, change) => setOpen(change.open || change.type === 'menuTriggerClick')}
    >
      <MenuTrigger disableButtonEnhancement>
        <MenuItem icon={icon} onClick={(event: SyntheticEvent) => event.stopPropagation()}>
          {label}
        </MenuItem>
      </MenuTrigger>
      <MenuPopover className={styles.list}>
        <MenuList>{children}</MenuList>
      </MenuPopover>
    </Menu>
  );
}
