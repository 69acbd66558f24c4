import type { Model, NodeRef } from '../../../common/document/documentTypes';
import { isDynamicNetwork, modelDefaultEngine } from '../../../common/document/engineChoice';
import type { DbnResult } from '../../../common/document/resultTypes';
import { drawsOfRun, linksReadTogether } from '../../../common/document/valuesReadTogether';
import { dbnStepCount, normaliseDbnResult, resultOfPlan } from '../../../common/results/dynamicAnswers';
import type { DbnCaseAnswer, DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { basisOf, hasSameBasis, isSampledBasis } from '../../model/basis/basis';
import { entryOf } from '../../model/basis/entryOf';
import { answerFor } from '../../model/basis/resultBases';
import type { JointNodes } from '../../model/dynamic/jointNodes';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import type { PlannedStep } from '../../model/dynamic/stepPlan';
import { sourcesNeedingDraws } from '../../model/dynamic/stepPlanSources';
import { withoutDrawsNoted } from '../../model/dynamic/valuesHeld';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId, caseById, networkById } from '../../model/store/storeModelHelpers';
import { calculatePerCase } from '../client/calculatePerCase';
import { commonSourceIds, withOneWayHubNote } from '../commonSources/sharedHubs';
import { type DbnHandover, dbnMarginalsHandover, withoutRedundantPaths } from '../dynamic/dbnHandover';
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
import { fetchReadValues } from './valuesReadJointly';
import { calculateWrittenOut } from './writtenOutRun';

/** The most draws that are read of a node that feeds a dynamic network. */
const PARAMETER_DRAWS = 200;

export interface DynamicRunOptions {
  /** Runs on until the figures are as precise as this. */
  precision?: DbnPrecisionRequest;
}

/** What is asked of a dynamic network, and what its answer is stored with. */
export interface PreparedRun {
  /** As it was when the run was prepared. */
  model: Model;
  networkId: string;
  /** Each case gets an answer of its own; without it the one case's answer serves all that it fits. */
  isPerCase: boolean;
  cases: { id: string; step: DbnStepPlan; key: string; downstream?: DbnHandover }[];
  options: DbnCalcOptions;
}

/** By case id. */
type CaseAnswers = ReadonlyMap<string, Pick<DbnCaseAnswer, 'results' | 'version'>>;

interface RunIn extends DynamicRunOptions {
  /** Absent: the active case, whose answer serves all that it fits. */
  caseIds?: readonly string[];
  runId: string;
  signal?: AbortSignal;
}

/** What the run needs; throws where a case has no plan. */
export async function preparedRun(
  model: Model,
  networkId: string,
  { caseIds, precision, runId, signal }: RunIn,
): Promise<PreparedRun> {
  const { activeCaseId } = useModelStore.getState();
  const cases: PreparedRun['cases'] = [];
  for (const id of caseIds ?? [activeOrFirstCaseId(model, activeCaseId)]) {
    const preview = plannedStepIn(model, networkId, id).step;
    const step = stepOf(await stepWithDraws(networkId, id, model, signal), caseIds ? `${id}: ` : '');
    const key = dbnResultKey(preview, model.settings?.particle, precision);
    const downstream = handoverIn(model, networkId, id);
    cases.push({ id, step, key, ...(downstream && { downstream }) });
  }
  const options: DbnCalcOptions = {
    ...dynamicRunOptions(model, networkId, cases[0].step, runId, precision),
    ...(cases.some(({ downstream }) => downstream) && { dbnId: networkId }),
  };
  return { model, networkId, isPerCase: !!caseIds, cases, options };
}

