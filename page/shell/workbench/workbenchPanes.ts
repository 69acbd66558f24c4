import type { ComponentType } from 'react';
import { AnalysesView } from '../../analyses/list/AnalysesView';
import { AnalysisWindows } from '../../analyses/list/AnalysisWindows';
import { AgentHost } from '../../assistant/aiApps/AgentHost';
import { AssistantPanel } from '../../assistant/panel/AssistantPanel';
import { CalcSettingsDialog } from '../../calculation/cards/CalcSettingsDialog';
import { JunctionTreesDialog } from '../../calculation/cards/JunctionTreesDialog';
import { ExportParticlesDialog } from '../../calculation/particleSets/ExportParticlesDialog';
import { ParticleSetsDialog } from '../../calculation/particleSets/ParticleSetsDialog';
import { SaveParticleSetDialog } from '../../calculation/particleSets/SaveParticleSetDialog';
import { PrecisionReportDialog } from '../../calculation/precision/PrecisionReportDialog';
import { RunToPrecisionDialog } from '../../calculation/precision/RunToPrecisionDialog';
import { RoutingDialog } from '../../calculation/routing/RoutingDialog';
import { ModelMap } from '../../canvas/map/ModelMap';
import { NetworkCanvas } from '../../canvas/network/NetworkCanvas';
import { CommandSurface } from '../../commands/ribbon/CommandSurface';
import { DataFileLinks } from '../../data/links/useRelinkDataFiles';
import { RollUpDialog } from '../../dynamic/rollUp/RollUpDialog';
import { MatrixModelHost } from '../../dynamic/stateSpace/MatrixModelHost';
import { ElicitationWorkspace } from '../../elicitation/pages/ElicitationWorkspace';
import { VersionHistoryDialog } from '../../files/versions/VersionHistoryDialog';
import { NetworkGroupsPanel } from '../../inspector/groups/NetworkGroupsPanel';
import { InspectorPanel } from '../../inspector/InspectorPanel';
import { DataValidationDialog } from '../../inspector/validation/DataValidationDialog';
import { LearnFromDataDialog } from '../../learning/dialog/LearnFromDataDialog';
import { ExportFittedDialog } from '../../learning/export/ExportFittedDialog';
import { GalleryDialog } from '../../library/gallery/GalleryDialog';
import { LibraryBrowser } from '../../library/items/LibraryBrowser';
import { SaveToLibraryHost } from '../../library/items/SaveToLibraryHost';
import type { Workspace } from '../../model/store/storeRecords';
import type { StoreState } from '../../model/store/storeState';
import type { WorkspaceWithView } from '../../model/views/workspaceViews';
import { NotesDialog } from '../../widgets/notes/NotesDialog';
import { AboutModelDialog } from '../about/AboutModelDialog';
import { AboutModelPopOut } from '../about/AboutModelPopOut';
import { CalculateButton } from '../controls/CalculateButton';
import { UseModeBar } from '../controls/UseModeBar';
import { GroupNetworksDialog } from '../dialogs/GroupNetworksDialog';
import { CasesPanel } from '../panels/CasesPanel';
import { FindPanel } from '../panels/FindPanel';
import { NetworkStatusTab } from '../panels/NetworkStatusTab';
import { NetworksTree } from '../panels/NetworksTree';
import { ProblemsTab, ProblemsTabHead } from '../panels/ProblemsTab';
import { SettingsWindow } from '../settings/SettingsWindow';
import { AutoCalculator } from '../status/AutoCalculator';
import { CalcProgressPanel } from '../status/CalcProgressPanel';
import { CalculationNotices } from '../status/CalculationNotices';
import { EngineBanner } from '../status/EngineBanner';
import { ParticleSetOffers } from '../status/ParticleSetOffers';
import { StatusBar } from '../status/StatusBar';
import { AboutDialog } from './AboutDialog';
import { DataCentre } from './DataCentre';
import { FloatingNetworkWindows } from './FloatingNetworkWindows';
import { FloatingNodeWindows } from './FloatingNodeWindows';

/*
 * Every view of the workbench in its place. Who brings a view adds its line here; the frame draws the
 * buttons that lead to it from then on.
 */

