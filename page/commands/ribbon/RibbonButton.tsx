/*
 * Turns a command into a ribbon button with a tip. A compact button shows no text, so its tip is
 * the label; a full one gives the reason or the key.
 */
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { Command } from '../../widgets/commands/command';
import { RibbonFace } from './RibbonFace';
import { CommandMenu } from './RibbonMenus';

export function RibbonButton({ command, compact }: { command: Command; compact: boolean }) {
  const { id, label, icon, enabled, why, checked, keybinding, menu, run } = command;
  const face = (
    <AppTooltip
      content={compact ? label : (why ?? keybinding)}
      relationship={compact ? 'label' : 'description'}
    >
      <RibbonFace
        data-command-id={id}
        icon={icon}
        label={label}
        compact={compact}
        look={command}
        hasMenu={!!menu}
        disabled={enabled === false}
        aria-pressed={menu ? undefined : checked}
        onClick={menu ? undefined : () => run()}
      />
    </AppTooltip>
  );
  // With a menu, the face becomes its trigger and has no click or pressed state of its own, so
  // `run` is not called from here.
  return menu ? (
    <CommandMenu command={command} compact={compact}>
      {face}
    </CommandMenu>
  ) : (
    face
  );
}
