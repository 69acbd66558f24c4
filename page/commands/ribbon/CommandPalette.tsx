/*
 * Shows a search field over a list of commands, grouped under headings, and runs the one that is
 * pressed or confirmed with Enter. The query and the workspace decide the rows found, and `active`
 * is an index into just that list, shared by the arrow keys, the pointer and the scrolling. The
 * focus stays in the field throughout; the active row is made known by its id. A command that is
 * off is still listed, with its reason if it has one, but does not run.
 */
import { Dialog, DialogSurface, makeStyles, mergeClasses } from '@fluentui/react-components';
import { SearchRegular } from '@fluentui/react-icons';
import { Fragment, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { useFocusReturn } from '../../kit/blocks/useFocusReturn';
import { keyNames } from '../../kit/text/keyNames';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from '../../widgets/commands/command';
import { paletteCommands } from './commandSearch';

const useStyles = makeStyles({
  surface: {
    position: 'fixed',
    inset: '72px 0 auto',
    margin: '0 auto',
    width: '520px',
    maxWidth: '92vw',
    boxSizing: 'border-box',
    padding: 0,
    overflow: 'hidden',
    borderRadius: '8px',
    boxShadow: 'var(--shadow28)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  search: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    padding: '0 12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    color: 'var(--colorNeutralForeground3)',
  },
  field: {
    flex: 1,
    height: '40px',
    padding: 0,
    border: 'none',
    outline: 'none',
    background: 'transparent',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    fontSize: '13px',
    '::placeholder': { color: 'var(--colorNeutralForeground3)' },
  },
  list: { maxHeight: '320px', padding: '4px', overflowY: 'auto' },
  heading: {
    padding: '8px 8px 4px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    minHeight: '26px',
    padding: '0 8px',
    borderRadius: '4px',
    cursor: 'pointer',
  },
  active: { background: 'var(--colorSubtleBackgroundHover)' },
  disabled: { color: 'var(--colorNeutralForegroundDisabled)', cursor: 'default' },
  mark: { width: '10px', flexShrink: 0, color: 'var(--colorBrandForeground1)' },
  icon: { flexShrink: 0, fontSize: '16px' },
  label: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  place: { flexShrink: 0, fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
  none: { padding: '16px', textAlign: 'center', color: 'var(--colorNeutralForeground3)' },
});

interface CommandPaletteProps {
  commands: Command[];
  /**
   * Read only when the palette is mounted. For a new query from outside, the caller has to mount
   * it anew, which `CommandSurface` does by a changed key.
   */
  initialQuery?: string;
  onClose(): void;
}

/** Finds a command by its words and runs it. */
export function CommandPalette({ commands, initialQuery = '', onClose }: CommandPaletteProps) {
  const styles = useStyles();
  const listId = useId();
  const [query, setQuery] = useState(initialQuery);
  const [active, setActive] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  const workspace = useModelStore((state) => state.workspace);
  // Worked out at each render. A heading appears wherever the group differs from that of the row
  // before, so commands of a group have to come one after another to share a single heading.
  const found = paletteCommands(commands, query, workspace);
  // The id has to be the same in the row, in `aria-activedescendant` and in the effect that
  // scrolls to it.
  const rowId = (index: number) => `${listId}-${index}`;
  useFocusReturn();
  useEffect(() => {
    // For the first row the list goes right to its top, because bringing just the row into view
    // could leave the heading above it hidden.
    if (active > 0) document.getElementById(`${listId}-${active}`)?.scrollIntoView({ block: 'nearest' });
    else list.current?.scrollTo({ top: 0 });
  }, [active, listId]);

  const run = (command: Command | undefined) => {
    // Enter with nothing found arrives here without a command. Rows that are off are stopped here
    // too, for the keyboard and the pointer alike.
    if (!command || command.enabled === false) return;
    // Closing comes first, so that it cannot undo what the command does, such as opening the
    // palette again.
    onClose();
    command.run();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Undefined for other keys, which then go on to the field as usual, so typing is not
    // disturbed.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step && event.key !== 'Enter') return;
    // Keeps the arrow keys from moving the caret in the field.
    event.preventDefault();
    // Stops at both ends and does not wrap. With 3 rows, going down from index 2 gives min(3, 2) =
    // 2. With none, min(1, -1) = -1 is lifted to 0, so the index never becomes negative.
    if (step) setActive(Math.max(0, Math.min(active + step, found.length - 1)));
    else run(found[active]);
  };
  return (
    <Dialog open surfaceMotion={fadeMotion} onOpenChange={onClose}>
      <DialogSurface className={styles.surface} aria-label="Command palette">
        <div className={styles.search}>
          <SearchRegular fontSize={16} />
          <input
            className={styles.field}
            autoFocus
            placeholder="Search commands…"
            role="combobox"
            aria-label="Search commands"
            aria-expanded
            aria-controls={listId}
            aria-activedescendant={found.length ? rowId(active) : undefined}
            value={query}
            onChange={(event) => {
              setQuery(event.target.value);
              // The new query may find fewer rows, and the old index could then lie beyond the
              // end.
              setActive(0);
            }}
            onKeyDown={onKeyDown}
          />
        </div>
        <div ref={list} id={listId} role="listbox" aria-label="Commands" className={styles.list}>
          {found.map((command, i) => (
            <Fragment key={command.id}>
              {command.group !== found[i - 1]?.group && (
                <div role="presentation" className={styles.heading}>
                  {command.group}
                </div>
              )}
              <PaletteRow
                id={rowId(i)}
                command={command}
                active={i === active}
                onPoint={() => setActive(i)}
                onPress={() => run(command)}
              />
            </Fragment>
          ))}
          {!found.length && <div className={styles.none}>No matching commands</div>}
        </div>
      </DialogSurface>
    </Dialog>
  );
}

interface PaletteRowProps {
  id: string;
  command: Command;
  active: boolean;
  /**
   * Makes the row the active one without running it, so that Enter and the pointer agree on the
   * same row.
   */
  onPoint(): void;
  onPress(): void;
}

/**
 * Draws one command as an option that takes no focus itself. The text at the right is the first
 * there is of the reason in `why`, the key, and the place: group "Data" with section "Files" gives
 * "Data · Files", and an empty section leaves just "Data".
 */
function PaletteRow({ id, command, active, onPoint, onPress }: PaletteRowProps) {
  const styles = useStyles();
  const { icon: Icon, label, keybinding, group, section, why, checked, danger } = command;
  // The look of a disabled row takes the place of both the active background and the danger
  // colour.
  const disabled = command.enabled === false;
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the keyboard stays in the field
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      id={id}
      role="option"
      aria-selected={active}
      aria-disabled={disabled}
      className={mergeClasses(styles.row, disabled ? styles.disabled : active && styles.active)}
      // A list that scrolls under a resting pointer is no movement of it.
      onMouseMove={(event) => (event.movementX || event.movementY) && onPoint()}
      onClick={onPress}
    >
      <span className={styles.mark}>{checked && '✓'}</span>
      <Icon className={styles.icon} />
      <span className={mergeClasses(styles.label, danger && !disabled && styles.danger)}>{label}</span>
      <span className={styles.place}>
        {why ?? (keybinding ? keyNames(keybinding) : [group, section].filter(Boolean).join(' · '))}
      </span>
    </div>
  );
}
