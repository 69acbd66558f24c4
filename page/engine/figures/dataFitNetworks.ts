import type { Model } from '../../../common/document/documentTypes';
import type { LearningKind } from '../../../common/document/learningTypes';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { ConstructRequest } from '../../../common/routes/learningRouteTypes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isDataDbn } from '../constructs/comparableNetworks';

/** The kinds of learning whose networks can be checked against their data. */
export const DATA_FIT_KINDS: readonly LearningKind[] = [
  'distributionFit',
  'lifetime',
  'glm',
  'betaBinomial',
  'normal',
  'eventRate',
  'reliabilityGrowth',
  'multinomial',
];

export function dataFitNetworks(model: Model): { id: string; name: string }[] {
  return model.networks
    .filter(({ id }) => isDynamicFitNetwork(model, id) || dataFitConstruct(model, id))
    .map(({ id, name }) => ({ id, name }));
}

/** A dynamic network that the user drew over a time table: it is checked one step ahead in time. */
export function isDynamicFitNetwork(model: Model, networkId: string): boolean {
  return isDataDbn(model, networkId) && !constructOfNetwork(model, networkId);
}

/** What the engine is told of a learned network that it checks. */
export function dataFitConstruct(model: Model, networkId: string): Required<ConstructRequest> | undefined {
  const { kind, spec = {} } = constructOfNetwork(model, networkId) ?? {};
  return kind && DATA_FIT_KINDS.includes(kind) ? { construct: engineConstructKind(kind), spec } : undefined;
}
