import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { newDataTableId, uniqueTableName } from '../dataTables/dataTables';
import { tablesNamedBy, withTableNamed } from '../dataTables/tableReaders';
import type { NetworkClipboard } from './clipboardTypes';

/** The data tables that the networks run over or name in their expressions, or that the constructs learn from. */
export function tablesReadBy(
  model: Model,
  networks: Network[],
  constructs: LearningConstruct[] = [],
): DataTable[] {
  const read = new Set([
    ...networks.map(({ dbn }) => dbn?.tableId),
    ...constructs.map(({ dataTable }) => dataTable?.id),
  ]);
  const named = new Set(networks.flatMap(({ nodes }) => nodes.flatMap(tablesNamedBy)));
  return (model.dataTables ?? []).filter(({ id, name }) => read.has(id) || named.has(name));
}

/**
 * The clipboard as the model can take it, and the data tables that the model needs for it. Copies within one
 * model go on reading the same tables; in another one a table of the same id is another table.
 */
export function withNeededTables(
  model: Model,
  clipboard: NetworkClipboard,
): { clipboard: NetworkClipboard; dataTables: DataTable[] } {
  const present = new Set(model.dataTables?.map(({ id }) => id));
  const isSameModel = !clipboard.model || clipboard.model === model.id;
  const dataTables: DataTable[] = [];
  const newIds = new Map<string, string>();
  const newNames: [from: string, to: string][] = [];
  for (const table of clipboard.dataTables ?? []) {
    if (isSameModel && present.has(table.id)) continue;
    const id = present.has(table.id) ? newDataTableId() : table.id;
    const known = { dataTables: [...(model.dataTables ?? []), ...dataTables] };
    const name = uniqueTableName(known, table.name);
    dataTables.push({ ...table, id, name });
    newIds.set(table.id, id);
    if (name !== table.name) newNames.push([table.name, name]);
  }
  const renamed = (id: string) => newIds.get(id) ?? id;
  // The last one first: a new name may be the old one of a later table.
  const networks = newNames.reduceRight(
    (named, [from, to]) => withTableNamed(named, from, to),
    clipboard.networks,
  );
  return {
    dataTables,
    clipboard: {
      ...clipboard,
      networks: networks.map((network) =>
        network.dbn?.tableId
          ? { ...network, dbn: { ...network.dbn, tableId: renamed(network.dbn.tableId) } }
          : network,
      ),
      constructs: clipboard.constructs?.map((construct) =>
        construct.dataTable
          ? { ...construct, dataTable: { ...construct.dataTable, id: renamed(construct.dataTable.id) } }
          : construct,
      ),
    },
  };
}
