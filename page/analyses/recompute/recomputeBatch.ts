/*
 * Recomputes analyses in groups that share a case and an engine, so that one case calculation can
 * serve a whole group. recomputeStaleAnalyses picks the outdated analyses of the open model, first
 * calculates learned networks they read that lack results, then hands the list to
 * recomputeAnalyses with callbacks that calculate, store and report. recomputeAnalyses reaches the
 * store through those callbacks, so another caller can supply its own. Progress lives in the
 * store's `recompute` field, which also marks a run as under way. Cancelling ends the loops early
 * and keeps what was stored by then.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network } from '../../../common/document/documentTypes';
import { engineTitle } from '../../../common/document/engineChoice';
import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';
import {
  analysedNetworks,
  calculableNetworks,
  calculateWhatIsShared,
} from '../../calculation/run/calculateForAnalysis';
import { calculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { applyResults } from '../../engine/client/applyResults';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { learningNetworks, networkUncalculated } from '../../engine/constructs/learningNetworks';
import { calculationRefusal } from '../../engine/planning/calculationRefusal';
import { stripErrorPrefix } from '../../kit/charts/chartText';
import { hasSameBasis } from '../../model/basis/basis';
import { caseCalcStatus } from '../../model/cases/caseCalcStatus';
import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { caseById } from '../../model/document/modelLookUps';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { analysisCaseId, analysisNeedsRecompute, networksInScope } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import type { RecomputeProgress } from '../../model/store/storeRecords';
import type { Recomputed } from '../catalogue/analysisDefinition';
import { particleTrouble } from '../particles/particleReadiness';
import { isRecomputableKind, recomputeAnalysis } from './recomputeAnalysis';
import { beginRecomputeAll, cancelRecomputeAll } from './recomputeCancel';
import { readsResults, recomputeCases, recomputeEngine, recomputeGroups } from './recomputeRules';
import { storeRecomputed } from './storeRecomputed';

interface RecomputeOptions extends AnalysisRun {
  /** Calculates cases, all when none is named, and answers the model with their results: at least of what is read. */
  calculate(model: Model, caseIds: string[], engine: AnalysisEngine, read: string[]): Promise<Model>;
  /** Answers false when the analysis did not take the result. */
  setResult(analysis: Analysis, result: Recomputed): Promise<boolean>;
  onProgress(progress: RecomputeProgress): void;
  /**
   * Can be true while `signal` is not aborted: the refresh of a learned network combines the
   * signal with its caller's own check.
   */
  isCancelled(): boolean;
}

const NOT_TAKEN = 'It was changed, locked or deleted meanwhile, so nothing was stored.';

/** Computes analyses anew, one after another. One that fails keeps its old result, and the others go on. */
export async function recomputeAnalyses(
  model: Model,
  analyses: readonly Analysis[],
  { signal, calcId, calculate, setResult, onProgress, isCancelled }: RecomputeOptions,
): Promise<RecomputeProgress> {
  const progress: RecomputeProgress = { done: 0, total: analyses.length, ok: 0, failed: [] };
  // Hands out a copy of `failed`, because the array here goes on being pushed to while earlier
  // snapshots may be held in the store. `step` adds passing fields such as `current`, which are
  // not kept in `progress`.
  const tell = (step: Partial<RecomputeProgress> = {}) =>
    onProgress({ ...progress, failed: [...progress.failed], ...step });
  // Records the failure without counting it as done; each place that calls it raises `done`
  // itself. `needsParticles` is set only when true, and the refresh of a learned network uses it
  // to pick what to retry after a calculation.
  const fail = ({ id, title }: Analysis, reason: string, needsParticles = false) =>
    progress.failed.push({ id, title, reason, ...(needsParticles && { needsParticles }) });
  tell();
  for (const whole of recomputeGroups(analyses)) {
    if (isCancelled()) break;
    // The first member can speak for the group, since the engine is part of the key that
    // recomputeGroups groups by.
    const engine = recomputeEngine(whole[0]);
    // Asked for each analysis by itself, so that one whose networks are refused does not take the
    // rest of its group down. An analysis that needs no calculation is not refused here.
    const group = whole.filter((analysis) => {
      const refusal =
        casesToCalculate(model, [analysis]) &&
        calculationRefusal(model, networksRead(model, [analysis]), engineNameOf(engine));
      if (refusal) fail(analysis, refusal);
      return !refusal;
    });
    // Refused analyses count as done: with 3 in the group and 1 refused, `done` rises by 1 here
    // and by the other 2 later.
    progress.done += whole.length - group.length;
    if (!group.length) continue;
    // Starts from the given model again for each group, so results calculated for one group are
    // not carried into the next.
    let calculated = model;
    try {
      const caseIds = casesToCalculate(model, group);
      // An empty list is truthy and still calculates, then for all cases; only undefined skips the
      // calculation.
      if (caseIds) {
        const shown = analysisCaseId(group[0]) || 'case';
        const current = `Calculating ${shown} (${engineTitle(engine)})…`;
        tell({ calculating: true, current });
        calculated = await calculate(model, caseIds, engine, networksRead(model, group));
      }
    } catch (error) {
      // A cancelled calculation is no failure, so the group is left out of `failed` and `done`.
      if (signal.aborted) break;
      // The group shares the calculation, so its failure is recorded for every member, and the
      // loop moves on to the next group.
      for (const analysis of group) fail(analysis, `case calculation failed: ${wordsOf(error)}`);
      progress.done += group.length;
      tell({ calculating: false });
      continue;
    }
    // Some calculate networks of their own, after which the engine no longer holds what the others read.
    const readersFirst = group.toSorted((a, b) => Number(readsResults(b)) - Number(readsResults(a)));
    for (const analysis of readersFirst) {
      // Leaves the inner loop only; the same check at the head of the outer loop then ends the
      // run.
      if (isCancelled()) break;
      tell({ calculating: false, current: analysis.title });
      try {
        const result = await recomputeAnalysis({ model: calculated, signal, calcId }, analysis);
        // A result that arrives after cancelling is dropped before it can be stored.
        if (signal.aborted) break;
        if (await setResult(analysis, result)) progress.ok++;
        else fail(analysis, NOT_TAKEN);
      } catch (error) {
        if (signal.aborted || isCancelled()) break;
        fail(analysis, wordsOf(error), !!particleTrouble(error));
      }
      progress.done++;
      tell({ calculating: false });
    }
  }
  tell({ calculating: false });
  return progress;
}

