import type { Model } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { applyResults, readDistributions } from '../../engine/client/applyResults';
import {
  type CalculateOptions,
  EngineObservationRefusedError,
  throwIfCancelled,
} from '../../engine/client/calculateStream';
import { heldToken } from '../../engine/client/modelToken';
import { beginRunResources, takeRunResources } from '../../engine/client/runResources';
import { adoptUnrolledAnswers } from '../../engine/dynamicRun/adoptUnrolledAnswers';
import { dataRefusal } from '../../engine/planning/calculationRefusal';
import { appendRunRecord } from '../../engine/records/runRecords';
import { addSmoothCurves } from '../../engine/results/addSmoothCurves';
import { reasonOf } from '../../engine/routes/routeClient';
import { hasSameBasis, MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { networkById } from '../../model/document/modelLookUps';
import { pageTurn } from '../../model/document/pageTurns';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { updateCurrentBounds } from '../../rules/entries/currentBounds';
import { attachPrecisionReports } from '../precision/precisionReport';
import { missingValueLines } from '../results/missingValues';
import { scaledTableLines } from '../results/scaledTableLines';
import type { CalculationScope } from './calculationScope';
import { cleanEngineError, diagnoseInconsistentCases, NO_STREAM_MESSAGE } from './engineErrors';
import { followCancel } from './followCancel';
import { isSizeUnknown, junctionTreeRefusal } from './junctionTreeCheck';
import {
  calcProgressThrottle,
  calcRunRecord,
  type RunOutcome,
  recordCalcTiming,
  recordCaseFailures,
  refusedFindingRecord,
} from './runOutcome';

export interface EngineRun extends CalculationScope {
  /** The open model. */
  model: Model;
  /** The same with other settings for this run alone. */
  sent?: Model;
  /** Networks on dynamic discretisation, whose size is judged first. */
  ddNetworks: string[];
  /** What the progress shows. */
  label: string;
  /** For the run history. */
  source?: string;
  /** Nobody waits for it. */
  auto?: boolean;
  /** Figures that were calculated earlier: the run history and the times don't tell of them. */
  isLoaded?: boolean;
  /** How its lines on the console begin. */
  log: string;
  /** Dynamic networks whose answers come with the results. */
  dynamic?: {
    networkIds: string[];
    /** The model with the results, and with those answers. */
    withAnswers(model: Model): Model;
    /** Takes an error after which there is another way: the user is not told. */
    takesRefusal(message: string): boolean;
  };
  calculate(options: CalculateOptions): Promise<CaseCalcResult[]>;
}

export interface EngineRunEnd {
  outcome: RunOutcome;
  /** The engine's part, and the time until the results were in the model. */
  engineMs: number;
  totalMs: number;
}

/**
 * One calculation from the moment at which the model is locked: asks the engine, shows progress, and puts the
 * answer into the cases. Every failure ends in the store.
 */
export async function runInEngine(run: EngineRun): Promise<EngineRunEnd> {
  const { model, sent = model, networkIds, label, log } = run;
  const { signal, calcId } = lockModel(run);
  const warnings: string[] = [];
  let progress: ReturnType<typeof calcProgressThrottle> | undefined;
  let started = performance.now();
  const end = (outcome: RunOutcome, engineMs = 0) => ({
    outcome,
    engineMs,
    totalMs: performance.now() - started,
  });
  try {
    const refusal =
      dataRefusal(networkIds) ??
      (isSizeUnknown(sent, run.ddNetworks) && (await junctionTreeRefusal(sent, run, signal)));
    throwIfCancelled(signal);
    if (refusal) {
      useModelStore.getState().setCalcError(refusal);
      unlockModel();
      return end('failed');
    }
    started = performance.now();
    const { particle, setCalcStartedAt, setCalcProgress } = useModelStore.getState();
    setCalcStartedAt(started);
    progress = calcProgressThrottle(setCalcProgress, {
      label,
      cases: run.caseIds.length,
      ...(networkIds && { networkIds }),
    });
    beginRunResources();
    const answers = await run.calculate({
      signal,
      calcId,
      particle,
      calculated: model,
      onProgress: progress.onProgress,
      onWarnings: (texts) => warnings.push(...texts),
    });
    throwIfCancelled(signal);
    if (run.isLoaded && !answers.length) {
      unlockModel();
      return end('nothing');
    }
    const engineMs = performance.now() - started;
    const results = await attachPrecisionReports(answers, heldToken());
    await readDistributions(results);
    throwIfCancelled(signal);
    const answered = await preparedAnswer(run, results);
    throwIfCancelled(signal);
    const outcome = applyAnswer(run, results, answered(), engineMs);
    const done = end(outcome, engineMs);
    if (!run.isLoaded) recordCalcTiming(engineMs, done.totalMs - engineMs);
    unlockModel(standingWarnings(networksIn(results), warnings));
    return done;
  } catch (error) {
    progress?.end();
    const outcome = signal.aborted ? 'cancelled' : await failureOf(error as Error, run, signal);
    if (outcome === 'cancelled') console.info(`${log} cancelled by user`);
    unlockModel();
    return end(outcome);
  } finally {
    progress?.end();
    takeRunResources();
  }
}

function lockModel({ auto = false }: EngineRun) {
  const calcId = newUuid();
  const controller = new AbortController();
  const calcCancel = () => {
    if (controller.signal.aborted) return;
    controller.abort();
    void followCancel(calcId);
    useModelStore.getState().notifyCalcCancelled();
  };
  // One change in place of four: every view that shows whether the model can be edited reads these.
  useModelStore.setState({ calculating: true, calcIsAuto: auto, calcCancel, calcWarning: null });
  return { signal: controller.signal, calcId };
}

/** Without warnings the earlier ones hold: so do the figures that they are about. */
function unlockModel(warnings?: string[]) {
  useModelStore.setState({ calculating: false, calcCancel: null, calcWarning: null, calcStartedAt: null });
  if (warnings) useModelStore.getState().setCalcWarnings([...new Set(warnings)]);
}

/** What the engine itself said last, and of which networks. */
let said: { modelId?: string; networks: string[]; texts: string[] } = { networks: [], texts: [] };

/** The warnings about all figures that are shown after a calculation of some networks. */
function standingWarnings(calculated: string[], texts: string[]): string[] {
  const { model } = useModelStore.getState();
  const shown = model.dataSets.flatMap(({ results }) => (results ? [{ results }] : []));
  const networks = networksIn(shown);
  const isOfOthers = ({ modelId, networks: earlier }: typeof said) =>
    modelId === model.id && earlier.some((id) => networks.includes(id) && !calculated.includes(id));
  if (texts.length || !isOfOthers(said)) said = { modelId: model.id, networks: calculated, texts };
  return [...said.texts, ...scaledTableLines(model, networks), ...missingValueLines(model, shown)];
}

/**
 * The model with the answer in it; nothing when what was calculated has changed meanwhile. Made in a turn before the one
 * in which the page draws the new figures: with many, each takes a while.
 */
async function preparedAnswer({ model, caseIds, dynamic }: EngineRun, results: CaseCalcResult[]) {
  // What stood for dynamic networks is none of the model's.
  const own = networksIn(results).filter((id) => networkById(model, id));
  const networkIds = [...own, ...(dynamic?.networkIds ?? [])];
  const withResults = (each: Model) => applyResults(each, results, { merge: true });
  const prepare = () => {
    const { model: open, activeCaseId } = useModelStore.getState();
    const isCurrent = hasSameBasis(model, open, { caseIds, networkIds });
    // Only then the results of what reads the dynamic networks count as current.
    const whole = () => (dynamic ? withResults(dynamic.withAnswers(withResults(open))) : withResults(open));
    const answered = isCurrent && updateCurrentBounds(whole(), activeCaseId);
    return { open, activeCaseId, answered };
  };
  const first = prepare();
  await pageTurn();
  return () => {
    const { model: open, activeCaseId } = useModelStore.getState();
    const isSame = open === first.open && activeCaseId === first.activeCaseId;
    return (isSame ? first : prepare()).answered;
  };
}

function applyAnswer(
  { caseIds, networkIds, source, auto, isLoaded }: EngineRun,
  results: CaseCalcResult[],
  answered: Model | false,
  ms: number,
): 'ok' | 'discarded' {
  const store = useModelStore.getState();
  store.setCalcError(null);
  store.applyCaseCalcOutcome(
    results.map(({ id }) => id),
    {},
  );
  if (!answered) {
    console.warn(
      '[calculate] model changed during calculation — discarded now-stale results; recalculate to apply',
    );
    if (!auto)
      notify({
        id: 'calc-discarded',
        intent: 'warning',
        timeout: 8000,
        title: 'Results not applied',
        body: MODEL_CHANGED_MEANWHILE,
      });
    return 'discarded';
  }
  const networks = networkIds?.length ?? null;
  const record = calcRunRecord(results, { ms, networks, cases: caseIds.length, source });
  store.setCalculating(false);
  store.setModel(isLoaded ? answered : appendRunRecord(answered, record));
  store.forgetOldFigures();
  store.pruneModLog();
  // It told of the results before these; a run to a precision notes itself again.
  store.setLastAccuracyRun(null);
  void smoothCurves();
  return 'ok';
}

export function networksIn(results: readonly Pick<CaseCalcResult, 'results'>[]): string[] {
  return [...new Set(results.flatMap((each) => each.results.flatMap(({ network }) => network ?? [])))];
}

/** Counts who smooths: each goes over all results, so the last one is enough. */
let smoothings = 0;

/** Their samples come later than the results, which need not wait for them: first for what is shown. */
export async function smoothCurves(): Promise<void> {
  const own = ++smoothings;
  const { id } = useModelStore.getState().model;
  const isWanted = () => own === smoothings && useModelStore.getState().model.id === id;
  await pageTurn();
  const { activeNetworkId, activeCaseId, shownCaseIds } = useModelStore.getState();
  const shown = [activeCaseId, ...shownCaseIds];
  await smoothResults(
    (caseId, { network }) => isWanted() && network === activeNetworkId && shown.includes(caseId),
  );
  await smoothResults(isWanted);
  if (isWanted()) adoptUnrolledAnswers();
}

async function smoothResults(isWanted: (caseId: string, result: NodeResult) => boolean): Promise<void> {
  const { model } = useModelStore.getState();
  const smooth = await addSmoothCurves(model, { isWanted });
  if (smooth === model) return;
  const curves = new Map(
    model.dataSets.flatMap(({ results }, i) =>
      results.map((result, k) => [result, smooth.dataSets[i].results[k]] as const),
    ),
  );
  await calculationEnded();
  // The model may have been edited meanwhile. Results that are still there get their curves.
  const { model: open, setModel } = useModelStore.getState();
  const dataSets = open.dataSets.map((each) => {
    const results = each.results.map((result) => curves.get(result) ?? result);
    return results.some((result, i) => result !== each.results[i]) ? { ...each, results } : each;
  });
  if (dataSets.some((each, i) => each !== open.dataSets[i])) setModel({ ...open, dataSets });
}

async function failureOf(error: Error, run: EngineRun, signal: AbortSignal): Promise<'failed' | 'cancelled'> {
  const { model, sent = model, caseIds, networkIds, log, dynamic } = run;
  if (dynamic?.takesRefusal(error.message)) return 'failed';
  const { setCalcError, setRefusedFinding } = useModelStore.getState();
  if (error instanceof EngineObservationRefusedError) {
    const { message, observation } = error;
    console.warn(`${log} a finding was refused:`, observation);
    setCalcError(message);
    setRefusedFinding(refusedFindingRecord(model, observation, message));
    const failing = observation.dataSet ? { [observation.dataSet]: message } : {};
    recordCaseFailures(message, caseIds, { failing });
    return 'failed';
  }
  if ((error as { unavailable?: boolean }).unavailable) {
    console.warn(`${log} stream unavailable — refusing to run without progress/cancel`);
    setCalcError(NO_STREAM_MESSAGE);
    recordCaseFailures(NO_STREAM_MESSAGE, caseIds);
    return 'failed';
  }
  console.error(`${log} failed`, error);
  const message = cleanEngineError(error);
  const reason = reasonOf(error);
  const diagnosis =
    reason === 'inconsistent_findings'
      ? await diagnoseInconsistentCases(sent, { caseIds, networkIds, message, signal }).catch(() => null)
      : null;
  if (signal.aborted) return 'cancelled';
  const told = diagnosis?.message ?? message;
  setCalcError(told);
  recordCaseFailures(told, caseIds, { failing: diagnosis?.failing, reason });
  return 'failed';
}
