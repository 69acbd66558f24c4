/*
 * Builds the request for recomputing a stored analysis from its settings. A builder chosen by kind
 * supplies the specific fields, and buildRecomputeRequest adds the sample flag and the case. Some
 * stored node choices pass through presentNodes first, so that nodes deleted since are not asked
 * for.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import { networkById } from '../../model/store/storeModelHelpers';
import type { NodeRef } from '../list/analysisTexts';
import { WHOLE_MODEL } from '../particles/particleScope';
import { recomputeEngine } from './recomputeRules';

/**
 * A kind without an entry contributes no fields of its own; its request holds at most `sample` and
 * `dataSet`.
 */
const REQUESTS: Record<string, (model: Model, analysis: Analysis) => AnalysisConfig> = {
  bivariate: (_, { settings: { nodes } }) => ({ nodes }),
  dependency: (model, { settings }) => ({ nodes: presentNodes(model, settings.selNodes) }),
  responseSurface: (_, { settings: { target, nodes, bins } }) => ({ target, nodes, bins }),
  sensitivity(model, analysis) {
    const { settings, scope } = analysis;
    const { targetNetwork, targetNode, sensitivityNodes, reportSettings } = settings;
    const wholeModel = scope.networkId === WHOLE_MODEL;
    // For the whole model the target's network serves as home, so a node stored without a network
    // is looked up there.
    const home = wholeModel ? (targetNetwork as string) : scope.networkId;
    return {
      ...(wholeModel ? { targetNetwork } : { network: home }),
      targetNode,
      sensitivityNodes: presentNodes(model, sensitivityNodes, home),
      reportSettings,
      ...((wholeModel || recomputeEngine(analysis) === 'tpx') && { engine: 'tpx' }),
    };
  },
};

/** What the engine is asked for a stored analysis in one of its cases: what its page asked last. */
export function buildRecomputeRequest(model: Model, analysis: Analysis, caseId?: string): AnalysisConfig {
  return {
    ...REQUESTS[analysis.kind]?.(model, analysis),
    ...(!!analysis.settings.sample && { sample: true }),
    ...(caseId && { dataSet: caseId }),
  };
}

/** The chosen nodes that are still there, as they are stored. One without a network lies in `home`, or anywhere. */
export function presentNodes<Stored extends string | NodeRef>(
  model: Model,
  stored: unknown,
  home?: string,
): Stored[] {
  // A bare string is treated as a node without a network. With `home` holding n1 but not n2,
  // ['n1', 'n2'] becomes ['n1']. A network that no longer exists makes its nodes absent rather
  // than failing.
  const isPresent = (each: Stored) => {
    const { node, network = home }: NodeRef = typeof each === 'string' ? { node: each } : each;
    const networks = network ? [networkById(model, network)] : model.networks;
    return networks.some((one) => one?.nodes.some(({ id }) => id === node));
  };
  return ((stored ?? []) as Stored[]).filter(isPresent);
}
