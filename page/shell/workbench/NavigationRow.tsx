/*
 * Lays out the bar of buttons that opens panes, switches workspace and mode, and leads to search,
 * settings and account. The shown mode, workspace and shell decide which buttons exist, and parts
 * whose pane, dialog or frame piece is not registered are left out. useCompactRow gives a
 * compactness number from the row and its spacer, and rising numbers take away labels, then
 * tighten the gaps, then break the row in two. Container queries on the row's width hide labels as
 * well, independently of that number.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  ChatSparkleRegular,
  DocumentSearchRegular,
  HomeRegular,
  LibraryRegular,
  PanelLeftRegular,
  PanelRightRegular,
  SearchRegular,
  WeatherMoonRegular,
  WeatherSunnyRegular,
} from '@fluentui/react-icons';
import { useRef } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { keyNames } from '../../kit/text/keyNames';
import { useModelStore } from '../../model/store/modelStore';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { openLibrary } from '../../model/views/libraryBrowserStore';
import { UndoRedoButtons } from '../controls/UndoRedoButtons';
import { AccountMenu } from '../dialogs/AccountMenu';
import { DisplaySettingsMenu } from './DisplaySettingsMenu';
import { NAVIGATION_ROW, NavigationButton } from './NavigationButton';
import { usePaneLayout } from './paneLayout';
import { useShownMode, useShownWorkspace } from './shownPlaces';
import { useCompactRow } from './useCompactRow';
import { WorkspaceSwitch } from './WorkspaceSwitch';
import { DIALOGS, FRAME, INSPECTOR } from './workbenchPanes';

/**
 * The outer element is the named size container and the row inside queries its width; an element
 * cannot query itself, so two are needed. The tight styles set custom properties that controls
 * inside the row inherit. With mergeClasses the later class wins, so at compactness 5 --case-name
 * is 0px and not the 56px of tight.
 */
const useStyles = makeStyles({
  container: {
    flexShrink: 0,
    containerType: 'inline-size',
    containerName: NAVIGATION_ROW,
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    height: '38px',
    boxSizing: 'border-box',
    padding: '0 6px',
    overflow: 'hidden',
    [`@container ${NAVIGATION_ROW} (width < 1180px)`]: { gap: '3px' },
  },
  // Its first letters tell the case, with its colour.
  tight: {
    '--case-name': '56px',
    '--mixed-engine-choices': 'none',
    [`@container ${NAVIGATION_ROW} (width < 1180px)`]: { gap: '1px' },
  },
  // The case's colour and its list tell which it is.
  tightest: { '--case-name': '0px' },
  twoLines: { height: 'auto', minHeight: '38px', flexWrap: 'wrap', padding: '5px 6px', rowGap: '4px' },
  line: { flexShrink: 0, width: '1px', height: '18px', background: 'var(--colorNeutralStroke2)' },
  group: { display: 'inline-flex', alignItems: 'center', gap: '2px', flexShrink: 0 },
  spacer: { flex: 1 },
  /** Of a button that other workspaces have: without it the row would spread, and those workspaces' buttons move. */
  room: { display: 'contents', visibility: 'hidden' },
  /** The second line begins here, not with whatever found no room. */
  lineEnd: { flexBasis: '100%', height: 0 },
  search: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    flexShrink: 0,
    height: '26px',
    boxSizing: 'border-box',
    padding: '0 6px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground3)',
    fontFamily: 'inherit',
    fontSize: '12px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorNeutralBackground1Hover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  searchLabel: { '@media (width < 1320px)': { display: 'none' } },
  keys: {
    // Its tip tells them too.
    [`@container ${NAVIGATION_ROW} (width < 1060px)`]: { display: 'none' },
    padding: '0 4px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '3px',
    fontSize: '11px',
    lineHeight: '15px',
  },
});

/**
 * The as const keeps 'build' and 'use' as literal types, so the choice hands a mode and not just a
 * string to setAppMode. In the mode 'analyse' the value matches neither entry.
 */
const MODES = [
  ['build', <ModeLabel key="build" label="Build" tip="Build networks node by node." />],
  [
    'use',
    <ModeLabel
      key="use"
      label="Use"
      tip="Use a finished model: observe nodes and read results; nothing structural changes."
    />,
  ],
] as const;

/**
 * The span gives the tooltip an element to attach to, and as a description the tip adds to the
 * visible label instead of replacing it as the name.
 */
function ModeLabel({ label, tip }: { label: string; tip: string }) {
  return (
    <AppTooltip content={tip} relationship="description">
      <span>{label}</span>
    </AppTooltip>
  );
}

