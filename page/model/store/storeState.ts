import type { EngineStatus } from '../../../common/bridge/bridgeTypes';
import type { Model, Position, Viewport } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { DbnResultEntry, NodeResult, RunRecord } from '../../../common/document/resultTypes';
import type { NetworkClipboard, NodeClipboard } from '../clipboard/clipboardTypes';
import type { LinkedNameRepair } from '../links/linkedNameRepairs';
import type { Account } from '../storage/account';
import { type AppSettings, readAppSettings } from '../storage/appSettings';
import type { AppDialogRequest } from '../views/appDialogs';
import type { EngineMode, EngineResultCache } from './engineModes';
import type { ModificationLog } from './modificationLog';
import type { RememberedInputs } from './rememberedResults';
import { EMPTY_MODEL, type FloatingFlag } from './storeModelHelpers';
import type * as Records from './storeRecords';

/** Everything that the store holds beside its actions. */
export interface StoreState
  extends DocumentState,
    SelectionState,
    WorkspaceState,
    AppearanceState,
    CanvasState,
    DialogState,
    CalculationState,
    ResultCaches,
    Record<FloatingFlag, boolean> {}

/** The open model, how it is saved, and its history. */
interface DocumentState {
  model: Model;
  fileName: string | null;
  libraryOrigin: Records.LibraryOrigin | null;
  saveTarget: Records.SaveTarget | null;
  /** The model has changes that are not saved. */
  dirty: boolean;
  /** Names in expressions that were put right when the model was opened. */
  openRepairs: LinkedNameRepair[];
  /** Runs that wait to be written into the model's run history. */
  pendingRuns: RunRecord[];
  /** By data-table id. */
  dataLinkStates: Record<string, Records.DataLinkState>;
  /** The data table that a new learning analysis starts with. */
  dataSeed: string | null;
  seedForAnalysis: boolean;
  /** Earlier models, the oldest first. */
  past: Model[];
  /** Undone models, the next one to redo first. */
  future: Model[];
  /** Rises with every undo and redo: fields that keep a text of their own then read the model again. */
  historyTick: number;
  modLog: ModificationLog;
  account: Account;
  signingIn: boolean;
  nodeClipboard: NodeClipboard | null;
  networkClipboard: NetworkClipboard | null;
}

interface SelectionState {
  activeNetworkId: string;
  activeCaseId: string;
  selectedNodeId: string | null;
  selectedNodeIds: string[];
  /** The model itself is selected. */
  modelSelected: boolean;
  selectedGroupId: string | null;
  /** Nodes with an expression whose table form the user has not chosen yet. */
  pristineExprNodeIds: string[];
  focusRequest: Records.FocusRequest | null;
  focusNetworkRequest: (Records.Request & { id: string; place?: boolean }) | null;
  focusNetworksRequest: (Records.Request & { ids: string[]; select?: boolean }) | null;
  explorerExpandRequest: (Records.Request & { open: boolean }) | null;
  selectRequest: (Records.Request & { ids: string[] }) | null;
}

interface WorkspaceState {
  workspace: Records.Workspace;
  analysePage: { networkId: string; tab: string } | null;
  /** The network whose analysis calculates as soon as it shows. */
  analyseRequest: string | null;
  openAnalysisId: string | null;
  pendingAnalysisView: string | null;
  analysisTab: string;
  analysisWindows: Records.AnalysisWindow[];
  recompute: Records.RecomputeProgress | null;
  /** The network shown inside its analysis. */
  ownedNetworkShown: string | null;
  elicitationFocus: { network: string; node: string; request?: 'signOff' | 'fitMainEffects' } | null;
  leftPanelTab: 'explorer' | 'groups' | 'status' | 'problems';
  rightPanelTab: 'network' | 'model' | 'node';
  panelRequest: Records.PanelRequest | null;
  dataScopeGroupId: string | null;
  dataTableMode: 'data' | 'results';
  dataSide: 'cases' | 'dataSets';
  focusDataTableId: string | null;
  caseTableLayout: 'casesAsRows' | 'nodesAsRows';
  /** The cases shown side by side; none: the active case alone. */
  shownCaseIds: string[];
  hiddenRows: { data: string[]; results: string[] };
  /** Case ids. */
  hiddenCols: string[];
  /** Node-group ids. */
  dataGroupsCollapsed: string[];
  /** Names of network cards shown as windows. */
  modelPopups: string[];
}

/** The settings that the store shows; their actions write them back. */
export type AppearanceState = Pick<AppSettings, (typeof APPEARANCE_SETTINGS)[number]>;

const APPEARANCE_SETTINGS = [
  'theme',
  'shell',
  'usageMode',
  'uiScale',
  'showCanvasToolbars',
  'showHoverActions',
  'showEngineToggle',
  'showArcStrength',
  'accuracyDisplay',
  'tornadoColorUp',
  'tornadoColorDown',
  'bivariateColor',
  'responseSurfaceColor',
  'edgeStyle',
  'autoCalculate',
  'graphInteractive',
  'modelInteractive',
] as const satisfies (keyof AppSettings)[];

