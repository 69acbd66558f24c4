/*
 * Takes networks that were worked out elsewhere and fits them into a model without changing the
 * model it was given. Ids and names are first made free against those the model has, then whatever
 * refers to the new networks is rewritten to match. Series views and unrolled networks come back
 * inside a new model together with their ids, while a fitted network is returned alone for the
 * caller to add.
 */
import type {
  Case,
  DataTable,
  DbnSettings,
  Model,
  Network,
  NetworkLink,
  Observation,
  UnrolledFrom,
} from '../../../common/document/documentTypes';
import { uniqueIdentifier } from '../../../common/document/identifiers';
import { uniqueTableName } from '../dataTables/dataTables';
import { withNetwork } from '../document/modelLookUps';
import { uniqueName } from '../document/uniqueNames';
import type { SeriesTableBinding } from '../dynamic/derivedViews';
import { dbnStepKey } from '../dynamic/stepKeys';
import { ensureNodePositions } from '../layout/nodePositions';

/** A time series as the engine writes it as a dynamic network. */
export interface BuiltSeriesView {
  network: Network;
  /**
   * Cells can be of any type here; `textRows` turns them into text before they enter the model.
   */
  dataTable: { columns: string[]; rows: unknown[][] };
}

/**
 * Links and observations name networks by the ids in `networks`, which may still change on the way
 * into the model.
 */
export interface UnrolledNetworks {
  networks: Network[];
  links: NetworkLink[];
  observations: Observation[];
}

/** Adds the dynamic network that shows a time series, with a time table of its own or over a shared one. */
export function withSeriesView(
  model: Model,
  series: Network,
  built: BuiltSeriesView,
  shared?: SeriesTableBinding | null,
): { model: Model; id: string } {
  const id = uniqueIdentifier(`${series.id}_dynamic`, networkIds(model), 'net_');
  const name = uniqueName(`${series.name || series.id} (dynamic)`, networkNames(model));
  // Over a shared table no table is made, so exactly one of `shared` and `table` is set; the
  // `table!` below rests on that.
  const table = shared ? undefined : viewTable(model, built.dataTable, id, name);
  const { dbn, nodes } = built.network;
  const runs: DbnSettings = shared
    ? { ...dbn, tableId: shared.tableId, timeColumn: shared.timeColumn }
    : { ...dbn, tableId: table!.id };
  const { mapPosition } = series;
  // Over a shared table the node `y` takes the name of the value column. The view lands beside its
  // series on the map: a series at 100, 60 puts it at 140, 100. A series without a place gives it
  // none.
  const view: Network = {
    ...built.network,
    id,
    name,
    nodes: shared
      ? nodes.map((node) => (node.id === 'y' ? { ...node, name: shared.valueColumn } : node))
      : nodes,
    dbn: runs,
    ...(series.ownedBy && { ownedBy: series.ownedBy }),
    ...(mapPosition && { mapPosition: { x: mapPosition.x + 40, y: mapPosition.y + 40 } }),
  };
  // The network and its table must be in the model before the step key is taken, since the key is
  // worked out from the model and the id.
  const extended = ensureNodePositions(
    {
      ...model,
      networks: [...model.networks, view],
      ...(table && { dataTables: [...(model.dataTables ?? []), table] }),
    },
    id,
  );
  const seriesViewOf = { network: series.id, key: dbnStepKey(extended, id) };
  return { id, model: withNetwork(extended, id, (network) => ({ ...network, seriesViewOf })) };
}

function viewTable(
  model: Model,
  { columns, rows }: BuiltSeriesView['dataTable'],
  networkId: string,
  networkName: string,
): DataTable {
  return {
    id: numberedId(`dt_${networkId}`, new Set(model.dataTables?.map((table) => table.id))),
    name: uniqueTableName(model, `${networkName} values`),
    columns,
    rows: textRows(rows),
  };
}

/** Rows of an engine's answer as a data table holds them. */
export function textRows(rows: unknown[][]): string[][] {
  // Only null and undefined become empty text; 0 turns into "0" and false into "false".
  return rows.map((row) => row.map((cell) => (cell === null || cell === undefined ? '' : String(cell))));
}

/** The id, or the first of "<id>_2", "<id>_3", … that is not taken. */
export function numberedId(id: string, taken: ReadonlySet<string>): string {
  let candidate = id;
  // With "dt_a" and "dt_a_2" taken, the answer is "dt_a_3". The set is not added to, so a caller
  // that needs several ids must do that itself.
  for (let n = 2; taken.has(candidate); n++) candidate = `${id}_${n}`;
  return candidate;
}

/** Adds networks that were written out step by step; what is observed in them goes into the case. */
export function withUnrolledNetworks(
  model: Model,
  built: UnrolledNetworks,
  caseId: string,
  unrolledFrom?: UnrolledFrom,
): { model: Model; ids: string[] } {
  const takenIds = networkIds(model);
  const takenNames = networkNames(model);
  const newIds = new Map<string, string>();
  const networks = built.networks.map((network): Network => {
    const id = uniqueIdentifier(network.id, takenIds);
    const name = uniqueName(network.name, takenNames);
    // Two built networks of the same name would otherwise end up with the same one.
    takenNames.push(name);
    newIds.set(network.id, id);
    return { ...network, id, name, ...(unrolledFrom && { unrolledFrom }) };
  });
  // An id that is not among the built networks stays as it is, so a link can also lead to a
  // network the model already had.
  const idOf = (id: string) => newIds.get(id) ?? id;
  const links = built.links.map((link) => ({
    ...link,
    sourceNetwork: idOf(link.sourceNetwork),
    targetNetwork: idOf(link.targetNetwork),
  }));
  const observations = built.observations.map((each) => ({
    ...each,
    ...(each.network && { network: idOf(each.network) }),
  }));
  const ids = networks.map(({ id }) => id);
  // The label is the first name without a bracketed ending, so "Pump [2]" gives "Pump". The group
  // joins the model only when there are at least two networks.
  const group = {
    id: numberedId('grp-unrolled', new Set(model.groups?.map(({ id }) => id))),
    label: networks[0]?.name.replace(/ \[[^\]]*\]$/, ''),
    members: ids,
    collapsed: true,
  };
  // Observations are appended to those of the one case with `caseId`; the other cases keep theirs
  // untouched.
  return {
    ids,
    model: {
      ...model,
      networks: [...model.networks, ...networks],
      links: [...(model.links ?? []), ...links],
      dataSets: model.dataSets.map(
        (each): Case =>
          each.id === caseId ? { ...each, observations: [...each.observations, ...observations] } : each,
      ),
      ...(ids.length > 1 && { groups: [...(model.groups ?? []), group] }),
    },
  };
}

/** The empty network that takes the fitted form of a learning network. */
export function newFittedNetwork(
  model: Model,
  sourceId: string,
  sourceName: string | undefined,
  key: string,
  description?: string,
): Network {
  const name = uniqueName(`${sourceName || sourceId}: fitted`, networkNames(model));
  // `at` holds the day in UTC, without the time.
  return {
    id: uniqueIdentifier(name, networkIds(model), 'net_'),
    name,
    ...(description && { description }),
    nodes: [],
    links: [],
    entryValidation: { enabled: false },
    fittedFrom: { network: sourceId, at: new Date().toISOString().slice(0, 10), key },
  };
}

function networkIds({ networks }: Model) {
  return new Set(networks.map(({ id }) => id));
}

function networkNames({ networks }: Model) {
  return networks.map(({ name }) => name);
}
