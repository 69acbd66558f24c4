import type { Model, Network } from '../../../common/document/documentTypes';
import {
  isDynamicNetwork,
  modelDefaultEngine,
  resolvedNetworkEngine,
} from '../../../common/document/engineChoice';
import type { LearningKind } from '../../../common/document/learningTypes';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** The kinds of learning whose networks take hypothesis tests. */
export const HYPOTHESIS_KINDS: readonly LearningKind[] = [
  'betaBinomial',
  'normal',
  'eventRate',
  'lifetime',
  'distributionFit',
  'reliabilityGrowth',
  'multinomial',
  'glm',
  'timeSeries',
  'multivariateNormal',
  'factorModel',
  'multiResponse',
];

/** The member of the spec's prediction that holds the size of the new case. */
export const PREDICTION_INPUT_KEYS: Partial<Record<LearningKind, string>> = {
  betaBinomial: 'n',
  eventRate: 'exposure',
  reliabilityGrowth: 'more',
  normal: 'se',
};

/** The node that holds it in the network. */
export const PREDICTION_INPUT_NODES: Partial<Record<LearningKind, string>> = {
  betaBinomial: 'n_pred',
  eventRate: 't_pred',
  reliabilityGrowth: 'more_time',
  normal: 'se_pred',
};

export function predictionInputKey(kind: LearningKind): string | undefined {
  return PREDICTION_INPUT_KEYS[kind];
}

/** An expression that is nothing but a number. */
export const ARITHMETIC_NUMBER_PATTERN =
  /^\s*Arithmetic\s*\(\s*([+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)\s*\)\s*$/;

function networkOf({ networks }: Model, networkId: string): Network | undefined {
  return networks.find(({ id }) => id === networkId);
}

/** Why a network's results cannot be tested. */
export function hypothesisNeedsParticleNote(model: Model, networkId: string): string | undefined {
  const network = networkOf(model, networkId);
  if (!network || isDynamicNetwork(network)) return undefined;
  if (resolvedNetworkEngine(model, network, modelDefaultEngine(model) === 'particle') === 'particle')
    return undefined;
  return `Hypothesis tests use the particle engine’s results, so they are not available for a network calculated with DD. “${network.name}” calculates with DD in this model.`;
}

/** Whether a dynamic network has nodes that hold for its whole run. */
export function dbnHasStaticNodes(model: Model, networkId: string): boolean {
  const network = networkOf(model, networkId);
  return (
    isDynamicNetwork(network) &&
    !network!.unrolledFrom &&
    network!.nodes.some(({ timeRole }) => timeRole === 'static')
  );
}

export function hypothesisTestNetworks(model: Model): { id: string; name: string }[] {
  return model.networks
    .filter(({ id }) => {
      const kind = constructOfNetwork(model, id)?.kind;
      return (kind && HYPOTHESIS_KINDS.includes(kind)) || dbnHasStaticNodes(model, id);
    })
    .map(({ id, name }) => ({ id, name }));
}

/** The nodes that can be compared with one another. */
export function continuousNodesOf(model: Model, networkId: string): { id: string; name: string }[] {
  const network = networkOf(model, networkId);
  if (!network || isDynamicNetwork(network)) return [];
  return network.nodes
    .filter(({ configuration }) => configuration.type === 'ContinuousInterval')
    .map(({ id, name }) => ({ id, name: name || id }));
}

export function canCompareNodeSet(model: Model, networkId: string): boolean {
  return !constructOfNetwork(model, networkId) && continuousNodesOf(model, networkId).length >= 2;
}
