import { Menu, MenuItem, MenuList, MenuPopover, MenuTrigger } from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import { fadeMotion } from '../blocks/fadeMotion';
import { IconButton } from './IconButton';

interface CanvasMenuProps {
  icon: ReactElement;
  tip: string;
  /** For a screen reader. */
  name: string;
  /** Stands beside the icon. */
  label?: string;
  disabled?: boolean;
  children: ReactNode;
}

/** A button of a canvas's toolbar that opens a menu. */
export function CanvasMenu({ icon, tip, name, label, disabled, children }: CanvasMenuProps) {
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton icon={icon} tip={tip} name={name} disabledFocusable={disabled}>
          {label}
        </IconButton>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>{children}</MenuList>
      </MenuPopover>
    </Menu>
  );
}

interface ChoiceItemProps {
  chosen?: boolean;
  disabled?: boolean;
  onClick?(): void;
  children: ReactNode;
}

/** A row of such a menu; the chosen one is ticked. */
export function ChoiceItem({ chosen, disabled, onClick, children }: ChoiceItemProps) {
  return (
    <MenuItem secondaryContent={chosen ? '✓' : undefined} disabled={disabled} onClick={onClick}>
      {children}
    </MenuItem>
  );
}
