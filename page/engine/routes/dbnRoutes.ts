import type { Model } from '../../../common/document/documentTypes';
import type { DbnClassification } from '../../../common/document/dynamicRunTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { FitCheckConfig, HypothesisConfig } from '../../../common/routes/analysisRouteTypes';
import type {
  DbnCaseAnswer,
  DbnPrecisionRequest,
  DbnStepPlan,
  FoldedRun,
} from '../../../common/routes/dynamicTypes';
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { cancelledError } from '../../model/bridge/engineFetch';
import { networkById } from '../../model/document/modelLookUps';
import { isLostStepLink } from '../../model/links/stepLinks';
import { useModelStore } from '../../model/store/modelStore';
import { addRunResources } from '../client/runResources';
import type { DbnHandover } from '../dynamic/dbnHandover';
import { CALCULATION_MODE_KEY, modelCalculationMode } from './calculationModes';
import { engineCapsNow } from './engineCaps';
import { askRoute, type RouteReply } from './routeClient';

type Signal = AbortSignal | null;

/** A node that a precision run must bring to its target, at the steps that other networks read. */
export interface MustMeetNode {
  node: string;
  steps?: number[];
}

export interface DbnCalcOptions {
  /** The nodes whose law at the end of the run is asked for. */
  endLaws?: string[];
  /** The nodes whose draws at every step are asked for. */
  paths?: string[];
  pathDraws?: number;
  stepLaws?: { nodes: string[]; step: number }[];
  /** The ordinary networks that read the network and have findings of their own. */
  downstream?: DbnHandover;
  dbnId?: string;
  precision?: DbnPrecisionRequest & { mustMeet?: MustMeetNode[] };
  particles?: number;
  runId?: string;
  network?: string;
  seed?: number;
}

export interface DbnCaseRequest {
  id: string;
  step: DbnStepPlan;
  downstream?: DbnHandover;
}

export interface DbnProgress {
  running?: boolean;
  phase?: string;
  step?: number;
  steps?: number;
  /** Of the whole run, from 0 to 1. */
  fraction?: number;
  elapsedMs?: number;
  /** Passes over the time table. */
  evaluations?: number;
}

export const DBN_UNAVAILABLE =
  'This engine cannot calculate dynamic networks: it is older than the DBN route. Update the engine (core, api and sidecar) to calculate or unroll this network; it can still be opened and edited.';
const DBN_TESTS_UNAVAILABLE =
  "This engine cannot test a dynamic network's parameters yet: update the engine.";
const DBN_FIT_UNAVAILABLE = "This engine cannot check a dynamic network's fit yet: update the engine.";
const SERIES_UNAVAILABLE = 'This engine cannot show a series as a dynamic network: update the engine.';

export function classifyDbn(step: DbnStepPlan, signal?: Signal): Promise<DbnClassification> {
  return resultsOf('classify', { step }, signal);
}

/** The network written out step by step. */
export function unrollDbn(
  step: DbnStepPlan,
  signal?: Signal,
): Promise<Pick<DbnResult, 'subgraph' | 'observations'>> {
  return resultsOf('calculate', { step, options: { unroll: true }, ...modeOption() }, signal);
}

/** Folds networks that were written out step by step into one dynamic network. */
export function rollUpDbn(
  { networks: all, links = [], dataSets }: Model,
  networks: string[],
  caseId: string,
  signal?: Signal,
): Promise<Partial<FoldedRun>> {
  return resultsOf('rollup', { model: { networks: all, links, dataSets }, networks, case: caseId }, signal);
}

export function calculateDbn(
  step: DbnStepPlan,
  options?: DbnCalcOptions,
  signal?: Signal,
): Promise<DbnResult> {
  return resultsOf('calculate', { step, ...(options && { options }), ...modeOption() }, signal);
}

export async function calculateDbnCases(
  cases: DbnCaseRequest[],
  options?: DbnCalcOptions,
  signal?: Signal,
): Promise<DbnCaseAnswer[]> {
  const reply = await ask('calculate', { cases, ...(options && { options }), ...modeOption() }, signal);
  const answers = reply.answer?.cases;
  if (!isSuccess(reply) || !Array.isArray(answers)) throw refusal(reply);
  return answers;
}

/** The answers for a view that the user wrote out from the network. */
export function calculateDbnView(
  step: DbnStepPlan,
  view: unknown,
  options: Pick<DbnCalcOptions, 'particles' | 'seed'>,
  signal?: Signal,
): Promise<DbnResult> {
  return resultsOf('calculate', { step, view, options, ...modeOption() }, signal);
}

/** Calculates dynamic networks together with their common sources. */
export function calculateSharedHubs<Answer>(request: object, signal?: Signal): Promise<Answer> {
  return resultsOf('shared', { ...request, ...modeOption() }, signal);
}

export function dbnProgress(runId: string, signal?: Signal): Promise<DbnProgress> {
  return resultsOf('progress', { runId }, signal);
}