/** Stores the answers of all cases, or none where one is missing or the model has changed. */
export async function storeAnswers(
  { model, networkId, isPerCase, cases, options }: PreparedRun,
  answers: CaseAnswers,
  run: Pick<DbnRun, 'controller' | 'cancelled' | 'outdated'>,
): Promise<void> {
  const name = nameOf(model, networkId);
  const missing = cases.filter(({ id }) => !answers.get(id)?.results);
  if (missing.length)
    throw new Error(`The engine gave no answer for ${missing.map(({ id }) => id).join(', ')}.`);
  const stored: Parameters<ReturnType<typeof useModelStore.getState>['setDbnCaseResults']>[1] = {};
  for (const { id, step, key, downstream: handover } of cases) {
    const { results, version } = answers.get(id)!;
    const result = await finished(results, { run, model, networkId, step, options, handover });
    stored[id] = {
      result,
      key,
      basis: basisOf(model, id, networkId),
      ...(version !== undefined && { version }),
    };
  }
  const { setDbnResult, setDbnCaseResults } = useModelStore.getState();
  const [{ id: first, step }] = cases;
  const { result, key, basis } = stored[first];
  const isStored = isPerCase
    ? setDbnCaseResults(networkId, stored)
    : setDbnResult(networkId, result, key, basis);
  if (!isStored) throw new ModelChangedError();
  for (const { id: caseId, downstream: handover } of cases)
    if (handover) applyDownstreamAnswers(name, stored[caseId].result, { model, caseId, handover });
  if (!isPerCase) showLastStep(networkId, result, step);
}

/**
 * Calculates a dynamic network in the active case and stores its answer; false when it was refused, failed or was
 * cancelled, which the user is told.
 */
export function calculateDynamicNetwork(
  networkId: string,
  options: DynamicRunOptions = {},
): Promise<boolean> {
  return calculateIn(networkId, undefined, options);
}

/** The same in several cases, whose findings differ for the network. All cases are stored or none. */
export function calculateDynamicNetworkCases(
  networkId: string,
  caseIds: string[],
  options: DynamicRunOptions = {},
): Promise<boolean> {
  return calculateIn(networkId, caseIds, options);
}

async function calculateIn(
  networkId: string,
  caseIds: string[] | undefined,
  { precision }: DynamicRunOptions,
): Promise<boolean> {
  if (isCalculationRunning()) return false;
  const { model, activeCaseId } = useModelStore.getState();
  const name = nameOf(model, networkId);
  const asked = caseIds ?? [activeOrFirstCaseId(model, activeCaseId)];
  for (const id of asked) {
    const preview = plannedStepNow(networkId, id);
    tellProblems(networkId, `${name} cannot be calculated yet${caseIds ? ` in ${id}` : ''}`, preview);
    if (!preview.step) return false;
  }
  const calculate = async (run: DbnRun) => {
    const { runId, controller } = run;
    run.isStillSo = () => isStillSo(model, networkId, asked);
    const prepared = await preparedRun(model, networkId, {
      caseIds,
      precision,
      runId,
      signal: controller.signal,
    });
    const answers = await answersOf(prepared, controller.signal);
    throwIfRunCancelled(run);
    await storeAnswers(prepared, answers, run);
    return true;
  };
  return withDynamicRun(networkId, caseIds, calculate, (error, outcome) =>
    tellDynamicFailure(networkId, name, error, outcome),
  );
}

async function answersOf(
  { isPerCase, cases, options }: PreparedRun,
  signal: AbortSignal,
): Promise<CaseAnswers> {
  if (isPerCase) {
    const asked = cases.map(({ key: _, ...each }) => each);
    const answers = await calculateDbnCases(asked, options, signal);
    return new Map(answers.map((answer) => [answer.id, answer]));
  }
  const [{ id, step, downstream }] = cases;
  const results = await calculateDbn(step, { ...options, ...(downstream && { downstream }) }, signal);
  return new Map([[id, { results }]]);
}

/**
 * The plan that a run sends. Values of other networks that belong together come by their joint law, or with their draws,
 * where the engine has them.
 */
