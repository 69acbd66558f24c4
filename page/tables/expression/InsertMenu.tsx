/*
 * Wraps a button and a scrolling menu into one control, while the caller supplies the items as
 * children. With a `tip` the trigger is an icon button that explains itself; without one it is a
 * plain small button showing the label.
 */
import {
  Button,
  Menu,
  MenuList,
  MenuPopover,
  MenuTrigger,
  type PositioningShorthand,
} from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';

interface InsertMenuProps {
  icon: ReactElement;
  label?: string;
  tip?: string;
  /**
   * Reaches only the icon button, so it has no effect without `tip`. When left out, `label` serves
   * as the name.
   */
  name?: string;
  positioning?: PositioningShorthand;
  children: ReactNode;
}

/** A button whose menu puts something into an expression. */
export function InsertMenu({ icon, label, tip, name = label, positioning, children }: InsertMenuProps) {
  return (
    <Menu surfaceMotion={fadeMotion} positioning={positioning}>
      <MenuTrigger disableButtonEnhancement>
        {tip ? (
          <IconButton icon={icon} tip={tip} name={name}>
            {label}
          </IconButton>
        ) : (
          <Button size="small" appearance="subtle" icon={icon}>
            {label}
          </Button>
        )}
      </MenuTrigger>
      <MenuPopover style={{ maxHeight: 'min(420px, 60vh)', maxWidth: 420 }}>
        <MenuList>{children}</MenuList>
      </MenuPopover>
    </Menu>
  );
}
