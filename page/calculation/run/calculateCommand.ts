/*
 * Turns a request to calculate into runs of the engine and records how they ended. A command takes
 * the lock, gets its checks ready, refuses a model with problems, and plans stages; these go to
 * the engine as one calculation where it can take them so, and otherwise one after another. With
 * no stages, the request goes to runCalculation as it is. Figures, errors, notes and history go
 * through the store, which is read afresh after each wait because it may have changed. The runs of
 * one command share an action label, by which their times and precision are gathered at the end.
 */
import { particleCountOf } from '../../../common/document/particleSettings';
import type { RunRecord } from '../../../common/document/resultTypes';
import { runStages, type StageOutcome, type StageRunResult, waitingText } from '../../engine/calcRunner';
import { currentEngineBuild } from '../../engine/client/modelToken';
import { coreRunsDbns, dbnsOfStages, lastDbnPath, noteDbnPath } from '../../engine/dynamicRun/coreDbnRun';
import { precisionRunSummary } from '../../engine/figures/precisionLadder';
import { planNow } from '../../engine/planNow';
import { calculationRefusal, problemRefusal } from '../../engine/planning/calculationRefusal';
import { networksOfStage, type PlanStage } from '../../engine/planning/planStages';
import { sumOf, withRunAction } from '../../engine/records/runRecords';
import { runKindLabel } from '../../engine/records/runRecordTexts';
import { engineCaps, engineCapsNow } from '../../engine/routes/engineCaps';
import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { canBePlanned } from '../../model/basis/canBePlanned';
import { functionsMeta } from '../../model/bridge/functionsCatalogue';
import { networkById } from '../../model/document/modelLookUps';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { withCalculationLock } from './calculationLock';
import { isFullScopeRequest, prepareCheck } from './calculationScope';
import { type StageProgress, stageDurationsFor, stageKey, workSignature } from './calculationStages';
import {
  type DynamicSummary,
  dynamicNetworksOf,
  dynamicPrecision,
  dynamicSummary,
  noteStandIns,
  runDynamicStage,
} from './dynamicStages';
import { failureReasonWords } from './engineErrors';
import { runAsPlanned } from './plannedStage';
import { refusalOf, runCalculation, tellCalculated } from './runCalculation';
import type { RunOutcome } from './runOutcome';
import { stageWhat } from './stageTexts';
import { precisionStopText, SHORT_STOP_KINDS } from './stopReasonTexts';

/** The Calculate command, for a view; always the same function. */
export function useCalculate(): typeof calculateCommand {
  return calculateCommand;
}

/**
 * Calculates what the open model needs. Whatever happens ends in the store; the answer says how. "busy": another
 * calculation ran, and nothing was done.
 */
export function calculateCommand(request: RunRequest = {}): Promise<RunOutcome | 'busy'> {
  // The lock is outermost, so a request that is turned away opens no action and leaves no trace in
  // the history.
  return withCalculationLock(
    () => withRunAction(runKindLabel(request), (action) => runCommand(request, action)),
    request,
  );
}

async function runCommand(request: RunRequest, action: string): Promise<RunOutcome> {
  const startedAt = Date.now();
  const { refine, sharpen, maxParticles, takeOffered, takeOffers, auto, only } = request;
  const { setLastRunRequest } = useModelStore.getState();
  // A request that takes up an offer leaves the remembered one as it was. A plain request stores
  // an empty object, which clears what an earlier run to precision had left.
  if (!takeOffered && !takeOffers?.length)
    setLastRunRequest({
      ...(refine && { refine }),
      ...(sharpen && { sharpen }),
      ...(maxParticles && { maxParticles }),
    });
  // What follows a change of the model needs no news of the engine, and must not wait for them.
  dismissNote('calc-waiting');
  // An automatic run skips the wait only once the engine build and the function list are known;
  // the first one still has to fetch them.
  if (!auto || !currentEngineBuild() || !functionsMeta()) await Promise.all([engineCaps(), prepareCheck()]);
  // Read after the wait, so that the check is made on the model as it is now.
  const { model, setCalcError, setLastRunFailure } = useModelStore.getState();
  const refusal = problemRefusal(model, only);
  if (refusal) {
    setCalcError(refusal);
    setLastRunFailure({ at: startedAt, reason: failureReasonWords('failed', refusal) });
    return 'failed';
  }
  const { stages } = planNow({ all: isFullScopeRequest(request), targets: only, auto });
  let dynamic: DynamicSummary | null = null;
  let outcome: RunOutcome = 'ok';
  if (!stages.length) outcome = await runCalculation(request);
  else {
    // Null from runInOne means that the stages are still to be done, so they run in sequence. A
    // run that stopped is not null and is not repeated.
    const end = (await runInOne(stages, request)) ?? (await runSequence(stages, request));
    if (end.stopped) outcome = end.stopped.outcome;
    dynamic = dynamicSummary(stages, request);
    tellOutcome(end, request, { startedAt, action, dynamic });
    if (lastDbnPath().path !== 'core' && dynamicNetworksOf(stages).length) await noteStandIns();
  }
  // A run limited to some networks says nothing about the rest, so older failures stay.
  if (!only && (outcome === 'ok' || outcome === 'nothing')) forgetFailures();
  if (refine || sharpen)
    notePrecision(request, action, { wasStaged: !!stages.length, shortDynamic: dynamic?.short });
  foldTimes(action);
  return outcome;
}

