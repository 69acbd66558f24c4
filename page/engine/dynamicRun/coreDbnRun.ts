import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { DbnPrecisionRequest } from '../../../common/routes/dynamicTypes';
import { networkById } from '../../model/document/modelLookUps';
import { normaliseDbnResult } from '../../model/dynamic/dbnResult';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import {
  storedAnswer,
  storedCaseAnswers,
  withAnswer,
  withCaseAnswers,
} from '../../model/modelEdits/dynamicNetworkEdits';
import { downstreamNetworks, upstreamNetworks } from '../../model/networks/networkOrder';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId } from '../../model/store/storeModelHelpers';
import type { DbnRef } from '../../model/store/storeRecords';
import type { PlanStage } from '../planning/planStages';
import { modeOption } from '../routes/dbnRoutes';
import type { engineCapsNow } from '../routes/engineCaps';
import { applyDownstreamAnswers } from './downstreamAnswers';
import { runRequest, showLastStep, storedForm } from './dynamicNetworkRun';
import { plannedStepIn } from './dynamicStepKeys';

// An engine that can calculates the dynamic networks inside one ordinary calculation.

/** How the last calculation answered its dynamic networks: in one calculation, stage by stage, or it had none. */
interface DbnPath {
  path: 'core' | 'vedodive' | 'none';
  /** Why the engine sent the run back to go stage by stage. */
  fallbacks: string[];
}

let lastPath: DbnPath = { path: 'none', fallbacks: [] };

export function noteDbnPath(path: DbnPath['path'], reason?: string): void {
  lastPath = { path, fallbacks: reason ? [reason] : [] };
}

export function lastDbnPath(): DbnPath {
  return lastPath;
}

/** Whether the plan's dynamic networks should run inside one calculation. */
export function coreRunsDbns(
  model: Model,
  stages: readonly PlanStage[],
  { caps }: { caps: ReturnType<typeof engineCapsNow> },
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

/** By network id what is asked of each by itself, but for those that read networks: their plans come after these. */
export function readyRuns(
  model: Model,
  dbns: readonly DbnRef[],
  precision?: DbnPrecisionRequest,
): Record<string, object> {
  const runs = dbns.flatMap(({ id, caseIds }) => {
    const request = upstreamNetworks(model, id).length ? null : requestNow(model, id, caseIds, precision);
    if (!request) return [];
    const { cases, options } = request;
    const [{ step, downstream }] = cases;
    const asked = caseIds ? { cases, options } : { step, options: { ...options, downstream } };
    return [[id, { ...asked, ...modeOption() }] as const];
  });
  return Object.fromEntries(runs);
}

/** Null where a case has no plan. Without cases it is asked in the active one. */
function requestNow(model: Model, id: string, caseIds?: string[], precision?: DbnPrecisionRequest) {
  const asked = caseIds ?? [activeOrFirstCaseId(model, useModelStore.getState().activeCaseId)];
  const steps = asked.flatMap((caseId) => {
    const { step } = plannedStepIn(model, id, caseId);
    return step ? [{ id: caseId, step }] : [];
  });
  return steps.length === asked.length ? runRequest(model, id, steps, '', precision) : null;
}

/** Case id → dynamic network id → answer. */
export type CoreDbnAnswers = Map<string, Record<string, DbnResult>>;

/** The model, which holds the results of the same calculation, with the answers of its dynamic networks. */
export function withCoreDbnAnswers(
  model: Model,
  dbns: readonly DbnRef[],
  answers: CoreDbnAnswers,
  precision?: DbnPrecisionRequest,
): Model {
  const { activeCaseId } = useModelStore.getState();
  const missing: string[] = [];
  let answered = model;
  for (const { id, caseIds } of dbns) {
    const request = requestNow(answered, id, caseIds, precision);
    const own = request?.cases.flatMap(({ id: caseId, step, downstream: handover }) => {
      // What is the same in all cases may come with any of them.
      const holders = [answers.get(caseId), ...(caseIds ? [] : answers.values())];
      const answer = holders.find((each) => each?.[id])?.[id];
      if (!answer) return [];
      const of = { model: answered, networkId: id, step, options: request.options, handover };
      const result = storedForm(normaliseDbnResult(answer), of);
      return [[caseId, { result, key: dbnResultKey(step, model.settings?.particle, precision) }] as const];
    });
    if (!own || own.length < request!.cases.length) missing.push(networkById(model, id)?.name || id);
    else if (caseIds) {
      const given = storedCaseAnswers(answered, id, Object.fromEntries(own));
      answered = withCaseAnswers(answered, id, given, activeCaseId);
    } else {
      const [[caseId, answer]] = own;
      answered = withAnswer(answered, id, caseId, storedAnswer(answered, id, caseId, answer));
    }
  }
  if (!missing.length) return answered;
  throw new Error(`The engine calculated the model but gave no answer for ${missing.join(', ')}.`);
}

/** What else a dynamic network's own run would show and tell. */
export function afterCoreRun(model: Model, dbns: readonly DbnRef[]): void {
  const { dbnResults, activeCaseId } = useModelStore.getState();
  for (const { id, caseIds } of dbns) {
    const { result } = dbnResults[id];
    if (!caseIds) showLastStep(id, result);
    const caseId = caseIds?.[0] ?? activeOrFirstCaseId(model, activeCaseId);
    applyDownstreamAnswers(networkById(model, id)?.name || id, result, { model, caseId, dbnId: id });
  }
}