export async function stepWithDraws(
  networkId: string,
  caseId: string,
  model = useModelStore.getState().model,
  signal?: AbortSignal,
): Promise<PlannedStep> {
  const keyOf = ({ network, node }: NodeRef) => JSON.stringify([network, node]);
  const fetchInputs = async () => {
    const { joint, drawsOf: drawsOfValue } = await fetchReadValues(model, networkId, caseId, signal);
    const sources = sourcesNeedingDraws(model, networkId, joint);
    const draws = new Map(
      await Promise.all(
        sources.map(async (source) => {
          const { network, node } = source;
          const drawn = isDynamicNetwork(networkById(model, network))
            ? drawsOfSource(model, network, node, caseId)
            : await drawsOfValue(source, PARAMETER_DRAWS);
          return [keyOf(source), drawn] as const;
        }),
      ),
    );
    const missing = sources.filter(
      (source) =>
        !draws.get(keyOf(source)) &&
        !isDynamicNetwork(networkById(model, source.network)) &&
        (isDrawn(model, caseId, source.network) || isReadWithOthers(model, source, networkId, joint)),
    );
    return { joint, draws, missing };
  };
  let inputs = await fetchInputs();
  if (inputs.missing.length) {
    await drawAgain(model, caseId, [...new Set(inputs.missing.map(({ network }) => network))], signal);
    inputs = await fetchInputs();
  }
  const { joint, draws } = inputs;
  const drawsOf = (network: string, node: string) => draws.get(keyOf({ network, node })) ?? null;
  return plannedStepIn(model, networkId, caseId, drawsOf, joint);
}

/** Values of one run of another dynamic network. */
function drawsOfSource(model: Model, networkId: string, node: string, caseId: string) {
  const answer = answerFor(networkById(model, networkId)!, caseId)?.result;
  return (
    answer && (drawsOfRun(answer, node)?.().slice(0, PARAMETER_DRAWS) as (number | string)[] | undefined)
  );
}

/** An exact law then does not say all. */
function isReadWithOthers(model: Model, { network, node }: NodeRef, by: string, joint: JointNodes) {
  return [...linksReadTogether(model)].some(
    ({ sourceNetwork, sourceNode, targetNetwork, targetNode }) =>
      sourceNetwork === network && sourceNode === node && targetNetwork === by && !joint.has(targetNode),
  );
}

/** The network's results were drawn, not computed. */
function isDrawn(model: Model, caseId: string, networkId: string) {
  return isSampledBasis(entryOf(caseById(model, caseId)?.bases, networkId));
}

/** Has the engine make the draws anew that it no longer holds. The results are those that the case has. */
async function drawAgain(model: Model, caseId: string, networkIds: string[], signal?: AbortSignal) {
  const particle = modelDefaultEngine(model) === 'particle';
  const source = 'Dynamic network';
  await calculatePerCase(model, {
    dataSetIds: [caseId],
    networkIds,
    storedOnly: commonSourceIds(model),
    keepResults: true,
    particle,
    source,
    signal,
  });
}

/** Tells why a network has no plan yet, or takes back what was told once it has one. */
export function tellProblems(networkId: string, title: string, { step, problems }: PlannedStep): void {
  const id = `dbn-problems-${networkId}`;
  if (step) dismissNote(id);
  else notify({ id, intent: 'warning', timeout: 0, title, body: problems.join(' ') });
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
  run: Pick<DbnRun, 'controller' | 'cancelled' | 'outdated'>;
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
  const noted = withoutDrawsNoted(resultOfPlan(result, step), model, networkId);
  return withOneWayHubNote(noted, model, networkId);
}

function isStillSo(model: Model, networkId: string, caseIds: string[]) {
  const { model: open } = useModelStore.getState();
  // A case that was deleted meanwhile needs no answer, and leaves the others theirs.
  const left = caseIds.filter((id) => caseById(open, id));
  return (
    open.id === model.id &&
    !!networkById(open, networkId) &&
    hasSameBasis(model, open, { networkIds: [networkId], caseIds: left })
  );
}

/** Moves to the end of the data when no step of the answer is shown yet. */
function showLastStep(networkId: string, result: DbnResult, { table }: DbnStepPlan) {
  const { dbnStepIndex, setDbnStepIndex } = useModelStore.getState();
  const count = dbnStepCount(result);
  const shown = dbnStepIndex[networkId];
  if (shown === undefined || shown >= count)
    setDbnStepIndex(networkId, Math.max(0, (table.rows.length || count) - 1));
}
