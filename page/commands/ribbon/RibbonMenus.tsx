/*
 * Draws the ribbon's menus from command objects: one for a single command, one for a group of
 * commands behind a shared button, and one for the sections that do not fit. A command's further
 * entries all pass through one renderer, whether they stand in a menu of their own or in a submenu
 * of the group's. Nothing here holds state about commands: ticks, disabled items and icons are
 * read from the commands on each render. The menu for hidden sections takes its count and its
 * contents from Fluent's overflow hooks, so it has to be rendered inside the Overflow container
 * that measures the ribbon.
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
  useIsOverflowItemVisible,
  useOverflowCount,
} from '@fluentui/react-components';
import { MoreHorizontalRegular } from '@fluentui/react-icons';
import { Fragment, type ReactElement } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { AppTooltip } from '../../kit/controls/Tooltips';
import type { Command, CommandMenuItem } from '../../widgets/commands/command';
import { RibbonFace } from './RibbonFace';
import { type SectionRun, sectionLabel, startsMenuPart } from './ribbonRules';

const useStyles = makeStyles({
  narrow: { maxWidth: '260px' },
  wide: { minWidth: '300px', maxWidth: '480px' },
  chosen: {
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontWeight: 600,
    '& .fui-MenuItem__icon': { color: 'var(--colorBrandForeground1)' },
  },
  hint: { fontWeight: 400, fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  more: {
    display: 'flex',
    flexShrink: 0,
    marginLeft: 'auto',
    padding: '0 8px',
    borderLeft: '1px solid var(--colorNeutralStroke2)',
  },
  hidden: { maxHeight: 'calc(100vh - 140px)', overflowY: 'auto' },
});

interface CommandMenuProps {
  command: Command;
  compact: boolean;
  /** What opens it. */
  children: ReactElement;
}

/** The menu of a command: the command itself, unless it has no place there, and its further entries. */
export function CommandMenu({ command, compact, children }: CommandMenuProps) {
  const styles = useStyles();
  // A command without `menu` still renders, as its list of entries falls back to an empty one.
  // With `menuNoPrimary` the command's own item and the line below it are left out, and the narrow
  // width applies even when `compact` is set.
  const { icon: Icon, run, menu = [], menuPrimaryLabel = 'Open', menuNoPrimary } = command;
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>{children}</MenuTrigger>
      <MenuPopover className={menuNoPrimary ? styles.narrow : compact ? styles.wide : undefined}>
        <MenuList>
          {!menuNoPrimary && (
            <>
              <MenuItem icon={<Icon />} onClick={() => run()}>
                {menuPrimaryLabel}
              </MenuItem>
              <MenuDivider />
            </>
          )}
          <MenuEntries entries={menu} />
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

function MenuEntries({ entries }: { entries: CommandMenuItem[] }) {
  const styles = useStyles();
  // The kind of entry is told by which property it has, tested in this order: an entry with
  // `divider` becomes a line whatever else it holds. Position serves as the key because dividers
  // and headers carry no id.
  return entries.map((entry, i) => {
    if ('divider' in entry) return <MenuDivider key={i} />;
    if ('header' in entry) return <MenuGroupHeader key={i}>{entry.header}</MenuGroupHeader>;
    const { label, icon: Icon, hint, checked, onClick } = entry;
    return (
      <MenuItem
        key={i}
        icon={Icon && <Icon />}
        subText={hint && { children: hint, className: styles.hint }}
        className={checked ? styles.chosen : undefined}
        aria-current={checked}
        onClick={onClick}
      >
        {label}
      </MenuItem>
    );
  });
}

/** Several commands behind one button. */
export function RibbonDropdown({ label, commands }: { label: string; commands: Command[] }) {
  // Has to come before the icon is chosen, as `commands[0]` is undefined for an empty list.
  if (!commands.length) return null;
  // The button takes the icon of the first checked command, or of the first command when none is
  // checked. With the second of three layouts checked, the button shows that layout's icon.
  const { icon } = commands.find(({ checked }) => checked) ?? commands[0];
  // The button is disabled when every command has `enabled` set to false. A command that leaves
  // `enabled` out counts as usable, here and in the items below.
  return (
    <Menu surfaceMotion={fadeMotion} hasIcons>
      <MenuTrigger disableButtonEnhancement>
        <AppTooltip content={label} relationship="inaccessible">
          <RibbonFace
            icon={icon}
            label={label}
            hasMenu
            disabled={commands.every(({ enabled }) => enabled === false)}
          />
        </AppTooltip>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {commands.map((command, i) => (
            <Fragment key={command.id}>
              {i > 0 && startsMenuPart(command) && <MenuDivider />}
              <CommandItem command={command} />
            </Fragment>
          ))}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/**
 * One command in a dropdown. Without a menu the item runs the command; with one, the same item
 * becomes the trigger of a submenu and gets no click handler, so that a click opens the submenu
 * and does not also run the command.
 */
function CommandItem({ command }: { command: Command }) {
  const { icon: Icon, label, enabled, checked, menu, run } = command;
  const item = (
    <MenuItem
      icon={<Icon />}
      disabled={enabled === false}
      secondaryContent={checked ? '✓' : undefined}
      onClick={menu ? undefined : () => run()}
    >
      {label}
    </MenuItem>
  );
  if (!menu) return item;
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>{item}</MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuEntries entries={menu} />
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/**
 * The `id` has to be the one under which the section is registered as an overflow item, since its
 * visibility is looked up by it.
 */
type HideableRun = SectionRun & { id: string };

/** The sections for which the ribbon has no room. */
export function MoreMenu({ sections }: { sections: HideableRun[] }) {
  const styles = useStyles();
  // The number of overflow items that are hidden at present. At zero the button goes away too, so
  // a ribbon with room for everything has no empty menu.
  const hidden = useOverflowCount();
  if (!hidden) return null;
  return (
    <div className={styles.more}>
      <Menu surfaceMotion={fadeMotion}>
        <MenuTrigger disableButtonEnhancement>
          <RibbonFace icon={MoreHorizontalRegular} label="More" aria-label={`More commands (${hidden})`} />
        </MenuTrigger>
        <MenuPopover className={styles.hidden}>
          <MenuList>
            {sections.map((section) => (
              <HiddenSection key={section.id} {...section} />
            ))}
          </MenuList>
        </MenuPopover>
      </Menu>
    </div>
  );
}

/**
 * Every section is passed in, and each decides for itself whether it belongs in the menu. This is
 * a component and not a filter in the parent because the visibility hook is called once per
 * section, and hooks may not be called in a loop whose length can change.
 */
function HiddenSection({ id, section, commands }: HideableRun) {
  const isVisible = useIsOverflowItemVisible(id);
  if (isVisible) return null;
  return (
    <>
      {section && <MenuGroupHeader>{sectionLabel(section)}</MenuGroupHeader>}
      {commands.map(({ id: commandId, icon: Icon, label, enabled, run }) => (
        <MenuItem key={commandId} icon={<Icon />} disabled={enabled === false} onClick={() => run()}>
          {label}
        </MenuItem>
      ))}
    </>
  );
}
