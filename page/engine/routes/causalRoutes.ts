import type { Case, Model } from '../../../common/document/documentTypes';
import type { AnalysisResults, CausalReference } from '../../../common/routes/analysisRouteTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { stripGeneratedNetworks } from '../../model/networks/generatedNetworks';
import { engineModel } from '../client/engineDocument';
import { forgetModelToken, isModelNotCached, modelOrTokenBody, tokenForModel } from '../client/modelToken';
import {
  answerMember,
  askRoute,
  EngineUnavailableError,
  goodAnswer,
  type RouteOptions,
  type RouteReply,
} from './routeClient';

/** The engine stopped the calculation as it was asked to. */
export class CausalCancelledError extends Error {
  override name = 'CausalCancelledError';
  readonly cancelled = true;

  constructor() {
    super('The causal calculation was cancelled.');
  }
}

export interface CausalRequest {
  /** The case. */
  dataSet?: string;
  interventions?: unknown[];
  [key: string]: unknown;
}

export interface CausalOptions extends RouteOptions {
  /** Names the run for a cancel. */
  calcId?: string;
}

/** The best policy for an outcome. */
export function causalPolicy<T = AnalysisResults>(
  model: Model,
  request: CausalRequest,
  options?: CausalOptions,
): Promise<T> {
  return askInCase('causal/policy', 'The policy search failed', model, request, options);
}

/** What interventions change in an outcome. */
export function causalEffects<T = AnalysisResults>(
  model: Model,
  request: CausalRequest,
  options?: CausalOptions,
): Promise<T> {
  return askInCase('causal/effects', 'The causal effects calculation failed', model, request, options);
}

async function askInCase<T>(
  route: string,
  fallback: string,
  model: Model,
  request: CausalRequest,
  { calcId, ...options }: CausalOptions = {},
): Promise<T> {
  const { json, priors } = await documentAndPriors(model, options);
  const dataSets = [{ id: request.dataSet, observations: [] } as unknown as Case];
  const body = { model: { ...json, dataSets }, config: { ...request, calcId }, particle: true, ...priors };
  const reply = await askRoute(route, body, options);
  throwIfMissingOrStopped(reply);
  return answerMember(reply, 'results', fallback, ' ');
}

async function documentAndPriors(model: Model, { server }: RouteOptions) {
  const { json, standIns } = await engineModel(model, { server });
  const { particlePriors } = standIns;
  return { json, priors: particlePriors.length ? { particlePrior: particlePriors } : {} };
}

function throwIfMissingOrStopped({ status, answer }: RouteReply) {
  if (answer?.reason === 'cancelled') throw new CausalCancelledError();
  if (status === 404) throw new EngineUnavailableError();
}

/** What would have happened, given what did. */
export async function causalCounterfactual<T = AnalysisResults>(
  model: Model,
  request: CausalRequest,
  { calcId, ...options }: CausalOptions = {},
): Promise<T> {
  const { json, priors } = await documentAndPriors(model, options);
  const fields = { config: { ...request, calcId }, particle: true, ...priors };
  const ask = (token: string | null) => {
    const text = token ? '' : JSON.stringify(json);
    return askRoute('causal/counterfactual', modelOrTokenBody(text, token, fields), options);
  };
  const token = tokenForModel(options.server ?? apiRoot(), model);
  let reply = await ask(token);
  if (token && isModelNotCached(reply.answer)) {
    forgetModelToken(token);
    reply = await ask(null);
  }
  throwIfMissingOrStopped(reply);
  // Older engines know only the other form of the question.
  const asksForMore = reply.answer?.messages?.join(' ').includes("'treatment' needs 'treated' and 'control'");
  if (request.interventions && reply.answer?.status !== 'success' && asksForMore)
    throw new EngineUnavailableError();
  return answerMember(reply, 'results', 'The counterfactual could not be calculated');
}

/** The answer to a question about causes as a network of its own. */
export interface GeneratedCausal {
  counterfactual?: { network?: unknown; [key: string]: unknown };
  effects?: { network?: unknown; [key: string]: unknown };
  [key: string]: unknown;
}

/** Null when the engine cannot write the question as a network. */
export async function causalGenerate(
  model: Model,
  config: object,
  options: RouteOptions = {},
): Promise<GeneratedCausal | null> {
  const { json, priors } = await documentAndPriors(stripGeneratedNetworks(model), options);
  const reply = await askRoute('causal/generate', { model: json, config, ...priors }, options);
  if (isNotServed(reply)) return null;
  const fallback = 'The causal network could not be generated';
  const generated = answerMember<GeneratedCausal>(reply, 'generate', fallback);
  if (generated.counterfactual?.network || generated.effects?.network) return generated;
  throw new Error(reply.answer?.messages?.join('\n') || `${fallback} (${reply.status})`);
}

/** A missing route, or the greeting of a service that has no answer. */
function isNotServed({ status, answer }: RouteReply) {
  return status === 404 || (!!answer?.service && answer.status === 'ok');
}

export interface Identification {
  identify?: { identifiable: boolean; adjustmentSet?: CausalReference[]; reason?: string };
  descendants?: CausalReference[];
}

/** Whether an effect can be told from what is observed, or what lies below a node. */
export async function causalIdentify(
  model: Model,
  config: object,
  options: RouteOptions = {},
): Promise<Identification> {
  const { json } = await documentAndPriors(stripGeneratedNetworks(model), options);
  const reply = await askRoute('causal/identify', { model: json, config }, options);
  if (isNotServed(reply))
    throw new Error('Identifiability needs the current engine: restart it with the current build.');
  const { identify, descendants } = goodAnswer(
    reply,
    'Identifiability could not be checked',
  ) as Identification;
  return { identify, descendants };
}
