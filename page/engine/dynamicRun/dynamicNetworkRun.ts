/*
 * Plans a dynamic network, has the engine calculate it in one or several cases, and stores the
 * answers with what they say of the networks downstream. A run plans twice: first as a preview
 * from means, which shows problems before anything is requested, then with the draws of its
 * sources. The model is read from the store once at the start and handed through every step, so
 * plan, request, key and basis all speak of the same state. An answer goes through the stored form
 * and into the store before its downstream findings are applied. The request, the stored form and
 * the step shown also serve runs inside one ordinary calculation.
 */
import type { Model, NodeRef } from '../../../common/document/documentTypes';
import { isDynamicNetwork, modelDefaultEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult } from '../../../common/document/resultTypes';
import { drawsOfRun, linksReadTogether } from '../../../common/document/valuesReadTogether';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { basisOf, hasSameBasis, isSampledBasis } from '../../model/basis/basis';
import { answerFor } from '../../model/basis/resultBases';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { dbnStepCount, normaliseDbnResult, resultOfPlan } from '../../model/dynamic/dbnResult';
import type { JointNodes } from '../../model/dynamic/jointNodes';
import { dbnResultKey } from '../../model/dynamic/stepKeys';
import type { PlannedStep } from '../../model/dynamic/stepPlan';
import { sourcesNeedingDraws } from '../../model/dynamic/stepPlanSources';
import { withoutDrawsNoted } from '../../model/dynamic/valuesHeld';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { activeOrFirstCaseId } from '../../model/store/storeModelHelpers';
import { calculatePerCase } from '../client/calculatePerCase';
import { commonSourceIds, withOneWayHubNote } from '../commonSources/sharedHubs';
import { type DbnHandover, dbnMarginalsHandover, withoutRedundantPaths } from '../dynamic/dbnHandover';
import {
  calculateDbn,
  calculateDbnCases,
  type DbnCalcOptions,
  type DbnCaseRequest,
} from '../routes/dbnRoutes';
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

