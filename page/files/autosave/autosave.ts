import type { Model } from '../../../common/document/documentTypes';
import { ensureModelId } from '../../model/document/modelTemplate';
import { modelTextSlices, serializeModel } from '../../model/document/writeModelText';
import { saveModelToTarget } from '../../model/files/saveModel';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { dismissNote, notify } from '../../model/notices/notifications';
import { readAppSettings } from '../../model/storage/appSettings';
import {
  deleteRecoverySnapshot,
  stripResultsForSnapshot,
  writeRecoverySnapshot,
  writeSlicedSnapshot,
} from '../../model/storage/recoverySnapshots';
import { modelCounts } from '../../model/storage/versions';
import { hasUnsavedWork, isUnsaved } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { isLetGo } from '../discardChanges';
import { inTurn, isSaving } from '../saveOpenModel';
import { keepVersionAfterAutosave } from '../versions/versionHistory';

/** Unsaved changes wait for a pause of so long, but not longer than the other time after the first of them. */
const AUTOSAVE_QUIET_MS = 3000;
const AUTOSAVE_MAX_DELAY_MS = 30_000;

let timer: ReturnType<typeof setTimeout> | undefined;
/** When the first change came that is not saved yet. */
let waitingSince = 0;
/** Ends the snapshot that is being written, which for a large model takes a while. */
let keeping: AbortController | undefined;
/** Ends when the last snapshot is written, or given up. */
let lastKept: Promise<void> = Promise.resolve();
let permissionTold = false;
let unprotectedTold = false;
let changeTold = false;

const UNPROTECTED = {
  id: 'autosave-failed',
  intent: 'warning' as const,
  timeout: 0,
  title: 'Unsaved changes are not protected',
  body: 'No recovery copy could be written, perhaps because the disk is full: save your model, on another disk if need be.',
};

const KEPT_FIELDS = ['model', 'dirty', 'drafts', 'waitingEntries'] as const satisfies (keyof StoreState)[];

/** What a snapshot is made of. */
type Work = Pick<StoreState, (typeof KEPT_FIELDS)[number] | 'fileName'>;

/** Keeps unsaved work from being lost; the answer ends that. */
export function startAutosave(): () => void {
  const stop = useModelStore.subscribe((state, before) => {
    if (state.model.id !== before.model.id && isLetGo(before.model)) void forgetWork(before.model);
    const isChanged = KEPT_FIELDS.some((field) => state[field] !== before[field]);
    if (!isChanged) return;
    if (before.dirty && !state.dirty) {
      changeTold = false;
      dismissNote(FILE_CHANGED);
    }
    if (hasUnsavedWork(state)) scheduleAutosave();
    // Another model that takes the place of unsaved work has not saved it.
    else if (hasUnsavedWork(before) && state.model.id === before.model.id)
      void deleteRecoverySnapshot(ensureModelId(state.model)).catch(() => {});
  });
  window.addEventListener('pagehide', keepAtOnce);
  // AI apps may have worked on the model before the window was shown.
  if (hasUnsavedWork(useModelStore.getState())) scheduleAutosave();
  return () => {
    stop();
    // A workbench that fails to draw goes away with all that it has not kept yet.
    keepAtOnce();
    cancelTimer();
    window.removeEventListener('pagehide', keepAtOnce);
  };
}

function scheduleAutosave(): void {
  waitingSince ||= Date.now();
  clearTimeout(timer);
  const longest = Math.max(0, waitingSince + AUTOSAVE_MAX_DELAY_MS - Date.now());
  timer = setTimeout(() => void runAutosave(), Math.min(AUTOSAVE_QUIET_MS, longest));
}

function cancelTimer() {
  clearTimeout(timer);
  timer = undefined;
  waitingSince = 0;
}

/** Saves the model to its file, when the user wants that, or else keeps a snapshot of it. */
async function runAutosave(): Promise<void> {
  cancelTimer();
  const work = useModelStore.getState();
  if (!hasUnsavedWork(work)) return;
  if (keeping) scheduleAutosave();
  else if (work.calculating) {
    // A machine runs out of memory in a long calculation, if ever. Only the file waits for the results.
    await (lastKept = keepSnapshot(work));
    await calculationEnded();
    scheduleAutosave();
  } else if (!(await savedToFile())) await (lastKept = keepSnapshot(work));
}

