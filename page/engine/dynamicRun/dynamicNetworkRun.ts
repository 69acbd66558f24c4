import type { Model } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { dbnStepCount, normaliseDbnResult, resultOfPlan } from '../../model/dynamic/dbnResult';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import type { PlannedStep } from '../../model/dynamic/stepPlan';
import { sourcesNeedingDraws } from '../../model/dynamic/stepPlanSources';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId, caseById, networkById } from '../../model/store/storeModelHelpers';
import { withOneWayHubNote } from '../commonSources/sharedHubs';
import { type DbnHandover, dbnMarginalsHandover, withoutRedundantPaths } from '../dynamic/dbnHandover';
import { fetchNodeValueSamples } from '../routes/analysisRoutes';
import { calculateDbn, calculateDbnCases, type DbnCalcOptions } from '../routes/dbnRoutes';
import {
  type DbnRun,
  isCalculationRunning,
  ModelChangedError,
  tellDynamicFailure,
  throwIfRunCancelled,
  withDynamicRun,
} from './activeDynamicRun';
import { applyDownstreamAnswers } from './downstreamAnswers';
import { dynamicRunOptions } from './dynamicRunOptions';
import { plannedStepIn, plannedStepNow } from './dynamicStepKeys';
import { calculateWrittenOut } from './writtenOutRun';

/** The most draws that are read of a node that feeds a dynamic network. */
const PARAMETER_DRAWS = 200;

export interface DynamicRunOptions {
  /** Runs on until the figures are as precise as this. */
  precision?: DbnPrecisionRequest;
}

/**
 * Calculates a dynamic network in the active case and stores its answer; false when it was refused, failed or was
 * cancelled, which the user is told.
 */
export async function calculateDynamicNetwork(
  networkId: string,
  { precision }: DynamicRunOptions = {},
): Promise<boolean> {
  if (isCalculationRunning()) return false;
  const { model, activeCaseId } = useModelStore.getState();
  const name = nameOf(model, networkId);
  const preview = plannedStepNow(networkId);
  if (!preview.step) {
    tellProblems(networkId, `${name} cannot be calculated yet`, preview);
    return false;
  }
  const caseId = activeOrFirstCaseId(model, activeCaseId);
  const calculate = async (run: DbnRun) => {
    const step = stepOf(await stepWithDraws(networkId));
    const handover = handoverIn(model, networkId, caseId);
    const options: DbnCalcOptions = {
      ...dynamicRunOptions(model, networkId, step, run.runId, precision),
      ...(handover && { downstream: handover, dbnId: networkId }),
    };
    const answer = await calculateDbn(step, options, run.controller.signal);
    const result = await finished(answer, { run, model, networkId, step, options, handover });

    requireSameModel(model, networkId);
    const key = dbnResultKey(preview.step, model.settings?.particle, precision);
    const { setDbnResult } = useModelStore.getState();
    if (!setDbnResult(networkId, result, key)) throw new ModelChangedError();
    if (handover) applyDownstreamAnswers(name, result, { model, caseId, handover });
    showLastStep(networkId, result, preview.step!);
    return true;
  };
  return withDynamicRun(networkId, undefined, calculate, (error, outcome) =>
    tellDynamicFailure(networkId, name, error, outcome),
  );
}

