import type { Model } from '../../../common/document/documentTypes';
import type { ResultValue } from '../../../common/document/resultTypes';
import type { AnalysisConfig, AnalysisResults, NodeSamples } from '../../../common/routes/analysisRouteTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { engineModel, modelForAnalysis } from '../client/engineDocument';
import { modelOrTokenBody, tokenForModelId } from '../client/modelToken';
import {
  answerMember,
  askHeld,
  askRoute,
  askWithDocument,
  goodAnswer,
  type HeldResults,
  markedError,
  type RouteOptions,
  type RouteReply,
  requireNetworks,
} from './routeClient';

/** Reads what the engine holds of the model's last calculation. */
type ModelAnalysis = <T extends object = AnalysisResults>(
  model: Model,
  config: AnalysisConfig,
  options?: RouteOptions,
) => Promise<T>;

export const runBivariate = modelAnalysis('tools/bivariate', 'Bivariate failed');
export const runRisk = modelAnalysis('tools/risk', 'Tail & risk failed');
export const runHypothesis = modelAnalysis('tools/hypothesis', 'Hypothesis tests failed');
export const runResponseSurface = modelAnalysis('tools/response-surface', 'Response surface failed');
export const runDependency = modelAnalysis(
  'tools/dependency',
  'Dependency matrix failed',
  'Dependency matrix cancelled',
);

function modelAnalysis(route: string, failure: string, cancelled?: string): ModelAnalysis {
  return async <T extends object>(model: Model, config: AnalysisConfig, options?: RouteOptions) => {
    requireNetworks(model);
    const reply = await askHeld(route, { model }, { config }, options);
    return resultsOf<T>(reply, failure, cancelled);
  };
}

function resultsOf<T extends object>(reply: RouteReply, failure: string, cancelled?: string): T {
  if (cancelled && reply.answer?.reason === 'cancelled') throw markedError(cancelled, { cancelled: true });
  return (goodAnswer(reply, failure).results ?? {}) as T;
}

/** With `engine` "tpx" it reads the last calculation, else the engine calculates anew by discretisation. */
export async function runSensitivity<T extends object = AnalysisResults>(
  model: Model,
  config: AnalysisConfig,
  options: RouteOptions = {},
): Promise<T> {
  requireNetworks(model);
  const failure = 'Sensitivity analysis failed';
  if (config.engine === 'tpx')
    return resultsOf(await askHeld('tools/sensitivity', { model }, { config }, options), failure);
  const body = { model: await modelForAnalysis(model), config };
  const reply = await askRoute('tools/sensitivity', body, options);
  return resultsOf(reply, failure, 'Sensitivity analysis cancelled');
}

/** The answer to a question that the engine has no joint law for. */
interface SampledAnswer extends AnalysisResults {
  noExactJoint?: boolean;
  offer?: string;
  noExactJointMessage?: string;
}

/** The tests; where the engine has no joint law and offers to sample one, by sampling. */
export async function runHypothesisFilled<T extends object = AnalysisResults>(
  model: Model,
  config: AnalysisConfig,
  options?: RouteOptions,
): Promise<T> {
  const first = await runHypothesis<SampledAnswer>(model, config, options);
  if (!first.noExactJoint || first.offer !== 'sampled' || config.sample) return first as T;
  const second = await runHypothesis<SampledAnswer>(model, { ...config, sample: true }, options);
  return withSampledComparisons(first, second) as T;
}

export function withSampledComparisons(first: SampledAnswer, second: SampledAnswer): SampledAnswer {
  const { noExactJointMessage } = first;
  return {
    ...second,
    noExactJoint: false,
    sampledNoExactJoint: true,
    ...(noExactJointMessage && { noExactJointMessage }),
  };
}

/** Compares a quantity across networks. */
export async function runAcross<T extends object = AnalysisResults>(
  config: AnalysisConfig,
  { modelId, ...options }: RouteOptions & { modelId: string | undefined },
): Promise<T> {
  const reply = await askHeld('tools/across', { modelId }, { config }, options);
  if (reply.status === 404)
    throw new Error(
      'The engine running is older than this analysis: restart the engine with the current build to compare across networks.',
    );
  return resultsOf(reply, 'Compare across networks failed');
}

