import type { CalculationMode, Model } from '../../common/document/documentTypes';
import type { HypothesisConfig } from '../../common/routes/analysisRouteTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { dynamicFitReport } from '../analyses/fitCheck/dynamicFit';
import { dynamicHypothesisReport } from '../analyses/hypothesis/dynamicReport';
import { completeCase, completeModel } from '../document/completeModel';
import { record, records } from '../document/foreignRecords';
import { calculateStep, type StepOptions } from '../dynamic/calculateStep';
import { calculateShared, type SharedRequest } from '../dynamic/commonSources';
import type { CaseAnswer, CaseRequest } from '../dynamic/dynamicCase';
import { rolledUp } from '../dynamic/rollUp';
import { stepRoutes } from '../dynamic/separateParts';
import { standInsOf } from '../dynamic/standIns';
import { writtenOut } from '../dynamic/unroll';
import { answerView, type StepView } from '../dynamic/views';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { runProgress } from '../work/runs';
import type { Service } from '../work/serviceState';
import { spread } from '../work/spread';
import { success } from './envelope';

interface StepRequest {
  step?: DbnStepPlan;
  calculationMode?: CalculationMode;
}

/** How a dynamic network would be calculated. */
export function classify({ step, calculationMode }: StepRequest) {
  const { kind } = stepRoutes(givenStep(step), calculationMode);
  const isExact = kind.exact === 'exact';
  return {
    results: {
      ...kind,
      regimeMixture: isExact || 'the engine does not take it as a regime mixture',
      ...(calculationMode && { calculationMode }),
    },
  };
}

/** One network, the same in several cases, or the network written out over its steps: with and without answers. */
export async function calculateDynamic(
  body: StepRequest & {
    cases?: Omit<CaseRequest, 'options'>[];
    options?: StepOptions & { unroll?: boolean };
    view?: StepView;
  },
  context: RouteContext,
) {
  const { step, cases, options = {}, view, calculationMode } = body;
  if (cases) {
    const inputs = records(cases).map((each) => ({ ...each, options, calculationMode }));
    return { cases: (await spread(context, 'dynamicCase', inputs)) satisfies CaseAnswer[] };
  }
  if (options.unroll) return { results: writtenOut(givenStep(step)) };
  const calculation = { run: context.run, workers: context };
  if (view)
    return {
      results: { view: await answerView(givenStep(step), view, options, calculationMode, calculation) },
    };
  return { results: await calculateStep(givenStep(step), options, calculationMode, calculation) };
}

/** Questions about what a dynamic network learns for the whole run. */
export async function hypothesis(
  { step, config }: { step?: DbnStepPlan; config?: HypothesisConfig },
  context: RouteContext,
) {
  const calculation = { run: context.run, workers: context };
  return { results: await dynamicHypothesisReport(givenStep(step), record(config), calculation) };
}

/** Whether a dynamic network forecasts its time table as well as it says. */
export async function fitCheck({ step }: { step?: DbnStepPlan }, context: RouteContext) {
  return { results: await dynamicFitReport(givenStep(step), { run: context.run, workers: context }) };
}

/** Ordinary networks in place of the dynamic ones. */
export function standIns({ model, networkIds }: { model?: Model; networkIds?: string[] }) {
  if (!model) throw new Refusal('The request brings no model.');
  return { results: standInsOf(completeModel(model), networkIds) };
}

/** Dynamic networks together with the ordinary ones that they all read. */
export async function shared(request: SharedRequest, context: RouteContext) {
  return { results: await calculateShared(request, { run: context.run, workers: context }) };
}

/** Networks that are written out over their steps as one dynamic network; `case`: its id, or its position. */
export function rollUp({
  model,
  networks,
  case: chosen,
}: {
  model?: Model;
  networks?: string[];
  case?: string | number;
}) {
  if (!model || !networks?.length) throw new Refusal('The request names no networks.');
  const cases = records(model.dataSets).map(completeCase);
  const data = cases.find(({ id }) => id === chosen) ?? cases[typeof chosen === 'number' ? chosen : 0];
  return { results: rolledUp(completeModel(model), networks, data) };
}

/** How far a run is. */
export function progress({ runId }: Record<string, unknown>, { runs }: Service) {
  const run = runs.find(String(runId)) ?? runs.find(wholeRun(runId));
  return success({ results: runProgress(run) });
}

/** Stops a run. One that calculates several cases has to answer them all, so that the end of one ends it. */
export async function cancel({ runId }: Record<string, unknown>, { runs }: Service) {
  const name = String(runId);
  return success({ results: await runs.cancel(runs.find(name) ? name : wholeRun(runId)) });
}

/** "<run id>:<case id>" names a case of a run. */
function wholeRun(runId: unknown) {
  return String(runId).split(':', 1)[0];
}

function givenStep(step: DbnStepPlan | undefined): DbnStepPlan {
  if (!step || typeof step !== 'object')
    throw new Refusal('The request brings no step of a dynamic network.');
  return step;
}
