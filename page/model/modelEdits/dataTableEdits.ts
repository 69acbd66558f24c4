import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';
import { tableReaders, tablesNamedBy } from '../dataTables/tableReaders';
import { tableFingerprint } from '../store/fingerprints';
import { clearDownstreamResults } from '../store/invalidation';
import type { StoreTools } from '../store/storeActions';

export interface DataTableActions {
  /** What the construct reads, with its row filter; without a binding it keeps the data it was built from. */
  setConstructDataTable(constructId: string, binding?: ConstructDataBinding | null): void;
  /** Takes the place of the table with the same id, else is added. */
  putDataTable(table: DataTable): void;
  /** Answers why the table stays, or null. */
  removeDataTable(tableId: string): string | null;
  /** Answers the names of the removed tables. */
  removeUnusedDataTables(): string[];
}

export function dataTableActions({ get, guardedUpdate }: StoreTools): DataTableActions {
  return {
    setConstructDataTable(constructId, binding) {
      const { model } = get();
      if (!model.constructs?.some(({ id }) => id === constructId)) return;
      const constructs = model.constructs.map((construct) => {
        if (construct.id !== constructId) return construct;
        const { dataTable, ...rest } = construct;
        return binding ? { ...rest, dataTable: binding } : rest;
      });
      guardedUpdate({ model: { ...model, constructs }, dirty: true });
    },
    putDataTable(table) {
      const { model } = get();
      const tables = model.dataTables ?? [];
      const dataTables = tables.some(({ id }) => id === table.id)
        ? tables.map((each) => (each.id === table.id ? table : each))
        : [...tables, table];
      const changed = { ...model, dataTables };
      const replaced = tables.find(({ id }) => id === table.id);
      const isSame = replaced?.name === table.name && tableFingerprint(replaced) === tableFingerprint(table);
      guardedUpdate({
        model: isSame ? changed : withoutResultsOf(changed, [table.name, replaced?.name]),
        dirty: true,
      });
    },
    removeDataTable(tableId) {
      const { model } = get();
      const table = model.dataTables?.find(({ id }) => id === tableId);
      if (!table) return null;
      const readers = tableReaders(model, tableId);
      if (readers.length)
        return `“${table.name}” is read by ${readers.join(', ')}. Point ${readers.length > 1 ? 'them' : 'it'} at another data set first.`;
      const dataTables = model.dataTables!.filter((each) => each !== table);
      return guardedUpdate({ model: { ...model, dataTables } })
        ? null
        : 'A calculation is running. Wait for it to end, or cancel it, then try again.';
    },
    removeUnusedDataTables() {
      const { model } = get();
      const unused = (model.dataTables ?? []).filter(({ id }) => !tableReaders(model, id).length);
      if (!unused.length) return [];
      const dataTables = model.dataTables!.filter((table) => !unused.includes(table));
      return guardedUpdate({ model: { ...model, dataTables } }) ? unused.map(({ name }) => name) : [];
    },
  };
}

/** Without what was calculated from the tables of these names: expressions may read them. */
function withoutResultsOf(model: Model, names: (string | undefined)[]): Model {
  return model.networks
    .filter(({ nodes }) => nodes.some((node) => tablesNamedBy(node).some((name) => names.includes(name))))
    .reduce((changed, { id }) => clearDownstreamResults(changed, id), model);
}
