import type { DataTable, GivenLaw, Model, Network, Node } from '../../../common/document/documentTypes';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import { numberOrNull } from '../dataTables/columnTypes';
import { timeTableColumns } from '../document/timeTable';

/*
 * A dynamic network that starts as a ready series has laws that are made for its example data. When other data take their
 * place, the laws that nobody changed are made anew.
 */

/** The laws of a started network for the rows that its time table holds now. */
export interface RenewedLaws {
  network: string;
  laws: GivenLaw[];
}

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

export function withRenewedLaws(model: Model, renewed: readonly RenewedLaws[]): Model {
  if (!renewed.length) return model;
  const laws = new Map(renewed.map((each) => [each.network, each.laws]));
  return {
    ...model,
    networks: model.networks.map((network) => {
      const own = new Map(laws.get(network.id)?.map((law) => [law.id, law]));
      return own.size ? { ...network, nodes: network.nodes.map((node) => renewedNode(node, own)) } : network;
    }),
  };
}

function renewedNode(node: Node, laws: ReadonlyMap<string, GivenLaw>): Node {
  const { givenLaw, configuration } = node;
  const law = givenLaw && laws.get(givenLaw.id);
  if (!law || JSON.stringify({ ...lawOf(node), id: givenLaw.id }) !== JSON.stringify(givenLaw)) return node;
  const { id: _, ...expressions } = law;
  const table = { ...configuration.table!, ...expressions };
  return { ...node, givenLaw: law, configuration: { ...configuration, table } };
}
