/*
 * Shows the active case in a button and manages the user's cases in a list, either in a popover or
 * in a floating window. One component owns whether the list is open, whether it is popped out and
 * which case is being named, so both places show the same state. Adding a case returns its key,
 * which goes straight into the naming state and turns the new row into a text field. The cases
 * themselves live in the model store: rows read their own status from it, and changes go through
 * its actions.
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
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import {
  AddRegular,
  ChartMultipleRegular,
  ChevronDownRegular,
  MoreHorizontalRegular,
  OpenRegular,
} from '@fluentui/react-icons';
import { useState } from 'react';
import type { Case } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { CaseStatusBadge } from '../../calculation/problems/CaseStatusBadge';
import { shownCaseStatus } from '../../calculation/problems/shownCaseStatus';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { GrowingList } from '../../kit/controls/GrowingList';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { useModelLocked } from '../../widgets/useModelLocked';

/**
 * Applied inline, which beats the menu's own colours. It is therefore left off while the item is
 * disabled, or the item would not look disabled.
 */
const DANGER = { color: 'var(--colorStatusDangerForeground1)' };

/**
 * The custom property sets the width of the name and caps that of the count; without it the name
 * is 96px wide and the count is not capped. In a row, the side padding of the name is offset by an
 * equal negative margin, which widens the area to click without moving the text.
 */
const useStyles = makeStyles({
  opener: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '6px',
    flexShrink: 0,
    height: '26px',
    padding: '0 4px 0 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    font: 'inherit',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  openerName: {
    // All beside it stays in its place when the case changes.
    width: 'var(--case-name, 96px)',
    textAlign: 'left',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  count: {
    maxWidth: 'var(--case-name, none)',
    overflow: 'hidden',
    whiteSpace: 'nowrap',
    color: 'var(--colorNeutralForeground3)',
  },
  surface: { width: '300px', maxHeight: '60vh', boxSizing: 'border-box', overflow: 'auto', padding: '6px' },
  head: { display: 'flex', alignItems: 'center', gap: '2px', padding: '0 0 4px 6px' },
  title: { flex: 1, fontWeight: 600 },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    height: '28px',
    padding: '0 2px 0 6px',
    borderRadius: '4px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
  },
  name: {
    flex: 1,
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    padding: '4px',
    margin: '0 -4px',
    border: 'none',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  active: { fontWeight: 600 },
});

/** The button in the navigation row that shows the active case and opens the list of cases. */
export function CasesPanel() {
  const styles = useStyles();
  // Most dynamic networks have one answer for all cases.
  const hasNone = useModelStore(({ model, activeNetworkId }) => {
    const network = networkById(model, activeNetworkId);
    // A dynamic network with missing or empty results per case hides the whole panel; one entry is
    // enough to bring it back. An active network that is not found is tolerated here.
    return isDynamicNetwork(network) && !Object.keys(network?.dbnCaseResults ?? {}).length;
  });
  const activeId = useModelStore((state) => state.activeCaseId);
  // Selects the number and not the list, so edits that leave the number of cases the same do not
  // redraw the panel on its account.
  const count = useModelStore(({ model }) => ownCases(model).length);
  const isLocked = useModelLocked();
  const [isOpen, setOpen] = useState(false);
  // While this is set the popover stays shut, so the list is never shown in both places at once.
  const [isOut, setOut] = useState(false);
  // Holds the key of a case and not its id, because the id is the name being changed. It lives up
  // here because the add buttons stand outside the list.
  const [renamed, setRenamed] = useState<string | null>(null);
  // Kept here because the floating window is unmounted on docking; the next time it opens where
  // the user left it.
  const [position, setPosition] = useState({ x: 120, y: 140 });
  // Comes after the last hook, as the network can change between having results per case and
  // having none.
  if (hasNone) return null;
  return (
    <>
      <Popover
        trapFocus
        positioning="below-start"
        surfaceMotion={fadeMotion}
        open={isOpen && !isOut}
        onOpenChange={(_, data) => setOpen(data.open)}
      >
        <PopoverTrigger disableButtonEnhancement>
          <AppTooltip content="Cases — click to manage" relationship="description">
            <button type="button" className={styles.opener} aria-label={`Cases: ${activeId}`}>
              <CaseSwatch caseId={activeId} />
              <span className={styles.openerName}>{activeId}</span>
              {count > 1 && <span className={styles.count}>{count}</span>}
              <ChevronDownRegular fontSize={12} />
            </button>
          </AppTooltip>
        </PopoverTrigger>
        <PopoverSurface className={styles.surface}>
          <div className={styles.head}>
            <span className={styles.title}>Cases</span>
            <IconButton
              icon={<OpenRegular />}
              name="Pop out cases"
              tip="Pop out into a movable window"
              onClick={() => {
                setOut(true);
                // Without this the popover would spring open as soon as the window is docked,
                // since being popped out is all that would hold it shut.
                setOpen(false);
              }}
            />
            <AddCaseButton onAdd={() => setRenamed(addCase())} />
          </div>
          <CaseList renamed={renamed} setRenamed={setRenamed} />
        </PopoverSurface>
      </Popover>
      {isOut && (
        <FloatingWindow
          title="Cases"
          icon={<CaseSwatch caseId={activeId} />}
          fitContent
          initial={{ ...position, w: 320, h: 0 }}
          onPosChange={setPosition}
          onDock={() => setOut(false)}
          headerAction={<AddCaseButton onAdd={() => setRenamed(addCase())} />}
        >
          <div inert={isLocked}>
            <CaseList renamed={renamed} setRenamed={setRenamed} />
          </div>
        </FloatingWindow>
      )}
    </>
  );
}

