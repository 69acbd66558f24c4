/*
 * Listens for drops on the window and sorts a single dropped file by its name. A model goes
 * through the question about unsaved changes and is then opened like a recent one; a data file
 * only brings a notice, and other files are ignored.
 */
import { DATA_FILE_ACCEPT } from '../../common/files/dataFileFormats';
import { FOREIGN_MODEL_EXTENSIONS, fileExtensionOf } from '../../common/files/modelFormats';
import { notify } from '../model/notices/notifications';
import { useModelStore } from '../model/store/modelStore';
import { closeLibrary } from '../model/views/libraryBrowserStore';
import { mayReplaceModel, openRecent } from './fileActions';

/** Opens a model file that is dropped on the window. */
export function installModelFileDrop(): void {
  const { desktop } = window;
  // Without a host that can give a path and read it, no listener is installed.
  if (!desktop?.pathForFile || !desktop.readModel) return;
  window.addEventListener('drop', async ({ dataTransfer }) => {
    const [file, ...others] = dataTransfer?.files ?? [];
    if (!file || others.length || useModelStore.getState().appDialog) return;
    if (!isModelFileName(file.name)) {
      if (isDataFileName(file.name)) tellOfDataFile(file.name);
      return;
    }
    const path = await desktop.pathForFile(file);
    if (path) await openDroppedModelFile(path);
  });
}

function isDataFileName(name: string): boolean {
  // Entries without a leading dot are no file endings and can't be matched against a name.
  const endings = DATA_FILE_ACCEPT.split(',').filter((each) => each.startsWith('.'));
  return endings.some((ending) => name.toLowerCase().endsWith(ending));
}

function tellOfDataFile(name: string): void {
  notify({
    intent: 'info',
    title: `“${name}” was not opened`,
    body: 'Data open with “Open data file”: only models can be dropped on the window.',
  });
}

async function openDroppedModelFile(path: string): Promise<void> {
  // Splits at both kinds of slash: `C:\models\dam.cmpx` gives `dam.cmpx`.
  const name = path.split(/[\\/]/).at(-1)!;
  if (!(await mayReplaceModel(`Discard them and open ${name}?`, 'Discard & open'))) return;
  // The library would lie over the opened model.
  if (await openRecent({ name, path })) closeLibrary();
}

/** Files of the modeller, also older ones, and of the tools whose networks it reads. */
export function isModelFileName(name: string): boolean {
  // The pattern is tied to the end of the name, so `case.cmpx.gz` fails here, while `case.xdsl.gz`
  // passes by the foreign extensions.
  return (
    /\.(cmpx|json|ast|cmp)$/i.test(name) ||
    [...FOREIGN_MODEL_EXTENSIONS, 'xml'].includes(fileExtensionOf(name))
  );
}