/** Nothing lacks its figures any more, also where an undo brought them back: what failed before is over. */
function forgetFailures() {
  const { model, calcError, caseCalcErrors, setCalcError, applyCaseCalcOutcome } = useModelStore.getState();
  // Both are written only when there is something to clear, which spares the store a change after
  // each command.
  if (calcError) setCalcError(null);
  if (Object.keys(caseCalcErrors).length)
    applyCaseCalcOutcome(
      model.dataSets.map(({ id }) => id),
      {},
    );
}

/** Plans that the engine calculates only one stage after another. */
const refusedPlans = new Set<string>();

/** Has the engine calculate all stages in one calculation; null when they have to run one after another. */
async function runInOne(stages: PlanStage[], request: RunRequest): Promise<StageRunResult | null> {
  const { model, particle } = useModelStore.getState();
  // Stages may share networks; the set sends each of them once.
  const networkIds = [...new Set(stages.flatMap(networksOfStage))];
  const dbnPrecision = dynamicPrecision(request);
  // The build of the engine is part of the key, so a different build is offered a refused plan
  // again. So are the stages themselves: a changed plan counts as new.
  const plan = JSON.stringify([currentEngineBuild(), model.id, stages, !!dbnPrecision]);
  // Any one of these sends the plan the long way. The checks are made here without reporting,
  // because the stages make them again for their own networks.
  if (
    !coreRunsDbns(model, stages, { caps: engineCapsNow() }) ||
    refusedPlans.has(plan) ||
    // What stands against a network is told with its own stage, and leaves the others their figures.
    calculationRefusal(model, networkIds) ||
    refusalOf(model, particle, request.only) ||
    !dynamicNetworksOf(stages).every((id) => canBePlanned(model, networkById(model, id)!))
  ) {
    noteDbnPath(stages.some(({ kind }) => kind !== 'cases') ? 'vedodive' : 'none');
    return null;
  }
  // A stage without a list stands for all cases, so one such stage widens the joint run to the
  // whole model.
  const all = model.dataSets.map(({ id }) => id);
  const caseIds = [...new Set(stages.flatMap((stage) => stage.caseIds ?? all))];
  const coreDbn = dbnsOfStages(stages);
  noteDbnPath('core');
  const whole = { ...request, coreDbn, dbnPrecision };
  const end = await runSequence([{ kind: 'cases', networkIds, caseIds }], whole);
  // Read only after the run, since it is then known whether the engine fell back. If it did, its
  // answer is not used, the plan is remembered, and null lets the caller run the stages singly.
  const [refusal] = lastDbnPath().fallbacks;
  if (!refusal) return end;
  refusedPlans.add(plan);
  notify({
    id: 'dbn-core-plan',
    intent: 'info',
    timeout: 8000,
    logOnly: true,
    title: 'Dynamic networks calculated step by step',
    body: `${refusal} They were calculated one by one, as before.`,
  });
  return null;
}

/** Runs the stages one after another, showing which one runs. */
async function runSequence(stages: PlanStage[], request: RunRequest): Promise<StageRunResult> {
  const { model } = useModelStore.getState();
  // The map is filled below and also handed to the progress display, which can set the present
  // stage against its last time. The work signature keeps times of different particle counts or
  // precision requests apart.
  const lastMs = stageDurationsFor(model.id);
  const work = workSignature({ ...request, count: particleCountOf(model.settings?.particle) });
  const seqStartedAt = performance.now();
  try {
    return await runStages(stages, async (stage) => {
      const startedAt = performance.now();
      // Counted from 1 for display. indexOf compares by identity, so the stage passed in has to be
      // the very object from the list.
      const calcStage: StageProgress = {
        index: stages.indexOf(stage) + 1,
        total: stages.length,
        what: stageWhat(stage, networkName),
        startedAt,
        seqStartedAt,
        stages,
        lastMs,
        work,
      };
      useModelStore.setState({ calcSequence: true, calcStage });
      const outcome = await runAsPlanned(model, stage, () => runStage(stage, request));
      // Only a finished stage is timed; one that was cancelled or failed early would make the next
      // look shorter than it is.
      if (outcome === 'ok') lastMs.set(stageKey(stage, work), performance.now() - startedAt);
      return outcome;
    });
  } finally {
    // Also reached when a stage throws, so the display can't stay locked on a stage that is over.
    useModelStore.setState({ calcSequence: false, calcStage: null });
  }
}