/** The same in several cases, whose findings differ for the network. All cases are stored or none. */
export async function calculateDynamicNetworkCases(
  networkId: string,
  caseIds: string[],
  { precision }: DynamicRunOptions = {},
): Promise<boolean> {
  if (isCalculationRunning()) return false;
  const { model } = useModelStore.getState();
  const name = nameOf(model, networkId);
  const keys = new Map<string, string>();
  for (const caseId of caseIds) {
    const preview = plannedStepNow(networkId, caseId);
    if (!preview.step) {
      tellProblems(networkId, `${name} cannot be calculated yet in ${caseId}`, preview);
      return false;
    }
    keys.set(caseId, dbnResultKey(preview.step, model.settings?.particle, precision));
  }
  const calculate = async (run: DbnRun) => {
    const cases: { id: string; step: DbnStepPlan; downstream?: DbnHandover }[] = [];
    for (const id of caseIds) {
      const step = stepOf(await stepWithDraws(networkId, id), `${id}: `);
      const downstream = handoverIn(model, networkId, id);
      cases.push({ id, step, ...(downstream && { downstream }) });
    }
    const options: DbnCalcOptions = {
      ...dynamicRunOptions(model, networkId, cases[0].step, run.runId, precision),
      ...(cases.some(({ downstream }) => downstream) && { dbnId: networkId }),
    };
    const answers = await calculateDbnCases(cases, options, run.controller.signal);
    throwIfRunCancelled(run);
    const stored: Parameters<ReturnType<typeof useModelStore.getState>['setDbnCaseResults']>[1] = {};
    for (const { id, step, downstream: handover } of cases) {
      const answer = answers.find((each) => each.id === id);
      if (!answer?.results) continue;
      const result = await finished(answer.results, { run, model, networkId, step, options, handover });
      const version = answer.version as string | number | undefined;
      stored[id] = { result, key: keys.get(id)!, ...(version !== undefined && { version }) };
    }
    const missing = caseIds.filter((id) => !stored[id]);
    if (missing.length) throw new Error(`The engine gave no answer for ${missing.join(', ')}.`);

    requireSameModel(model, networkId);
    if (!useModelStore.getState().setDbnCaseResults(networkId, stored)) throw new ModelChangedError();
    for (const { id: caseId, downstream: handover } of cases)
      if (handover) applyDownstreamAnswers(name, stored[caseId].result, { model, caseId, handover });
    return true;
  };
  return withDynamicRun(networkId, caseIds, calculate, (error, outcome) =>
    tellDynamicFailure(networkId, name, error, outcome),
  );
}

/** The plan that a run sends: the nodes that feed the network come with their draws, where the engine has them. */
export async function stepWithDraws(networkId: string, caseId?: string): Promise<PlannedStep> {
  const { model, activeCaseId } = useModelStore.getState();
  const shown = caseId ?? activeOrFirstCaseId(model, activeCaseId);
  const keyOf = (network: string, node: string) => JSON.stringify([network, node]);
  const fetched = await Promise.all(
    sourcesNeedingDraws(model, networkId).map(async ({ net, node }) => {
      const options = { max: PARAMETER_DRAWS, modelId: model.id };
      return [keyOf(net, node), await fetchNodeValueSamples(node, net, shown, options)] as const;
    }),
  );
  const draws = new Map(fetched);
  return plannedStepIn(model, networkId, shown, (network, node) => draws.get(keyOf(network, node)) ?? null);
}

/** Tells why a network has no plan yet. */
export function tellProblems(networkId: string, title: string, { problems }: PlannedStep): void {
  notify({
    id: `dbn-problems-${networkId}`,
    intent: 'warning',
    timeout: 0,
    title,
    body: problems.join(' '),
  });
}

function nameOf(model: Model, networkId: string) {
  return networkById(model, networkId)?.name || networkId;
}

function stepOf({ step, problems }: PlannedStep, place = ''): DbnStepPlan {
  if (!step) throw new Error(place + problems.join(' '));
  return step;
}

function handoverIn(model: Model, networkId: string, caseId: string): DbnHandover | undefined {
  const dataSet = caseById(model, caseId);
  return dataSet && dbnMarginalsHandover(model, networkId, dataSet);
}

interface RunOf {
  run: DbnRun;
  model: Model;
  networkId: string;
  step: DbnStepPlan;
  options: DbnCalcOptions;
  handover: DbnHandover | undefined;
}

/** The engine's answer as it is stored. It may ask the page to calculate the network written out over its steps. */
async function finished(
  given: DbnResult,
  { run, model, networkId, step, options, handover }: RunOf,
): Promise<DbnResult> {
  throwIfRunCancelled(run);
  let answer = normaliseDbnResult(given);
  if (answer.route === 'unrolled' && answer.subgraph) {
    answer = await calculateWrittenOut(model, networkId, step, answer, run.controller.signal);
    throwIfRunCancelled(run);
  }
  const result = withoutRedundantPaths(answer, options.stepLaws, !!handover);
  return withOneWayHubNote(resultOfPlan(result, step), model, networkId);
}

/** Later edits show in the answer's key; only another model, or one without the network, must not get it. */
function requireSameModel({ id }: Model, networkId: string) {
  const { model } = useModelStore.getState();
  if (model.id !== id || !networkById(model, networkId)) throw new ModelChangedError();
}

/** Moves to the end of the data when no step of the answer is shown yet. */
function showLastStep(networkId: string, result: DbnResult, { table }: DbnStepPlan) {
  const { dbnStepIndex, setDbnStepIndex } = useModelStore.getState();
  const count = dbnStepCount(result);
  const shown = dbnStepIndex[networkId];
  if (shown === undefined || shown >= count)
    setDbnStepIndex(networkId, Math.max(0, (table.rows.length || count) - 1));
}
