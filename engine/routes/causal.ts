import type { CausalReference } from '../../common/routes/analysisRouteTypes';
import { type AnalysisRequest, settingsOf } from '../calculation/calculatedCase';
import { type CounterfactualSettings, counterfactualReport } from '../causal/counterfactual';
import { type EffectsSettings, effectsReport } from '../causal/effects';
import { type GenerateSettings, generatedNetwork } from '../causal/generate';
import { descendantsOf, identifyEffect } from '../causal/identify';
import { type PolicySettings, policyReport } from '../causal/policy';
import type { CausalRequest } from '../causal/question';
import type { RouteContext } from '../work/routeContext';

interface IdentifyQuestion {
  /** Either what lies below a node, … */
  descendantsOf: CausalReference;
  /** … or whether the effect of some nodes on another can be told from observations. */
  treatments: CausalReference[];
  outcome: CausalReference;
}

/** Reads the structure of a model only; nothing is calculated. */
export async function identify(request: AnalysisRequest<IdentifyQuestion>, { documents }: RouteContext) {
  const { model } = await documents.of(request);
  const { descendantsOf: node, treatments = [], outcome } = settingsOf(request);
  if (node) return { descendants: descendantsOf(model, node) };
  return { identify: identifyEffect(model, treatments, outcome) };
}

/** What interventions change in an outcome. */
export async function effects(request: CausalRequest<EffectsSettings>, context: RouteContext) {
  return { results: await effectsReport(request, context) };
}

/** The policy under which an outcome is best. */
export async function policy(request: CausalRequest<PolicySettings>, context: RouteContext) {
  return { results: await policyReport(request, context) };
}

/** What would have happened, given what did; or how necessary and sufficient a cause was. */
export async function counterfactual(request: CausalRequest<CounterfactualSettings>, context: RouteContext) {
  return { results: await counterfactualReport(request, context) };
}

/** The question as a network of its own. Where there is no such network, clients ask the routes above. */
export async function generate(request: CausalRequest<GenerateSettings>, { documents }: RouteContext) {
  const made = await generatedNetwork(request, documents);
  return made ? { generate: made } : { service: 'engine', status: 'ok' };
}
