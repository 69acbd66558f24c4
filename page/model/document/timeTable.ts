import type { DataTable, Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { numbersInColumn } from '../dataTables/columnTypes';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';
import { TIME_COLUMN_NAMES } from '../dataTables/timeAxis';
import { timeOrder } from '../dataTables/timeOrder';
import { networkById } from './modelLookUps';

/** The data table that holds a dynamic network's observed steps. */
export function timeTableOf(model: Model, network: Network | null | undefined): DataTable | undefined {
  const id = network?.dbn?.tableId;
  return id ? model.dataTables?.find((table) => table.id === id) : undefined;
}

/** The table without blank rows at its end, which in a time table would be steps: Enter in the last row adds one. */
export function withoutBlankSteps(model: Model, table: DataTable): DataTable {
  if (!model.networks.some(({ dbn }) => dbn?.tableId === table.id)) return table;
  const last = table.rows.findLastIndex((row) => row.some((cell) => cell?.trim()));
  return last === table.rows.length - 1 ? table : { ...table, rows: table.rows.slice(0, last + 1) };
}

/** A new column that bears a time's name tells the times, where no column does so yet and no node reads it. */
export function withNewTimeColumn(model: Model, table: DataTable): Model {
  const networks = model.networks.map((network) => {
    if (network.dbn?.tableId !== table.id || network.dbn.timeColumn) return network;
    const before = timeTableOf(model, network)?.columns ?? [];
    const read = new Set(timeTableColumns(network, table).values());
    const timeColumn = table.columns.find(
      (column) =>
        TIME_COLUMN_NAMES.test(column.trim()) &&
        !before.includes(column) &&
        !read.has(column) &&
        mayTellTimes(table, column),
    );
    return timeColumn === undefined ? network : { ...network, dbn: { ...network.dbn, timeColumn } };
  });
  return networks.every((network, i) => network === model.networks[i]) ? model : { ...model, networks };
}

/** Numbers are times only where they rise: months may begin again with 1. Names are labels of the steps. */
function mayTellTimes(table: DataTable, column: string): boolean {
  const areNumbers = !!numbersInColumn(table.rows, table.columns.indexOf(column));
  return !areNumbers || timeOrder(table, column).order === 'rising';
}

/**
 * Node id → the column that feeds it, and no other node: the one named by its id, else the one kept for it, else the one
 * named like it, whatever the case of the letters. A column that is kept for a renamed node does not go to the one that has the old id now.
 */
export function timeTableColumns(network: Network, table: DataTable | undefined): Map<string, string> {
  const { timeColumn, columns: kept = {} } = network.dbn ?? {};
  const free = new Set(table?.columns);
  free.delete(timeColumn ?? '');
  const readers = network.nodes.filter(({ timeRole }) => timeRole !== 'static' && timeRole !== 'forecast');
  const keptFor = new Map(readers.map(({ id }) => [entryOf(kept, id), id]));
  const plain = (text = '') => text.trim().toLowerCase();
  const claims: ((node: Node) => string | undefined)[] = [
    ({ id }) => ((keptFor.get(id) ?? id) === id ? id : undefined),
    ({ id }) => entryOf(kept, id),
    ({ id }) => id,
    ({ name }) => [...free].find((column) => plain(column) === plain(name)),
    ({ id }) => [...free].find((column) => plain(column) === plain(id)),
  ];
  const feeding = new Map<string, string>();
  for (const claimOf of claims)
    for (const node of readers) {
      const column = feeding.has(node.id) ? undefined : claimOf(node);
      if (column !== undefined && free.delete(column)) feeding.set(node.id, column);
    }
  return new Map(readers.flatMap(({ id }) => (feeding.has(id) ? [[id, feeding.get(id)!] as const] : [])));
}

/** Columns with values that nothing reads: most likely they should be named as a node. */
export function unreadColumns(model: Model, network: Network, table = timeTableOf(model, network)): string[] {
  // A data set that something else was made of may well have more.
  if (!table || model.constructs?.some(({ dataTable }) => dataTable?.id === table.id)) return [];
  const readers = model.networks.filter(({ dbn }) => dbn?.tableId === table.id);
  const read = new Set(
    readers.flatMap((each) => [each.dbn!.timeColumn, ...timeTableColumns(each, table).values()]),
  );
  return table.columns.filter((column, i) => !read.has(column) && table.rows.some((row) => row[i]?.trim()));
}

/** "No node reads the column “Worked” …" */
export function unreadColumnsText(columns: readonly string[]): string {
  const names = columns.map((column) => `“${column}”`).join(', ');
  return columns.length > 1
    ? `No node reads the columns ${names} of the time table: name each as its node (id or name).`
    : `No node reads the column ${names} of the time table: name it as its node (id or name).`;
}

/** Columns by the place of the node that they feed. */
function columnsRead(model: Model, networkId: string) {
  const network = networkById(model, networkId)!;
  const table = timeTableOf(model, network);
  const columns = timeTableColumns(network, table);
  return { network, table, read: network.nodes.map(({ id }) => columns.get(id)) };
}

/** After a node was called otherwise: each goes on reading its column. */
export function withColumnsKept(before: Model, after: Model, networkId: string): Model {
  const { read } = columnsRead(before, networkId);
  const { network, table, read: reads } = columnsRead(after, networkId);
  const moved = network.nodes.flatMap(({ id }, place) => {
    const column = read[place];
    const isMoved = column !== undefined && reads[place] !== column && table?.columns.includes(column);
    return isMoved ? [[id, column] as const] : [];
  });
  if (!moved.length) return after;
  const dbn = { ...network.dbn, columns: { ...network.dbn!.columns, ...Object.fromEntries(moved) } };
  return {
    ...after,
    networks: after.networks.map((each) => (each === network ? { ...network, dbn } : each)),
  };
}

/** Whether the nodes read the same columns as before, although they or the columns are called otherwise now. */
export function readsSameColumns(before: Model, after: Model, networkId: string): boolean {
  const [read, reads] = [before, after].map((model) => {
    const { table, read: columns } = columnsRead(model, networkId);
    return columns.map((column) => (column === undefined ? -1 : table!.columns.indexOf(column))).join();
  });
  return read === reads;
}

/** A dynamic network without a time table gets an empty one and runs on the particle engine. */
export function ensureTimeTable(model: Model, networkId: string): Model {
  const network = networkById(model, networkId);
  if (!network || timeTableOf(model, network)) return model;
  const table: DataTable = {
    id: newDataTableId(),
    name: uniqueTableName(model, `${network.name} time table`),
    columns: [],
    rows: [],
  };
  const dynamic: Network = {
    ...network,
    settings: { ...network.settings, engine: 'particle' },
    dbn: { horizon: 0, ...network.dbn, tableId: table.id },
  };
  return {
    ...model,
    networks: model.networks.map((each) => (each === network ? dynamic : each)),
    dataTables: [...(model.dataTables ?? []), table],
  };
}
