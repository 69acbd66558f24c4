/*
 * Turns a file the user picks, or a recent entry, into an `OpenedModel`: the model, a name to show
 * and the target that Save may write to. The ways in differ (host dialog, browser picker, file
 * input, stored path), but each reads the content, settles the target and ends in
 * `repairModelAfterOpen`, which brings the model in order and queues its notices.
 * `readyToReplaceModel` is awaited before a file is chosen or read, and a refusal gives null.
 * Nothing here puts the model in the store; that is left to the caller.
 */
import type { ModelFileContent } from '../../../common/bridge/bridgeTypes';
import type { Model } from '../../../common/document/documentTypes';
import { cmpxNameFor } from '../../../common/files/modelFormats';
import { modelInCurrentForm, readModelText } from '../document/readModelText';
import { readyToReplaceModel } from '../modelEdits/replaceModel';
import { dismissNote, notify } from '../notices/notifications';
import { readAppSettings } from '../storage/appSettings';
import type { RecentModel } from '../storage/recentModels';
import { useModelStore } from '../store/modelStore';
import type { SaveTarget } from '../store/storeRecords';
import { chooseFile, filePickers, isCancelled, type WritableHandle } from './browserFiles';
import {
  convertLegacyFile,
  convertLegacyModel,
  foreignConversionNotice,
  importForeignModel,
} from './convertedModels';
import { noticeInTurn } from './dialogTurns';
import { type OpenedModel, repairModelAfterOpen } from './openRepairs';
import { askAutosavePermission } from './saveModel';

/** The older binary files, which the engine converts. */
const LEGACY_FILE = /\.(ast|cmp)$/i;

/** Lets the user choose a model and reads it. Null when cancelled or failed; the user then knows why. */
export async function openModelDialog(): Promise<OpenedModel | null> {
  if (!(await readyToReplaceModel())) return null;
  const { desktop } = window;
  if (desktop?.openModel)
    return toldFailure('[open] native open failed:', async () => {
      const file = await desktop.openModel();
      // A cancelled dialog passes through `&&` as it is. The clock of `toldWhileLong` starts only
      // once a file is there, so time spent in the dialog does not count.
      return file && toldWhileLong(file.name, () => readChosenFile(file));
    });
  const handle = await pickedHandle();
  // Must come before the `&&` below: 'unavailable' is a truthy string and would be read as a
  // handle.
  if (handle === 'unavailable') return toldFailure('[open] failed:', openThroughInput);
  return handle && toldFailure('[open] failed:', () => readHandle(handle));
}

/** The same for the installed examples. They stay as they are, so Save asks where to put the model. */
export async function openLibraryModelDialog(): Promise<OpenedModel | null> {
  const { desktop } = window;
  // Stands before the readiness check because `openModelDialog` makes that check itself; the other
  // order would make it twice.
  if (!desktop?.openLibraryModel) return openModelDialog();
  if (!(await readyToReplaceModel())) return null;
  return toldFailure('[library] open failed:', async () => {
    const file = await desktop.openLibraryModel();
    return file && toldWhileLong(file.name, () => readChosenFile(file, true));
  });
}

/**
 * Reads the file of a recent or favourite model again, or takes the copy kept with the entry. Null when a
 * calculation stands in the way. Throws a sentence for the user when there is nothing to open.
 */
export async function reopenRecentModel(
  entry: Pick<RecentModel, 'name' | 'path' | 'model'>,
): Promise<OpenedModel | null> {
  if (!(await readyToReplaceModel())) return null;
  return toldWhileLong(entry.name, () => reopened(entry));
}

async function reopened({
  name,
  path,
  model,
}: Pick<RecentModel, 'name' | 'path' | 'model'>): Promise<OpenedModel> {
  // Filled only when the file was read but no model came out of it. If the host could not read it
  // at all, this stays empty and the messages below leave the reason out.
  let reason = '';
  if (path && window.desktop?.readModel) {
    const file = await window.desktop.readModel(path).catch((error) => {
      console.error('[recents] re-read failed, using cached snapshot', error);
      return null;
    });
    try {
      // The `await` matters: without it a rejection would leave this `try` uncaught, and the kept
      // copy would not be used.
      if (file) return await readChosenFile(file);
    } catch (error) {
      console.error('[recents] re-read failed, using cached snapshot', error);
      reason = (error as Error).message;
    }
  }
  if (!model)
    throw new Error(
      reason
        ? `"${name}" could not be opened. ${reason}`
        : `"${name}" could not be opened — the file may have been moved, renamed, or deleted.`,
    );
  // An entry without a path had no file to read, so its copy opens without this notice.
  if (path)
    noticeInTurn(
      'Opened the kept copy',
      `“${name}” could not be read${reason ? `: ${reason}` : '.'}\nWhat you see is the copy kept from when it was last opened, and it may be older than the file. Save asks where to put it.`,
    );
  // No target, though the path is known: saving there could put an older copy over a newer file.
  return repairModelAfterOpen(model, name, null);
}

/** A file with many results takes seconds. */
const TOLD_AFTER = 600;

