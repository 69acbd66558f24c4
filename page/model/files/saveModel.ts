import type { ModelFileText } from '../../../common/bridge/bridgeTypes';
import type { Model } from '../../../common/document/documentTypes';
import { modelFileContents } from '../document/writeModelText';
import { readAppSettings, writeAppSettings } from '../storage/appSettings';
import { useModelStore } from '../store/modelStore';
import type { SaveTarget } from '../store/storeRecords';
import { download, filePickers, isCancelled, type WritableHandle, writeToHandle } from './browserFiles';
import { appDialogClosed } from './dialogTurns';
import { requestWritePermission } from './saveFiles';

interface SavedAs {
  /** The file's name, to show from now on. */
  name: string;
  /** Null for a download, which can't be written again. */
  target: SaveTarget | null;
}

export type SaveResult =
  | { ok: true }
  /** "changed": others have written the file since it was read or saved here. */
  | { ok: false; reason: 'permission' | 'error' | 'unsupported' | 'changed'; message?: string };

/** Saves the model where the user says. Null when it is not saved: the user cancelled, or the disk refused it. */
export async function saveModelAs(model: Model, defaultName = 'model.cmpx'): Promise<SavedAs | null> {
  const contents = await modelFileContents(model);
  let failed = false;
  for (const save of [saveThroughHost, saveThroughBrowser])
    try {
      const saved = await save(model, contents, defaultName);
      if (saved !== 'unavailable') return saved;
    } catch (error) {
      failed = true;
      console.error('[save] native save failed, falling back to download', error);
      useModelStore.getState().showNotice('Could not save model', (error as Error).message);
      await appDialogClosed();
    }
  download(contents, defaultName, 'application/json');
  // The user wanted the file elsewhere, so the model still counts as unsaved.
  return failed ? null : { name: defaultName, target: null };
}

/** One way to save; it throws when the file could not be written. */
type SaveWay = (
  model: Model,
  contents: ModelFileText,
  defaultName: string,
) => Promise<SavedAs | null | 'unavailable'>;

const saveThroughHost: SaveWay = async (model, contents, defaultName) => {
  const { desktop } = window;
  if (!desktop?.saveModel) return 'unavailable';
  const path = await desktop.saveModel(contents, defaultName);
  if (!path) return null;
  const target = { kind: 'desktop' as const, path };
  // Where the file lies is known only now, and links to data files are told from there.
  if (model.dataTables?.some(({ link }) => link)) await saveModelToTarget(model, target);
  return { name: path.split(/[\\/]/).at(-1) || defaultName, target };
};

const saveThroughBrowser: SaveWay = async (_model, contents, defaultName) => {
  const pickers = filePickers();
  if (!pickers.showSaveFilePicker) return 'unavailable';
  let handle: WritableHandle;
  try {
    handle = await pickers.showSaveFilePicker({
      suggestedName: /\.(cmpx|json)$/.test(defaultName) ? defaultName : `${defaultName}.cmpx`,
      types: [{ description: 'Vedodive model', accept: { 'application/json': ['.cmpx', '.json'] } }],
    });
  } catch (error) {
    if (isCancelled(error)) return null;
    console.error('[save] showSaveFilePicker failed, falling back to download', error);
    return 'unavailable';
  }
  await writeToHandle(handle, contents);
  return { name: handle.name || defaultName, target: { kind: 'browser', handle } };
};

/** Saves the model to the file it belongs to, without a question. `overwrite`: whatever others have written there. */
export async function saveModelToTarget(
  model: Model,
  target: SaveTarget,
  overwrite = false,
): Promise<SaveResult> {
  try {
    if (target.kind === 'desktop') {
      const { desktop } = window;
      if (!desktop?.saveModelToPath) return { ok: false, reason: 'unsupported' };
      const contents = await modelFileContents(model, target.path);
      if ((await desktop.saveModelToPath(target.path, contents, overwrite)) === true) return { ok: true };
      const { message, changed } = (await desktop.modelSaveFailure?.(target.path)) ?? {};
      return { ok: false, reason: changed ? 'changed' : 'error', ...(message && { message }) };
    }
    // The browser only asks right after the user's click, so this comes before the long work.
    if (!(await mayWrite(target.handle))) return { ok: false, reason: 'permission' };
    await writeToHandle(target.handle, await modelFileContents(model));
    return { ok: true };
  } catch (error) {
    console.error('[save] silent re-save failed', error);
    const refused = ['NotAllowedError', 'SecurityError'].includes((error as Error | null)?.name ?? '');
    return refused
      ? { ok: false, reason: 'permission' }
      : { ok: false, reason: 'error', message: (error as Error).message };
  }
}

async function mayWrite(handle: WritableHandle) {
  const state = await handle.queryPermission?.({ mode: 'readwrite' });
  return !state || state === 'granted' || (await requestWritePermission(handle)) === 'granted';
}

/** Asks once, with the first file opened in a browser, whether autosave may write to it. */
export async function askAutosavePermission(handle: WritableHandle): Promise<void> {
  if (readAppSettings().fsWritePrimed) return;
  writeAppSettings({ fsWritePrimed: true });
  const { askConfirm, showNotice } = useModelStore.getState();
  const message = [
    `Autosave is switched on, so Vedodive needs the browser's permission to write back to “${handle.name}”.`,
    `The browser will ask “Save changes to ${handle.name}?” next. Choosing “Save changes” grants that permission — it does not save anything now, and the file is untouched until autosave or you actually save.`,
    'Skipping is safe: autosave then keeps a recovery snapshot instead, and Save still works — it just asks where to write.',
  ].join('\n\n');
  const title = 'Let autosave write to this file?';
  const goesOn = await askConfirm(title, { message, confirmLabel: 'Continue', cancelLabel: 'Skip' });
  if (!goesOn || (await requestWritePermission(handle)) === 'granted') return;
  showNotice(
    `Autosave can’t write to “${handle.name}”`,
    'The browser didn’t grant permission to edit the file, so autosave will keep a recovery snapshot instead. Save (Ctrl+S) still works and will ask where to write.',
  );
}