export async function runFitCheck<T = AnalysisResults>(
  model: Model,
  request: object,
  options?: RouteOptions,
): Promise<T> {
  requireNetworks(model);
  const reply = await askHeld('tools/fitcheck', { model }, request, options);
  return answerMember(reply, 'fit', 'The fit check failed');
}

export interface GraphQuery {
  network: string;
  node: string;
  query: string;
  /** Nodes with a finding that fixes them, and nodes with any finding. */
  hard?: string[];
  evidence?: string[];
}

/** The nodes that the query finds in the network's graph. */
export async function graphQuery(
  model: Model,
  { network, node, query, hard, evidence }: GraphQuery,
  options?: RouteOptions,
): Promise<string[]> {
  requireNetworks(model);
  const config = { network, node, query, hard, evidence };
  const reply = await askRoute('tools/graph', { model: await modelForAnalysis(model), config }, options);
  return resultsOf<{ nodes?: string[] }>(reply, 'Graph query failed').nodes ?? [];
}

/** The probability grid that a node's expression means; null when the engine gave none. */
export async function generateNpt(
  model: Model,
  { node, network }: { node: string; network?: string },
  options: RouteOptions = {},
): Promise<number[][] | null> {
  requireNetworks(model);
  if (!node) throw new Error('No node to generate');
  const { json } = await engineModel(model, { server: options.server });
  const reply = await askWithDocument('tools/npt', model, json, { node, network }, options);
  if (!reply) throw new Error('NPT generation failed: the engine did not accept the model');
  const tables = resultsOf<Record<string, { probabilities?: number[][] }>>(reply, 'NPT generation failed');
  return tables[node]?.probabilities ?? null;
}

export interface NodeRequest {
  node: string;
  network?: string;
  /** The case. */
  dataSet?: string;
}

/** Every distinct value of a node's result, ungrouped. */
export async function fetchFullMarginal(
  request: NodeRequest,
  { modelId, ...options }: RouteOptions & { modelId: string | undefined },
): Promise<ResultValue[]> {
  const reply = await askHeld('tools/marginal', { modelId }, request, options, {
    notCalculated: 'The full marginal needs the calculated case loaded in the engine: calculate, then copy.',
    noLongerLoaded: 'The results for this case are no longer loaded: calculate, then copy.',
  });
  if (reply.status === 404)
    throw new Error(
      'The engine running is older than this: restart it with the current build to copy every value.',
    );
  return answerMember(reply, 'results', 'Could not read the full marginal');
}

const NO_PARTICLES = 'No particles available — recalculate with the particle engine, then copy particles.';

/** All draws of a node. */
export async function fetchNodeSamples(
  model: Model,
  { node, network, dataSet }: NodeRequest,
  options?: RouteOptions,
): Promise<NodeSamples> {
  requireNetworks(model);
  if (!node) throw new Error('No node');
  const held: HeldResults = { model };
  const texts = { notCalculated: NO_PARTICLES, noLongerLoaded: NO_PARTICLES };
  const reply = await askHeld('tools/samples', held, { node, network, dataSet }, options, texts);
  const samples = answerMember<NodeSamples['samples']>(reply, 'samples', 'Copy particles failed');
  if (!Array.isArray(samples)) throw new Error(`Copy particles failed (${reply.status})`);
  const { type, count } = reply.answer as unknown as NodeSamples;
  return { type, count, samples };
}

export interface ValueSampleOptions extends RouteOptions {
  /** Of the calculation to read; by default that of the model. */
  token?: string;
  modelId?: string;
  max?: number;
}

/** The draws of a node with numbers; null when there are none to be had. */
export async function fetchNodeValueSamples(
  node: string,
  network: string | undefined,
  dataSet: string | undefined,
  { token, modelId, max, ...options }: ValueSampleOptions = {},
): Promise<number[] | null> {
  const held = token ?? tokenForModelId(options.server ?? apiRoot(), modelId);
  if (!held) return null;
  const body = modelOrTokenBody('', held, { node, network, dataSet, max });
  const reply = await askRoute('tools/samples', body, options).catch(() => null);
  const { type, samples } = (reply?.ok ? reply.answer : null) ?? {};
  return type === 'value' && Array.isArray(samples) ? samples.filter(Number.isFinite) : null;
}
