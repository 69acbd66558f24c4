import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding, LearningConstruct } from '../../../common/document/learningTypes';
import { keptFor } from '../../../common/lists/keptFor';
import {
  constructTableWithOwnData,
  dataTableOfConstruct,
  ensureConstructDataTables,
  ownCopyOfTable,
} from '../../model/dataTables/constructTables';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { networkNameOf, saveDataTableExcept } from './rebuildFromTables';

/*
 * Several learned networks may read one data table, and a network may be given one of its own.
 */

const store = useModelStore.getState;

function constructAndTable(constructId: string) {
  const { model } = store();
  const construct = model.constructs?.find(({ id }) => id === constructId);
  return { construct, table: dataTableOfConstruct(model, construct) };
}

/** The construct goes on reading the same columns and rows, of another table. */
function bindTo(tableId: string, { id, dataTable }: LearningConstruct, read = dataTable): void {
  const { map, ...others } = read ?? {};
  const binding: ConstructDataBinding = { ...others, id: tableId, map: { ...map } };
  store().setConstructDataTable(id, binding);
}

/** Gives the construct a copy of its table, to be edited without changing what others read. */
export function copyConstructDataTable(constructId: string): string | null {
  const { construct, table } = constructAndTable(constructId);
  if (!construct || !table || refusedWhileCalculating()) return null;
  const copy = ownCopyOfTable(store().model, table, networkNameOf(construct.network));
  store().putDataTable(copy);
  bindTo(copy.id, construct);
  return copy.id;
}

/**
 * Writes the data that were edited in the construct into its table; answers the names of the other networks
 * that were built again. A table that cannot take them stays as it is, and the construct gets one of its own.
 */
export async function writeConstructDataBack(constructId: string): Promise<string[]> {
  const { construct, table } = constructAndTable(constructId);
  const edited = construct && constructTableWithOwnData(store().model, construct);
  if (!construct || !table || !edited || refusedWhileCalculating()) return [];
  if (!table.link && edited.id === table.id) return saveDataTableExcept(edited, constructId);

  const network = networkNameOf(construct.network);
  const { link: _file, ...own } = edited;
  const isMatched = edited.id === table.id;
  const copy: DataTable = {
    ...own,
    id: newDataTableId(),
    name: uniqueTableName(store().model, `${table.name} (${network}, edited)`),
  };
  store().putDataTable(copy);
  // Rows that have no place in the old table stand alone in the new one: there is nothing to filter.
  bindTo(
    copy.id,
    construct,
    isMatched ? construct.dataTable : { id: table.id, map: construct.dataTable!.map },
  );
  if (table.link)
    store().showNotice(
      `Data set “${table.name}” is linked to a file`,
      `Its file is not changed from here, so ${network} now reads a copy of its own with your edit (“${copy.name}”). To change the file, edit it and Reload.`,
    );
  else
    store().showNotice(
      `Data set “${table.name}” was not changed`,
      `Your edited rows have no clear place in it, so ${network} now reads a data set of its own (“${copy.name}”).`,
    );
  return [];
}

/** Lets the constructs read what the source reads, and removes the tables that this leaves without a reader. */
export function shareConstructDataTable(sourceId: string, constructIds: string[]): void {
  if (refusedWhileCalculating()) return;
  ensureStoreDataTables();
  const { dataTable } = constructAndTable(sourceId).construct ?? {};
  if (!dataTable) return;
  const others = (store().model.constructs ?? []).filter(
    ({ id }) => id !== sourceId && constructIds.includes(id),
  );
  const left = new Set(others.flatMap((construct) => construct.dataTable?.id ?? []));
  for (const construct of others) bindTo(dataTable.id, construct, dataTable);
  removeUnreadTables([...left], dataTable.id);
}

/** Removes those of the tables that nothing reads. */
function removeUnreadTables(tableIds: string[], keptId: string): void {
  // The store keeps a table that has a reader of any kind.
  for (const id of tableIds) if (id !== keptId) store().removeDataTable(id);
}

/** A short text that is the same for tables with the same columns and cells. */
export const dataTableKey = keptFor((table: DataTable): string => {
  const { columns, rows } = table;
  const hash = { a: 2166136261, b: 2538058380 };
  for (const name of columns) feed(hash, name);
  feed(hash, '\u0002');
  for (const row of rows) {
    for (let column = 0; column < row.length; column++) feed(hash, row[column] ?? '');
    feed(hash, '\u0003');
  }
  const digits = [hash.a, hash.b].map((lane) => (lane >>> 0).toString(36)).join('');
  const key = `${columns.length}x${rows.length}:${digits}`;
  return key;
});

function feed(hash: { a: number; b: number }, text: string) {
  let { a, b } = hash;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    a = Math.imul(a ^ unit, 16777619);
    b = Math.imul(b ^ unit, 16777619) ^ (b >>> 13);
  }
  hash.a = Math.imul(a ^ 31, 16777619);
  hash.b = Math.imul(b ^ 30, 16777619);
}

/** Whether two tables have the same columns and cells. */
export function sameDataTable(a: DataTable, b: DataTable): boolean {
  if (a === b) return true;
  return (
    dataTableKey(a) === dataTableKey(b) &&
    sameTexts(a.columns, b.columns) &&
    a.rows.length === b.rows.length &&
    a.rows.every((row, i) => sameTexts(row, b.rows[i]))
  );
}

function sameTexts(a: string[], b: string[]) {
  return a.length === b.length && a.every((text, i) => (text ?? '') === (b[i] ?? ''));
}

/** The other tables with the same content. A table without rows has no copies, and one that is being edited is none. */
export function tablesWithSameData(
  { model, drafts }: Pick<StoreState, 'model' | 'drafts'>,
  table: DataTable,
): DataTable[] {
  const isEdited = ({ id }: DataTable) => draftAt(drafts, { table: id }) !== undefined;
  if (!table.rows.length || isEdited(table)) return [];
  return (model.dataTables ?? []).filter(
    (each) => each !== table && !isEdited(each) && sameDataTable(each, table),
  );
}

/** Lets the readers of tables with the same content read the kept one, and removes the others. */
export function mergeDuplicateTables(keptId: string, tableIds: string[]): void {
  const { dataTables = [], constructs = [] } = store().model;
  const kept = dataTables.find(({ id }) => id === keptId);
  if (!kept || refusedWhileCalculating()) return;
  const same = dataTables
    .filter((table) => table !== kept && tableIds.includes(table.id) && sameDataTable(table, kept))
    .map(({ id }) => id);
  for (const construct of constructs)
    if (construct.dataTable && same.includes(construct.dataTable.id)) bindTo(keptId, construct);
  removeUnreadTables(same, keptId);
}

/** Learned networks without a data table get one that holds their own data. */
export function ensureStoreDataTables(): void {
  const { model, setModel } = store();
  const whole = ensureConstructDataTables(model);
  if (whole !== model) setModel(whole);
}