/** A view that fills a pane. The label names it when it fails to draw; without one nothing guards it. */
export interface PaneView {
  view: ComponentType;
  label?: string;
}

/** The centre of each workspace. `WORKSPACES_WITH_VIEW` names them for the commands. */
export const CENTRE: Partial<Record<Workspace, PaneView>> = {
  network: { view: NetworkCanvas },
  model: { view: ModelMap },
  data: { view: DataCentre, label: 'Data' },
  analyses: { view: AnalysesView, label: 'Analyses' },
  elicitation: { view: ElicitationWorkspace, label: 'Elicitation' },
} satisfies Record<WorkspaceWithView, PaneView>;

/** The tabs of the left pane, in order. */
export const LEFT_TABS: LeftTab[] = [
  { id: 'explorer', label: 'Networks', view: NetworksTree },
  { id: 'groups', label: 'Groups', view: NetworkGroupsPanel, buildOnly: true, restsWhileCalculating: true },
  { id: 'status', label: 'Status', view: NetworkStatusTab },
  { id: 'problems', label: 'Problems', head: ProblemsTabHead, view: ProblemsTab },
];

interface LeftTab extends PaneView {
  id: StoreState['leftPanelTab'];
  label: string;
  /** Drawn in the tab in place of the label. */
  head?: ComponentType;
  /** It may not be used while a calculation runs. */
  restsWhileCalculating?: boolean;
  /** Not for a model that is only used. */
  buildOnly?: boolean;
}

/** The right pane, for the workspaces that have one. */
export const INSPECTOR: PaneView | null = { view: InspectorPanel, label: 'Properties' };

/** The views that stand in the rows of the frame, from top to bottom. */
export const FRAME: {
  /** Under the title row: the ribbon, or the bar of a model that is only used. */
  commandSurface?: ComponentType<{ only?: string[] }>;
  useModeBar?: ComponentType<{ hasData: boolean }>;
  /** In the navigation row. */
  calculateButton?: ComponentType;
  casesPanel?: ComponentType<{ embedded: boolean }>;
  /** Above the panes. Like those beside them, each decides by itself whether it shows. */
  banners: ComponentType[];
  /** At the right of the panes. */
  beside: PaneView[];
  /** The lowest row. */
  statusBar?: ComponentType;
} = {
  commandSurface: CommandSurface,
  useModeBar: UseModeBar,
  calculateButton: CalculateButton,
  casesPanel: CasesPanel,
  banners: [
    EngineBanner,
    CalcProgressPanel,
    AutoCalculator,
    CalculationNotices,
    ParticleSetOffers,
    DataFileLinks,
  ],
  beside: [
    { view: AssistantPanel, label: 'Assistant' },
    { view: AgentHost, label: 'AI apps' },
  ],
  statusBar: StatusBar,
};

/** Windows and dialogs over the workbench, in the order in which they lie. Each shows itself when the store says so. */
export const DIALOGS: Partial<Record<DialogName, ComponentType>> = {
  nodeWindows: FloatingNodeWindows,
  networkWindows: FloatingNetworkWindows,
  analysisWindows: AnalysisWindows,
  calculationSettings: CalcSettingsDialog,
  routing: RoutingDialog,
  dataValidation: DataValidationDialog,
  precisionReport: PrecisionReportDialog,
  runToPrecision: RunToPrecisionDialog,
  junctionTrees: JunctionTreesDialog,
  exportParticles: ExportParticlesDialog,
  saveParticleSet: SaveParticleSetDialog,
  particleSets: ParticleSetsDialog,
  find: FindPanel,
  settings: SettingsWindow,
  notes: NotesDialog,
  versions: VersionHistoryDialog,
  aboutModel: AboutModelDialog,
  aboutModelWindow: AboutModelPopOut,
  library: LibraryBrowser,
  saveToLibrary: SaveToLibraryHost,
  about: AboutDialog,
  groupNetworks: GroupNetworksDialog,
  rollUp: RollUpDialog,
  exportFitted: ExportFittedDialog,
  gallery: GalleryDialog,
  learnFromData: LearnFromDataDialog,
  matrixModel: MatrixModelHost,
};

/** The buttons of the frame ask for some of them by name. */
type DialogName = 'find' | 'settings' | 'versions' | 'gallery' | (string & {});