interface CanvasState {
  graphTool: 'select' | 'connect';
  graphDirection: Records.Direction;
  modelDirection: Records.Direction;
  modelCompact: 'auto' | 'compact' | 'full';
  modelViewport: Viewport | null;
  /** By network id. */
  netViewports: Record<string, Viewport>;
  netCanvasSize: { width: number; height: number } | null;
  /** Places of floating windows and cards, by section kind or card key. */
  cardPositions: Record<string, Position>;
  /** Curve and corner strength of links, 0 to 1. */
  edgeCurve: number;
  showGrid: boolean;
  showNodeCharts: boolean;
  showNodeTypes: boolean;
  showExactMarkers: boolean;
  showExpressions: boolean;
  showWelcome: boolean;
  mapTrace: { edges: string[]; cards?: string[] } | null;
  highlight: Records.HighlightRequest | null;
  /** The node whose d-connection is shown. */
  dcFocus: string | null;
  dcReach: Records.ConnectedReach | null;
  needsCalcHighlight: boolean;
  graphActionRequest: Records.GraphActionRequest | null;
  modelActionRequest: Records.ModelActionRequest | null;
  nptFormRequest: (Records.Request & { nodeId: string; form: string }) | null;
  expandedChartNodeId: string | null;
  pinnedCards: Records.PinnedCard[];
  pinnedModelCards: Records.PinnedModelCard[];
  /** Null stands for no colour. */
  colourClipboard: string | null;
  colourClipboardSet: boolean;
  colourPainting: boolean;
}

interface DialogState {
  appDialog: AppDialogRequest | null;
  paletteOpen: boolean;
  findOpen: boolean;
  settingsOpen: 'app' | 'model' | 'network' | null;
  settingsNetworkId: string | null;
  aboutOpen: boolean;
  versionsOpen: boolean;
  jtInspectOpen: boolean;
  accuracyRunOpen: boolean;
  sharpenOpen: boolean;
  sharpenPreset: Record<string, unknown> | null;
  constructDialogOpen: boolean;
  constructEditId: string | null;
  constructDialogInit: Records.ConstructDialogInit | null;
  galleryOpen: boolean;
  galleryFamily: string | null;
  galleryMode: 'add' | 'newModel';
  notesTarget: Records.NotesTarget | null;
  boundsDialogLevel: 'model' | 'network' | null;
  diagnosticsDialogNetwork: string | null;
  routingDialogNetwork: string | null;
  groupDialogOpen: boolean;
  calibrating: boolean;
  fileBackstageOpen: boolean;
  exportFittedFor: string | null;
  rollUpFor: string[] | null;
  matrixModelFor: { replaceEmpty?: string } | null;
  /** What a roll-up removed beside the networks. */
  rollUpRemoved: Record<string, unknown> | null;
}

interface CalculationState {
  /** While true, only findings may change the model. */
  calculating: boolean;
  /** The calculation was not started by the user. */
  calcIsAuto: boolean;
  calcCancel: (() => void) | null;
  calcSequence: boolean;
  calcStage: Records.CalcStageProgress | null;
  calcStartedAt: number | null;
  calcProgress: Records.CalcProgress | null;
  /** The particle engine is the model's default engine. */
  particle: boolean;
  calcError: string | null;
  calcErrorNonce: number;
  calcErrorRestartable: boolean;
  calcWarnings: string[];
  calcWarningsNonce: number;
  calcCancelledNonce: number;
  calcWarning: { level: string; message: string } | null;
  /** Case id → why its last calculation failed. */
  caseCalcErrors: Record<string, string>;
  summaryWarning: string | null;
  refusedFinding: Records.RefusedFinding | null;
  lastCalcMs: number | null;
  engineCalcMs: Partial<Record<EngineMode, number>>;
  lastCalcPhases: { engineMs: number; applyMs: number; refreshMs: number } | null;
  lastFullCalcMs: number | null;
  lastRunFailure: { at: number; reason: string } | null;
  lastAccuracyRun: Records.AccuracyRun | null;
  lastRunRequest: Records.RunRequest | null;
  engineStatus: EngineStatus | 'unknown';
  engineFailureMessage: string | null;
}

interface ResultCaches {
  /** Case id → its results after its last calculation. */
  resultSnapshots: Record<string, NodeResult[]>;
  /** Case id → network id → observation fingerprint at that time. */
  resultSigs: Record<string, Record<string, string>>;
  /** Case id → what else they were calculated from. */
  snapshotFp: Record<string, RememberedInputs>;
  engineResultCache: EngineResultCache;
  /** By dynamic network id, as are the step and the view shown. */
  dbnResults: Record<string, DbnResultEntry>;
  dbnStepIndex: Record<string, number>;
  dbnView: Record<string, string>;
  dbnCalculating: string | null;
}

