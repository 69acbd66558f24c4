import { openLibraryModelDialog, openModelDialog, reopenRecentModel } from '../model/files/openModel';
import type { OpenedModel } from '../model/files/openRepairs';
import { readyToReplaceModel } from '../model/modelEdits/replaceModel';
import { userNetworks } from '../model/networks/ownedNetworks';
import type { RecentModel } from '../model/storage/recentModels';
import { useModelStore } from '../model/store/modelStore';
import { usageModeOf } from '../model/store/storeModelHelpers';
import { showWorkspace } from '../model/views/workspaceViews';
import { confirmDiscardChanges, unsavedChanges } from './discardChanges';
import { adoptFile, writeEnded } from './saveOpenModel';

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
  // Networks that analyses own are shown there, all others on the map.
  if (!store().importModel(opened.model) || !userNetworks(opened.model).length) return;
  const { usageMode, model, setAppMode } = store();
  if (usageModeOf(usageMode, model) === 'analyse') setAppMode('build');
  showWorkspace('model');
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
  await writeEnded();
  return (
    (await readyToReplaceModel()) && (await confirmDiscardChanges(unsavedChanges(question), confirmLabel))
  );
}
