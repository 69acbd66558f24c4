import type { DataTable } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { networksReading, rebuildText } from '../links/linkedTables';

/** Stores an edited table; answers what to say of it. */
export function saveDataTable(table: DataTable): string {
  useModelStore.getState().putDataTable(table);
  const readers = networksReading(table.id);
  return readers.length ? `Saved. ${rebuildText(readers)}` : 'Saved.';
}
