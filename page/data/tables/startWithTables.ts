import type { DataTable } from '../../../common/document/documentTypes';
import { uniqueTableName } from '../../model/dataTables/dataTables';
import { readyToReplaceModel } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';

const store = useModelStore.getState;

/** A new model to analyse the tables in; false when a calculation stands in the way. */
export async function startWithTables(tables: readonly DataTable[]): Promise<boolean> {
  if (!(await readyToReplaceModel()) || !store().newModel()) return false;
  store().setAppMode('analyse');
  for (const table of tables)
    store().putDataTable({ ...table, name: uniqueTableName(store().model, table.name) });
  // The analysis that is chosen next reads it.
  if (tables.length === 1) store().setDataSeed(tables[0].id);
  store().setFileName(null);
  store().setSaveTarget(null);
  store().markSaved(store().model);
  // The data are what the model begins with: there is nothing before them.
  useModelStore.setState({ past: [] });
  return true;
}
