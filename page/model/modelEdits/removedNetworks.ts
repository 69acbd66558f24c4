import type { Model, Network } from '../../../common/document/documentTypes';
import { tableReaders } from '../dataTables/tableReaders';
import { withNetwork } from '../document/modelLookUps';
import { withoutNetworksInModel } from '../dynamic/derivedViews';
import { unrolledViewsOf } from '../dynamic/writeOutNetworks';
import { generatedNetworksOf } from '../networks/generatedNetworks';
import { analysisNamesNetwork } from '../networks/idRenames';
import { isLearningOwned } from '../networks/ownedNetworks';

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

/** With the view go what was written out from it and its time table, unless others read that too. */
export function withoutSeriesView(model: Model, { id, dbn }: Network): Model {
  const gone = new Set([id, ...unrolledViewsOf(model, id).map((each) => each.id)]);
  const without = withoutNetworksAndTheirs(model, gone);
  const tableId = dbn?.tableId;
  if (!tableId || tableReaders(without, tableId).length) return without;
  return { ...without, dataTables: without.dataTables?.filter((table) => table.id !== tableId) };
}

/**
 * The model without the read-only dynamic networks that show a series as it was before: they are made again when somebody
 * wants to see them. One that an analysis asks about stands by itself from then on.
 */
export function withoutFormerViews(model: Model, seriesId: string): Model {
  const views = model.networks.filter(
    (network) => isLearningOwned(network) && network.seriesViewOf?.network === seriesId,
  );
  return views.reduce((changed, view) => {
    if (!model.analyses?.some((analysis) => analysisNamesNetwork(analysis, view.id)))
      return withoutSeriesView(changed, view);
    return withNetwork(changed, view.id, ({ seriesViewOf, ownedBy, ...own }) => own);
  }, model);
}
