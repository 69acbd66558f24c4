import { openDataTable } from '../../data/tables/openDataTable';
import { startWithTables } from '../../data/tables/startWithTables';
import { confirmDiscardChanges } from '../../files/discardChanges';
import { writeEnded } from '../../files/saveOpenModel';
import { uniqueTableName } from '../../model/dataTables/dataTables';
import { parseModelText } from '../../model/document/readModelText';
import { repairModelAfterOpen } from '../../model/files/openRepairs';
import { saveTextFile } from '../../model/files/saveFiles';
import { readyToReplaceModel, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { closeLibrary } from '../../model/views/libraryBrowserStore';
import { NETWORK_KINDS, type NetworkKindEntry } from '../gallery/networkKinds';
import { libraryDataTable } from './libraryDataTable';
import { readLibraryFile } from './libraryIndex';
import type { LibraryIndexEntry } from './libraryItem';

const store = useModelStore.getState;

/** The roles of an item's model files, in their order. */
export function libraryModelFileKeys({ files }: Pick<LibraryIndexEntry, 'files'>): string[] {
  const number = (key: string) => Number(key.slice('model'.length) || 1);
  return Object.keys(files ?? {})
    .filter((key) => /^model\d*$/.test(key))
    .sort((a, b) => number(a) - number(b));
}

export function libraryModelLabel({ files, modelLabels }: LibraryIndexEntry, key: string): string {
  return modelLabels?.[key] ?? (files[key] ?? key).replace(/\.cmpx$/i, '');
}

/** Puts one of the item's models in place of the open one. The library's file stays as it is. */
export async function openLibraryItemModel(entry: LibraryIndexEntry, key = 'model') {
  const { title, path, user, storyText } = entry;
  if (!(await mayReplace(`Open “${title}” from the library?`, 'Open'))) return;
  await orNotice('Could not open the library model', async () => {
    const model = parseModelText(await readLibraryFile(entry, key));
    const described = model.about || !storyText ? model : { ...model, about: storyText };
    const name = entry.files[key] ?? `${title}.cmpx`;
    // A calculation may have started while the file was read.
    if (!(await readyToReplaceModel())) return;
    const opened = repairModelAfterOpen(described, name, null);
    if (!store().setModel(opened.model, opened)) return;
    store().setFileName(name);
    store().setSaveTarget(null);
    if (user) store().setLibraryOrigin({ path, title });
    closeLibrary();
  });
}

/** The kinds of analyses that the data set was chosen for. */
export function suggestedAnalyses({ suggests = [] }: LibraryIndexEntry): NetworkKindEntry[] {
  return suggests.flatMap((id) => NETWORK_KINDS.find((kind) => kind.id === id) ?? []);
}

/** A new analysis that holds the data set; the gallery asks for its kind when none is given. */
export async function startAnalysisFromLibrary(entry: LibraryIndexEntry, kind?: NetworkKindEntry) {
  if (!(await mayReplace(`Start a new analysis of “${entry.title}”?`, 'Start'))) return;
  await orNotice('Could not start the analysis', async () => {
    const table = await libraryDataTable(entry);
    if (!(await startWithTables([table]))) return;
    store().setSeedForAnalysis(true);
    // The data stand behind the gallery, as those of a data file do.
    openDataTable(table.id);
    closeLibrary();
    store().openGallery(null, 'newModel');
    if (kind) store().startGalleryEntry(kind);
  });
}

/** A copy of the data set in the open model; in a new one while none has been chosen. */
export async function addLibraryDataSet(entry: LibraryIndexEntry) {
  await orNotice('Could not add the data set', async () => {
    const table = await libraryDataTable(entry);
    if (store().showWelcome) {
      if (!(await startWithTables([table]))) return;
    } else {
      if (refusedWhileCalculating()) return;
      const { model, putDataTable } = store();
      const isThere = model.dataTables?.some(({ name }) => name === entry.title);
      const name = isThere ? `${entry.title} (copy)` : entry.title;
      putDataTable({ ...table, name: uniqueTableName(model, name) });
    }
    openDataTable(table.id);
    closeLibrary();
  });
}

export async function saveLibraryCsv(entry: LibraryIndexEntry) {
  await orNotice('Could not save the data', async () => {
    await saveTextFile(await readLibraryFile(entry, 'data'), entry.files.data ?? 'data.csv');
  });
}

async function mayReplace(question: string, confirmLabel: string): Promise<boolean> {
  await writeEnded();
  if (!(await readyToReplaceModel())) return false;
  return confirmDiscardChanges(
    `${question} Unsaved changes to the current model will be lost.`,
    confirmLabel,
  );
}

async function orNotice(title: string, act: () => Promise<void>) {
  try {
    await act();
  } catch (error) {
    notifyError(title, error);
  }
}

export function notifyError(title: string, error: unknown) {
  store().showNotice(title, error instanceof Error ? error.message : String(error));
}
