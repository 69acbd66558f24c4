import type { Model } from '../../../common/document/documentTypes';
import { withoutNetworksInModel } from '../dynamic/derivedViews';
import { generatedNetworksOf } from '../networks/generatedNetworks';
import { clearDownstreamResults } from '../store/invalidation';

/**
 * The model without the networks, their node groups, the cases made for them and what was learned in them, and
 * without the results of the networks that they fed.
 */
export function withoutNetworksAndTheirs(model: Model, networkIds: ReadonlySet<string>): Model {
  if (!networkIds.size) return model;
  const stays = (networkId: string | undefined) => networkId === undefined || !networkIds.has(networkId);
  const fed = (model.links ?? [])
    .filter(({ sourceNetwork, targetNetwork }) => !stays(sourceNetwork) && stays(targetNetwork))
    .map(({ targetNetwork }) => targetNetwork);
  const without = withoutNetworksInModel(
    {
      ...model,
      dataSets: model.dataSets.filter(({ derivedFor }) => stays(derivedFor?.network)),
      ...(model.nodeGroups && { nodeGroups: model.nodeGroups.filter(({ network }) => stays(network)) }),
      ...(model.constructs && { constructs: model.constructs.filter(({ network }) => stays(network)) }),
    },
    networkIds,
  );
  return [...new Set(fed)].reduce((cleared, id) => clearDownstreamResults(cleared, id), without);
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
