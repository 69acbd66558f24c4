import type { Model } from '../../../common/document/documentTypes';
import { RUN_CANCELLED, requestAnalysisRun } from '../../analyses/run/analysisRunRequests';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { isCalculationBusy } from '../../calculation/run/useCalculationBusy';
import { commandElement, glowCommand } from '../../commands/commandHighlight';
import { paletteCommands } from '../../commands/ribbon/commandSearch';
import { commandsNow } from '../../commands/useCommands';
import { isTextTarget } from '../../kit/blocks/editableTarget';
import { leaveField } from '../../kit/controls/leaveField';
import { functionsMeta } from '../../model/bridge/functionsCatalogue';
import { findFindingEntry } from '../../model/cases/observationIndex';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { automaticRunEnded, CALCULATION_RUNNING } from '../../model/modelEdits/replaceModel';
import { nodeOf, nodeTitle } from '../../model/networkEdits/editedNodes';
import { hasUnsavedWork } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId, usageModeOf } from '../../model/store/storeModelHelpers';
import type { Workspace } from '../../model/store/storeRecords';
import type { StoreState } from '../../model/store/storeState';
import { openNetwork } from '../../model/views/goToNetworks';
import { showWorkspace } from '../../model/views/workspaceViews';
import type { RibbonGroup } from '../../widgets/commands/command';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { messageField } from '../panel/messageFocus';
import { commandLocations } from '../tools/commandLocations';
import { applyEditBatch } from '../tools/editBatch';
import { USER_TYPES } from '../tools/navigateTool';
import type { CalculationAnswer, LocatedCommand, ToolContext, ToolResult, TurnHolder } from './toolTypes';

const store = useModelStore.getState;

const ALREADY_RUNNING = 'A calculation is already running.';

/** Notes the model as it is before a turn, or before the call of an AI app. */
export function beginTurn(): TurnHolder {
  const { model, opening, past } = store();
  return { start: { model, past, fresh: false }, opening, past, isShared: false };
}

/** What the tools of a turn do in the page. `stop` cancels a calculation or an analysis that one of them began. */
export function createToolContext(turn: TurnHolder, stop?: AbortSignal): ToolContext {
  const change = <Answer>(action: () => Answer) => changedByTools(turn, action);
  const openModel = () => (store().showWelcome ? undefined : store().model);
  return {
    commands: () => commandLocations(commandsNow()),
    otherModelOpened: () => otherModelOpened(turn),
    model: openModel,
    activeNetworkId: () => store().activeNetworkId || undefined,
    selectedNodeId: () => store().selectedNodeId ?? undefined,
    meta: () => functionsMeta() ?? undefined,
    activeCaseId: () => activeOrFirstCaseId(store().model, store().activeCaseId) || undefined,
    usageMode: modeNow,
    userTypes: isUserTyping,
    // It also shows a hidden node again.
    goToNode: (networkId, nodeId) => goTo(() => change(() => store().goToNode(networkId, nodeId))),
    goToNetwork: (networkId) =>
      goTo(() => (modeNow() === 'analyse' ? store().showOwnedNetwork(networkId) : openNetwork(networkId))),
    goToWorkspace: (view) =>
      goTo(() => (view === 'model' ? store().showModelView() : showWorkspace(view as Workspace))),
    pointAt,
    runCommand(id) {
      const command = commandsNow().find((each) => each.id === id);
      if (!command || command.enabled === false || isUserTyping()) return false;
      change(() => void command.run());
      return true;
    },
    setEvidence(networkId, nodeId, value) {
      const caseId = activeOrFirstCaseId(store().model, store().activeCaseId);
      change(() => store().setObservation(nodeId, value, caseId, networkId));
      const entries = findingOf(caseId, networkId, nodeId)?.entries;
      return entries?.length === 1 && entries[0].value === value;
    },
    clearEvidence(networkId, nodeId) {
      const caseId = activeOrFirstCaseId(store().model, store().activeCaseId);
      change(() => store().clearObservation(nodeId, caseId, networkId));
      return !findingOf(caseId, networkId, nodeId);
    },
    lastFullCalcMs: () => store().lastFullCalcMs ?? undefined,
    calculating: () => isCalculationBusy(store()),
    calculate: () => calculate(stop),
    runSensitivity: (networkId, nodeId) => runSensitivity(turn, networkId, nodeId, stop),
    applyEdits: (operations, networkId) =>
      change(() => applyEditBatch(operations, networkId, functionsMeta())),
    unsavedChanges() {
      leaveField();
      return hasUnsavedWork(store());
    },
    newModel: (name) => newModel(turn, name),
  };
}

