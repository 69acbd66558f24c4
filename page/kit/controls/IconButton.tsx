import { Button, type ButtonProps } from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import { AppTooltip } from './Tooltips';

type IconButtonProps = Omit<ButtonProps, 'icon' | 'content'> & {
  icon: ReactElement;
  /** What the button does, shown as its tip. */
  tip: ReactNode;
  /** Its name for a screen reader, where the tip says more than that. */
  name?: string;
  /** For a button that stays on: tinted while it is. */
  pressed?: boolean;
};

const PRESSED = { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' };

/** A button of 24 pixels with a picture and a tip. Menus and popovers can open from it. */
export function IconButton({ tip, name, pressed, style, ...button }: IconButtonProps) {
  return (
    <AppTooltip content={tip} relationship={name ? 'description' : 'label'}>
      <Button
        size="small"
        appearance="subtle"
        aria-pressed={pressed}
        // Without a name of its own the button gets its tip's, which an empty one would replace.
        {...(name && { 'aria-label': name })}
        style={pressed ? { ...PRESSED, ...style } : style}
        {...(button as ButtonProps)}
      />
    </AppTooltip>
  );
}
