import type { Model } from '../../../common/document/documentTypes';
import { withoutNetworksInModel } from '../dynamic/derivedViews';
import { generatedNetworksOf } from '../networks/generatedNetworks';

/** The model without the networks, their node groups, the cases made for them and what was learned in them. */
export function withoutNetworksAndTheirs(model: Model, networkIds: ReadonlySet<string>): Model {
  if (!networkIds.size) return model;
  const stays = (networkId: string | undefined) => networkId === undefined || !networkIds.has(networkId);
  return withoutNetworksInModel(
    {
      ...model,
      dataSets: model.dataSets.filter(({ derivedFor }) => stays(derivedFor?.network)),
      ...(model.nodeGroups && { nodeGroups: model.nodeGroups.filter(({ network }) => stays(network)) }),
      ...(model.constructs && { constructs: model.constructs.filter(({ network }) => stays(network)) }),
    },
    networkIds,
  );
}

/** The model without what analyses made: their networks, and the cases for these. */
export function withoutGeneratedBy(model: Model, analysisIds: readonly string[]): Model {
  const networks = analysisIds.flatMap((id) => generatedNetworksOf(model, id));
  const dataSets = model.dataSets.filter(
    ({ derivedFor }) => !derivedFor?.analysisId || !analysisIds.includes(derivedFor.analysisId),
  );
  return withoutNetworksAndTheirs(
    dataSets.length === model.dataSets.length ? model : { ...model, dataSets },
    new Set(networks.map(({ id }) => id)),
  );
}
