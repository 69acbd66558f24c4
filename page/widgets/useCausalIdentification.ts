import type { Model } from '../../common/document/documentTypes';
import type { CausalReference } from '../../common/routes/analysisRouteTypes';
import type { Identification } from '../../common/routes/causalRouteTypes';
import { identifyEffects } from '../engine/causal/causalIdentification';
import { type AnswerState, useAnswer } from './useAnswer';

/** Whether an effect is identifiable in the model as it is now: asked again when nodes, links or common causes change. */
export function useCausalIdentification(
  model: Model,
  treatments: readonly CausalReference[],
  outcome: CausalReference | undefined,
): AnswerState<Identification | undefined> {
  const key = outcome && treatments.length ? JSON.stringify([treatments, outcome, structureOf(model)]) : '';
  return useAnswer(key, () => identifyEffects(model, treatments, outcome!));
}

function structureOf({ networks, links = [] }: Model) {
  return [
    networks.map(({ id, nodes, links: inside, confounders = null }) => [
      id,
      nodes.map((node) => [node.id, !!node.latent]),
      inside,
      confounders,
    ]),
    links,
  ];
}
