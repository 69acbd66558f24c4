/*
 * Gathers errors for engine choices that can't be calculated: one for each network that
 * ddNetworksBesideSteps returns, and at most one for the model as a whole. The texts of the former
 * come with the search, while combineAllRefusal words the latter and can be called by itself.
 */
import type { Model } from '../../../common/document/documentTypes';
import { ddNetworksBesideSteps, ddTpxMismatch } from '../../../common/document/engineChoice';
import { networkById } from '../../model/document/modelLookUps';
import type { ModelProblem } from './problemTypes';

/** What the engines that were chosen cannot calculate. */
export function checkEngines(model: Model, particle: boolean): ModelProblem[] {
  const [first] = model.networks;
  // A model without networks has no first one, so the check for the whole model is skipped.
  const mismatch = first && combineAllRefusal(model, particle);
  const problemOf = (networkId: string, message: string) => ({
    severity: 'error' as const,
    message,
    networkId,
    networkName: networkById(model, networkId)!.name || networkId,
  });
  // The error about the whole model comes last and is placed on the first network, as it has none
  // of its own.
  return [
    ...[...ddNetworksBesideSteps(model, particle)].map(
      ([networkId, message]): ModelProblem => ({
        code: 'link.dd-beside-steps',
        ...problemOf(networkId, message),
        fix: { kind: 'use-particles', label: 'Calculate with TRAVEX', networkId },
      }),
    ),
    ...(mismatch ? [{ code: 'model.dd-combines-all', ...problemOf(first.id, mismatch) }] : []),
  ];
}

/** The model combines all its networks, which the engine chosen for it cannot do. */
export function combineAllRefusal(model: Model, particle: boolean): string | undefined {
  if (!ddTpxMismatch(model, particle)) return undefined;
  // Any setting other than combineAll, even a missing one, is worded as “Pass results”.
  const mode =
    model.settings?.particle?.crossNetwork === 'combineAll' ? 'Combine all networks' : 'Pass results';
  return `This model is set up for the TRAVEX engine — its cross-network mode is “${mode}”, which Dynamic Discretisation can’t apply. Set the model’s engine to TRAVEX in Model settings → Engine to calculate it (or change the cross-network mode there).`;
}