function networksRead(model: Model, analyses: readonly Analysis[]): string[] {
  // Two analyses may cover the same network, so each id is kept once.
  return [...new Set(analyses.flatMap(({ scope }) => networksInScope(model, scope).map(({ id }) => id)))];
}

const engineNameOf = (engine: AnalysisEngine) => (engine === 'tpx' ? 'particle' : 'dd');

/**
 * The cases that a group reads from a calculation; undefined when it needs none. The engine holds only the
 * particles of its last calculation, while discretised results lie in the model.
 */
function casesToCalculate(model: Model, group: readonly Analysis[]): string[] | undefined {
  const readers = group.filter(readsResults);
  const caseIds = [...new Set(readers.flatMap((analysis) => recomputeCases(model, analysis)))];
  // Particle readers have their cases calculated even if results exist. Without readers there is
  // nothing to calculate; with readers but no case found, the empty list stands for all cases.
  if (recomputeEngine(group[0]) === 'tpx') return readers.length ? caseIds : undefined;
  const isReady = (id: string) => {
    const each = caseById(model, id);
    // Results from the particle engine do not serve a discretised reader, so such a case counts as
    // missing even when its status is calculated.
    return caseCalcStatus(model, each, {}) === 'calculated' && each?.engine !== 'particle';
  };
  // With cases A and B where only A is ready, the answer is ['B']; with both ready it is undefined
  // and the model is used as it is.
  const missing = caseIds.filter((id) => !isReady(id));
  return missing.length ? missing : undefined;
}

function wordsOf(error: unknown) {
  return stripErrorPrefix(error instanceof Error ? error.message : String(error));
}

/** The analyses that are out of date and can be computed anew without their pages. */
export function staleAnalyses(model: Model): Analysis[] {
  return (model.analyses ?? []).filter(
    (analysis) => isRecomputableKind(analysis.kind) && analysisNeedsRecompute(model, analysis),
  );
}

/** Computes the analyses that are out of date anew, of those named or of all, and tells how it went. */
export async function recomputeStaleAnalyses(ids?: readonly string[]): Promise<void> {
  if (!(await linkedFilesRead())) return;
  // Read after the wait above, so the run starts from the model as it is then.
  const { model: asked, recompute, showNotice } = useModelStore.getState();
  // One run at a time. No await lies between this check and the first onProgress below, so a
  // second call cannot slip in between.
  if (recompute || refusedWhileCalculating()) return;
  // Without `ids` all stale analyses are taken; an empty list takes none.
  const stale = staleAnalyses(asked).filter(({ id }) => !ids || ids.includes(id));
  if (!stale.length) return;
  const onProgress = (progress: RecomputeProgress) => useModelStore.setState({ recompute: progress });
  const run = beginRecomputeAll();
  const { signal } = run;
  // Nothing of it may reach another model.
  const unsubscribe = useModelStore.subscribe(({ model }) => {
    if (model.id !== asked.id && !signal.aborted) cancelRecomputeAll();
  });
  try {
    // Inside the try, so that a failure from here on still ends the subscription and clears
    // `recompute`.
    const waiting = learnedWithoutResults(asked, stale);
    const current = `Calculating ${waiting.map(({ name }) => name).join(', ')}…`;
    const calculating = waiting.length > 0;
    onProgress({
      done: 0,
      total: stale.length,
      ok: 0,
      failed: [],
      ...(calculating && { calculating, current }),
    });
    const learned = calculating ? await calculateLearned(waiting, signal) : [];
    // Read again, because calculating the learned networks may have changed the open model.
    // storeRecomputed is given this model as the one the results come from.
    const { model } = useModelStore.getState();
    const end = await recomputeAnalyses(model, stale, {
      ...run,
      calculate: (given, ...rest) => calculate(run, given, ...rest),
      onProgress,
      isCancelled: () => signal.aborted,
      setResult: (analysis, result) => storeRecomputed(analysis, result, { from: model, signal }),
    });
    useModelStore.setState({ recompute: null });
    showNotice(...closingNotice(end, signal.aborted, learned));
  } finally {
    unsubscribe();
    // Needed on failure too: a `recompute` left in the store would turn away every later run.
    useModelStore.setState({ recompute: null });
  }
}