/** Answers the key of the new case, for the user to name it. */
function addCase(): string | null {
  const id = useModelStore.getState().addCase();
  // The state is fetched again, because the one read before the call still refers to the model
  // without the new case.
  const added = caseById(useModelStore.getState().model, id);
  // If the case is not found the answer is null, and no name field opens.
  return added ? keyOf(added) : null;
}

function AddCaseButton({ onAdd }: { onAdd(): void }) {
  const isLocked = useModelLocked();
  return (
    <IconButton
      icon={<AddRegular />}
      disabled={isLocked}
      name="Add case"
      tip="New empty case"
      onClick={onAdd}
    />
  );
}

interface CaseListProps {
  /** The key of the case whose name is being typed. */
  renamed: string | null;
  /**
   * Null ends the naming. The name field calls it so when it closes.
   */
  setRenamed(key: string | null): void;
}

function CaseList({ renamed, setRenamed }: CaseListProps) {
  const model = useModelStore((state) => state.model);
  // The id of the case being dragged, and null at other times. It is cleared when the drag ends,
  // also when that happens outside the list.
  const [dragged, setDragged] = useState<string | null>(null);
  const cases = ownCases(model);
  // A row cannot be dragged while its name is typed, so the mouse can select text in the field.
  // Browsers allow a drop only where the drag-over event is prevented; this is done for rows other
  // than the dragged one, so a case cannot be dropped on itself, and foreign drags are ignored.
  const item = (each: Case, index: number) => (
    // biome-ignore lint/a11y/useSemanticElements: as below
    <div
      key={keyOf(each)}
      role="listitem"
      draggable={renamed !== keyOf(each)}
      onDragStart={() => setDragged(each.id)}
      onDragEnd={() => setDragged(null)}
      onDragOver={(event) => dragged && dragged !== each.id && event.preventDefault()}
      onDrop={() => dragged && moveTo(dragged, each.id)}
    >
      {renamed === keyOf(each) ? (
        <InlineNameField
          name={each.id}
          ariaLabel="Case name"
          onCommit={(name) => useModelStore.getState().renameCase(each.id, name)}
          onClose={() => setRenamed(null)}
        />
      ) : (
        <CaseRow
          each={each}
          index={index}
          isOnly={cases.length === 1}
          onRename={() => setRenamed(keyOf(each))}
          onAdd={() => setRenamed(addCase())}
        />
      )}
    </div>
  );
  // The list is told the place of the row being named, which is -1 when there is none.
  return (
    // biome-ignore lint/a11y/useSemanticElements: the rows hold further controls
    <div role="list" aria-label="Cases">
      <GrowingList
        count={cases.length}
        item={(index) => item(cases[index], index)}
        needed={cases.findIndex((each) => keyOf(each) === renamed)}
      />
    </div>
  );
}

/** It stays the same when the case gets another name. */
const keyOf = ({ uid, id }: Case) => uid ?? id;

/** The place is one among all cases of the model, some of which are not listed here. */
function moveTo(caseId: string, targetId: string) {
  const { model, reorderCase } = useModelStore.getState();
  // With data sets A, X and B, where X is not listed, dropping A on B passes 2, although B is
  // second in the visible list.
  reorderCase(
    caseId,
    model.dataSets.findIndex(({ id }) => id === targetId),
  );
}

