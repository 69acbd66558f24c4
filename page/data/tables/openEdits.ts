import type { DataTable } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { sameTable } from './dataTableDraft';
import { saveDataTable } from './saveDataTable';

/*
 * What was typed into data sets and is not in the model yet. It stays while another data set is shown, goes into the
 * model before that is saved, and is asked about before the model is closed.
 */

/** Table → its edited copy. */
const edits = new WeakMap<DataTable, DataTable>();
/** Table → the copy that takes its place, and what there will be to say of that. */
const savings = new WeakMap<DataTable, { edited: DataTable; end: Promise<string> }>();

export function keepEdits(table: DataTable, edited: DataTable): void {
  edits.set(table, edited);
}

/** The table as it was edited, when that is not stored. */
export function openEditsOf(table: DataTable): DataTable | undefined {
  const edited = edits.get(table);
  return edited && !sameTable(edited, table) ? edited : undefined;
}

/** The edits that take the table's place; what is typed after them is not among them. */
export function savedEditsOf(table: DataTable): DataTable | undefined {
  return savings.get(table)?.edited;
}

const tablesNow = () => useModelStore.getState().model.dataTables ?? [];

/** Whether the open model lacks something that was typed into its data sets. */
export function hasOpenEdits(): boolean {
  return tablesNow().some(openEditsOf);
}

const underWay = new Set<Promise<unknown>>();

/** Puts all open edits into the model, with the analyses that are built from them. */
export async function storeOpenEdits(): Promise<void> {
  // What was typed since then comes after it.
  await Promise.allSettled(underWay);
  for (const table of tablesNow()) {
    const edited = openEditsOf(table);
    if (edited) await storeEdits(table, edited);
  }
}

/** Stores the edits of one table; answers what to say of it. */
export function storeEdits(table: DataTable, edited: DataTable): Promise<string> {
  const known = savings.get(table);
  if (known?.edited === edited) return known.end;
  const end = saveDataTable(edited).finally(() => {
    const newer = edits.get(table);
    const stored = tablesNow().find(({ id }) => id === table.id);
    // Undo may bring the old table back, as it was.
    if (stored && stored !== table) edits.delete(table);
    else savings.delete(table);
    if (stored && stored !== table && newer && newer !== edited) edits.set(stored, newer);
    underWay.delete(end);
  });
  underWay.add(end);
  savings.set(table, { edited, end });
  return end;
}
