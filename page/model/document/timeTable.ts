import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../basis/entryOf';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';
import { networkById } from '../store/storeModelHelpers';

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

/** Node id → the column that feeds it: the one named by the node's id, else by its name, else the one kept for it. */
export function timeTableColumns(network: Network, table: DataTable | undefined): Map<string, string> {
  const { timeColumn, columns: kept = {} } = network.dbn ?? {};
  const columns = (table?.columns ?? []).filter((column) => column !== timeColumn);
  const plain = (text: string) => text.trim().toLowerCase();
  const feeding = new Map(
    network.nodes.flatMap(({ id, name }) => {
      const column =
        columns.find((each) => each === id) ?? columns.find((each) => plain(each) === plain(name ?? ''));
      return column === undefined ? [] : [[id, column] as const];
    }),
  );
  const taken = new Set(feeding.values());
  const free = new Set(columns.filter((column) => !taken.has(column)));
  for (const { id } of network.nodes) {
    const column = entryOf(kept, id);
    if (column !== undefined && !feeding.has(id) && free.delete(column)) feeding.set(id, column);
  }
  return feeding;
}

/** Columns by the place of the node that they feed. */
function columnsRead(model: Model, networkId: string) {
  const network = networkById(model, networkId)!;
  const table = timeTableOf(model, network);
  const columns = timeTableColumns(network, table);
  return { network, table, read: network.nodes.map(({ id }) => columns.get(id)) };
}

/** After a node was called otherwise: it keeps the column that fed it, when no other one bears its new id or name. */
export function withColumnsKept(before: Model, after: Model, networkId: string): Model {
  const { read } = columnsRead(before, networkId);
  const { network, table, read: reads } = columnsRead(after, networkId);
  const lost = network.nodes.flatMap(({ id }, place) => {
    const column = read[place];
    const isLost = column !== undefined && reads[place] === undefined && table?.columns.includes(column);
    return isLost ? [[id, column] as const] : [];
  });
  if (!lost.length) return after;
  const dbn = { ...network.dbn, columns: { ...network.dbn!.columns, ...Object.fromEntries(lost) } };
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
