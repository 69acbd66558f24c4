import type { DataTable, GivenLaw, Model, Network, Node } from '../../../common/document/documentTypes';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import { numberOrNull } from '../dataTables/columnTypes';
import { changePlaces } from '../document/changePlaces';
import { timeTableColumns } from '../document/timeTable';
import { renameIdentifiers } from '../tables/identifierRenames';

/*
 * A dynamic network that starts as a ready series has laws that are made for its example data. When other data take their
 * place, the laws that nobody changed are made anew.
 */

export function withGivenLaws(network: Network, spec: SeriesSpec): Network {
  const { series: _, times, future, inputs, futureInputs, ...startedAs } = spec;
  return {
    ...network,
    nodes: network.nodes.map((node) => ({ ...node, givenLaw: lawOf(node) })),
    dbn: { ...network.dbn, startedAs },
  };
}

function lawOf({ id, configuration }: Node): GivenLaw {
  const { expressions = [], initialExpressions } = configuration.table ?? {};
  return { id, expressions, ...(initialExpressions && { initialExpressions }) };
}

/** The series that the table holds for a started network. */
export function startedSeries(network: Network, table: DataTable): SeriesSpec | undefined {
  const { startedAs, timeColumn = '' } = network.dbn ?? {};
  if (!startedAs) return undefined;
  const columns = timeTableColumns(network, table);
  const placesOf = (nodes: Node[]) => nodes.map(({ id }) => table.columns.indexOf(columns.get(id) ?? ''));
  const seen = placesOf(network.nodes.filter(({ givenLaw }) => /^y\d*$/.test(givenLaw?.id ?? '')));
  const inputs = placesOf(network.nodes.filter(({ givenLaw, timeRole }) => givenLaw && timeRole === 'input'));
  const last = table.rows.findLastIndex((row) => seen.some((place) => numberOrNull(row[place]) !== null));
  if (last < 0 || [...seen, ...inputs].includes(-1)) return undefined;
  const time = table.columns.indexOf(timeColumn);
  const rows = table.rows.slice(0, last + 1);
  const series = rows.map((row, i): SeriesRow => {
    const values = seen.map((place) => numberOrNull(row[place]));
    return {
      y: values.length > 1 ? values : values[0]!,
      t: numberOrNull(row[time]) ?? i + 1,
      ...(inputs.length && { x: inputs.map((place) => numberOrNull(row[place]) ?? 0) }),
    };
  });
  return {
    ...(startedAs as unknown as SeriesSpec),
    series,
    // What comes next bears on no law.
    horizon: 1,
    ...(inputs.length && { future: [inputs.map(() => 0)] }),
  };
}

/** Laws of the same network, started with other data, that are not those given before. */
export function changedLaws(network: Network, started: Network): GivenLaw[] {
  const given = new Set(network.nodes.map(({ givenLaw }) => JSON.stringify(givenLaw)));
  return started.nodes.map(lawOf).filter((law) => !given.has(JSON.stringify(law)));
}

/** Marks the networks whose laws have to follow the table's new rows. */
export function withOutdatedLaws(model: Model, table: DataTable): Model {
  const networks = model.networks.map((network) =>
    network.dbn?.tableId === table.id && startedSeries(network, table)
      ? { ...network, dbn: { ...network.dbn, outdatedLaws: true as const } }
      : network,
  );
  return networks.some((network, i) => network !== model.networks[i]) ? { ...model, networks } : model;
}

/** Laws that somebody has changed stay. */
export function withRenewedLaws(network: Network, renewed: readonly GivenLaw[]): Network {
  const { outdatedLaws: _, ...dbn } = network.dbn ?? {};
  const laws = new Map(renewed.map((law) => [law.id, law]));
  const idsNow = new Map(network.nodes.flatMap(({ id, givenLaw }) => (givenLaw ? [[givenLaw.id, id]] : [])));
  return { ...network, dbn, nodes: network.nodes.map((node) => renewedNode(node, laws, idsNow)) };
}

/** Given laws name the nodes as they were called at the start. */
function renewedNode(
  node: Node,
  laws: ReadonlyMap<string, GivenLaw>,
  idsNow: ReadonlyMap<string, string>,
): Node {
  const { givenLaw, configuration } = node;
  const law = givenLaw && laws.get(givenLaw.id);
  const lawNow = (given: GivenLaw) =>
    changePlaces({ ...given, id: node.id }, ['expressions.*', 'initialExpressions.*'], (text) =>
      renameIdentifiers(text as string, idsNow),
    );
  if (!law || JSON.stringify(lawOf(node)) !== JSON.stringify(lawNow(givenLaw))) return node;
  const { id: _, ...expressions } = lawNow(law);
  const table = { ...configuration.table!, ...expressions };
  return { ...node, givenLaw: law, configuration: { ...configuration, table } };
}
