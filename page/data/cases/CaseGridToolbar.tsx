/*
 * Draws the bar above the case grid, from the choice of network and layout over the menus for
 * hiding, copying, pasting and files to the counts at its end. The content and its selection come
 * from the caller, while the layout, the mode and what is hidden are read from the model store and
 * changed there. Clipboard, file and clearing actions hand their outcome to `say`, and a `status`
 * from the caller takes the place of the counts. While the model is only used, just the choice of
 * network, the layout button and the end of the bar remain.
 */
import {
  Button,
  Menu,
  MenuDivider,
  MenuGroup,
  MenuGroupHeader,
  MenuItem,
  MenuItemCheckbox,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
} from '@fluentui/react-components';
import {
  ClipboardPasteRegular,
  CopyRegular,
  DismissRegular,
  DocumentTableRegular,
  EraserRegular,
  TableSwitchRegular,
} from '@fluentui/react-icons';
import type { ReactElement, ReactNode } from 'react';
import { counted } from '../../../common/text/countTexts';
import {
  useExportParticlesDialog,
  useParticleSetsDialog,
  useSaveParticleSetDialog,
} from '../../calculation/particleSets/particleDialogStores';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { useModelLocked } from '../../widgets/useModelLocked';
import {
  clearCells,
  copyCases,
  copySelection,
  exportCases,
  exportCaseTemplate,
  type GridContent,
  importCases,
  pasteCells,
  type Said,
} from './caseGridActions';
import { networkRows, type networksInScope } from './caseGridRows';
import { type CaseSelection, hasSelection, NO_SELECTION, spanItems } from './caseGridSelection';

