/*
 * Draws the header cells of the case grid: the header of a case, and the header of a node or
 * constant either at the left of its row or above its column. All of them are built on one shared
 * `Header`, which takes care of focus, choosing by click or key, the tip and the buttons that come
 * when the pointer or focus is near. Whether a header is selected is decided by the caller, which
 * passes `selected` and is told of a choice through `onSelect`, with the state of the Shift key as
 * `extend`. Hiding, notes and charts go straight to the model store instead.
 */
import {
  Menu,
  MenuDivider,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import {
  ChartMultipleRegular,
  EyeOffRegular,
  MoreHorizontalRegular,
  NoteAddRegular,
  NoteRegular,
} from '@fluentui/react-icons';
import type { CSSProperties, KeyboardEvent, MouseEvent, ReactNode } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import { CaseStatusBadge } from '../../calculation/problems/CaseStatusBadge';
import { shownCaseStatus } from '../../calculation/problems/shownCaseStatus';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { tintColor } from '../../kit/charts/displayColours';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { IconButton } from '../../kit/controls/IconButton';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { isPlaceholderName } from '../../model/document/placeholderNames';
import { nodeGroupOfMember } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { useModelLocked } from '../../widgets/useModelLocked';
import type { PlacedRow, ShownCase } from './caseGridRows';
import { NodeGroupMenu } from './NodeGroupControls';
import { useNearby } from './useNearby';

/**
 * `tools` is placed against `header`, which is why that one is `relative`. It inherits the
 * background so that it covers the end of the name in whatever colour the header has just now, be
 * it plain, selected or the tint of the active case. The large `flexShrink` of `id` makes the id
 * give up its width long before the name does.
 */
export const useHeaderStyles = makeStyles({
  header: {
    position: 'relative',
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 8px',
    overflow: 'hidden',
    background: 'var(--colorNeutralBackground2)',
    cursor: 'pointer',
    userSelect: 'none',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  selected: { background: 'var(--colorBrandBackground2)' },
  plain: { cursor: 'default' },
  cut: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  /** Two lines have room in the lowest row. */
  broken: {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 2,
    whiteSpace: 'normal',
    overflowWrap: 'anywhere',
    lineHeight: '14px',
  },
  name: { fontWeight: 550 },
  active: { color: 'var(--colorNeutralForeground1)', fontWeight: 600 },
  code: { fontFamily: 'var(--fontFamilyMonospace)' },
  id: {
    flexShrink: 1000,
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '10.5px',
    color: 'var(--colorNeutralForeground3)',
  },
  stack: { display: 'flex', flexDirection: 'column', minWidth: 0 },
  under: { fontSize: '11px', lineHeight: '14px', color: 'var(--colorNeutralForeground3)' },
  /** Over the end of a long name, so that nothing moves when the buttons come. */
  tools: {
    position: 'absolute',
    top: 0,
    right: '2px',
    display: 'flex',
    alignItems: 'center',
    height: '100%',
    background: 'inherit',
    animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
    animationDuration: '120ms',
    '@media (prefers-reduced-motion: reduce)': { animationDuration: '0.01ms' },
  },
});

interface HeaderProps {
  role: 'rowheader' | 'columnheader';
  tip: string;
  selected: boolean;
  /** Without it the header can't be chosen. */
  onSelect?(extend: boolean): void;
  /**
   * Left out while the header is selected, because an inline background would win over the colour
   * of the `selected` class.
   */
  style?: CSSProperties;
  /** Shown while the pointer or the focus is here. */
  tools?: ReactNode;
  /** At their right, always shown. */
  fixedTools?: ReactNode;
  children: ReactNode;
}

/**
 * Puts `tools` and `fixedTools` into one strip at the right edge, the fixed ones last, so that
 * they stay where they are when the others come and go. Without `onSelect` the header leaves the
 * tab order and shows the default cursor.
 */
function Header({ role, tip, selected, onSelect, style, tools, fixedTools, children }: HeaderProps) {
  const styles = useHeaderStyles();
  const { near, handlers } = useNearby();
  // Serves both clicks and keys. Pressing a button or a menu item inside the header must not
  // choose the row as well, so such targets are sorted out first.
  const choose = (event: MouseEvent | KeyboardEvent) => {
    // React passes events up its own tree, so a click in a menu that is drawn elsewhere in the
    // page still arrives here. Only the DOM check tells that it did not happen inside this
    // element.
    const isOwn = event.currentTarget.contains(event.target as Element);
    if (isOwn && !(event.target as Element).closest('button, input, a, [role^="menuitem"]'))
      onSelect?.(event.shiftKey);
  };
  return (
    <DelayedTooltip content={<MultilineText text={tip} />}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its role is a header's */}
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: headers can be selected */}
      <div
        role={role}
        tabIndex={onSelect ? 0 : undefined}
        aria-selected={selected}
        className={mergeClasses(styles.header, selected && styles.selected, !onSelect && styles.plain)}
        style={selected ? undefined : style}
        onMouseDown={(event) => event.shiftKey && event.preventDefault()}
        onClick={choose}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== ' ') return;
          // Enter or Space on a button within the header bubbles up to here. Going on would cancel
          // the default action, and the button would no longer react to the key.
          if (event.target !== event.currentTarget) return;
          // Space would scroll the page otherwise.
          event.preventDefault();
          choose(event);
        }}
        {...handlers}
      >
        {children}
        {((near && tools) || fixedTools) && (
          <span className={styles.tools}>
            {near && tools}
            {fixedTools}
          </span>
        )}
      </div>
    </DelayedTooltip>
  );
}

