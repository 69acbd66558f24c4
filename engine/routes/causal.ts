import type {
  CounterfactualConfig,
  EffectsConfig,
  GenerateConfig,
  IdentifyConfig,
  PolicyConfig,
} from '../../common/routes/causalRouteTypes';
import { type AnalysisRequest, settingsOf } from '../calculation/caseForAnalyses';
import { counterfactualReport } from '../causal/counterfactual';
import { effectsReport } from '../causal/effects';
import { generatedNetwork } from '../causal/generate';
import { descendantsOf, identifyEffect } from '../causal/identify';
import { policyReport } from '../causal/policy';
import type { CausalRequest } from '../causal/question';
import type { RouteContext } from '../work/routeContext';

/** Reads the structure of a model only; nothing is calculated. */
export async function identify(request: AnalysisRequest<IdentifyConfig>, { documents }: RouteContext) {
  const { model } = await documents.of(request);
  const { descendantsOf: node, treatments = [], outcome } = settingsOf(request);
  if (node) return { descendants: descendantsOf(model, node) };
  return { identify: identifyEffect(model, treatments, outcome) };
}

/** What interventions change in an outcome. */
export async function effects(request: CausalRequest<EffectsConfig>, context: RouteContext) {
  return { results: await effectsReport(request, context) };
}

/** The policy under which an outcome is best. */
export async function policy(request: CausalRequest<PolicyConfig>, context: RouteContext) {
  return { results: await policyReport(request, context) };
}

/** What would have happened, given what did; or how necessary and sufficient a cause was. */
export async function counterfactual(request: CausalRequest<CounterfactualConfig>, context: RouteContext) {
  return { results: await counterfactualReport(request, context) };
}

/** The question as a network of its own. Where there is no such network, clients ask the routes above. */
export async function generate(request: CausalRequest<GenerateConfig>, { documents }: RouteContext) {
  const made = await generatedNetwork(request, documents);
  return made ? { generate: made } : { service: 'engine', status: 'ok' };
}
