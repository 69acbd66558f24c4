/*
 * Turns the tables of a picked data file into a new model and leads the user to the choice of an
 * analysis. Everything that can stop this comes first: a running calculation, a cancelled or
 * failed read, a refused size warning, or unsaved changes to be kept. Only then are the tables
 * given ids and the model replaced, after which the data view, the notice and the gallery follow.
 */
import { counted, grouped } from '../../common/text/countTexts';
import { type NamedTable, pickDataFileTables } from '../data/files/readDataFiles';
import { LARGE_DATA_VALUES, unclearNote } from '../data/tables/dataTableDraft';
import { startWithTables } from '../data/tables/startWithTables';
import { newDataTableId } from '../model/dataTables/dataTables';
import { readyToReplaceModel } from '../model/modelEdits/replaceModel';
import { DATA_OPENED_NOTE, notify } from '../model/notices/notifications';
import { useModelStore } from '../model/store/modelStore';
import { confirmDiscardChanges } from './discardChanges';

const store = useModelStore.getState;
const rowsText = ({ rows }: NamedTable) => `${grouped(rows.length)} ${rows.length === 1 ? 'row' : 'rows'}`;

/** Reads a data file into a new model, to choose an analysis of it; answers whether it was opened. */
export async function openDataFile(): Promise<boolean> {
  if (!(await readyToReplaceModel())) return false;
  // A failed read is shown here and then counts as a cancelled choice, so the caller gets false
  // and no exception.
  const picked = await pickDataFileTables().catch((error: Error) => {
    store().showNotice('Could not read the data', error.message);
    return null;
  });
  // The order matters: the size is asked about before the unsaved changes, so who declines a large
  // file is not asked to discard anything.
  if (!picked || !(await mayBeLarge(picked.name, picked.tables)) || !(await mayReplace(picked.name)))
    return false;
  // A calculation may have started since the file was chosen.
  const tables = picked.tables.map((table) => ({ id: newDataTableId(), ...table }));
  // The view is changed only after this succeeds; on a refusal the open model stays on screen as
  // it was.
  if (!(await startWithTables(tables))) return false;
  store().setSeedForAnalysis(tables.length === 1);
  useModelStore.setState({
    showWelcome: false,
    workspace: 'data',
    dataTableMode: 'data',
    dataSide: 'dataSets',
  });
  tellOpened(picked.name, picked.tables);
  store().openGallery(null, 'newModel');
  return true;
}

async function mayBeLarge(fileName: string, tables: NamedTable[]) {
  // Size is counted in cells, not rows: 300,000 rows of 10 columns are 3,000,000 values, shown as
  // “3.0 million”. Several tables are added up, so many small ones can reach the limit together.
  const values = tables.reduce((sum, { rows, columns }) => sum + rows.length * columns.length, 0);
  if (values <= LARGE_DATA_VALUES) return true;
  const rows = tables.reduce((sum, table) => sum + table.rows.length, 0);
  const several = tables.length > 1;
  const advice = several
    ? 'A particle set saved with fewer particles opens faster.'
    : 'Linking the file instead keeps the data out of the model (Data sets > Link to file).';
  return store().askConfirm('A large data file', {
    message: `“${fileName}” holds ${grouped(rows)} rows${several ? ` in ${tables.length} data sets` : ''} - ${(values / 1e6).toFixed(1)} million values. Opening copies them all into the model, so the model file will be large and the app slower. ${advice}`,
    confirmLabel: 'Open anyway',
  });
}

const mayReplace = (fileName: string) =>
  confirmDiscardChanges(
    `Start a new analysis of “${fileName}”? Unsaved changes to the current model will be lost.`,
    'Start',
  );

function tellOpened(fileName: string, tables: NamedTable[]) {
  const [first] = tables;
  const single = tables.length === 1;
  // Tables without anything unclear drop out, so an empty list means success, and one note is
  // enough to make the whole notice a warning.
  const unclear = tables.map(unclearNote).filter(Boolean);
  const opened = single
    ? `“${first.name}” is a data set of this analysis: choose an analysis of it.`
    : `From “${fileName}”: ${tables.map((table) => `${table.name} (${rowsText(table)})`).join(', ')}. Choose an analysis; each data set is under Data.`;
  notify({
    ...{ id: DATA_OPENED_NOTE, intent: unclear.length ? 'warning' : 'success' },
    timeout: unclear.length ? 0 : 8000,
    title: single
      ? `Opened ${rowsText(first)} of ${counted(first.columns.length, 'column')}`
      : `Opened ${tables.length} data sets`,
    // Only the first sentence is shown at once.
    body: [...unclear, opened].join(' '),
  });
}
