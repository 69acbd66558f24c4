import { cmpxNameFor } from '../../common/files/modelFormats';
import { entriesStored, storeDrafts } from '../calculation/run/storeDrafts';
import { hasUnbuiltNetworks, networksBuilt } from '../engine/constructs/networksBuilt';
import { leaveField } from '../kit/controls/leaveField';
import { appDialogClosed } from '../model/files/dialogTurns';
import type { OpenedModel } from '../model/files/openRepairs';
import { type SaveResult, saveModelAs, saveModelToTarget } from '../model/files/saveModel';
import { addRecent } from '../model/storage/recentModels';
import { isUnsaved } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import type { SaveTarget } from '../model/store/storeRecords';
import { isModelLocked } from '../widgets/useModelLocked';
import { keepAutoVersion } from './versions/versionHistory';

const store = useModelStore.getState;

type AdoptedFile = Pick<OpenedModel, 'name' | 'model' | 'target' | 'conversion'>;

/** To its file; a model without one, or whose file can't be written, asks where. */
export const saveOpenModel = () => saveWithDrafts(save);
export const saveOpenModelAs = () => saveWithDrafts(saveAs);

async function saveWithDrafts(write: () => Promise<void>): Promise<void> {
  leaveField();
  const { opening } = store();
  if (!isModelLocked(store()) || !isUnsaved({ ...store(), dirty: false }))
    return inTurn(async () => {
      await storeDrafts();
      // A fast engine has built them before the file is written.
      const isEarly = hasUnbuiltNetworks();
      await write();
      if (isEarly) void networksBuilt().then(() => inTurn(() => saveBuilt(opening)));
    });
  await inTurn(write);
  // What the calculation keeps out of the model until it ends comes into the file then.
  void entriesStored().then(() => {
    if (store().opening === opening && store().saveTarget) return saveOpenModel();
  });
}

/** Networks that were built after the save come into its file too. Without them the next opening builds them. */
async function saveBuilt(opened: object): Promise<void> {
  const { opening, saveTarget, dirty } = store();
  if (opening === opened && saveTarget && !dirty) await saveToTarget(saveTarget, { isVersion: false });
}

/** From now on the open model is known by this file. */
export function adoptFile(file: AdoptedFile, isRecent = true) {
  const { name, model, target, conversion } = file;
  // Another tool's file is listed itself, not the model that it would be saved as.
  if (isRecent && conversion) addRecent(fileNameOf(conversion.source), model, conversion.source);
  else if (isRecent) addRecent(name, model, target?.kind === 'desktop' ? target.path : undefined);
  store().setFileName(name);
  store().setSaveTarget(target);
}

const fileNameOf = (path: string) => path.split(/[\\/]/).at(-1)!;

async function save(): Promise<void> {
  const { saveTarget, fileName, showNotice } = store();
  if (!saveTarget) return saveAs();
  const result = await saveToTarget(saveTarget);
  if (result.ok) return;
  if (result.reason === 'permission') {
    showNotice(
      'Not saved',
      `The browser didn’t grant permission to edit “${fileName ?? 'this file'}”, so nothing was written.\n\nPress Ctrl+S again to retry (choose “Save changes” when it asks), or use “Save model as” to write a copy elsewhere.`,
    );
    return;
  }
  if (result.reason === 'changed') {
    if (!(await mayOverwrite())) return;
    if ((await saveToTarget(saveTarget, { overwrite: true })).ok) return;
  }
  if (result.reason !== 'unsupported') {
    showNotice('Could not save model', result.message ?? 'The file could not be written.');
    await appDialogClosed();
  }
  await saveAs();
}

let writing: Promise<unknown> | undefined;
const writingListeners = new Set<() => void>();

export const isWriting = () => !!writing;

export function subscribeWriting(listener: () => void): () => void {
  writingListeners.add(listener);
  return () => writingListeners.delete(listener);
}

function setWriting(write: typeof writing) {
  writing = write;
  for (const listener of writingListeners) listener();
}

/** Ends with the write to the model's file that is under way. */
export const writeEnded = async () => void (await writing);

async function saveToTarget(
  target: SaveTarget,
  { overwrite = false, isVersion = true } = {},
): Promise<SaveResult> {
  const { model, buildSaveModel, markSaved } = store();
  const write = saveModelToTarget(buildSaveModel(), target, overwrite)
    .then((result) => {
      if (result.ok) {
        markSaved(model);
        if (isVersion) void keepAutoVersion();
      }
      return result;
    })
    .finally(() => setWriting(undefined));
  setWriting(write);
  return write;
}

function mayOverwrite() {
  const { askConfirm, fileName } = store();
  return askConfirm('The file has changed', {
    message: `Another program or window has written “${fileName ?? 'the file'}” since you opened or saved it here.\nOverwrite it with your model? To keep both, cancel and use “Save model as”.`,
    confirmLabel: 'Overwrite',
    danger: true,
  });
}

async function saveAs() {
  const { fileName, model, buildSaveModel } = store();
  const saved = await saveModelAs(buildSaveModel(), fileName ? modelFileName(fileName) : undefined);
  // Another model may have been opened while this one was written.
  if (!saved || store().model.id !== model.id) return;
  adoptFile({ ...saved, model });
  store().markSaved(model);
  void keepAutoVersion();
}

/** A model that came from an older binary file is not written over it. */
const modelFileName = (name: string) => (/\.(cmpx|json)$/i.test(name) ? name : cmpxNameFor(name));

let lastSave: Promise<unknown> = Promise.resolve();
let saves = 0;

/** A save is under way; it may be waiting for the user. */
export const isSaving = () => saves > 0;

/** One save after the other: the file never ends up with the older of two contents. */
export function inTurn(saving: () => Promise<void>): Promise<void> {
  saves++;
  const turn = lastSave.then(saving).finally(() => saves--);
  lastSave = turn.catch(() => {});
  return turn;
}