/** The ground of the active case's row. */
function caseRowTint(color: string): string {
  // Appends an alpha byte to a hex colour: 14 in hex is 20 of 255, about 8 percent. This needs the
  // six-digit form, so that #336699 becomes #33669914; a short hex or a named colour would give no
  // valid value.
  return `${color}14`;
}

interface CaseRowProps {
  each: Case;
  /** Its place among the user's own cases. */
  index: number;
  /**
   * Bars deletion, so that the user's last case stays.
   */
  isOnly: boolean;
  onRename(): void;
  onAdd(): void;
}

/**
 * The two remaining callbacks are not used as a pair here; they pass through to the menu, and the
 * renaming one also serves the double click.
 */
function CaseRow({ each, index, isOnly, ...actions }: CaseRowProps) {
  const styles = useStyles();
  const ink = useInk();
  const { id } = each;
  // The colour follows the place in the list, so moving a case can change the tint of its row and
  // of its chart button.
  const color = ink(paletteColor(index));
  const isActive = useModelStore((state) => state.activeCaseId === id);
  // An empty list of shown cases means that the active case is shown. With A active, an empty list
  // marks A; a list with only B marks B and not A.
  const isShown = useModelStore(({ shownCaseIds, activeCaseId }) =>
    shownCaseIds.length ? shownCaseIds.includes(id) : activeCaseId === id,
  );
  const status = useModelStore(({ model, caseCalcErrors }) => shownCaseStatus(model, each, caseCalcErrors));
  const reason = useModelStore(({ caseCalcErrors }) => entryOf(caseCalcErrors, id));
  // A double click on the name sends its single clicks first, so the case becomes active before
  // its name field opens.
  const { setActiveCase, toggleShownCase } = useModelStore.getState();
  return (
    <div className={styles.row} style={isActive ? { background: caseRowTint(color) } : undefined}>
      <CaseSwatch caseId={id} />
      <AppTooltip content="Click to make active · double-click to rename" relationship="description">
        <button
          type="button"
          aria-current={isActive}
          className={mergeClasses(styles.name, isActive && styles.active)}
          onClick={() => setActiveCase(id)}
          onDoubleClick={actions.onRename}
        >
          {id}
        </button>
      </AppTooltip>
      <CaseStatusBadge status={status} reason={reason} />
      <IconButton
        icon={<ChartMultipleRegular />}
        name={isShown ? `Hide ${id} from graph` : `Show ${id} on graph`}
        tip={isShown ? 'Shown on graph charts — click to hide' : 'Overlay on graph charts'}
        aria-pressed={isShown}
        style={isShown ? { color } : undefined}
        onClick={() => toggleShownCase(id)}
      />
      <CaseMenu caseId={id} isActive={isActive} isOnly={isOnly} {...actions} />
    </div>
  );
}

interface CaseMenuProps extends Pick<CaseRowProps, 'isOnly' | 'onRename' | 'onAdd'> {
  caseId: string;
  isActive: boolean;
}

function CaseMenu({ caseId, isActive, isOnly, onRename, onAdd }: CaseMenuProps) {
  const isLocked = useModelLocked();
  // Read once without subscribing, which is enough because only actions are taken from it.
  const store = useModelStore.getState();
  // Making a case active stays possible while the model is locked, whereas the items that change
  // cases are disabled. Deleting is also disabled for the only case.
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton icon={<MoreHorizontalRegular />} tip={`${caseId} — case menu`} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem disabled={isActive} onClick={() => store.setActiveCase(caseId)}>
            Set as active
          </MenuItem>
          <MenuItem disabled={isLocked} onClick={onRename}>
            Rename
          </MenuItem>
          <MenuItem disabled={isLocked} onClick={() => store.cloneCase(caseId)}>
            Duplicate (with its observations)
          </MenuItem>
          <MenuItem disabled={isLocked} onClick={onAdd}>
            New empty case
          </MenuItem>
          <MenuItem disabled={isLocked} onClick={() => store.clearCase(caseId)}>
            Clear all observations
          </MenuItem>
          <MenuDivider />
          <MenuItem
            disabled={isOnly || isLocked}
            style={isOnly || isLocked ? undefined : DANGER}
            onClick={() => store.deleteCase(caseId)}
          >
            Delete case
          </MenuItem>
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
