import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { DataSourceInfo, LearningConstruct } from '../../../common/document/learningTypes';
import { networkNameOf, saveDataTableExcept } from '../../engine/constructs/rebuildFromTables';
import { copyConstructDataTable } from '../../engine/constructs/sharedDataTables';
import { codesInForm } from '../../model/dataTables/columnCodes';
import { constructsReadingTable, dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { constructDataWithMap } from '../../model/dataTables/dataRoles';
import { filterRows, newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { isExampleTable } from '../../model/dataTables/dataToAnalyse';
import { useModelStore } from '../../model/store/modelStore';
import type { DataSetChoice } from '../data/ColumnRolesTable';

/** The data of a form that learns a network: one of the model's data sets, or a table that is not in the model yet. */
export interface BuilderData {
  data?: DataSetChoice;
  /** The table with edits that are not saved yet; it is read in place of the table. */
  draft?: DataTable;
}

const store = useModelStore.getState;

/** The data set that an analysis was started from, to be read by the form that opens next. */
export function takeDataSetHandoff(): { table: DataTable; source: DataSourceInfo } | null {
  const { model, dataSeed } = store();
  const table = model.dataTables?.find(({ id }) => id === dataSeed);
  if (!table?.rows.length) return null;
  const lengthOf = (row: string[]) => row.reduce((sum, cell) => sum + cell.length + 1, 1);
  const size = table.rows.reduce((sum, row) => sum + lengthOf(row), lengthOf(table.columns));
  return {
    table,
    source: { name: `${table.name} (data set)`, importedAt: new Date().toISOString(), size },
  };
}

/** The data table that the network reads now. */
export function storedData(
  model: Model,
  construct: LearningConstruct | undefined,
): DataSetChoice | undefined {
  const table = dataTableOfConstruct(model, construct);
  if (!construct || !table) return undefined;
  const { map = {}, rows } = construct.dataTable!;
  return { table, map, ...(rows && { rows }) };
}

/** The same; for a network without a data table its own data, as a table that is not in the model yet. */
export function dataOfConstruct(model: Model, construct: LearningConstruct): DataSetChoice | undefined {
  const stored = storedData(model, construct);
  const own = stored ? undefined : constructDataWithMap(construct);
  if (!own) return stored;
  const { map, columns, rows } = own;
  return { table: { id: newDataTableId(), name: '', columns, rows, origin: { kind: 'dialog' } }, map };
}

/**
 * Gives the construct a copy of its data set. A form that showed the data set answers with the copy in its place, its
 * edits included: they must not reach the others any more.
 */
export function withSeparateCopy(constructId: string, { data, draft }: BuilderData): BuilderData {
  const { model } = store();
  const shared = dataTableOfConstruct(
    model,
    model.constructs?.find(({ id }) => id === constructId),
  );
  const copyId = copyConstructDataTable(constructId);
  const copy = store().model.dataTables?.find(({ id }) => id === copyId);
  if (!copy || !data || data.table.id !== shared?.id) return { data, draft };
  const { link: _file, ...shown } = draft ?? data.table;
  const isEdited = !!draft || data.table !== shared;
  return { data: { ...data, table: isEdited ? { ...shown, id: copy.id, name: copy.name } : copy } };
}

/** The rows that are learned from: unsaved edits count, filtered and blank rows do not. */
export function tableToRead({ data, draft }: Required<Pick<BuilderData, 'data'>> & BuilderData): DataTable {
  const table = filterRows(draft ?? data.table, data.rows);
  const hasValue = (row: string[]) => row.some((cell) => cell?.trim());
  return table.rows.every(hasValue) ? table : { ...table, rows: table.rows.filter(hasValue) };
}

/** Whether these are the columns of other data, not of the same ones after an edit. */
export function hasOtherColumns(before: readonly string[], after: readonly string[]): boolean {
  const kept = before.filter((name) => after.includes(name)).length;
  return kept * 2 < Math.max(before.length, after.length);
}

/**
 * Lets the construct read the data, and stores them when the model does not have them yet. Answers the names of the
 * other networks that were built again, because the user has edited a data set that they read.
 */
export async function bindBuilderData(
  constructId: string,
  { data, draft }: Required<Pick<BuilderData, 'data'>> & BuilderData,
): Promise<string[]> {
  const { table, stored } = tableToStore(draft ?? data.table, constructId);
  if (!stored) store().putDataTable(table);
  const { map, rows } = data;
  const reads = { id: table.id, map };
  const before = store().model.constructs?.find(({ id }) => id === constructId)?.dataTable;
  store().setConstructDataTable(constructId, {
    ...reads,
    ...(rows && { rows }),
    ...codesInForm(reads, table, before),
  });
  return stored && stored !== table ? saveDataTableExcept(table, constructId) : [];
}

/**
 * Other data that were pasted or imported over a data set become one of their own, and the old one stays. Nobody misses
 * an example.
 */
function tableToStore(table: DataTable, constructId: string): { table: DataTable; stored?: DataTable } {
  const { model } = store();
  const stored = model.dataTables?.find(({ id }) => id === table.id);
  if (!stored || !table.isOther) return { table, stored };
  const readers = constructsReadingTable(model, stored.id);
  if (isExampleTable(stored) && readers.every(({ id }) => id === constructId)) return { table, stored };
  const { link: _file, ...data } = table;
  const construct = model.constructs?.find(({ id }) => id === constructId);
  const name = uniqueTableName(model, `${networkNameOf(construct?.network)} data`);
  return { table: { ...data, id: newDataTableId(), name, origin: { kind: 'dialog' } } };
}
