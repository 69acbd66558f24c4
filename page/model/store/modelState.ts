import type { Model, Position, Viewport } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { newUuid } from '../../../common/document/ids';
import type { DbnResultEntry, RunRecord } from '../../../common/document/resultTypes';
import { NOTHING_REMEMBERED } from '../basis/ownFigures';
import type { LinkedNameRepair } from '../links/linkedNameRepairs';
import type { Draft } from './drafts';
import type { EngineMode } from './engineModes';
import type { ModificationLog } from './modificationLog';
import type { LastingChange, Step } from './steps';
import type * as Records from './storeRecords';
import type { WaitingEntry } from './waitingEntries';

/**
 * Everything that the store holds of the open model. It begins anew when another model takes its place.
 * A field that names a network, a node or a case belongs here; what stays with the page is in `startState`.
 */
export function modelState(model: Model) {
  return {
    model,
    /** Another object whenever a model is put in the place of the open one: a copy of a file has the same id. */
    opening: { id: newUuid() },
    saveTarget: null as Records.SaveTarget | null,
    /** The model has changes that are not saved. */
    dirty: false,
    /** What was typed and is not in the model yet. */
    drafts: [] as Draft[],
    /** The same for what a running calculation keeps out of it. */
    waitingEntries: [] as WaitingEntry[],
    /** Names in expressions that were put right when the model was opened. */
    openRepairs: [] as LinkedNameRepair[],
    /** Runs that wait to be written into the model's run history. */
    pendingRuns: [] as RunRecord[],
    /** By data-table id. */
    dataLinkStates: {} as Record<string, Records.DataLinkState>,
    /** The data table that a new learning analysis starts with. */
    dataSeed: null as string | null,
    seedForAnalysis: false,
    /** What Undo brings back, the oldest first. */
    past: [] as Step[],
    /** What was undone, the next one to redo first. */
    future: [] as Step[],
    /** What was chosen without a step, the oldest first. */
    lasting: [] as readonly LastingChange[],
    modLog: {} as ModificationLog,

    activeNetworkId: model.networks[0]?.id ?? '',
    activeCaseId: model.dataSets[0]?.id ?? '',
    selectedNodeId: null as string | null,
    selectedNodeIds: [] as string[],
    selectedGroupId: null as string | null,
    /** Cards of the model map, when the user has chosen several there. */
    selectedCards: [] as string[],
    /** Nodes with an expression whose table form the user has not chosen yet. */
    pristineExprNodeIds: [] as string[],
    focusRequest: null as Records.FocusRequest | null,
    focusNetworkRequest: null as (Records.Request & { id: string; place?: boolean }) | null,
    focusNetworksRequest: null as (Records.Request & { ids: string[]; select?: boolean }) | null,
    selectRequest: null as (Records.Request & { ids: string[] }) | null,
    nptFormRequest: null as (Records.Request & { nodeId: string; form: string }) | null,
    elicitationFocus: null as Records.ElicitationFocus | null,

    analysePage: null as { networkId: string; tab: string } | null,
    /** The network whose analysis calculates as soon as it shows. */
    analyseRequest: null as string | null,
    openAnalysisId: null as string | null,
    pendingAnalysisView: null as string | null,
    analysisWindows: [] as Records.AnalysisWindow[],
    /** The network shown inside its analysis. */
    ownedNetworkShown: null as string | null,
    dataScopeGroupId: null as string | null,
    focusDataTableId: null as string | null,
    /** The cases shown side by side; none: the active case alone. */
    shownCaseIds: [] as string[],
    hiddenRows: { data: [] as string[], results: [] as string[] },
    /** Case ids. */
    hiddenCols: [] as string[],
    /** Node-group ids. */
    dataGroupsCollapsed: [] as string[],

    modelViewport: null as Viewport | null,
    /** By network id. */
    netViewports: {} as Record<string, Viewport>,
    /** Places of floating windows and cards, by section kind or card key. */
    cardPositions: {} as Record<string, Position>,
    pinnedCards: [] as Records.PinnedCard[],
    pinnedModelCards: [] as Records.PinnedModelCard[],
    expandedChartNodeId: null as string | null,
    showNodeTypes: model.view?.showNodeTypes ?? false,
    showExactMarkers: model.view?.showExactMarkers ?? true,
    showExpressions: model.view?.showExpressions ?? false,
    mapTrace: null as { edges: string[]; cards?: string[] } | null,
    highlight: null as Records.HighlightRequest | null,
    /** The node whose d-connection is shown. */
    dcFocus: null as string | null,
    dcReach: null as Records.ConnectedReach | null,
    needsCalcHighlight: false,

    /** The modal dialog that is open. */
    dialog: null as Records.Dialog | null,
    /** What the gallery was opened for last. What it offers can also be started by commands. */
    galleryMode: 'add' as 'add' | 'newModel',
    // Floating windows stand beside a dialog and beside one another, so each has a field of its own.
    notesTarget: null as Records.NotesTarget | null,
    diagnosticsDialogNetwork: null as string | null,
    routingDialogNetwork: null as string | null,
    /** The precision report of the model's last run. */
    accuracyRunOpen: false,
    /** What the window that learns from data edits, or starts with. */
    constructDialog: null as Records.ConstructDialog | null,
    /** Null: the active network. */
    settingsNetworkId: null as string | null,
    sharpenPreset: null as Record<string, unknown> | null,
    /** What a roll-up removed beside the networks. */
    rollUpRemoved: null as Record<string, unknown> | null,

    /** The particle engine is the model's default engine. */
    particle: modelDefaultEngine(model) === 'particle',
    calcError: null as string | null,
    calcErrorRestartable: false,
    calcWarnings: [] as string[],
    calcWarning: null as { level: string; message: string } | null,
    /** Case id → why its last calculation failed. */
    caseCalcErrors: {} as Record<string, string>,
    summaryWarning: null as string | null,
    refusedFinding: null as Records.RefusedFinding | null,
    lastCalcMs: null as number | null,
    engineCalcMs: {} as Partial<Record<EngineMode, number>>,
    lastCalcPhases: null as { engineMs: number; applyMs: number; refreshMs: number } | null,
    lastFullCalcMs: null as number | null,
    lastRunFailure: null as { at: number; reason: string } | null,
    lastAccuracyRun: null as Records.AccuracyRun | null,
    lastRunRequest: null as Records.RunRequest | null,

    remembered: NOTHING_REMEMBERED,
    /** By dynamic network id, as are the step and the view shown. */
    dbnResults: {} as Record<string, DbnResultEntry>,
    dbnStepIndex: {} as Record<string, number>,
    dbnView: {} as Record<string, string>,
  };
}

/** The state for a model that takes the place of another one: nothing that belongs to the old one stays. */
export function freshModelState(model: Model) {
  return { ...modelState(model), showWelcome: false };
}
