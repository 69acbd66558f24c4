import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { sameTable } from '../dataTables/carriedEdits';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';
import { tablesNamedBy, withTableNamed } from '../dataTables/tableReaders';
import type { NetworkClipboard } from './clipboardTypes';

/** The data tables that the networks run over or name in their expressions, or that the constructs learn from. */
export function tablesReadBy(
  model: Model,
  networks: Pick<Network, 'nodes' | 'dbn'>[],
  constructs: LearningConstruct[] = [],
): DataTable[] {
  const read = new Set([
    ...networks.map(({ dbn }) => dbn?.tableId),
    ...constructs.map(({ dataTable }) => dataTable?.id),
  ]);
  const named = new Set(networks.flatMap(({ nodes }) => nodes.flatMap(tablesNamedBy)));
  return (model.dataTables ?? []).filter(({ id, name }) => read.has(id) || named.has(name));
}

type Readers = Pick<NetworkClipboard, 'networks' | 'constructs' | 'dataTables'>;

/**
 * The copies as the model can take them, and its data tables when some are new. Within the model that they come from,
 * copies go on reading the same tables. Elsewhere a table of the same id or name may be another one: only one with the
 * same data takes the place of theirs.
 */
export function withNeededTables<Copies extends Readers>(
  { dataTables: present = [] }: Pick<Model, 'dataTables'>,
  copies: Copies,
  isHere: boolean,
): { copies: Copies; dataTables: DataTable[] | undefined } {
  let known = present;
  /** The id of a copied table → the one that is read in its place. */
  const read = new Map<string, DataTable>();
  for (const table of copies.dataTables ?? []) {
    const free = present.filter((each) => ![...read.values()].includes(each));
    let own = isHere ? present.find(({ id }) => id === table.id) : withSameData(free, table);
    if (!own) {
      const id = known.some((each) => each.id === table.id) ? newDataTableId() : table.id;
      own = { ...table, id, name: uniqueTableName({ dataTables: known }, table.name) };
      known = [...known, own];
    }
    read.set(table.id, own);
  }
  const idNow = (id: string) => read.get(id)?.id ?? id;
  const renames = (copies.dataTables ?? []).map(({ id, name }) => [name, read.get(id)!.name] as const);
  return {
    dataTables: known === present ? undefined : known,
    copies: {
      ...copies,
      networks: withTablesNamed(copies.networks, renames).map((network) =>
        network.dbn?.tableId
          ? { ...network, dbn: { ...network.dbn, tableId: idNow(network.dbn.tableId) } }
          : network,
      ),
      ...(copies.constructs && {
        constructs: copies.constructs.map((construct) =>
          construct.dataTable
            ? { ...construct, dataTable: { ...construct.dataTable, id: idNow(construct.dataTable.id) } }
            : construct,
        ),
      }),
    },
  };
}

/** Of several the one with the same name. */
function withSameData(tables: DataTable[], table: DataTable): DataTable | undefined {
  const fileOf = ({ link }: DataTable) => link && `${link.absPath} ${link.fingerprint.hash}`;
  const same = tables.filter(
    (each) => fileOf(each) === fileOf(table) && sameTable({ ...each, name: table.name }, table),
  );
  return same.find(({ name }) => name === table.name) ?? same[0];
}

/** All at once, by way of names that nothing has: a new name may be the old one of another table. */
function withTablesNamed(networks: Network[], renames: (readonly [from: string, to: string])[]): Network[] {
  const steps = renames.flatMap(([from, to], i) => (from === to ? [] : [{ from, between: `\0${i}`, to }]));
  const parted = steps.reduce((named, { from, between }) => withTableNamed(named, from, between), networks);
  return steps.reduce((named, { between, to }) => withTableNamed(named, between, to), parted);
}