interface CaseHeaderProps {
  shown: ShownCase;
  role: 'rowheader' | 'columnheader';
  /**
   * Tints the header in the colour of the case and makes its name stronger.
   */
  active: boolean;
  selected: boolean;
  /**
   * The menu is left out then, and the tip speaks only of making the case active.
   */
  isUse: boolean;
  onSelect(extend: boolean): void;
  onCopy(): void;
  onPaste(): void;
}

/**
 * Unlike a row header, this one passes on `onSelect` in every mode, since a click also makes the
 * case active. What the click really does is up to the caller; only the tip differs here.
 */
export function CaseHeader({
  shown,
  role,
  active,
  selected,
  isUse,
  onSelect,
  onCopy,
  onPaste,
}: CaseHeaderProps) {
  const styles = useHeaderStyles();
  const ink = useInk();
  const { each, index } = shown;
  // Read as a whole because it is needed twice: for the status of the case and, by its id, for the
  // reason shown with the badge.
  const errors = useModelStore((state) => state.caseCalcErrors);
  const status = useModelStore(({ model }) => shownCaseStatus(model, each, errors));
  const line = role === 'rowheader' ? 'row' : 'column';
  // For a case C1 at the left of its row, the whole tip reads "C1 — click to make active & select
  // row (Shift-click to extend)".
  const click = isUse
    ? 'click to make active'
    : `click to make active & select ${line} (Shift-click to extend)`;
  return (
    <Header
      role={role}
      tip={`${each.id} — ${click}`}
      selected={selected}
      onSelect={onSelect}
      style={
        active
          ? { background: tintColor(ink(paletteColor(index)), 'var(--colorNeutralBackground2)', 8) }
          : undefined
      }
      tools={!isUse && <CaseMenu caseId={each.id} onCopy={onCopy} onPaste={onPaste} />}
    >
      <ColorSwatch index={index} />
      <CaseStatusBadge status={status} reason={entryOf(errors, each.id)} />
      <span
        className={mergeClasses(styles.cut, role === 'rowheader' && styles.broken, active && styles.active)}
      >
        {each.id}
      </span>
    </Header>
  );
}

/**
 * Copying and pasting are left to the caller, while hiding is done here through the store. Only
 * pasting is barred while the model is locked.
 */
