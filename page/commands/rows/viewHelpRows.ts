/*
 * Builds the commands of the View and Help tabs. The View rows take their check marks, labels and
 * enabled states from a snapshot of conditions, while their callbacks change the store, open a
 * side panel or switch the workspace. The Help rows need no conditions: they depend on which
 * addresses the desktop environment supplies. Rows that do not apply are handled in two ways:
 * workspaces without a view and pages without an address are left out, while others stay in the
 * list disabled, some of them with a reason.
 */
import {
  BeakerRegular,
  BookRegular,
  CardUiRegular,
  CheckmarkStarburstRegular,
  CloudRegular,
  CursorClickRegular,
  DarkThemeRegular,
  DataTrendingRegular,
  FlowchartRegular,
  FontDecreaseRegular,
  FontIncreaseRegular,
  GlobeRegular,
  GridDotsRegular,
  GridRegular,
  GroupRegular,
  HatGraduationRegular,
  InfoRegular,
  LineThicknessRegular,
  MathFormulaRegular,
  OrganizationRegular,
  PanelLeftRegular,
  PanelRightRegular,
  PersonVoiceRegular,
  TableRegular,
  TagRegular,
  TextFontRegular,
  WarningRegular,
  WindowHeaderHorizontalRegular,
  WindowRegular,
  WrenchRegular,
} from '@fluentui/react-icons';
import { toggleInfluence } from '../../canvas/network/influenceOverlay';
import { openLinkOutside } from '../../kit/text/externalLinks';
import { stepUiScale } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { hasView, showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';
import { showLeftTab } from './commonRows';
import { cycleNodeView } from './networkRows';

const store = useModelStore.getState;

/** The commands of the View tab. */
export function viewRows(now: CommandConditions): Command[] {
  // 'Panels' is given in two pieces, so that 'Show problems' comes after the canvas rows in the
  // list.
  return [
    ...section('View', 'Mode', [
      {
        id: 'mode.analyse',
        label: 'Analyse data (Analyse mode)',
        icon: BeakerRegular,
        checked: now.mode === 'analyse',
        run: () => store().setAppMode('analyse'),
      },
      {
        id: 'mode.build',
        label: 'Build networks (Build mode)',
        icon: WrenchRegular,
        checked: now.mode === 'build',
        run: () => store().setAppMode('build'),
      },
      {
        id: 'mode.use',
        label: 'Use the model (Use mode)',
        icon: CursorClickRegular,
        checked: now.mode === 'use',
        run: () => store().setAppMode('use'),
      },
    ]),
    ...section('View', 'Workspace', workspaceRows(now)),
    ...section('View', 'Panels', [
      {
        id: 'view.showExplorer',
        label: 'Show Navigation sidebar',
        icon: PanelLeftRegular,
        run: () => showLeftTab('explorer'),
      },
      {
        id: 'view.showProperties',
        label: 'Show Properties sidebar',
        icon: PanelRightRegular,
        enabled: now.workspace === 'network' || now.workspace === 'model',
        run: () => store().requestPanel('right', true),
      },
      {
        id: 'view.showGroups',
        label: 'Show model groups',
        icon: GroupRegular,
        run: () => showLeftTab('groups'),
      },
      {
        id: 'view.showStatus',
        label: 'Show model status',
        icon: GridRegular,
        run: () => showLeftTab('status'),
      },
    ]),
    ...section('View', 'Canvas', canvasMarkRows(now)),
    ...section('View', 'Panels', [
      {
        id: 'view.showProblems',
        label: 'Show problems',
        icon: WarningRegular,
        enabled: now.hasProblems,
        run: () => showLeftTab('problems'),
      },
    ]),
    ...section('View', 'Appearance', appearanceRows(now)),
  ];
}

/**
 * Listed in display order. 'as const' keeps each workspace as a literal type, which a plain array
 * would widen to string; the comparisons and store calls below work with those literals.
 */
const WORKSPACES = [
  { workspace: 'model', name: 'Model', icon: OrganizationRegular },
  { workspace: 'network', name: 'Network', icon: FlowchartRegular },
  { workspace: 'data', name: 'Data', icon: TableRegular },
  { workspace: 'analyses', name: 'Analyses', icon: DataTrendingRegular },
  { workspace: 'elicitation', name: 'Elicitation', icon: PersonVoiceRegular },
] as const;

function workspaceRows({ mode, workspace: shown }: CommandConditions) {
  // Workspaces without a view are dropped before any row is made. In Analyse mode the remaining
  // ones stay listed, but only Data and Analyses are enabled.
  return WORKSPACES.filter(({ workspace }) => hasView(workspace)).map(({ workspace, name, icon }) => ({
    id: `view.${workspace}`,
    label: `Show ${name}`,
    icon,
    enabled: mode !== 'analyse' || workspace === 'data' || workspace === 'analyses',
    checked: shown === workspace,
    // The model has its own store action; the others go through setWorkspace with their name.
    run: () => (workspace === 'model' ? store().showModelView() : store().setWorkspace(workspace)),
  }));
}

/**
 * The grid can be toggled at any time, whereas the switches for what nodes display wait for idle.
 * The influence row changes its label with its state, and carries a 'why' only when
 * now.onParticles is false.
 */
function canvasMarkRows(now: CommandConditions) {
  return [
    {
      id: 'view.toggleGrid',
      label: 'Toggle background grid',
      icon: GridDotsRegular,
      checked: now.showGrid,
      run: () => store().toggleGrid(),
    },
    {
      id: 'view.arcStrength',
      label: now.showsInfluence ? 'Hide influence overlay' : 'Show influence overlay (edge thickness by MI)',
      icon: LineThicknessRegular,
      enabled: now.canShowInfluence,
      ...(!now.onParticles && { why: 'Needs TRAVEX' }),
      checked: now.showsInfluence,
      // The network is shown first, so that the overlay is toggled where the user can see it.
      run() {
        showWorkspace('network');
        toggleInfluence();
      },
    },
    {
      id: 'view.toggleNodeCharts',
      label: 'Node view — chart / data / name',
      icon: CardUiRegular,
      enabled: now.idle,
      checked: now.showNodeCharts,
      run: cycleNodeView,
    },
    {
      id: 'view.toggleNodeTypes',
      label: 'Show node type chips',
      icon: TagRegular,
      enabled: now.idle,
      checked: now.showNodeTypes,
      run: () => store().toggleNodeTypes(),
    },
    {
      id: 'view.toggleExactMarkers',
      label: 'Show exact markers',
      icon: CheckmarkStarburstRegular,
      enabled: now.idle,
      checked: now.showExactMarkers,
      run: () => store().toggleExactMarkers(),
    },
    {
      id: 'view.toggleExpressions',
      label: 'Show expressions',
      icon: MathFormulaRegular,
      enabled: now.idle,
      checked: now.showExpressions,
      run: () => store().toggleExpressions(),
    },
  ];
}

/**
 * Theme and shell rows show the current choice by their check marks. The three size rows are for
 * the palette only, and each is disabled when it would change nothing.
 */
function appearanceRows({ theme, shell, uiScale }: CommandConditions) {
  return [
    {
      id: 'view.toggleTheme',
      label: 'Toggle light / dark',
      icon: DarkThemeRegular,
      keybinding: 'Ctrl+J',
      checked: theme === 'dark',
      run: () => store().toggleTheme(),
    },
    {
      id: 'view.ribbon',
      label: 'Ribbon shell',
      icon: WindowHeaderHorizontalRegular,
      checked: shell === 'ribbon',
      run: () => store().setShell('ribbon'),
    },
    {
      id: 'view.workbench',
      label: 'Workbench shell',
      icon: WindowRegular,
      checked: shell === 'workbench',
      run: () => store().setShell('workbench'),
    },
    {
      id: 'view.uiScaleUp',
      label: 'Interface size — larger',
      icon: FontIncreaseRegular,
      enabled: stepUiScale(uiScale, 'in') > uiScale,
      paletteOnly: true,
      // The enabled test above tries the step without taking it: if stepUiScale gives back no
      // larger size, the end of the range is reached and the row is off. The smaller size works
      // the same way in the other direction.
      run: () => store().nudgeUiScale('in'),
    },
    {
      id: 'view.uiScaleDown',
      label: 'Interface size — smaller',
      icon: FontDecreaseRegular,
      enabled: stepUiScale(uiScale, 'out') < uiScale,
      paletteOnly: true,
      run: () => store().nudgeUiScale('out'),
    },
    {
      id: 'view.uiScaleReset',
      label: `Interface size — reset to 100% (now ${Math.round(uiScale * 100)}%)`,
      icon: TextFontRegular,
      enabled: uiScale !== 1,
      paletteOnly: true,
      // The label shows the size in whole per cent, but the enabled test uses the exact value:
      // 1.25 reads 125%, and 1.004 would read 100% and still allow a reset.
      run: () => store().nudgeUiScale('reset'),
    },
  ];
}

/** Opens a page of the maker, where the deployment names its address. */
function pageRow(id: string, label: string, icon: Command['icon'], address: string | undefined) {
  // A list of one or none, so that spreading it in helpRows adds no row when there is no address.
  return address ? [{ id, label, icon, run: () => openLinkOutside(address) }] : [];
}

/**
 * Spread into the rows whose pages do not exist: it disables them, gives the reason and supplies a
 * run that does nothing.
 */
const NOT_WRITTEN = { enabled: false, why: 'None yet: see the examples of the library', run() {} };

/** The commands of the Help tab. */
export function helpRows(): Command[] {
  // Reading window through globalThis does not throw where there is no window, and the empty
  // object covers a window without desktop. In both cases the two addresses are undefined and
  // their rows are left out.
  const { website, cloudPortal } = globalThis.window?.desktop ?? {};
  return [
    ...section('Help', 'Resources', [
      ...pageRow('help.website', 'Visit Zorvik', GlobeRegular, website),
      ...pageRow('help.portal', 'Visit cloud services portal', CloudRegular, cloudPortal),
      { id: 'help.userManual', label: 'Open user manual', icon: BookRegular, ...NOT_WRITTEN },
      { id: 'help.tutorials', label: 'Tutorials', icon: HatGraduationRegular, ...NOT_WRITTEN },
    ]),
    ...section('Help', 'About', [
      {
        id: 'help.about',
        label: 'About Zorvik modeller',
        icon: InfoRegular,
        run: () => store().setAboutOpen(true),
      },
    ]),
  ];
}
