import { FOREIGN_MODEL_EXTENSIONS, fileExtensionOf } from '../../common/files/modelFormats';
import { useModelStore } from '../model/store/modelStore';
import { mayReplaceModel, openRecent } from './fileActions';

/** Opens a model file that is dropped on the window. */
export function installModelFileDrop(): void {
  const { desktop } = window;
  if (!desktop?.pathForFile || !desktop.readModel) return;
  window.addEventListener('drop', async ({ dataTransfer }) => {
    const [file, ...others] = dataTransfer?.files ?? [];
    if (!file || others.length || !isModelFileName(file.name) || useModelStore.getState().appDialog) return;
    const path = await desktop.pathForFile(file);
    if (path) await openDroppedModelFile(path);
  });
}

async function openDroppedModelFile(path: string): Promise<void> {
  const name = path.split(/[\\/]/).at(-1)!;
  if (await mayReplaceModel(`Discard them and open ${name}?`, 'Discard & open'))
    await openRecent({ name, path });
}

/** Files of the modeller, also older ones, and of the tools whose networks it reads. */
export function isModelFileName(name: string): boolean {
  return (
    /\.(cmpx|json|ast|cmp)$/i.test(name) ||
    [...FOREIGN_MODEL_EXTENSIONS, 'xml'].includes(fileExtensionOf(name))
  );
}