/** The state when the page starts. */
export function startState(): StoreState {
  const settings = readAppSettings();
  const appearance = Object.fromEntries(APPEARANCE_SETTINGS.map((key) => [key, settings[key]]));
  return {
    ...(appearance as AppearanceState),

    model: EMPTY_MODEL,
    fileName: null,
    libraryOrigin: null,
    saveTarget: null,
    dirty: false,
    openRepairs: [],
    pendingRuns: [],
    dataLinkStates: {},
    dataSeed: null,
    seedForAnalysis: false,
    past: [],
    future: [],
    historyTick: 0,
    modLog: {},
    account: { status: 'anonymous' },
    signingIn: false,
    nodeClipboard: null,
    networkClipboard: null,

    activeNetworkId: EMPTY_MODEL.networks[0].id,
    activeCaseId: EMPTY_MODEL.dataSets[0].id,
    selectedNodeId: null,
    selectedNodeIds: [],
    modelSelected: false,
    selectedGroupId: null,
    pristineExprNodeIds: [],
    focusRequest: null,
    focusNetworkRequest: null,
    focusNetworksRequest: null,
    explorerExpandRequest: null,
    selectRequest: null,

    workspace: 'network',
    analysePage: null,
    analyseRequest: null,
    openAnalysisId: null,
    pendingAnalysisView: null,
    analysisTab: 'results',
    analysisWindows: [],
    recompute: null,
    ownedNetworkShown: null,
    elicitationFocus: null,
    leftPanelTab: 'explorer',
    rightPanelTab: 'network',
    panelRequest: null,
    dataScopeGroupId: null,
    dataTableMode: 'data',
    dataSide: 'cases',
    focusDataTableId: null,
    caseTableLayout: 'casesAsRows',
    shownCaseIds: [],
    hiddenRows: { data: [], results: [] },
    hiddenCols: [],
    dataGroupsCollapsed: [],
    modelPopups: [],

    graphTool: 'select',
    graphDirection: 'LR',
    modelDirection: 'LR',
    modelCompact: 'auto',
    modelViewport: null,
    netViewports: {},
    netCanvasSize: null,
    cardPositions: {},
    edgeCurve: 0.7,
    showGrid: true,
    showNodeCharts: true,
    showNodeTypes: false,
    showExactMarkers: true,
    showExpressions: true,
    showWelcome: true,
    mapTrace: null,
    highlight: null,
    dcFocus: null,
    dcReach: null,
    needsCalcHighlight: false,
    graphActionRequest: null,
    modelActionRequest: null,
    nptFormRequest: null,
    expandedChartNodeId: null,
    pinnedCards: [],
    pinnedModelCards: [],
    colourClipboard: null,
    colourClipboardSet: false,
    colourPainting: false,
    nodeFloating: false,
    ioFloating: false,
    nptFloating: false,
    statesFloating: false,
    marginalsFloating: false,
    evidenceFloating: false,
    chartFloating: false,
    statisticsFloating: false,
    constantsFloating: false,
    appearanceFloating: false,

    appDialog: null,
    paletteOpen: false,
    findOpen: false,
    settingsOpen: null,
    settingsNetworkId: null,
    aboutOpen: false,
    versionsOpen: false,
    jtInspectOpen: false,
    accuracyRunOpen: false,
    sharpenOpen: false,
    sharpenPreset: null,
    constructDialogOpen: false,
    constructEditId: null,
    constructDialogInit: null,
    galleryOpen: false,
    galleryFamily: null,
    galleryMode: 'add',
    notesTarget: null,
    boundsDialogLevel: null,
    diagnosticsDialogNetwork: null,
    routingDialogNetwork: null,
    groupDialogOpen: false,
    calibrating: false,
    fileBackstageOpen: false,
    exportFittedFor: null,
    rollUpFor: null,
    matrixModelFor: null,
    rollUpRemoved: null,

    calculating: false,
    calcIsAuto: false,
    calcCancel: null,
    calcSequence: false,
    calcStage: null,
    calcStartedAt: null,
    calcProgress: null,
    particle: modelDefaultEngine(EMPTY_MODEL) === 'particle',
    calcError: null,
    calcErrorNonce: 0,
    calcErrorRestartable: false,
    calcWarnings: [],
    calcWarningsNonce: 0,
    calcCancelledNonce: 0,
    calcWarning: null,
    caseCalcErrors: {},
    summaryWarning: null,
    refusedFinding: null,
    lastCalcMs: null,
    engineCalcMs: {},
    lastCalcPhases: null,
    lastFullCalcMs: null,
    lastRunFailure: null,
    lastAccuracyRun: null,
    lastRunRequest: null,
    engineStatus: 'unknown',
    engineFailureMessage: null,

    resultSnapshots: {},
    resultSigs: {},
    snapshotFp: {},
    engineResultCache: {},
    dbnResults: {},
    dbnStepIndex: {},
    dbnView: {},
    dbnCalculating: null,
  };
}
