import type { Model } from '../../common/document/documentTypes';
import { isDynamicNetwork } from '../../common/document/engineChoice';
import type { DbnResult } from '../../common/document/resultTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../common/routes/dynamicTypes';
import { dbnStepCount, normaliseDbnResult, resultOfPlan } from '../model/dynamic/dbnResult';
import { downstreamNetworks } from '../model/networks/networkOrder';
import { useModelStore } from '../model/store/modelStore';
import { caseById } from '../model/store/storeModelHelpers';
import { withOneWayHubNote } from './commonSources/sharedHubs';
import { dbnMarginalsHandover, singleStepOutputs, withoutRedundantPaths } from './dynamic/dbnHandover';
import { caseDbnStep, currentDbnStep, dbnStepKeyNow, RUN_AGAIN } from './dynamicRun/dynamicStepKeys';
import type { PlanStage } from './planning/planStages';
import type { EngineCaps } from './routes/engineCaps';

// An engine that can calculates the dynamic networks inside one ordinary calculation. Their answers are
// collected as the cases arrive and stored at the end.

/** A dynamic network of a plan; with `caseIds` when its answers differ by case. */
export interface DbnRef {
  id: string;
  caseIds?: string[];
}

/** How the last calculation answered its dynamic networks: in one calculation, stage by stage, or it had none. */
export interface DbnPath {
  path: 'core' | 'vedodive' | 'none';
  /** Why the engine sent the run back to go stage by stage. */
  fallbacks: string[];
}

/** Case id → dynamic network id → answer. */
type CoreDbnAnswers = Map<string, Record<string, DbnResult>>;

let collected: CoreDbnAnswers = new Map();
let lastPath: DbnPath = { path: 'none', fallbacks: [] };

export function noteDbnPath(path: DbnPath['path'], reason?: string | null): void {
  lastPath = { path, fallbacks: reason ? [reason] : [] };
}

export function lastDbnPath(): DbnPath {
  return lastPath;
}

/** Whether the plan's dynamic networks should run inside one calculation. */
export function coreRunsDbns(
  model: Model,
  stages: readonly PlanStage[],
  { caps }: { caps: EngineCaps },
): boolean {
  if (!caps.dbnPlan) return false;
  const views = new Set(model.networks.filter(({ unrolledFrom }) => unrolledFrom).map(({ id }) => id));
  const holdsSteps = stages.some(
    (stage) => stage.kind !== 'cases' || stage.networkIds.some((id) => views.has(id)),
  );
  return holdsSteps && structureNotCovered(model) === null;
}

/** Why the engine cannot calculate the model's dynamic networks in one calculation; null when it can. */
export function structureNotCovered(model: Model): string | null {
  const dynamic = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  if (!dynamic.size) return 'no dynamic network';
  const fed = new Set([...dynamic].flatMap((id) => downstreamNetworks(model, id)));
  for (const { sourceNetwork, targetNetwork, step } of model.links ?? []) {
    if (sourceNetwork === targetNetwork || !dynamic.has(targetNetwork)) continue;
    const hasStep = !['', null, undefined].includes(step as string | null | undefined);
    if (dynamic.has(sourceNetwork) && !hasStep) return 'two dynamic networks linked not step by step';
    if (!dynamic.has(sourceNetwork) && fed.has(sourceNetwork))
      return 'a dynamic network reading a network a dynamic network feeds';
  }
  return null;
}

export function dbnsOfStages(stages: readonly PlanStage[]): DbnRef[] {
  return stages.flatMap((stage) => {
    if (stage.kind === 'cases') return [];
    const ids = stage.kind === 'dbn' ? [stage.id] : stage.dbnIds;
    return ids.map((id) => ({ id, ...(stage.caseIds && { caseIds: stage.caseIds }) }));
  });
}

/** Collects what one case of the calculation said of the dynamic networks. */
export function noteCoreDbnAnswers(
  caseId: string,
  answers: Record<string, DbnResult> | null | undefined,
): void {
  if (answers && Object.keys(answers).length) collected.set(caseId, { ...collected.get(caseId), ...answers });
}

/** Hands over what was collected and begins anew. */
export function takeCoreDbnAnswers(): CoreDbnAnswers {
  const taken = collected;
  collected = new Map();
  return taken;
}

/**
 * Writes the collected answers into the open model. The results of what reads them stay in the cases of
 * `keepReaders`, which were calculated together with the answers.
 */
export function applyCoreDbnAnswers(
  dbns: readonly DbnRef[],
  precision?: DbnPrecisionRequest | null,
  keepReaders: string[] = [],
): { answered: string[]; missing: string[] } {
  const answers = takeCoreDbnAnswers();
  const answered: string[] = [];
  const missing: string[] = [];
  for (const { id, caseIds } of dbns) {
    const isStored = caseIds
      ? storeCaseAnswers(id, caseIds, { answers, precision, keepReaders })
      : storeWholeAnswer(id, { answers, precision, keepReaders });
    (isStored ? answered : missing).push(id);
  }
  return { answered, missing };
}

interface Storing {
  answers: CoreDbnAnswers;
  precision: DbnPrecisionRequest | null | undefined;
  keepReaders: string[];
}

/** All listed cases or none: a part of them would stand beside answers of an earlier run. */
function storeCaseAnswers(
  id: string,
  caseIds: string[],
  { answers, precision, keepReaders }: Storing,
): boolean {
  const { model, setDbnCaseResults } = useModelStore.getState();
  const results = caseIds.flatMap((caseId) => {
    const answer = answers.get(caseId)?.[id];
    const step = answer && caseDbnStep(id, caseId);
    if (!step) return [];
    return [
      [
        caseId,
        { result: shaped(answer, model, id, caseId, step), key: keyOf(id, caseId, precision) },
      ] as const,
    ];
  });
  return (
    results.length === caseIds.length && setDbnCaseResults(id, Object.fromEntries(results), { keepReaders })
  );
}

function storeWholeAnswer(id: string, { answers, precision, keepReaders }: Storing): boolean {
  const { model, activeDataSetId, setDbnResult, dbnStepIndex, setDbnStepIndex } = useModelStore.getState();
  const caseId = [activeDataSetId, ...model.dataSets.map((each) => each.id)].find(
    (each) => answers.get(each)?.[id],
  );
  const step = caseId !== undefined && currentDbnStep(id);
  if (!step) return false;
  const result = shaped(answers.get(caseId)![id], model, id, caseId, step);
  if (!setDbnResult(id, result, keyOf(id, undefined, precision), { keepReaders })) return false;
  const count = dbnStepCount(result);
  const shown = dbnStepIndex[id];
  if (shown === undefined || shown >= count)
    setDbnStepIndex(id, Math.max(0, (step.table.rows.length || count) - 1));
  return true;
}

/** An answer that must be calculated again is stored without a key, which never fits. */
function keyOf(id: string, caseId: string | undefined, precision: Storing['precision']): string {
  const key = dbnStepKeyNow(id, caseId, precision);
  return !key || key.startsWith(RUN_AGAIN) ? '' : key;
}

function shaped(answer: DbnResult, model: Model, id: string, caseId: string, step: DbnStepPlan): DbnResult {
  const dataSet = caseById(model, caseId);
  const handsOver = !!dataSet && !!dbnMarginalsHandover(model, id, dataSet);
  const result = withoutRedundantPaths(normaliseDbnResult(answer), singleStepOutputs(model, id), handsOver);
  return withOneWayHubNote(resultOfPlan(result, step), model, id);
}