/**
 * Data that change leave the networks learned from them without results. These are data analyses themselves, and are
 * calculated with the analyses that are about them.
 */
function learnedWithoutResults(model: Model, stale: readonly Analysis[]): Network[] {
  const read = networksRead(model, stale);
  return learningNetworks(model)
    .map(({ network }) => network)
    .filter(({ id }) => read.includes(id) && networkUncalculated(model, id));
}

/** Answers the names of those that have results then. */
async function calculateLearned(waiting: readonly Network[], signal: AbortSignal): Promise<string[]> {
  // calculateWithAncestors is not given the signal, so aborting has to go through the store's own
  // cancel. It is looked up at the moment of the abort, when the calculation may have set it. The
  // listener is removed afterwards, or a later abort could stop a different calculation.
  const stop = () => useModelStore.getState().calcCancel?.();
  signal.addEventListener('abort', stop);
  await calculateWithAncestors(waiting.map(({ id }) => id)).finally(() =>
    signal.removeEventListener('abort', stop),
  );
  const { model: open } = useModelStore.getState();
  return waiting.filter(({ id }) => !networkUncalculated(open, id)).map(({ name }) => name);
}

/** The results stay out of the open model: only the analyses read them. */
async function calculate(
  run: AnalysisRun,
  given: Model,
  caseIds: string[],
  engine: AnalysisEngine,
  read: string[],
): Promise<Model> {
  await calculationEnded();
  const networkIds = calculableNetworks(given, read, engineNameOf(engine));
  await calculateWhatIsShared(networkIds);
  // The two waits above may outlast a cancel. The throw ends up in the catch of recomputeAnalyses,
  // which sees the aborted signal and breaks.
  throwIfCancelled(run.signal);
  const { model: open, setCalcProgress } = useModelStore.getState();
  // The open model may have changed during the waits. It is used while its basis still equals that
  // of the given model; otherwise the given one is calculated.
  const model = hasSameBasis(given, open) ? open : given;
  const label = `Calculating (${engineTitle(engine)})…`;
  // No named case means all, so the progress then counts every data set.
  const cases = caseIds.length || model.dataSets.length;
  try {
    const results = await calculatePerCase(model, {
      ...(engine === 'tpx' ? { particle: true } : { ownModel: true }),
      ...run,
      forAnalysis: true,
      source: 'Recompute analyses',
      ...(caseIds.length && { dataSetIds: caseIds }),
      ...analysedNetworks(model, networkIds),
      onProgress: (current, total, message) => setCalcProgress({ label, current, total, message, cases }),
    });
    return applyResults(model, results, { merge: true });
  } finally {
    // Runs after a failure or cancel as well, so no progress display is left standing.
    setCalcProgress(null);
  }
}

/** What is told of a run; `learned` are the networks that were calculated too. */
export function closingNotice(
  { ok, failed }: RecomputeProgress,
  cancelled = false,
  learned: readonly string[] = [],
): [title: string, body?: string] {
  // Zero failures and no cancel are falsy and drop out, while '0 recomputed' is a string and
  // stays. With 3 ok, 2 failed and a cancel, the title reads 'Analyses: 3 recomputed, 2 failed,
  // cancelled'.
  const counts = [`${ok} recomputed`, failed.length && `${failed.length} failed`, cancelled && 'cancelled'];
  const title = `Analyses: ${counts.filter(Boolean).join(', ')}`;
  const lines = [
    ...(learned.length ? [`Also calculated: ${learned.join(', ')}`] : []),
    ...(failed.length ? ['Could not recompute:'] : []),
    ...failed.map((each) => `• ${each.title} — ${each.reason}`),
  ];
  return lines.length ? [title, lines.join('\n')] : [title];
}