/** Says that the file is being opened, unless that is soon done. */
async function toldWhileLong(name: string, open: () => Promise<OpenedModel>): Promise<OpenedModel> {
  const id = 'open-model';
  // An open that ends after 400 ms shows nothing; one of 3 seconds shows the note from 600 ms
  // until its end.
  const timer = setTimeout(() => notify({ id, intent: 'info', title: `Opening “${name}”…` }), TOLD_AFTER);
  try {
    return await open();
  } finally {
    // Both are needed: the first stops a note still to come, the second removes one already shown.
    // They also run when `open` throws, so the note does not outlast a failure.
    clearTimeout(timer);
    dismissNote(id);
  }
}

/** Opens another tool's network file as a new model. */
async function openForeignModel({
  name,
  path,
}: Pick<ModelFileContent, 'name' | 'path'>): Promise<OpenedModel> {
  if (!path) throw new Error(`${name} has no path to convert it from.`);
  const { model, ...conversion } = await importForeignModel(path, name);
  // Runs before the conversion notice is queued, so notices about repairs come first.
  const opened = repairModelAfterOpen(modelInCurrentForm(model), cmpxNameFor(name), null);
  const { title, message } = foreignConversionNotice(conversion, name);
  noticeInTurn(title, message);
  return { ...opened, conversion: { source: path, ...conversion } };
}

/** The target, unless it is a file of the library: that one stays as it is. */
async function libraryAwareSaveTarget(target: SaveTarget | null, name: string): Promise<SaveTarget | null> {
  if (target?.kind !== 'desktop') return target;
  // A host without this check, or one whose check fails, counts as "not in the library", and the
  // path stays the target.
  const inLibrary = await window.desktop?.isLibraryPath?.(target.path).catch(() => false);
  if (!inLibrary) return target;
  noticeInTurn(
    'Opened from the library',
    `“${name}” is a library model and stays as it is: saving makes your own copy, and Save asks where.`,
  );
  return null;
}

async function readChosenFile(file: ModelFileContent, isExample = false): Promise<OpenedModel> {
  const { name, path, contents, base64 } = file;
  // The order decides: a foreign file is converted from its path, whatever else it carries; then
  // `base64` marks a legacy binary, and what remains is read as text.
  if (file.foreign) return openForeignModel(file);
  if (base64 !== undefined)
    return repairModelAfterOpen(modelInCurrentForm(await convertLegacyModel(base64, name)), name, null);
  const model = await readModelText(contents ?? '');
  // An example skips the library check too, so the notice about library models does not appear for
  // it.
  const target = path && !isExample ? await libraryAwareSaveTarget({ kind: 'desktop', path }, name) : null;
  return repairModelAfterOpen(model, name, target);
}

/** The file that the user chose in the browser; null when cancelled. */
async function pickedHandle(): Promise<WritableHandle | null | 'unavailable'> {
  const pickers = filePickers();
  if (!pickers.showOpenFilePicker) return 'unavailable';
  const accept = { 'application/json': ['.cmpx', '.json'], 'application/octet-stream': ['.ast', '.cmp'] };
  try {
    const [handle] = await pickers.showOpenFilePicker({ types: [{ description: 'Vedodive model', accept }] });
    return handle ?? null;
  } catch (error) {
    // Cancelling must not give 'unavailable', or the user who closed one dialog would at once get
    // the file input as a second.
    if (isCancelled(error)) return null;
    console.error('[open] picker failed, falling back to input', error);
    return 'unavailable';
  }
}

async function readHandle(handle: WritableHandle): Promise<OpenedModel> {
  const file = await handle.getFile();
  const model = await readBrowserFile(file);
  // The model is now in the current form, and a target would let Save write that over the old
  // binary.
  if (LEGACY_FILE.test(file.name)) return repairModelAfterOpen(model, file.name, null);
  // Asked only after the file was read, so a broken file brings no question about autosave.
  if (readAppSettings().autosaveFile) await askAutosavePermission(handle);
  return repairModelAfterOpen(model, file.name, { kind: 'browser', handle });
}

async function openThroughInput(): Promise<OpenedModel | null> {
  const file = await chooseFile('.cmpx,.json,.ast,.cmp,application/json');
  if (!file) return null;
  const model = await readBrowserFile(file);
  const path = LEGACY_FILE.test(file.name) ? null : await window.desktop?.pathForFile?.(file);
  const target = path ? await libraryAwareSaveTarget({ kind: 'desktop', path }, file.name) : null;
  return repairModelAfterOpen(model, file.name, target);
}

async function readBrowserFile(file: File): Promise<Model> {
  // The ending decides, in either case: `A.CMP` is converted, while `a.cmpx` is read as text
  // because the pattern ends at `cmp`.
  if (LEGACY_FILE.test(file.name)) return modelInCurrentForm(await convertLegacyFile(file));
  return readModelText(await file.text());
}

/**
 * Makes a notice and null out of whatever `open` throws. Callers therefore get null for a failure
 * as for a cancelled choice, and need not tell the user again.
 */
async function toldFailure(
  log: string,
  open: () => Promise<OpenedModel | null>,
): Promise<OpenedModel | null> {
  try {
    return await open();
  } catch (error) {
    console.error(log, error);
    useModelStore.getState().showNotice('Could not open model', (error as Error).message);
    return null;
  }
}