const useStyles = makeStyles({
  bar: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '6px 8px',
    padding: '6px 10px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  joined: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  muted: { color: 'var(--colorNeutralForeground3)' },
  pill: {
    padding: '1px 7px',
    borderRadius: '9px',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '15px',
    fontVariantNumeric: 'tabular-nums',
  },
  chosen: { background: 'var(--colorBrandBackground2)', color: 'var(--colorBrandForeground1)' },
  // Its width does not depend on what is told for a moment, which would move the grid below.
  end: {
    flex: '1 1 0',
    minWidth: '240px',
    // As high as the buttons, which may join it in a second line.
    minHeight: '24px',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
  },
  status: {
    flex: '1 1 0',
    minWidth: 0,
    textAlign: 'right',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  // Its dividers reach to the edge of the menu, past the list.
  menu: { maxHeight: '60vh', overflow: 'hidden auto' },
});

interface CaseGridToolbarProps {
  /**
   * With a `group` its label and the number of networks are shown. Without one, the first network
   * is the value of the picker, and an empty list leaves the picker with an empty value.
   */
  scope: ReturnType<typeof networksInScope>;
  content: GridContent;
  /** The model is only used. */
  isUse: boolean;
  /**
   * Also set as the title of its element, because a long text is cut off in the bar.
   */
  status?: string;
  /**
   * Takes a promise as well, so an action that has to wait for the clipboard or a file can be
   * passed on without awaiting it here.
   */
  say(said: Said | Promise<Said>): void;
  /**
   * Handed to `pasteCells` as a function and not as a value, so pasting is not tied to the content
   * of the last drawing.
   */
  read(): GridContent;
  /**
   * Used here only to drop the selection.
   */
  onSelect(selection: CaseSelection): void;
}

export function CaseGridToolbar({
  scope,
  content,
  isUse,
  status,
  say,
  read,
  onSelect,
}: CaseGridToolbarProps) {
  const styles = useStyles();
  const layout = useModelStore((state) => state.caseTableLayout);
  // Taken without subscribing, as only values that are drawn need to cause a new drawing.
  const { setActiveNetwork, setDataScopeGroupId, setCaseTableLayout } = useModelStore.getState();
  const { group, networks } = scope;
  // Decides the wording and the order of the two menus for hiding. With a row per case, "Rows"
  // lists the cases and "Columns" the nodes; otherwise it is the other way round, and "Rows" comes
  // first in both. The layout button names the layout a click leads to, not the present one.
  const byCase = layout === 'casesAsRows';
  // The menu of nodes is left out for a group, because rows are hidden by a key that several of
  // its networks may share. The tools for the selection come only when there is one.
  return (
    <div className={styles.bar} role="toolbar" aria-label="Cases">
      {group ? (
        <span className={styles.joined}>
          <span className={styles.muted}>Group</span>
          <strong>{group.label}</strong>
          <span className={styles.pill}>{counted(networks.length, 'network')}</span>
          <IconButton
            icon={<DismissRegular />}
            name="Show a single BN"
            tip="Show a single BN instead"
            onClick={() => setDataScopeGroupId(null)}
          />
        </span>
      ) : (
        <span className={styles.joined}>
          <span className={styles.muted}>Network</span>
          <NetworkPicker
            value={networks[0]?.id ?? ''}
            ariaLabel="Network shown in the data table"
            onChange={setActiveNetwork}
          />
        </span>
      )}
      <AppTooltip
        content={
          byCase
            ? 'Show the nodes down the side and the cases across'
            : 'Show a row per case and a column per node, like a CSV'
        }
        relationship="description"
      >
        <Button
          size="small"
          icon={<TableSwitchRegular />}
          onClick={() => setCaseTableLayout(byCase ? 'nodesAsRows' : 'casesAsRows')}
        >
          {byCase ? 'Nodes as rows' : 'Cases as rows'}
        </Button>
      </AppTooltip>
      {!isUse && (
        <>
          {byCase && <CasesMenu label="Rows" />}
          {!group && <NodesMenu scope={scope} label={byCase ? 'Columns' : 'Rows'} />}
          {!byCase && <CasesMenu label="Columns" />}
          <CopyMenu content={content} say={say} />
          <PasteButton onClick={() => say(pasteCells(read))} />
          <FileMenu say={say} />
          {hasSelection(content.selection) && (
            <SelectionTools content={content} say={say} onSelect={onSelect} />
          )}
        </>
      )}
      <div className={styles.end}>
        <span className={styles.status} role="status" title={status}>
          {status}
        </span>
        {!status && <Counts scope={scope} content={content} />}
      </div>
    </div>
  );
}

/**
 * Tells how much of the whole is in the table. Two networks with 5 and 4 nodes, of which 6 have a
 * row, and 3 of 4 cases give "6/9 nodes · 3/4 cases", with the number of networks in front only
 * for a group.
 */
function Counts({ scope, content }: Pick<CaseGridToolbarProps, 'scope' | 'content'>) {
  const styles = useStyles();
  const cases = useModelStore(({ model }) => ownCases(model).length);
  const { group, networks } = scope;
  // Rows of constants are left out, or the first number could exceed the number of nodes.
  const shown = content.rows.filter(({ row }) => row.kind === 'node').length;
  const nodes = networks.reduce((sum, network) => sum + network.nodes.length, 0);
  return (
    <span className={styles.muted} style={{ fontVariantNumeric: 'tabular-nums', whiteSpace: 'nowrap' }}>
      {group && `${counted(networks.length, 'network')} · `}
      {shown}/{nodes} nodes · {content.caseIds.length}/{cases} cases
    </span>
  );
}

interface ToolMenuProps {
  label: string;
  icon?: ReactElement;
  /**
   * Shown as a pill beside the label, and left out at 0.
   */
  hidden?: number;
  /**
   * Only the list under `shown` is compared when something is checked, so the items must use that
   * as their name.
   */
  checkedValues?: Record<string, string[]>;
  /**
   * Gets the one key that was checked or unchecked, not the whole list.
   */
  onToggle?(name: string): void;
  children: ReactNode;
}

/**
 * The button and menu shared by the lists of nodes and cases and by the file menu. The last one
 * passes neither checked values nor `onToggle`, and then it is a plain menu.
 */
function ToolMenu({ label, icon, hidden = 0, checkedValues, onToggle, children }: ToolMenuProps) {
  const styles = useStyles();
  return (
    <Menu
      surfaceMotion={fadeMotion}
      checkedValues={checkedValues}
      onCheckedValueChange={(_, { checkedItems }) => {
        // The menu reports the whole new list, whereas the store toggles a single key, so the two
        // lists are compared to find the key that changed.
        const before = checkedValues?.shown ?? [];
        // Both lists must be searched: a key just unchecked is only in the old one, and a key just
        // checked only in the new one. From a, b to a the result is b; from a to a, c it is c.
        const changed = [...before, ...checkedItems].find(
          (key) => before.includes(key) !== checkedItems.includes(key),
        );
        // Equal lists give no key, and then nothing is toggled.
        if (changed !== undefined) onToggle?.(changed);
      }}
    >
      <MenuTrigger disableButtonEnhancement>
        <Button size="small" icon={icon}>
          {label}
          {hidden > 0 && (
            <span className={styles.pill} style={{ marginLeft: 6 }}>
              {hidden} hidden
            </span>
          )}
        </Button>
      </MenuTrigger>
      <MenuPopover>
        <MenuList className={styles.menu}>{children}</MenuList>
      </MenuPopover>
    </Menu>
  );
}

/** Hides and shows nodes and constants; named for where they stand. */
function NodesMenu({ scope, label }: Pick<CaseGridToolbarProps, 'scope'> & { label: string }) {
  const model = useModelStore((state) => state.model);
  const mode = useModelStore((state) => state.dataTableMode);
  // Kept apart for each mode, so a row hidden among the data can still be shown among the results.
  const hidden = useModelStore((state) => state.hiddenRows[mode]);
  const { toggleRowHidden, showAllRows } = useModelStore.getState();
  // Built from the networks and not from the content of the grid, so that hidden rows are listed
  // too and can be brought back.
  const rows = scope.networks.map((network) => networkRows(model, network));
  const nodeRows = rows.flatMap((each) => each.nodeRows);
  // Constants are offered only in the data mode, and the empty list also drops their heading.
  const constRows = mode === 'data' ? rows.flatMap((each) => each.constRows) : [];
  // The store keeps what is hidden, but the menu checks what is shown, so the list is turned round
  // here. With the keys a, b, c and b hidden, a and c are checked.
  const shown = [...nodeRows, ...constRows].flatMap(({ key }) => (hidden.includes(key) ? [] : [key]));
  return (
    <ToolMenu
      label={label}
      hidden={hidden.length}
      checkedValues={{ shown }}
      onToggle={(key) => toggleRowHidden(mode, key)}
    >
      <MenuGroup>
        <MenuGroupHeader>Nodes</MenuGroupHeader>
        {nodeRows.map(({ key, node }) => (
          <MenuItemCheckbox key={key} name="shown" value={key}>
            {node.name || node.id}
          </MenuItemCheckbox>
        ))}
      </MenuGroup>
      {constRows.length > 0 && (
        <MenuGroup>
          <MenuGroupHeader>Constants</MenuGroupHeader>
          {constRows.map((row) => (
            <MenuItemCheckbox key={row.key} name="shown" value={row.key}>
              {row.kind === 'const' && row.varName} · {row.node.name}
            </MenuItemCheckbox>
          ))}
        </MenuGroup>
      )}
      <ShowAll count={hidden.length} onClick={() => showAllRows(mode)} />
    </ToolMenu>
  );
}

/**
 * Works like the menu of nodes, but with one list of hidden cases for both modes. It starts from
 * all own cases of the model, so a hidden case stays in the menu, unchecked, and can be shown
 * again there.
 */
function CasesMenu({ label }: { label: string }) {
  const model = useModelStore((state) => state.model);
  const hidden = useModelStore((state) => state.hiddenCols);
  const { toggleColHidden, showAllCols } = useModelStore.getState();
  const ids = ownCases(model).map(({ id }) => id);
  return (
    <ToolMenu
      label={label}
      hidden={hidden.length}
      checkedValues={{ shown: ids.filter((id) => !hidden.includes(id)) }}
      onToggle={toggleColHidden}
    >
      <MenuGroup>
        <MenuGroupHeader>Cases</MenuGroupHeader>
        {ids.map((id) => (
          <MenuItemCheckbox key={id} name="shown" value={id}>
            {id}
          </MenuItemCheckbox>
        ))}
      </MenuGroup>
      <ShowAll count={hidden.length} onClick={showAllCols} />
    </ToolMenu>
  );
}

/**
 * Brings its own divider, so with nothing hidden the menu does not end in a loose line.
 */
function ShowAll({ count, onClick }: { count: number; onClick(): void }) {
  if (!count) return null;
  return (
    <>
      <MenuDivider />
      <MenuItem onClick={onClick}>Show all ({count} hidden)</MenuItem>
    </>
  );
}

/**
 * Offers up to three extents: all cases in the table, the active case and the selected cells. The
 * first two go through the same `copyCases` with different ids, while the selection needs the
 * whole content to know its rows and cases. In the results mode the wording says that observations
 * are copied and not results.
 */
function CopyMenu({ content, say }: Pick<CaseGridToolbarProps, 'content' | 'say'>) {
  // Comes from the store and not from the cases in the table, so this item does not depend on the
  // active case being in view. Without an active case it is left out.
  const activeId = useModelStore((state) => state.activeCaseId);
  // Beside results a table would be taken for theirs.
  const hasResults = useModelStore((state) => state.dataTableMode === 'results');
  const { networks, caseIds, selection } = content;
  const ofCases = `(${caseIds.length} ${caseIds.length > 1 ? 'cases' : 'case'})`;
  return (
    <Menu surfaceMotion={fadeMotion}>
      <MenuTrigger disableButtonEnhancement>
        <IconButton
          icon={<CopyRegular />}
          name="Copy"
          tip={
            hasResults
              ? 'Copy the observations of the cases (tab-separated, for a spreadsheet). Results are copied in a node’s Statistics.'
              : 'Copy the cases (tab-separated, for a spreadsheet): the table, the active case or the selection.'
          }
        />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem onClick={() => say(copyCases(networks, caseIds))}>
            {hasResults ? 'Copy observations' : 'Copy table'} {ofCases}
          </MenuItem>
          {activeId && (
            <MenuItem onClick={() => say(copyCases(networks, [activeId]))}>
              {hasResults ? `Copy observations of ${activeId}` : `Copy active case (${activeId})`}
            </MenuItem>
          )}
          {hasSelection(selection) && (
            <MenuItem onClick={() => say(copySelection(content))}>
              {hasResults ? 'Copy observations of the selection' : 'Copy selection'}
            </MenuItem>
          )}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

/**
 * While the model is locked the button stays focusable, so the tip that tells why it can't be used
 * is still within reach of the keyboard.
 */
function PasteButton({ onClick }: { onClick(): void }) {
  const calculating = useModelLocked();
  return (
    <IconButton
      icon={<ClipboardPasteRegular />}
      name="Paste"
      tip={
        calculating
          ? 'Read-only while calculating'
          : 'Paste from the clipboard (.csv). A cell selection pastes there; otherwise from the top-left.'
      }
      disabledFocusable={calculating}
      onClick={onClick}
    />
  );
}

/**
 * Holds the store hooks themselves without calling them. The menu reads them with `getState` on a
 * click, which is no hook call and so may happen in a loop and in a handler.
 */
const PARTICLE_DIALOGS = [
  { label: 'Export particles…', dialog: useExportParticlesDialog },
  { label: 'Save particle set…', dialog: useSaveParticleSetDialog },
  { label: 'Load particles…', dialog: useParticleSetsDialog },
];

/**
 * Exports take nothing from the grid: neither the selection nor the cases in the table are passed
 * on. Only the import is barred while the model is locked, since it writes to it.
 */
function FileMenu({ say }: Pick<CaseGridToolbarProps, 'say'>) {
  const calculating = useModelLocked();
  const hasResults = useModelStore((state) => state.dataTableMode === 'results');
  return (
    <ToolMenu label="CSV file" icon={<DocumentTableRegular />}>
      <MenuItem onClick={() => say(exportCases())}>
        {hasResults ? 'Export the observations of all cases to CSV file' : 'Export all cases to CSV file'}
      </MenuItem>
      <MenuItem onClick={() => say(exportCaseTemplate())}>Export this case to the desktop template</MenuItem>
      <MenuItem disabled={calculating} onClick={() => say(importCases())}>
        Import cases from CSV file
      </MenuItem>
      <MenuDivider />
      {PARTICLE_DIALOGS.map(({ label, dialog }) => (
        <MenuItem key={label} onClick={() => dialog.getState().setOpen(true)}>
          {label}
        </MenuItem>
      ))}
    </ToolMenu>
  );
}

/**
 * Drawn only while something is selected, so setting `NO_SELECTION` takes these tools away as
 * well.
 */
function SelectionTools({
  content,
  say,
  onSelect,
}: Pick<CaseGridToolbarProps, 'content' | 'say' | 'onSelect'>) {
  const styles = useStyles();
  const calculating = useModelLocked();
  const { rows, caseIds, selection } = content;
  // The spans of the selection are resolved against the rows and cases now in the table. Three
  // rows and two cases read "3 × 2 selected", with the rows first even when the cases go down the
  // side.
  return (
    <span className={styles.joined}>
      <span className={mergeClasses(styles.pill, styles.chosen)}>
        {spanItems(selection.rows, rows).length} × {spanItems(selection.cases, caseIds).length} selected
      </span>
      <IconButton
        icon={<EraserRegular />}
        name="Clear selected cells"
        tip="Clear selected cells (Delete)"
        disabledFocusable={calculating}
        onClick={() => say(clearCells(content))}
      />
      <Button size="small" appearance="subtle" onClick={() => onSelect(NO_SELECTION)}>
        Deselect
      </Button>
    </span>
  );
}