/** Whether the user opened another model since the turn began, or since its last new model. */
export function otherModelOpened({ opening }: TurnHolder): boolean {
  return store().opening !== opening;
}

/**
 * Runs a change that belongs to the turn. Undo steps that came in between are the user's own, as is what he is typing:
 * he goes on with it where he was.
 */
function changedByTools<Answer>(turn: TurnHolder, action: () => Answer): Answer {
  leaveField();
  const before = store();
  const { model, past } = before;
  // What came before the first change, also without an undo step, such as results, is not to be taken back.
  if (turn.past === turn.start.past)
    turn.start = { model, past, fresh: turn.start.fresh && past === turn.past };
  else if (past !== turn.past) turn.isShared = true;
  const answer = action();
  turn.past = store().past;
  if (isUserTyping()) showAgain(before);
  return answer;
}

/** In another window he has left the field, and what he writes to the assistant changes with no page. */
export function isUserTyping(): boolean {
  const { document } = globalThis;
  const field = document?.activeElement;
  return isTextTarget(field) && field !== messageField.current && document.hasFocus();
}

/** Selection and page as they were, but for what has gone. */
function showAgain(before: StoreState) {
  const { workspace, activeNetworkId, selectedNodeId, selectedNodeIds, focusRequest, selectRequest } = before;
  const networkOf = ({ model }: StoreState) => networkById(model, activeNetworkId);
  const hasGone = (id: string | null) =>
    !!id && !!nodeOf(networkOf(before), id) && !nodeOf(networkOf(store()), id);
  useModelStore.setState({
    workspace,
    activeNetworkId,
    selectedNodeId: hasGone(selectedNodeId) ? null : selectedNodeId,
    selectedNodeIds: selectedNodeIds.filter((id) => !hasGone(id)),
    focusRequest,
    selectRequest,
  });
}

const modeNow = () => usageModeOf(store().usageMode, store().model);

/**
 * Opens a view, unless the user is typing. One that the working mode does not show is left again: then the answer is
 * false too.
 */
function goTo(open: () => void): boolean {
  if (isUserTyping()) return false;
  const before = store().workspace;
  open();
  const { workspace } = store();
  const hidden: Record<string, Workspace[]> = {
    use: ['elicitation'],
    analyse: ['network', 'model', 'elicitation'],
  };
  if (!hidden[modeNow()]?.includes(workspace)) return true;
  store().setWorkspace(before);
  return false;
}

/** Lets a view that was just opened be drawn. A minimised window may draw nothing, so it ends soon anyway. */
export function viewDrawn(): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, 100);
    const wait = (frames: number) => {
      if (!frames) resolve();
      else if (typeof requestAnimationFrame === 'function') requestAnimationFrame(() => wait(frames - 1));
    };
    wait(3);
  });
}

async function pointAt({
  id,
  viaId,
  label,
  group,
  enabled,
}: LocatedCommand): Promise<{ shown: boolean; text: string }> {
  // The command search would take his keyboard.
  if (isUserTyping()) return { shown: false, text: USER_TYPES };
  const { showWelcome, setFileBackstageOpen, shell } = store();
  if (showWelcome)
    return {
      shown: false,
      text: 'The start screen is open, where these commands are not offered. Open or start a model first.',
    };
  if (group === 'File') {
    setFileBackstageOpen(true);
    return { shown: true, text: 'opened File (Home)' };
  }
  if (modeNow() === 'use')
    return {
      shown: false,
      text: 'The model is open for use only, where these commands are not offered. The user can switch to Build at the top.',
    };
  if (modeNow() === 'analyse' && !enabled)
    return {
      shown: false,
      text: `The model is shown as a data analysis, where "${label}" is not available. The user can switch to Build at the top.`,
    };
  const { showRibbonTab, openPaletteOn } = useCommandRequests.getState();
  if (shell === 'ribbon') {
    showRibbonTab(group as RibbonGroup);
    await viewDrawn();
    const button = commandElement(viaId ?? id);
    // A narrow ribbon hides whole sections.
    if (button?.checkVisibility() && glowCommand(button))
      return { shown: true, text: `opened the ${group} tab and highlighted "${label}"` };
  }
  if (!paletteCommands(commandsNow(), label).some((each) => each.label === label))
    return shell === 'ribbon'
      ? { shown: true, text: `opened the ${group} tab, where "${label}" is behind the button "More"` }
      : {
          shown: false,
          text: `"${label}" is only in the ribbon, which is hidden now. The command "Ribbon shell" of the command search (Ctrl+K) shows it.`,
        };
  openPaletteOn(label);
  return { shown: true, text: `opened the command search on "${label}"` };
}