/**
 * Without a precision the run uses the particle count of the model's settings. The precision also
 * enters the key that the answer is stored under.
 */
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
  // The preview needs no request, as a source's mean stands for its draws. It serves twice: to
  // refuse early here, and to make the key of the answer below.
  const preview = plannedStepNow(networkId);
  // Called when there is a plan as well, since that takes back the warning of an earlier attempt.
  tellProblems(networkId, `${name} cannot be calculated yet`, preview);
  if (!preview.step) return false;
  const caseId = activeOrFirstCaseId(model, activeCaseId);
  const calculate = async (run: DbnRun) => {
    // Set before the first wait, so that the run can be compared with the open model at any time
    // while it is under way.
    run.isStillSo = () => isStillSo(model, networkId, [caseId]);
    const step = stepOf(await stepWithDraws(networkId, caseId, model, run.controller.signal));
    const { cases, options } = runRequest(model, networkId, [{ id: caseId, step }], run.runId, precision);
    // One step goes in, so exactly one case comes out. Its handover travels in the options here,
    // whereas a run of several cases carries one with each case.
    const [{ downstream: handover }] = cases;
    const answer = await calculateDbn(step, { ...options, downstream: handover }, run.controller.signal);
    const result = await finished(answer, { run, model, networkId, step, options, handover });

    // Made from the preview and not from the step that was sent, so that the key does not depend
    // on how the draws fell. Answers from one ordinary calculation are keyed by a preview plan
    // too.
    const key = dbnResultKey(preview.step, model.settings?.particle, precision);
    const { setDbnResult } = useModelStore.getState();
    if (!setDbnResult(networkId, result, key, basisOf(model, caseId, networkId)))
      throw new ModelChangedError();
    // Comes after storing: had the store refused the answer, the error above would keep its
    // findings out of the other networks as well.
    if (handover) applyDownstreamAnswers(name, result, { model, caseId, dbnId: networkId });
    showLastStep(networkId, result);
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
  // All cases are planned before anything is requested, so one case without a plan stops the run
  // at no cost. Each case gets its own key, because its findings change the plan.
  for (const caseId of caseIds) {
    const preview = plannedStepNow(networkId, caseId);
    tellProblems(networkId, `${name} cannot be calculated yet in ${caseId}`, preview);
    if (!preview.step) return false;
    keys.set(caseId, dbnResultKey(preview.step, model.settings?.particle, precision));
  }
  const calculate = async (run: DbnRun) => {
    run.isStillSo = () => isStillSo(model, networkId, caseIds);
    const steps: { id: string; step: DbnStepPlan }[] = [];
    // One case after the other, so that a case which needs its draws made anew does not do so
    // alongside the next.
    for (const id of caseIds)
      steps.push({
        id,
        step: stepOf(await stepWithDraws(networkId, id, model, run.controller.signal), `${id}: `),
      });
    const { cases, options } = runRequest(model, networkId, steps, run.runId, precision);
    const answers = await calculateDbnCases(cases, options, run.controller.signal);
    // The check in finished is reached only for a case that has an answer. Without this one, a
    // cancelled run that brought none would be told as missing answers.
    throwIfRunCancelled(run);
    const stored: Parameters<ReturnType<typeof useModelStore.getState>['setDbnCaseResults']>[1] = {};
    // Goes through the cases asked, not the answers given: an answer for another case is ignored,
    // and a case without one leaves a gap that is found below.
    for (const { id, step, downstream: handover } of cases) {
      const answer = answers.find((each) => each.id === id);
      if (!answer?.results) continue;
      const result = await finished(answer.results, { run, model, networkId, step, options, handover });
      const { version } = answer;
      const basis = basisOf(model, id, networkId);
      stored[id] = { result, key: keys.get(id)!, basis, ...(version !== undefined && { version }) };
    }
    // Asked for A, B and C and answered for A and C, the run fails naming B, and nothing is stored
    // for A or C either.
    const missing = caseIds.filter((id) => !entryOf(stored, id));
    if (missing.length) throw new Error(`The engine gave no answer for ${missing.join(', ')}.`);

    // A single call hands over all cases, which keeps the rule of all or none.
    if (!useModelStore.getState().setDbnCaseResults(networkId, stored)) throw new ModelChangedError();
    for (const { id: caseId, downstream: handover } of cases)
      if (handover) applyDownstreamAnswers(name, stored[caseId].result, { model, caseId, dbnId: networkId });
    return true;
  };
  return withDynamicRun(networkId, caseIds, calculate, (error, outcome) =>
    tellDynamicFailure(networkId, name, error, outcome),
  );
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
  // A Map compares objects by identity, so the reference is turned into text. JSON keeps the two
  // ids apart whatever characters they hold: "a,b" with "c" differs from "a" with "b,c".
  const keyOf = ({ network, node }: NodeRef) => JSON.stringify([network, node]);
  const fetchInputs = async () => {
    const { joint, drawsOf: drawsOfValue } = await fetchReadValues(model, networkId, caseId, signal);
    const sources = sourcesNeedingDraws(model, networkId, joint);
    const draws = new Map(
      await Promise.all(
        sources.map(async (source) => {
          const { network, node } = source;
          // A dynamic source has its draws in its own stored answer, so only the ordinary ones
          // cost a request.
          const drawn = isDynamicNetwork(networkById(model, network))
            ? drawsOfSource(model, network, node, caseId)
            : await drawsOfValue(source, PARAMETER_DRAWS);
          return [keyOf(source), drawn] as const;
        }),
      ),
    );
    // An ordinary source without draws matters only if its results were sampled, or if it is read
    // together with others and no joint law covers that. Otherwise its law is enough. Dynamic
    // sources are left out, as they are not drawn again here.
    const missing = sources.filter(
      (source) =>
        !draws.get(keyOf(source)) &&
        !isDynamicNetwork(networkById(model, source.network)) &&
        (isDrawn(model, caseId, source.network) || isReadWithOthers(model, source, networkId, joint)),
    );
    return { joint, draws, missing };
  };
  let inputs = await fetchInputs();
  // Tried once only. What is still missing afterwards reaches the plan as null instead of starting
  // another round. Two nodes of one network ask for that network once.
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
  // The joint laws are looked up by the reading node, not by the source, so the same source can be
  // covered for one reader and not for another.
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
  // One fixed id per network lets a later call with a plan find the warning and dismiss it.
  const id = `dbn-problems-${networkId}`;
  if (step) dismissNote(id);
  else notify({ id, intent: 'warning', timeout: 0, title, body: problems.join(' ') });
}

