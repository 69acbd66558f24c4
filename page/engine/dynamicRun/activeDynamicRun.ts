import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { networkById } from '../../model/document/modelLookUps';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { StageOutcome } from '../calcRunner';
import { beginRunResources, takeRunResources } from '../client/runResources';
import { foldRunResources, runActionField } from '../records/runRecords';
import { cancelDbnRun } from '../routes/dbnRoutes';
import { refusalWithNames } from './refusalNames';

// Dynamic networks are calculated one run at a time, apart from the calculation of ordinary networks.

export interface DbnRun {
  networkId: string;
  runId: string;
  controller: AbortController;
  cancelled: boolean;
  /** Whether the model still is what is calculated; asked after every edit. */
  isStillSo?(): boolean;
  /** It was not. */
  outdated?: boolean;
  /** The cases of a run per case. */
  caseIds?: string[];
}

/** The model is no longer the one that an answer was calculated for. */
export class ModelChangedError extends Error {
  constructor() {
    super(MODEL_CHANGED_MEANWHILE);
  }
}

let active: DbnRun | null = null;
let lastOutcome: StageOutcome = 'ok';

export function activeDbnRun(): DbnRun | null {
  return active;
}

/** How the last run ended, for who asked for it and learned only whether it succeeded. */
export function lastDynamicRunOutcome(): StageOutcome {
  return lastOutcome;
}

/** Before runs that are asked for together: how an earlier one ended says nothing of them. */
export function forgetDynamicRunOutcome(): void {
  lastOutcome = 'ok';
}

/** The user has cancelled, or the model has changed: nothing more is to be run. */
export function isDynamicRunOver(): boolean {
  return lastOutcome === 'cancelled' || lastOutcome === 'discarded';
}

/** Another calculation runs; a new one then does not start. */
export function isCalculationRunning(): boolean {
  const { calculating, dbnCalculating } = useModelStore.getState();
  return calculating || !!dbnCalculating;
}

/** The ids under which the engine knows the run: one for each case of a run per case. */
export function progressIdsOf({ runId, caseIds }: DbnRun): string[] {
  return caseIds?.map((caseId) => `${runId}:${caseId}`) ?? [runId];
}

/**
 * Marks the run while `work` lasts and writes it into the run history. Answers what `work` answers; a failure
 * goes to `onFailure`, and then the answer is false.
 */
export async function withDynamicRun(
  networkId: string,
  caseIds: string[] | undefined,
  work: (run: DbnRun) => Promise<boolean>,
  onFailure: (error: Error, outcome: Exclude<StageOutcome, 'ok'>) => void,
): Promise<boolean> {
  const random = Math.random().toString(36).slice(2, 8);
  const run: DbnRun = {
    networkId,
    runId: `dbn-${Date.now().toString(36)}-${random}`,
    controller: new AbortController(),
    cancelled: false,
    ...(caseIds && { caseIds }),
  };
  const { setDbnCalculating, setCalcError, refusedFinding } = useModelStore.getState();
  active = run;
  lastOutcome = 'ok';
  dismissNote(failureNote(networkId));
  // Problems that an earlier calculation was refused for are mended. A finding of another network may still be refused.
  if (!refusedFinding) setCalcError(null);
  setDbnCalculating(networkId);
  const started = performance.now();
  beginRunResources();
  const unwatch = useModelStore.subscribe((now, before) => {
    if (now.model !== before.model && !run.outdated && run.isStillSo?.() === false) {
      run.outdated = true;
      void endRun(run);
    }
  });
  try {
    const done = await work(run);
    if (done) recordDynamicRun(performance.now() - started);
    // What was cancelled may have come to an end all the same.
    else lastOutcome = run.cancelled ? 'cancelled' : 'failed';
    return done;
  } catch (caught) {
    const error = run.outdated && !run.cancelled ? new ModelChangedError() : (caught as Error);
    lastOutcome = run.cancelled ? 'cancelled' : error instanceof ModelChangedError ? 'discarded' : 'failed';
    onFailure(error, lastOutcome);
    return false;
  } finally {
    unwatch();
    takeRunResources();
    if (active === run) active = null;
    setDbnCalculating(null);
  }
}

/** Ends the run with an error once the user has cancelled it or the model has changed. */
export function throwIfRunCancelled({ cancelled, outdated }: DbnRun): void {
  if (cancelled) throw new Error('cancelled');
  if (outdated) throw new ModelChangedError();
}

export async function cancelDynamicNetwork(): Promise<void> {
  const run = active;
  // Between two runs there is none to end, but the next must not begin.
  if (!run) lastOutcome = 'cancelled';
  if (!run || run.cancelled) return;
  run.cancelled = true;
  await endRun(run);
}

async function endRun(run: DbnRun): Promise<void> {
  // The engine hears of it before the page stops listening.
  const told = progressIdsOf(run).map((id) => cancelDbnRun(id).catch(() => null));
  run.controller.abort();
  await Promise.all(told);
}

/** Writes a run into the model's history, with what the engine's answers said of their work. */
function recordDynamicRun(ms: number): void {
  const { queueRun, setLastCalcPhases } = useModelStore.getState();
  queueRun({
    at: new Date().toISOString(),
    source: 'Dynamic network',
    engine: 'particle',
    scope: 'some',
    networks: 1,
    cases: 1,
    ms: Math.round(ms),
    ...foldRunResources(takeRunResources()),
    ...runActionField(),
  });
  useModelStore.setState(({ engineCalcMs }) => ({
    lastCalcMs: ms,
    engineCalcMs: { ...engineCalcMs, tpx: ms },
  }));
  setLastCalcPhases({ engineMs: ms, applyMs: 0, refreshMs: 0 });
}

const failureNote = (networkId: string) => `dbn-error-${networkId}`;

/** What the user is told of a run that ended early. */
export function tellDynamicFailure(
  networkId: string,
  name: string,
  error: Error,
  outcome: Exclude<StageOutcome, 'ok'>,
): void {
  // The next one begins by itself.
  if (outcome !== 'failed' && useModelStore.getState().calcIsAuto) return;
  const id = failureNote(networkId);
  if (outcome === 'cancelled')
    notify({
      id,
      intent: 'info',
      timeout: 5000,
      title: `${name}: calculation cancelled`,
      body: 'The answers from its last calculation, if any, are kept.',
    });
  else {
    const network = networkById(useModelStore.getState().model, networkId);
    const body = refusalWithNames(error.message, network);
    notify({ id, intent: 'error', timeout: 0, title: `${name} was not calculated`, body });
  }
}