function CaseMenu({
  caseId,
  onCopy,
  onPaste,
}: { caseId: string } & Pick<CaseHeaderProps, 'onCopy' | 'onPaste'>) {
  const calculating = useModelLocked();
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton icon={<MoreHorizontalRegular />} tip={`Case ${caseId} actions`} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem onClick={onCopy}>Copy this case</MenuItem>
          <MenuItem disabled={calculating} onClick={onPaste}>
            Paste into this case
          </MenuItem>
          <MenuDivider />
          <MenuItem onClick={() => useModelStore.getState().toggleColHidden(caseId)}>Hide this case</MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

interface RowHeaderProps {
  placed: PlacedRow;
  selected: boolean;
  isUse: boolean;
  /** Rows are hidden by their key alone, which several networks may share. */
  mayHide: boolean;
  onSelect?(extend: boolean): void;
}

/** The header of a node or constant at the left of its row. */
export function RowHeader({ placed, selected, isUse, mayHide, onSelect }: RowHeaderProps) {
  const styles = useHeaderStyles();
  const { network, row } = placed;
  const { node } = row;
  const mode = useModelStore((state) => state.dataTableMode);
  const calculating = useModelLocked();
  const { toggleRowHidden, pinSection, openNotes } = useModelStore.getState();
  // An empty text stands for "no notes" from here on, and decides both the icon and the place of
  // the button. The `!` relies on `isPlaceholderName` being true for a missing description.
  const notes = isPlaceholderName(node.description, node.name) ? '' : node.description!;
  // Built once for two places: among the fixed tools when there are notes, else among those that
  // come with the pointer.
  const notesButton = (
    <IconButton
      icon={notes ? <NoteRegular /> : <NoteAddRegular />}
      name={`${notes ? 'Edit' : 'Add'} notes for ${node.id}`}
      tip={notes || 'Add notes'}
      onClick={() => openNotes({ kind: 'node', networkId: network.id, nodeId: node.id })}
    />
  );
  // Looked up by the key of the row and not by the node, so a constant can be in a group of its
  // own. Turned into a boolean, as only membership matters here.
  const isGrouped = useModelStore(({ model }) => !!nodeGroupOfMember(model, network.id, row.key));
  // False while the model is only used, so that neither of the two places below draws it.
  const groupMenu = !isUse && <NodeGroupMenu network={network} rowKey={row.key} disabled={calculating} />;
  // These come only when the pointer or focus is near. A chart and notes belong to a node, so rows
  // of constants go without them.
  const tools = (
    <>
      {!isUse && mayHide && (
        <IconButton
          icon={<EyeOffRegular />}
          name={`Hide ${row.key}`}
          tip={mode === 'data' ? 'Hide from the table' : 'Hide from results'}
          onClick={() => toggleRowHidden(mode, row.key)}
        />
      )}
      {row.kind === 'node' && (
        <IconButton
          icon={<ChartMultipleRegular />}
          name={`Open chart for ${node.id}`}
          tip="Open chart"
          onClick={() => pinSection('chart', node.id, network.id)}
        />
      )}
      {row.kind === 'node' && !notes && !isUse && notesButton}
      {!isGrouped && groupMenu}
    </>
  );
  // What tells something about the row stays in view. A node with notes but no group keeps its
  // notes button, while the group menu waits for the pointer; once it is in a group, the menu
  // stays too. With neither, the value is falsy and `Header` draws no strip for it.
  const fixedTools = (notes || isGrouped) && (
    <>
      {row.kind === 'node' && notes && notesButton}
      {isGrouped && groupMenu}
    </>
  );
  // The id is added only where it says more than the name: name "Rain" with id "n1" shows both,
  // while a missing name shows the id alone. A constant shows its variable over its node and
  // default value.
  return (
    <Header
      role="rowheader"
      tip={`${rowTip(placed)}${onSelect ? '\nClick to select this row (Shift-click to extend)' : ''}`}
      selected={selected}
      onSelect={onSelect}
      tools={tools}
      fixedTools={fixedTools}
    >
      {row.kind === 'node' ? (
        <>
          <span className={mergeClasses(styles.cut, styles.name)} style={{ fontSize: '12.5px' }}>
            {node.name || node.id}
          </span>
          {node.name && node.name !== node.id && (
            <span className={mergeClasses(styles.cut, styles.id)}>{node.id}</span>
          )}
        </>
      ) : (
        <span className={styles.stack}>
          <span className={mergeClasses(styles.cut, styles.code)}>{row.varName}</span>
          <span className={mergeClasses(styles.cut, styles.under)}>
            {node.name} · default {row.def}
          </span>
        </span>
      )}
    </Header>
  );
}

/**
 * A node without a name is passed on with its id as the name. A constant k of a node Rain gives "k
 * on Rain".
 */
function rowTip({ row }: PlacedRow) {
  const { name, id } = row.node;
  return row.kind === 'node' ? nameWithId({ name: name || id, id }) : `${row.varName} on ${name || id}`;
}

/** The same above its column. */
export function ColumnHeader({
  placed,
  selected,
  onSelect,
}: Pick<RowHeaderProps, 'placed' | 'selected' | 'onSelect'>) {
  const styles = useHeaderStyles();
  const { row } = placed;
  const { name, id } = row.node;
  return (
    <Header
      role="columnheader"
      tip={`${rowTip(placed)}${onSelect ? ' - click to select this column (Shift-click to extend)' : ''}`}
      selected={selected}
      onSelect={onSelect}
    >
      <span className={mergeClasses(styles.cut, row.kind === 'node' ? styles.name : styles.code)}>
        {row.kind === 'node' ? name || id : row.varName}
      </span>
    </Header>
  );
}
