import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import type { RouteOptions } from '../../engine/routes/routeClient';
import { networkById } from '../../model/document/modelLookUps';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import type { NodeRef } from '../blocks/nodeRefs';
import type { Recomputed, RecomputeRun } from '../catalogue/analysisDefinition';

/** Asks what the page of a kind asked last, in the analysis's own case; `question` takes it from the settings. */
export function readAnew<A extends Analysis>(
  ask: (model: Model, config: AnalysisConfig, options: RouteOptions) => Promise<object>,
  question: (settings: A['settings'], model: Model) => AnalysisConfig,
) {
  return async ({ model, signal, calcId }: RecomputeRun, analysis: A): Promise<Recomputed> => {
    const { settings } = analysis;
    const request = { ...question(settings, model), ...placeOf(settings, analysisCaseId(analysis)), calcId };
    return { data: await ask(model, request, { signal }), engine: 'tpx' };
  };
}

/** The members that every request has: the case, and whether exact laws may be drawn from. */
export function placeOf({ sample }: Analysis['settings'], caseId: string | undefined): AnalysisConfig {
  return { ...(!!sample && { sample: true }), ...(caseId && { dataSet: caseId }) };
}

/** The chosen nodes that are still there, as they are stored. One without a network may lie anywhere. */
export function presentNodes<Stored extends string | NodeRef>(
  model: Model,
  stored: readonly Stored[] = [],
): Stored[] {
  return stored.filter((each) => {
    const { node, network }: NodeRef = typeof each === 'string' ? { node: each } : each;
    const networks = network ? [networkById(model, network)] : model.networks;
    return networks.some((one) => one?.nodes.some(({ id }) => id === node));
  });
}