/** Cancels a run, or with "<run id>:<case id>" one case of it. */
export function cancelDbnRun(runId: string): Promise<unknown> {
  return resultsOf('cancel', { runId });
}

/** Tests the fixed parameters of a dynamic network. */
export function testDbnStatics(
  step: DbnStepPlan,
  config: HypothesisConfig,
  signal?: Signal,
): Promise<HypothesisReport> {
  return resultsOf('hypothesis', { step, config }, signal, DBN_TESTS_UNAVAILABLE);
}

/** Checks how well the dynamic network fits its data. */
export function checkDbnFit(
  step: DbnStepPlan,
  config: FitCheckConfig,
  signal?: Signal,
): Promise<FitCheckReport | { error: string }> {
  return resultsOf('fitcheck', { step, config }, signal, DBN_FIT_UNAVAILABLE);
}

/** The dynamic network and time table of a time series or a state-space model. */
export async function seriesStep<Answer>(spec: object, name?: string, signal?: Signal): Promise<Answer> {
  const reply = await askRoute('constructs/seriesstep', { spec, ...(name && { name }) }, { signal });
  if (isSuccess(reply) && reply.answer?.results) return reply.answer.results as Answer;
  throw refusal(reply, SERIES_UNAVAILABLE, 'The engine refused');
}

/** The model's calculation mode, where it says one and the engine takes it. */
export function modeOption() {
  const mode = modelCalculationMode(useModelStore.getState().model);
  return mode !== 'auto' && engineCapsNow().dbnCalculationMode ? { [CALCULATION_MODE_KEY]: mode } : {};
}

async function resultsOf<T>(route: string, body: object, signal?: Signal, unavailable?: string): Promise<T> {
  const reply = await ask(route, body, signal);
  if (!isSuccess(reply)) throw refusal(reply, unavailable);
  return reply.answer!.results as T;
}

async function ask(route: string, body: object, signal?: Signal): Promise<RouteReply> {
  const reply = await askRoute(`dbn/${route}`, body, { signal });
  const { answer } = reply;
  addRunResources(answer?.run);
  if (answer?.reason === 'cancelled' && !isSuccess(reply)) throw cancelledError();
  return reply;
}

function isSuccess({ ok, answer }: RouteReply): boolean {
  return ok && answer?.status === 'success';
}

function refusal(
  { status, answer }: RouteReply,
  unavailable = DBN_UNAVAILABLE,
  refused = 'The engine refused the dynamic network',
): Error {
  if (status === 404) return new Error(unavailable);
  return new Error(answer?.messages?.join(' ') || `${refused} (${status}).`);
}

/** The user's Must-meet nodes of the network that the run calculates, with the steps that others read. */
export function mustMeetNodes(model: Model, networkId: string, step: DbnStepPlan): MustMeetNode[] {
  const dynamic = new Set(
    step.nodes.filter(({ role = 'dynamic' }) => role === 'dynamic').map(({ id }) => id),
  );
  const lastStep = step.table.rows.length + (step.horizon ?? 0);
  return (model.settings?.particle?.requiredNodes ?? [])
    .filter(({ network, node }) => network === networkId && dynamic.has(node))
    .map(({ node }) => {
      const links = (model.links ?? []).filter(
        (link) =>
          link.sourceNetwork === networkId &&
          link.sourceNode === node &&
          link.targetNetwork !== networkId &&
          !isLostStepLink(link),
      );
      const steps = [...new Set(links.map((link) => link.step ?? lastStep))].sort((a, b) => a - b);
      return { node, ...(steps.length && { steps }) };
    });
}

/** The network's line in the precision report; null when the run had no target. */
export function dbnPrecisionLine(
  model: Model,
  networkId: string,
  result: DbnResult | null | undefined,
): string | null {
  const diagnostics = result?.diagnostics ?? {};
  const { precision, relCi, target, decidedBy, mustMeet } =
    typeof diagnostics.precision === 'object' ? (diagnostics.precision ?? {}) : diagnostics;
  if (precision !== 'met' && precision !== 'not reached') return null;
  const network = networkById(model, networkId);
  const reached =
    relCi === undefined
      ? 'the figure was not reported'
      : `${plusMinus(relCi)} (the 90th percentile over its nodes and steps)`;
  const head = `${network?.name || networkId}: ${reached}`;
  const goal = target === undefined ? null : plusMinus(target);
  if (precision === 'met') return `${head} - within the ${goal ?? 'precision'} asked for.`;
  const [worst] = decidedBy === 'mustMeet' ? (mustMeet ?? []) : [];
  if (!worst) return `${head} - not reached at the maximum.`;
  const node = network?.nodes.find(({ id }) => id === worst.node)?.name || worst.node;
  return `${head} - not reached: the Must-meet node ${node} at step ${worst.step} is at ${plusMinus(worst.figure)} against ${goal ?? 'the target'}.`;
}

function plusMinus(share = Number.NaN): string {
  return `±${Number((share * 100).toPrecision(2))}%`;
}