async function savedToFile(): Promise<boolean> {
  let saved = false;
  // One that waits for the user can take for ever.
  if (isSaving()) return false;
  await inTurn(async () => {
    const state = useModelStore.getState();
    const { model, saveTarget, dirty, buildSaveModel, markSaved } = state;
    // Whether edited data change the analyses that read them is for the user to say, by Save.
    const hasEdits = isUnsaved({ ...state, dirty: false });
    if (!readAppSettings().autosaveFile || !saveTarget || !dirty || hasEdits) return;
    const result = await saveModelToTarget(buildSaveModel(), saveTarget);
    saved = result.ok;
    if (result.ok) {
      markSaved(model);
      void keepVersionAfterAutosave();
    } else if (result.reason === 'permission') tellPermission();
    else if (result.reason === 'changed') tellChanged();
  }).catch((error) => console.error('[autosave] the file could not be saved', error));
  return saved;
}

function tellPermission() {
  if (permissionTold) return;
  permissionTold = true;
  const { showNotice, fileName } = useModelStore.getState();
  showNotice(
    'Autosave is snapshotting, not writing your file',
    `The browser hasn’t granted permission to edit “${fileName ?? 'this model'}”. Press Ctrl+S once and choose “Save changes” to grant it; until then autosave keeps a recovery snapshot instead.`,
  );
}

const FILE_CHANGED = 'autosave-file-changed';

/** Once, until the file is saved from here again. */
function tellChanged() {
  if (changeTold) return;
  changeTold = true;
  const { fileName } = useModelStore.getState();
  notify({
    ...{ id: FILE_CHANGED, intent: 'warning', timeout: 0 },
    title: 'Autosave no longer writes your file',
    body: `Another program or window has written “${fileName ?? 'the file'}” since you opened or saved it here. Your changes are kept as a recovery copy. Press Ctrl+S to decide which of the two stays.`,
  });
}

async function keepSnapshot(work: Work): Promise<void> {
  if (!readAppSettings().autosaveRecovery) return;
  const own = new AbortController();
  keeping = own;
  try {
    await writeInSlices(work, own.signal);
    // Saved while the snapshot was written: it would bring back what is older than the file.
    if (!isStillUnsaved(work)) await deleteRecoverySnapshot(ensureModelId(work.model));
    dismissNote(UNPROTECTED.id);
    unprotectedTold = false;
  } catch (error) {
    // A newer one was written at once.
    if (own.signal.aborted) return;
    console.warn('[autosave] no snapshot could be kept', error);
    if (!unprotectedTold) notify(UNPROTECTED);
    unprotectedTold = true;
  } finally {
    if (keeping === own) keeping = undefined;
  }
}

async function writeInSlices(work: Work, signal?: AbortSignal) {
  const contents = await modelTextSlices(stripResultsForSnapshot(work.model));
  if (isStillUnsaved(work)) await writeSlicedSnapshot({ ...snapshotHead(work), contents }, signal);
}

/** Another model may be open by now; then nothing has saved this one. */
function isStillUnsaved({ model }: Work) {
  const state = useModelStore.getState();
  return hasUnsavedWork(state) || state.model.id !== model.id;
}

/** For a window in which nobody can be asked about unsaved changes, and no autosave runs. */
export async function keepHiddenWork(): Promise<void> {
  const work = useModelStore.getState();
  if (hasUnsavedWork(work)) await writeInSlices(work);
}

function snapshotHead({ model, fileName, drafts, waitingEntries }: Work) {
  const typed = { ...(drafts.length && { drafts }), ...(waitingEntries.length && { waitingEntries }) };
  return { modelKey: ensureModelId(model), fileName, at: Date.now(), counts: modelCounts(model), ...typed };
}

/**
 * The page goes away with changes that are not kept yet. Never into the file: the user may just have chosen to close
 * without saving.
 */
function keepAtOnce() {
  const work = useModelStore.getState();
  if (!(timer || keeping) || !hasUnsavedWork(work) || !readAppSettings().autosaveRecovery) return;
  cancelTimer();
  keeping?.abort();
  keeping = undefined;
  const contents = serializeModel(stripResultsForSnapshot(work.model));
  lastKept = writeRecoverySnapshot({ ...snapshotHead(work), contents }).catch(() => {});
}

/** The user agreed to lose the model's unsaved changes: the next start does not offer them again. */
export async function forgetWork(model: Model): Promise<void> {
  cancelTimer();
  keeping?.abort();
  await lastKept;
  await deleteRecoverySnapshot(ensureModelId(model)).catch(() => {});
}

/** A page that is going away has no time left to send a large model, so what reloads it waits for this. */
export function unsavedWorkKept(): Promise<void> {
  keepAtOnce();
  return lastKept;
}