async function runStage(stage: PlanStage, request: RunRequest): Promise<StageOutcome> {
  if (stage.kind !== 'cases') return runDynamicStage(stage, request);
  const { networkIds, caseIds } = stage;
  const outcome = await runCalculation({ ...request, stage: { networkIds, caseIds } }, true);
  // A stage with nothing left to do is no reason to stop the ones after it.
  return outcome === 'nothing' ? 'ok' : outcome;
}

function networkName(id: string) {
  // An empty name falls back to the id too, so a message has something to show.
  return networkById(useModelStore.getState().model, id)?.name || id;
}

interface Command {
  startedAt: number;
  action: string;
  dynamic: DynamicSummary | null;
}

function tellOutcome(
  end: StageRunResult,
  { auto, refine, sharpen }: RunRequest,
  { startedAt, action, dynamic }: Command,
) {
  const { calcError, setLastRunFailure, lastAccuracyRun, setLastAccuracyRun, setAccuracyRunOpen } =
    useModelStore.getState();
  if (end.stopped) {
    const { outcome } = end.stopped;
    // A dropped answer is explained by the change of the model, not by calcError, which may be
    // empty or about something else.
    const why = outcome === 'discarded' ? MODEL_CHANGED_MEANWHILE : calcError;
    setLastRunFailure({ at: startedAt, reason: failureReasonWords(outcome, why) });
    const waiting = waitingText(end, networkName);
    // A run that started by itself speaks up only when it failed; being dropped or cancelled is
    // ordinary for it.
    if (waiting && !(auto && outcome !== 'failed'))
      notify({ id: 'calc-waiting', intent: 'warning', timeout: 0, title: 'Not calculated', body: waiting });
    return;
  }
  setLastRunFailure(null);
  // Taken from the records of the runs, not from startedAt, so time spent on preparation is not
  // counted.
  const elapsedMs = totalMs(recordsOf(action));
  const isPlain = !refine && !sharpen && !auto;
  // tellCalculated is called only for a plain request, and its answer says whether it spoke. If it
  // did, the dynamic networks are already in its text and need no second note.
  const isTold = isPlain && tellCalculated(elapsedMs, dynamic ? ` · ${dynamic.counted}` : '');
  if (dynamic && !auto && !isTold)
    notify({
      id: 'dbn-run',
      source: 'Dynamic networks',
      intent: dynamic.short ? 'warning' : 'success',
      timeout: 8000,
      // The cards show that it is done.
      logOnly: !dynamic.short,
      title: dynamic.text,
    });
  if ((refine || sharpen) && lastAccuracyRun) {
    // With no recorded time the earlier value stays, instead of a 0 that would read as an instant
    // run.
    if (elapsedMs) setLastAccuracyRun({ ...lastAccuracyRun, elapsedMs });
    setAccuracyRunOpen(true);
  }
}

/** Writes into the run history what a run to precision reached, and logs why it stopped. */
function notePrecision(
  request: RunRequest,
  action: string,
  { wasStaged, shortDynamic }: { wasStaged: boolean; shortDynamic?: number },
) {
  const { model, lastRunFailure, annotateRunAction } = useModelStore.getState();
  // Relies on tellOutcome having set or cleared the failure before. Without stages no run took
  // place here, so that does not count as completed either.
  const completed = wasStaged && !lastRunFailure;
  const precision = precisionRunSummary(model, request, completed);
  if (precision) annotateRunAction(action, { precision });
  // The first case that has a reason speaks for the run. If the run was not completed this is
  // false, and the reason of an older run is not told again.
  const reason = completed && model.dataSets.find(({ runStopReason }) => runStopReason)?.runStopReason;
  if (!reason) return;
  notify({
    id: 'precision-stop',
    source: 'Run to precision',
    intent: shortDynamic || SHORT_STOP_KINDS.has(reason.kind) ? 'warning' : 'info',
    timeout: 0,
    logOnly: true,
    title: precisionStopText(model, reason, undefined, shortDynamic),
  });
}

/** A command in several runs took as long as all of them. */
function foldTimes(action: string) {
  // Two runs of 300 and 500 ms become 800. A single run needs no sum, and with no records the last
  // time stays.
  const records = recordsOf(action);
  if (records.length > 1) useModelStore.getState().setLastCalcMs(totalMs(records));
}

function recordsOf(action: string): RunRecord[] {
  // Runs that are still pending are not in the model's history yet, so both lists are searched for
  // the action.
  const { model, pendingRuns } = useModelStore.getState();
  return [...(model.runHistory ?? []), ...pendingRuns].filter((record) => record.action === action);
}

function totalMs(records: readonly RunRecord[]) {
  return sumOf(records.map(({ ms }) => ms ?? 0)) ?? 0;
}
