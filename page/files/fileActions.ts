import { cmpxNameFor } from '../../common/files/modelFormats';
import { storeOpenEdits } from '../data/tables/openEdits';
import { appDialogClosed } from '../model/files/dialogTurns';
import { openLibraryModelDialog, openModelDialog, reopenRecentModel } from '../model/files/openModel';
import type { OpenedModel } from '../model/files/openRepairs';
import { type SaveResult, saveModelAs, saveModelToTarget } from '../model/files/saveModel';
import { readyToReplaceModel } from '../model/modelEdits/replaceModel';
import { addRecent, type RecentModel } from '../model/storage/recentModels';
import { useModelStore } from '../model/store/modelStore';
import type { SaveTarget } from '../model/store/storeRecords';
import { showWorkspace } from '../model/views/workspaceViews';
import { confirmDiscardChanges, unsavedChanges } from './discardChanges';
import { keepAutoVersion } from './versions/versionHistory';

const store = useModelStore.getState;

export async function startModel() {
  if (await mayReplaceModel('Discard them and start a new model?', 'Discard & new')) store().startNewModel();
}

export async function startAnalysis() {
  if (await mayReplaceModel('Discard them and start a new data analysis?', 'Discard & new'))
    store().startNewModel('analyse');
}

export async function openModelFile() {
  if (await mayReplaceModel('Discard them and open another model?', 'Discard & open'))
    await openAndAdoptModel();
}

/** Lets the user choose a model and puts it in place of the open one; false when it stays. */
export async function openAndAdoptModel(): Promise<boolean> {
  const opened = await openModelDialog();
  return !!opened && adoptOpenedModel(opened);
}

export async function openAnalysisFile() {
  if (await mayReplaceModel('Discard them and open a data analysis?', 'Discard & open'))
    await openAndAdoptAnalysis();
}

/** The same, to analyse data in it, whatever it was saved for. That alone is no change to be saved. */
export async function openAndAdoptAnalysis(): Promise<boolean> {
  if (!(await openAndAdoptModel())) return false;
  const { dirty, setAppMode } = store();
  setAppMode('analyse');
  useModelStore.setState({ dirty });
  return true;
}

/** Puts the opened model in place of the open one. False when a calculation stands in the way, as the user then knows. */
export async function adoptOpenedModel(opened: OpenedModel, { isRecent = true } = {}): Promise<boolean> {
  // One may have started since the file was chosen.
  if (!(await readyToReplaceModel()) || !store().setModel(opened.model, opened)) return false;
  adoptFile(opened, isRecent);
  return true;
}

/** From now on the open model is known by this file. */
function adoptFile({ name, model, target }: Pick<OpenedModel, 'name' | 'model' | 'target'>, isRecent = true) {
  if (isRecent) addRecent(name, model, target?.kind === 'desktop' ? target.path : undefined);
  store().setFileName(name);
  store().setSaveTarget(target);
}

/** Opens a model of the recent list; false when the open one stays. */
export async function openRecent(
  entry: Omit<RecentModel, 'ts'>,
  failure = 'Could not open model',
): Promise<boolean> {
  try {
    const opened = await reopenRecentModel(entry);
    return !!opened && (await adoptOpenedModel(opened));
  } catch (error) {
    store().showNotice(failure, (error as Error).message);
    return false;
  }
}

export async function openFavourite(favourite: RecentModel) {
  if (await mayReplaceModel('Discard them and open the favourite?', 'Discard & open'))
    await openRecent(favourite, 'Could not open favourite');
}

/** An installed example stays as it is, so Save asks where to put the model. */
export async function openExample() {
  if (!(await mayReplaceModel('Discard them and open an example?', 'Discard & open'))) return;
  const opened = await openLibraryModelDialog();
  if (opened) await adoptOpenedModel(opened);
}

/** Adds the networks of another model to the open one. */
export async function importModelFile() {
  const opened = await openModelDialog();
  // A calculation may have started since the file was chosen.
  if (!opened || !(await readyToReplaceModel())) return;
  if (store().importModel(opened.model)) showWorkspace('model');
}

/** The start screen follows, over an empty model: nothing of the closed one is left to be saved by itself. */
export async function closeModel() {
  const mayClose = await mayReplaceModel('Close it without saving?', 'Close without saving');
  if (mayClose && store().newModel()) store().setShowWelcome(true);
}

/** The host closes the window, which asks about unsaved changes. */
export function exitApplication() {
  if (window.desktop) window.desktop.quit();
  else window.close();
}

/** Before anything takes the place of the open model: true when no calculation and no wish of the user stands against it. */
export async function mayReplaceModel(question: string, confirmLabel: string): Promise<boolean> {
  await writing;
  return (
    (await readyToReplaceModel()) && (await confirmDiscardChanges(unsavedChanges(question), confirmLabel))
  );
}

/** To its file; a model without one, or whose file can't be written, asks where. */
export const saveOpenModel = () => inTurn(() => storeOpenEdits().then(save));
export const saveOpenModelAs = () => inTurn(() => storeOpenEdits().then(saveAs));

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
    if ((await saveToTarget(saveTarget, true)).ok) return;
  }
  if (result.reason !== 'unsupported') {
    showNotice('Could not save model', result.message ?? 'The file could not be written.');
    await appDialogClosed();
  }
  await saveAs();
}

/** Ends with the write to the model's file that is under way. */
let writing: Promise<unknown> = Promise.resolve();
export const writeEnded = () => writing;

async function saveToTarget(target: SaveTarget, overwrite = false): Promise<SaveResult> {
  const { model, buildSaveModel, markSaved } = store();
  const write = saveModelToTarget(buildSaveModel(), target, overwrite).then((result) => {
    if (result.ok) {
      markSaved(model);
      void keepAutoVersion();
    }
    return result;
  });
  writing = write;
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
