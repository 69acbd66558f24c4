import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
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

/** Node id → the column that feeds it: the one named by the node's id, else by its name. */
export function timeTableColumns(network: Network, table: DataTable | undefined): Map<string, string> {
  const columns = (table?.columns ?? []).filter((column) => column !== network.dbn?.timeColumn);
  const plain = (text: string) => text.trim().toLowerCase();
  return new Map(
    network.nodes.flatMap(({ id, name }) => {
      const column =
        columns.find((each) => each === id) ?? columns.find((each) => plain(each) === plain(name ?? ''));
      return column === undefined ? [] : [[id, column] as const];
    }),
  );
}

/** Whether the nodes find their columns as before, although they are called otherwise now. */
export function readsSameColumns(before: Model, after: Model, networkId: string): boolean {
  const [read, reads] = [before, after].map((model) => {
    const network = networkById(model, networkId)!;
    const columns = timeTableColumns(network, timeTableOf(model, network));
    return JSON.stringify(network.nodes.map(({ id }) => columns.get(id)));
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
