import type { Case, Model } from '../../../common/document/documentTypes';
import type {
  CausalConfig,
  CounterfactualConfig,
  CounterfactualReport,
  EffectsConfig,
  EffectsReport,
  GenerateConfig,
  GeneratedCausal,
  IdentifyAnswer,
  IdentifyConfig,
  NecessityReport,
  PolicyConfig,
  PolicyReport,
} from '../../../common/routes/causalRouteTypes';
import { apiRoot } from '../../model/bridge/engineAddress';
import { caseById } from '../../model/document/modelLookUps';
import { stripGeneratedNetworks } from '../../model/networks/generatedNetworks';
import { modelInCase } from '../client/caseConstants';
import { engineModel } from '../client/engineDocument';
import {
  documentText,
  forgetModelToken,
  isModelNotCached,
  modelOrTokenBody,
  tokenForDocument,
} from '../client/modelToken';
import { requireCalculable } from '../planning/calculationRefusal';
import {
  answerMember,
  askRoute,
  EngineUnavailableError,
  goodAnswer,
  type RouteOptions,
  type RouteReply,
} from './routeClient';

/** The engine stopped the calculation as it was asked to. */
class CausalCancelledError extends Error {
  override name = 'CausalCancelledError';
  readonly cancelled = true;

  constructor() {
    super('The causal calculation was cancelled.');
  }
}

interface CausalOptions extends RouteOptions {
  /** Names the run for a cancel. */
  calcId?: string;
}

/** The best policy for an outcome. */
export function causalPolicy(
  model: Model,
  request: PolicyConfig,
  options?: CausalOptions,
): Promise<PolicyReport> {
  return askInCase('causal/policy', 'The policy search failed', model, request, options);
}

/** What interventions change in an outcome. */
export function causalEffects(
  model: Model,
  request: EffectsConfig,
  options?: CausalOptions,
): Promise<EffectsReport> {
  return askInCase('causal/effects', 'The causal effects calculation failed', model, request, options);
}

async function askInCase<T>(
  route: string,
  fallback: string,
  model: Model,
  request: CausalConfig,
  { calcId, ...options }: CausalOptions = {},
): Promise<T> {
  const { json, priors } = await documentAndPriors(model, request, options);
  const dataSets = [{ id: request.dataSet, observations: [] } as unknown as Case];
  const body = { model: { ...json, dataSets }, config: { ...request, calcId }, particle: true, ...priors };
  const reply = await askRoute(route, body, options);
  throwIfMissingOrStopped(reply);
  return answerMember(reply, 'results', fallback, ' ') as T;
}

/** What the user drew, with the constants as the request's case sets them. */
async function documentAndPriors(
  model: Model,
  { dataSet, outcome, network = outcome?.network }: CausalConfig,
  { server }: RouteOptions,
) {
  // What follows from the structure alone can be told of a network that is not finished.
  if (network) requireCalculable(model, [network], 'particle');
  const own = modelInCase(stripGeneratedNetworks(model), caseById(model, dataSet));
  const { json, standIns } = await engineModel(own, { server });
  const { particlePriors } = standIns;
  return { json, priors: particlePriors.length ? { particlePrior: particlePriors } : {} };
}

function throwIfMissingOrStopped({ status, answer }: RouteReply) {
  if (answer?.reason === 'cancelled') throw new CausalCancelledError();
  if (status === 404) throw new EngineUnavailableError();
}

/** What would have happened, given what did; with a treatment, how necessary and sufficient it was. */
export async function causalCounterfactual<Report = CounterfactualReport | NecessityReport>(
  model: Model,
  request: CounterfactualConfig,
  { calcId, ...options }: CausalOptions = {},
): Promise<Report> {
  const { json, priors } = await documentAndPriors(model, request, options);
  const modelJson = documentText(json);
  const fields = { config: { ...request, calcId }, particle: true, ...priors };
  const ask = (token: string | null) =>
    askRoute('causal/counterfactual', modelOrTokenBody(json, token, fields), options);
  const token = tokenForDocument(options.server ?? apiRoot(), modelJson);
  let reply = await ask(token);
  if (token && isModelNotCached(reply.answer)) {
    forgetModelToken(token);
    reply = await ask(null);
  }
  throwIfMissingOrStopped(reply);
  // Older engines know only the other form of the question.
  const { answer } = reply;
  const asksForMore = answer && answer.status !== 'success' && answer.reason === 'needs_treatment';
  if (request.interventions && asksForMore) throw new EngineUnavailableError();
  return answerMember(reply, 'results', 'The counterfactual could not be calculated') as Report;
}

/** Null when the engine cannot write the question as a network. */
export async function causalGenerate(
  model: Model,
  config: GenerateConfig,
  options: RouteOptions = {},
): Promise<GeneratedCausal | null> {
  const { json, priors } = await documentAndPriors(model, config, options);
  const reply = await askRoute('causal/generate', { model: json, config, ...priors }, options);
  if (isNotServed(reply)) return null;
  const fallback = 'The causal network could not be generated';
  const generated = answerMember(reply, 'generate', fallback);
  if (generated.counterfactual?.network || generated.effects?.network) return generated;
  throw new Error(reply.answer?.messages?.join('\n') || `${fallback} (${reply.status})`);
}

/** A missing route, or the greeting of a service that has no answer. */
function isNotServed({ status, answer }: RouteReply) {
  return status === 404 || (!!answer?.service && answer.status === 'ok');
}

/** Whether an effect can be told from what is observed, or what lies below a node. */
export async function causalIdentify(
  model: Model,
  config: IdentifyConfig,
  options: RouteOptions = {},
): Promise<IdentifyAnswer> {
  const { json } = await documentAndPriors(model, {}, options);
  const reply = await askRoute('causal/identify', { model: json, config }, options);
  if (isNotServed(reply))
    throw new Error('Identifiability needs the current engine: restart it with the current build.');
  const { identify, descendants } = goodAnswer(reply, 'Identifiability could not be checked');
  return { identify, descendants };
}