function findingOf(caseId: string, networkId: string, nodeId: string) {
  return findFindingEntry(caseById(store().model, caseId)?.observations, networkId, nodeId);
}

async function calculate(stop?: AbortSignal): Promise<CalculationAnswer> {
  leaveField();
  if (isCalculationBusy(store()) || !(await automaticRunEnded()))
    return { ok: false, error: ALREADY_RUNNING };
  store().setCalcError(null);
  const cancel = () => void (stop?.aborted && store().calcCancel?.());
  stop?.addEventListener('abort', cancel);
  // What is stopped while it is being prepared can be cancelled only once it runs.
  const leave = useModelStore.subscribe(cancel);
  const outcome = await calculateCommand().finally(() => {
    leave();
    stop?.removeEventListener('abort', cancel);
  });
  const { calcError, caseCalcErrors } = store();
  const error = calcError || OUTCOME_ERRORS[outcome] || failedCasesText(Object.keys(caseCalcErrors).length);
  return error ? { ok: false, error } : { ok: true };
}

const OUTCOME_ERRORS: Record<Awaited<ReturnType<typeof calculateCommand>>, string> = {
  ok: '',
  nothing: '',
  busy: ALREADY_RUNNING,
  failed: 'The calculation failed.',
  cancelled: 'The calculation was cancelled, so nothing was calculated.',
  discarded: 'The model was changed meanwhile, so the results were thrown away. Calculate again.',
};

function failedCasesText(count: number) {
  return count && `${count} case${count === 1 ? '' : 's'} failed to calculate; the app shows why.`;
}

async function runSensitivity(
  turn: TurnHolder,
  networkId: string,
  nodeId: string,
  stop?: AbortSignal,
): Promise<ToolResult> {
  const { model, activeCaseId, addAnalysis, openAnalysis } = store();
  const title = `Sensitivity of ${nodeTitle(networkById(model, networkId), nodeId)}`;
  const refused = { ok: false, title, error: ALREADY_RUNNING };
  // The analysis runs on a page of its own.
  if (isUserTyping()) return { ...refused, error: USER_TYPES };
  if (!(await automaticRunEnded())) return refused;
  if (stop?.aborted) return { ok: false, title, error: RUN_CANCELLED };
  const id = changedByTools(turn, () =>
    addAnalysis({
      kind: 'sensitivity',
      title,
      scope: {
        networkId,
        dataSetId: activeOrFirstCaseId(model, activeCaseId),
        targetNode: nodeId,
      },
      settings: { targetNode: nodeId, targetNetwork: networkId },
    }),
  );
  if (!id) return refused;
  openAnalysis(id);
  // What the page stores of the analysis meanwhile belongs to the turn too.
  const leave = useModelStore.subscribe(({ model: changed, past }, before) => {
    if (past !== before.past && turn.past === before.past && isSameWork(before.model, changed))
      turn.past = past;
  });
  const answer = await requestAnalysisRun(id, stop).finally(leave);
  return { ...answer, title };
}

/** Whether nothing but results and analyses differs. */
function isSameWork(before: Model, { networks, links, dataSets }: Model) {
  return (
    networks === before.networks &&
    links === before.links &&
    dataSets.length === before.dataSets.length &&
    dataSets.every(({ observations }, i) => observations === before.dataSets[i].observations)
  );
}

async function newModel(
  turn: TurnHolder,
  wanted: string,
): Promise<{ id: string; name: string } | { error: string }> {
  if (!(await automaticRunEnded()) || !store().newModel())
    return { error: `${CALCULATION_RUNNING.title}. Tell the user to wait for it to end, or to cancel it.` };
  Object.assign(turn, beginTurn());
  turn.start = { ...turn.start, fresh: true };
  const id = store().activeNetworkId;
  const name = wanted.trim();
  if (name) changedByTools(turn, () => store().renameNetwork(id, name));
  useModelStore.setState({ dirty: true });
  return { id, name: networkById(store().model, id)?.name || name };
}
