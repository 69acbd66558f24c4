import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';

/** The data table that holds a dynamic network's observed steps. */
export function timeTableOf(model: Model, network: Network | null | undefined): DataTable | undefined {
  const id = network?.dbn?.tableId;
  return id ? model.dataTables?.find((table) => table.id === id) : undefined;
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

/** A dynamic network without a time table gets an empty one and runs on the particle engine. */
export function ensureTimeTable(model: Model, networkId: string): Model {
  const network = model.networks.find(({ id }) => id === networkId);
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