/** Leads through the workbench: panes, workspaces, working mode, search and settings. */
export function NavigationRow() {
  const styles = useStyles();
  const row = useRef<HTMLElement>(null);
  const mode = useShownMode();
  const workspace = useShownWorkspace();
  const shell = useModelStore((state) => state.shell);
  // In these two workspaces the Properties button stands at the end of the row. In others the same
  // button is rendered invisibly before Find, where it still takes its width, so the remaining
  // buttons keep their places. From compactness 6 on this reserve is dropped.
  const hasProperties = workspace === 'network' || workspace === 'model';
  // Takes up the free width and so pushes what follows to the right. From compactness 6 on it is a
  // full-width element of no height, which makes the wrapping row start its second line there.
  const spacer = useRef<HTMLSpanElement>(null);
  // Mode and shell are joined into one string that changes with either, since both change which
  // buttons the row holds. The levels add up: above 0 the workspace switch is compact, from 2
  // button labels go, from 3 the search text, from 4 the gaps and case name shrink, at 5 the case
  // name has no width, and from 6 there are two lines.
  const compactness = useCompactRow(row, spacer, `${mode} ${shell}`);
  // Gives 'wide' at levels 0 and 1, where the container query may still hide the label, and false
  // from 2 on, where it is not rendered. The button keeps its aria-label in both cases.
  const labelled = compactness < 2 && 'wide';
  // The icon shows the theme in force, not the one a click leads to: a moon while it is dark.
  const theme = useModelStore((state) => state.theme);
  const findOpen = useModelStore((state) => state.findOpen);
  const assistantOpen = useAssistantPanelStore((state) => state.open);
  const open = usePaneLayout((layout) => layout.open);
  const { setOpen } = usePaneLayout.getState();
  const { setFileBackstageOpen, setAppMode, toggleFind, setPaletteOpen, toggleTheme } =
    useModelStore.getState();
  // Home and Assistant are left out of the row while this holds. The ribbon shell counts just in
  // build mode, so in 'use' and 'analyse' both buttons are there whatever the shell.
  const hasRibbon = shell === 'ribbon' && mode === 'build';
  // One element placed at several spots, which React allows because elements are immutable
  // descriptions.
  const line = <span className={styles.line} />;
  // Built once and placed either at the end or in the invisible reserve, so both have the same
  // width. Without an inspector, or in 'analyse', it is false and neither place shows or reserves
  // anything.
  const properties = INSPECTOR && mode !== 'analyse' && (
    <>
      {line}
      <NavigationButton
        icon={<PanelRightRegular />}
        label="Properties"
        labelled={labelled}
        tip="Properties sidebar"
        open={open.right}
        onClick={() => setOpen('right')}
      />
    </>
  );
  // The ref sits on the inner nav, which holds the buttons, while the div around it carries the
  // container name. Order matters here: what stands before the spacer stays left, and what follows
  // it goes right or onto the second line.
  return (
    <div className={styles.container}>
      <nav
        ref={row}
        className={mergeClasses(
          styles.row,
          compactness > 3 && styles.tight,
          compactness > 4 && styles.tightest,
          compactness > 5 && styles.twoLines,
        )}
        aria-label="Workbench"
      >
        {mode !== 'analyse' && (
          <NavigationButton
            icon={<PanelLeftRegular />}
            label="Navigation"
            labelled={labelled}
            tip="Navigation sidebar"
            open={open.left}
            onClick={() => setOpen('left')}
          />
        )}
        {!hasRibbon && (
          <NavigationButton
            icon={<HomeRegular />}
            label="Home"
            labelled={labelled}
            tip="Home — new / open / save"
            onClick={() => setFileBackstageOpen(true)}
          />
        )}
        <NavigationButton
          icon={<LibraryRegular />}
          label="Library"
          labelled={labelled}
          tip="Model and Data Library: case studies, examples and data sets"
          onClick={() => openLibrary()}
        />
        {!hasRibbon && (
          <NavigationButton
            icon={<ChatSparkleRegular />}
            label="Assistant"
            labelled={labelled}
            tip="Assistant: ask how to do something or where a function is"
            open={assistantOpen}
            onClick={useAssistantPanelStore.getState().toggle}
          />
        )}
        {line}
        <span className={styles.group}>
          <WorkspaceSwitch compact={compactness > 0} />
        </span>
        {shell === 'workbench' && mode !== 'use' && (
          <>
            {line}
            <UndoRedoButtons />
          </>
        )}
        {line}
        {mode === 'build' && FRAME.calculateButton && (
          <>
            <FRAME.calculateButton />
            {line}
          </>
        )}
        <SegmentedChoice ariaLabel="Mode" height={26} value={mode} options={MODES} onChange={setAppMode} />
        <span ref={spacer} className={mergeClasses(styles.spacer, compactness > 5 && styles.lineEnd)} />
        {!hasProperties && compactness < 6 && <span className={styles.room}>{properties}</span>}
        {DIALOGS.find && (
          <NavigationButton
            icon={<DocumentSearchRegular />}
            label="Find"
            labelled={labelled}
            tip="Find in model — nodes, networks, groups (Ctrl+F)"
            open={findOpen}
            onClick={toggleFind}
          />
        )}
        {FRAME.commandSurface && mode !== 'use' && (
          <AppTooltip content="Search commands (Ctrl K)" relationship="description">
            <button
              type="button"
              aria-label={`Search commands, ${keyNames('Ctrl K')}`}
              className={styles.search}
              onClick={() => setPaletteOpen(true)}
            >
              <SearchRegular fontSize={16} />
              {compactness < 3 && <span className={styles.searchLabel}>Search commands…</span>}
              <span className={styles.keys}>{keyNames('Ctrl K')}</span>
            </button>
          </AppTooltip>
        )}
        <span className={styles.group}>
          <DisplaySettingsMenu />
          <IconButton
            icon={theme === 'dark' ? <WeatherMoonRegular /> : <WeatherSunnyRegular />}
            tip="Toggle light / dark"
            onClick={toggleTheme}
          />
        </span>
        <AccountMenu />
        {hasProperties && properties}
      </nav>
    </div>
  );
}
