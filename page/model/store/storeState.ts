import type { EngineStatus } from '../../../common/bridge/bridgeTypes';
import type { NetworkClipboard, NodeClipboard } from '../clipboard/clipboardTypes';
import type { Account } from '../storage/account';
import { type AppSettings, readAppSettings } from '../storage/appSettings';
import type { AppDialogRequest } from '../views/appDialogs';
import { modelState } from './modelState';
import { EMPTY_MODEL } from './storeModelHelpers';
import type * as Records from './storeRecords';

/** Everything that the store holds beside its actions. */
export interface StoreState extends ReturnType<typeof startState> {}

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

/** The state when the page starts: the open model with all that belongs to it, and what outlives it. */
export function startState() {
  const settings = readAppSettings();
  const appearance = Object.fromEntries(APPEARANCE_SETTINGS.map((key) => [key, settings[key]]));
  return {
    ...(appearance as AppearanceState),
    ...modelState(EMPTY_MODEL),
    showExpressions: true,

    fileName: null as string | null,
    libraryOrigin: null as Records.LibraryOrigin | null,
    /** Rises with every undo and redo: fields that keep a text of their own then read the model again. */
    historyTick: 0,
    account: { status: 'anonymous' } as Account,
    signingIn: false,
    nodeClipboard: null as NodeClipboard | null,
    networkClipboard: null as NetworkClipboard | null,
    /** Null stands for no colour. */
    colourClipboard: null as string | null,
    colourClipboardSet: false,
    colourPainting: false,

    workspace: 'network' as Records.Workspace,
    /** The model itself is selected. */
    modelSelected: false,
    analysisTab: 'results',
    recompute: null as Records.RecomputeProgress | null,
    leftPanelTab: 'explorer' as 'explorer' | 'groups' | 'status' | 'problems',
    rightPanelTab: 'network' as 'network' | 'model' | 'node',
    panelRequest: null as Records.PanelRequest | null,
    explorerExpandRequest: null as (Records.Request & { open: boolean }) | null,
    dataTableMode: 'data' as 'data' | 'results',
    dataSide: 'cases' as 'cases' | 'dataSets',
    caseTableLayout: 'casesAsRows' as 'casesAsRows' | 'nodesAsRows',
    /** Names of network cards shown as windows. */
    modelPopups: [] as string[],

    graphTool: 'select' as 'select' | 'connect',
    graphDirection: 'LR' as Records.Direction,
    modelDirection: 'LR' as Records.Direction,
    modelCompact: 'auto' as 'auto' | 'compact' | 'full',
    netCanvasSize: null as { width: number; height: number } | null,
    /** Curve and corner strength of links, 0 to 1. */
    edgeCurve: 0.7,
    showGrid: true,
    showNodeCharts: true,
    graphActionRequest: null as Records.GraphActionRequest | null,
    modelActionRequest: null as Records.ModelActionRequest | null,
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

    showWelcome: true,
    fileBackstageOpen: false,
    /** A question or notice, which may lie over any dialog. */
    appDialog: null as AppDialogRequest | null,
    /** Its commands open dialogs while it closes. */
    paletteOpen: false,
    // Floating windows that show whichever model is open.
    findOpen: false,
    settingsOpen: null as 'app' | 'model' | 'network' | null,
    sharpenOpen: false,
    boundsDialogLevel: null as 'model' | 'network' | null,
    groupDialogOpen: false,

    /** While true, only findings may change the model. */
    calculating: false,
    /** The calculation was not started by the user. */
    calcIsAuto: false,
    calcCancel: null as (() => void) | null,
    calcSequence: false,
    calcStage: null as Records.CalcStageProgress | null,
    calcStartedAt: null as number | null,
    calcProgress: null as Records.CalcProgress | null,
    calcErrorNonce: 0,
    calcWarningsNonce: 0,
    calcCancelledNonce: 0,
    dbnCalculating: null as string | null,
    calibrating: false,
    engineStatus: 'unknown' as EngineStatus | 'unknown',
    engineFailureMessage: null as string | null,
  };
}
