import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';
import { tableReaders } from '../dataTables/tableReaders';
import { analysisNamesNetwork } from '../networks/idRenames';
import { seriesViewOutdated } from './stepKeys';

/** The model without the networks, and without everything that belongs to them. */
export function withoutNetworksInModel(model: Model, networkIds: ReadonlySet<string>): Model {
  if (!networkIds.size) return model;
  const stays = ({ network }: { network?: string }) => network === undefined || !networkIds.has(network);
  return {
    ...model,
    networks: model.networks.filter(({ id }) => !networkIds.has(id)),
    ...(model.links && {
      links: model.links.filter(
        ({ sourceNetwork, targetNetwork }) =>
          !networkIds.has(sourceNetwork) && !networkIds.has(targetNetwork),
      ),
    }),
    dataSets: model.dataSets.map((each) => ({
      ...each,
      ...withoutRunsOf(each, networkIds),
      observations: each.observations.filter(stays),
      ...(each.interventions && { interventions: each.interventions.filter(stays) }),
      results: each.results.filter(stays),
    })),
    ...(model.groups && {
      groups: model.groups
        .map((group) => ({ ...group, members: group.members.filter((id) => !networkIds.has(id)) }))
        .filter(({ members }) => members.length > 0),
    }),
  };
}

/** What runs told of the networks goes with them: summaries read all that a case keeps. */
function withoutRunsOf({ diagnostics, engineBuilds }: Case, networkIds: ReadonlySet<string>): Partial<Case> {
  const others = <Told>(byNetwork: Record<string, Told>) =>
    Object.fromEntries(Object.entries(byNetwork).filter(([id]) => !networkIds.has(id)));
  return {
    ...(diagnostics && { diagnostics: others(diagnostics) }),
    ...(engineBuilds && { engineBuilds: others(engineBuilds) }),
  };
}

/** The dynamic network that shows the time series of a learning network. */
export function seriesViewNetworkOf({ networks }: Model, networkId: string): Network | undefined {
  return networks.find(({ seriesViewOf }) => seriesViewOf?.network === networkId);
}

/**
 * The model for saving: views that can be made again at any time are left out, unless the user changed them or an analysis
 * asks about them.
 */
export function withoutDerivedDbnViews(model: Model): Model {
  const isAskedAbout = ({ id }: Network) =>
    !!model.analyses?.some((analysis) => analysisNamesNetwork(analysis, id));
  const views = model.networks.filter(
    (network) => network.seriesViewOf && !seriesViewOutdated(model, network) && !isAskedAbout(network),
  );
  const viewIds = new Set(views.map(({ id }) => id));
  // What was written out from one network belongs together.
  const sourcesAskedAbout = new Set(
    model.networks.filter(isAskedAbout).map(({ unrolledFrom }) => unrolledFrom?.network),
  );
  const writtenOut = model.networks.filter(
    ({ unrolledFrom }) => unrolledFrom && !sourcesAskedAbout.has(unrolledFrom.network),
  );
  const saved = withoutNetworksInModel(model, new Set([...viewIds, ...writtenOut.map(({ id }) => id)]));
  const kept = { ...saved, networks: saved.networks.map(asOwnNetwork) };
  const tables = new Set(
    views.flatMap(({ dbn }) =>
      dbn?.tableId && !tableReaders(kept, dbn.tableId).length ? [dbn.tableId] : [],
    ),
  );
  return tables.size ? { ...kept, dataTables: kept.dataTables?.filter(({ id }) => !tables.has(id)) } : kept;
}

/** A written-out network that is saved stands by itself when the file is opened. */
function asOwnNetwork(network: Network): Network {
  if (!network.unrolledFrom) return network;
  const { unrolledFrom: _, ...own } = network;
  return own;
}

export interface SeriesTableBinding {
  tableId: string;
  timeColumn?: string;
  valueColumn: string;
}

/** How a series' view can run over the series' own data table; null when it needs one of its own. */
export function seriesDataBinding(
  model: Model,
  binding: ConstructDataBinding | null | undefined,
  nodes: readonly Node[],
  covariates: number,
): SeriesTableBinding | null {
  const table = model.dataTables?.find(({ id }) => id === binding?.id);
  const { y: valueColumn, time: timeColumn } = binding?.map ?? {};
  // A dynamic network runs over every row of its table.
  if (!table || binding?.rows || covariates > 0) return null;
  if (!valueColumn || !table.columns.includes(valueColumn)) return null;
  if (timeColumn && !table.columns.includes(timeColumn)) return null;
  // Any other column with a node's name would be read as that node's values.
  const plain = (text: string) => text.trim().toLowerCase();
  const others = table.columns.filter((column) => column !== valueColumn && column !== timeColumn);
  const misread = nodes.some(
    ({ id, name }) =>
      id !== 'y' && others.some((column) => column === id || plain(column) === plain(name ?? '')),
  );
  return misread ? null : { tableId: table.id, ...(timeColumn && { timeColumn }), valueColumn };
}