/**
 * An empty name falls back to the id too, which ?? would not do.
 */
function nameOf(model: Model, networkId: string) {
  return networkById(model, networkId)?.name || networkId;
}

/**
 * The plan with draws can fail although the preview succeeded. The error then carries the
 * problems, led by the case where several are run.
 */
function stepOf({ step, problems }: PlannedStep, place = ''): DbnStepPlan {
  if (!step) throw new Error(place + problems.join(' '));
  return step;
}

/** What the engine is asked for a run in these cases. */
export function runRequest(
  model: Model,
  networkId: string,
  steps: { id: string; step: DbnStepPlan }[],
  runId: string,
  precision?: DbnPrecisionRequest,
): { cases: DbnCaseRequest[]; options: DbnCalcOptions } {
  const cases = steps.map(({ id, step }) => {
    const downstream = handoverIn(model, networkId, id);
    return { id, step, ...(downstream && { downstream }) };
  });
  // The options are shared by all cases and come from the first step, so the list must hold at
  // least one.
  const options = dynamicRunOptions(model, networkId, steps[0].step, runId, precision);
  return {
    cases,
    options: { ...options, ...(cases.some((each) => each.downstream) && { dbnId: networkId }) },
  };
}

function handoverIn(model: Model, networkId: string, caseId: string): DbnHandover | undefined {
  const dataSet = caseById(model, caseId);
  return dataSet && dbnMarginalsHandover(model, networkId, dataSet);
}

/**
 * Step, options and handover must be those of the request that the answer belongs to, since the
 * stored form is worked out from them.
 */
interface AnswerOf {
  model: Model;
  networkId: string;
  step: DbnStepPlan;
  options: DbnCalcOptions;
  handover: DbnHandover | undefined;
}

/** The engine's answer as it is stored. It may ask the page to calculate the network written out over its steps. */
async function finished(given: DbnResult, { run, ...of }: AnswerOf & { run: DbnRun }): Promise<DbnResult> {
  throwIfRunCancelled(run);
  let answer = normaliseDbnResult(given);
  // The network is written out only if the engine names this route and also sends the subgraph.
  // That takes further requests, hence the second check for cancelling.
  if (answer.route === 'unrolled' && answer.subgraph) {
    answer = await calculateWrittenOut(of.model, of.networkId, of.step, answer, run.controller.signal);
    throwIfRunCancelled(run);
  }
  return storedForm(answer, of);
}

/** An answer in its normal form with all that the page adds to it. */
export function storedForm(
  answer: DbnResult,
  { model, networkId, step, options, handover }: AnswerOf,
): DbnResult {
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
export function showLastStep(networkId: string, result: DbnResult): void {
  const { dbnStepIndex, setDbnStepIndex } = useModelStore.getState();
  const count = dbnStepCount(result);
  const shown = entryOf(dbnStepIndex, networkId);
  // With 12 steps of which 10 have data, index 9 is shown; without data steps it is 11, and with
  // no steps 0. A choice of 5 stays, but moves once an answer has only 4 steps.
  if (shown === undefined || shown >= count)
    setDbnStepIndex(networkId, Math.max(0, (result.dataSteps || count) - 1));
}
