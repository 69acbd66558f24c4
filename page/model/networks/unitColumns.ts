import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { withFactsNamed } from '../dataTables/renamedColumns';
import { tablesNamedBy } from '../dataTables/tableReaders';
import { withTable } from '../dataTables/withTable';
import { networkById } from '../document/modelLookUps';
import { upstreamNetworks } from './networkOrder';

// Where a formula counts the units of a data table, the other columns tell for each row what a node is, such as its
// zone. The engine finds the node by its id or name.

interface ColumnNode {
  networkId: string;
  id: string;
  /** In its network; renaming leaves it. */
  place: number;
}

/** For each column, the nodes that it sets where the network counts the table's units. */
export function nodesOfColumns(model: Model, network: Network, { columns }: DataTable): ColumnNode[][] {
  const networks = [network, ...upstreamNetworks(model, network.id).map((id) => networkById(model, id)!)];
  return columns.map((column) => networks.flatMap((each) => nodesByName(each).get(plain(column)) ?? []));
}

const plain = (text = '') => text.trim().toLowerCase();

const nodesByName = keptFor((network: Network): ReadonlyMap<string, ColumnNode[]> => {
  const byName = new Map<string, ColumnNode[]>();
  network.nodes.forEach(({ id, name }, place) => {
    for (const text of new Set([plain(id), plain(name)]))
      byName.set(text, [...(byName.get(text) ?? []), { networkId: network.id, id, place }]);
  });
  return byName;
});

/** The data tables whose units are counted, each with the networks that do so. */
function countedTables(model: Model): { table: DataTable; readers: Network[] }[] {
  const named = new Map(
    model.networks.map((network) => [network, new Set(network.nodes.flatMap(tablesNamedBy))]),
  );
  return (model.dataTables ?? []).flatMap((table) => {
    const readers = model.networks.filter((network) => named.get(network)!.has(table.name));
    return readers.length ? [{ table, readers }] : [];
  });
}

/** Whether all nodes are set by the same cells as before, whatever they and the columns are called now. */
export function setsSameUnits(before: Model, after: Model): boolean {
  const [was, is] = [before, after].map((model) =>
    countedTables(model).flatMap(({ table, readers }) =>
      readers.flatMap((network) =>
        nodesOfColumns(model, network, table).flatMap((nodes, column) => {
          const cells = nodes.length ? table.rows.map((row) => row[column]) : [];
          return nodes.map((node) => JSON.stringify([table.id, network.id, placeOf(node), cells]));
        }),
      ),
    ),
  );
  return was.length === is.length && was.sort().join() === is.sort().join();
}

const placeOf = ({ networkId, place }: ColumnNode) => `${networkId} ${place}`;

/**
 * After a node was called otherwise: the column that was named for it follows. Where others need it under its old name
 * it stands there twice, and where a file holds it, it stays.
 */
export function withUnitColumns(before: Model, after: Model): Model {
  return countedTables(before).reduce((model, { table, readers }) => {
    const isOthers = table.link || model.networks.some(({ dbn }) => dbn?.tableId === table.id);
    if (isOthers) return model;
    const nodesIn = (from: Model) =>
      readers.map(({ id }) => nodesOfColumns(from, networkById(from, id)!, table));
    const [was, is] = [nodesIn(before), nodesIn(after)];
    const columns = table.columns.map((column, i): ColumnNow => {
      const left = is.flatMap((nodes) => nodes[i]);
      const lost = was
        .flatMap((nodes) => nodes[i])
        .find((node) => !left.some((each) => placeOf(each) === placeOf(node)));
      if (!lost) return { column };
      const { id, name } = networkById(after, lost.networkId)!.nodes[lost.place];
      const isFree = (title: string) =>
        plain(title) && !table.columns.some((each) => plain(each) === plain(title));
      const title = (plain(column) === plain(lost.id) ? [id, name] : [name, id]).find(isFree);
      return { column, title, isShared: left.length > 0 };
    });
    return columns.some(({ title }) => title) ? withTable(model, withColumnsNow(table, columns)) : model;
  }, after);
}

interface ColumnNow {
  column: string;
  /** Its new name, if it gets one. */
  title?: string;
  /** It keeps the old one too. */
  isShared?: boolean;
}

function withColumnsNow(table: DataTable, columns: ColumnNow[]): DataTable {
  const names = new Map(
    columns.flatMap(({ column, title, isShared }) => (title && !isShared ? [[column, title]] : [])),
  );
  const nameNow = (column: string) => names.get(column) ?? column;
  const copied = columns.flatMap(({ title, isShared }, i) => (title && isShared ? [{ title, i }] : []));
  return {
    ...withFactsNamed(table, nameNow),
    columns: [...table.columns.map(nameNow), ...copied.map(({ title }) => title)],
    columnsBefore: [...table.columns, ...copied.map(() => null)],
    ...(copied.length && { rows: table.rows.map((row) => [...row, ...copied.map(({ i }) => row[i])]) }),
  };
}
