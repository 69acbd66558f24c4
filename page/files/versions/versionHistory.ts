import type { Model } from '../../../common/document/documentTypes';
import { newUuid } from '../../../common/document/ids';
import { storeDrafts } from '../../calculation/run/storeDrafts';
import { ensureModelId } from '../../model/document/modelTemplate';
import { parseModelText } from '../../model/document/readModelText';
import { modelFileContents, modelTextSlices } from '../../model/document/writeModelText';
import { readyToReplaceModel } from '../../model/modelEdits/replaceModel';
import { stripResultsForSnapshot, withoutResults } from '../../model/storage/recoverySnapshots';
import { sha256Hex } from '../../model/storage/textHash';
import {
  modelCounts,
  readVersionIndex,
  readVersionText,
  removeVersion,
  type VersionRecord,
  writeVersion,
} from '../../model/storage/versions';
import { useModelStore } from '../../model/store/modelStore';
import { stepTo } from '../../model/store/steps';
import { UNDO_LIMIT } from '../../model/store/storeModelHelpers';

/** Of the versions without a note, which all came by themselves, the newest stay. */
const AUTO_VERSIONS_KEPT = 20;

/** Writing the file again and again while the user works takes no more versions than this. */
const AUTOSAVE_VERSION_MS = 120_000;

const openModel = () => useModelStore.getState().model;
const modelKey = () => ensureModelId(openModel());

/** Keeps the open model as it is now, also when nothing has changed since the last version. */
export async function saveVersion(note = ''): Promise<VersionRecord> {
  const model = openModel();
  const { key, record } = await versionOf(model);
  const noted = { ...record, note: note.trim() || 'Saved version' };
  await writeVersion(key, noted, await versionSlices(model));
  return noted;
}

/** Keeps the model as it is now, unless the last version is the same. */
export async function autoVersion(model = openModel()): Promise<void> {
  const { key, record } = await versionOf(model);
  const [newest] = await readVersionIndex(key);
  if (newest?.hash === record.hash) return;
  await writeVersion(key, record, await versionSlices(model));
  const unnoted = (await readVersionIndex(key)).filter(({ note }) => !note);
  for (const { id } of unnoted.slice(AUTO_VERSIONS_KEPT)) await removeVersion(key, id);
}

let lastKept: Promise<void> = Promise.resolve();

/** A version that the user did not ask for: one that can't be kept stands in the way of nothing. */
export function keepAutoVersion(): Promise<void> {
  const model = openModel();
  // Two at once would both find that nothing like them is kept yet.
  lastKept = lastKept
    .then(() => autoVersion(model))
    .catch((error) => console.warn('[versions] no version could be kept', error));
  return lastKept;
}

let lastAfterAutosave = Number.NEGATIVE_INFINITY;

export async function keepVersionAfterAutosave(): Promise<void> {
  if (Date.now() - lastAfterAutosave < AUTOSAVE_VERSION_MS) return;
  lastAfterAutosave = Date.now();
  await keepAutoVersion();
}

/** Before the window closes. A model that nobody has changed or saved has nothing to keep. */
export async function keepVersionOnClose(): Promise<void> {
  const { dirty, saveTarget } = useModelStore.getState();
  if (dirty || saveTarget) await keepAutoVersion();
}

export const listVersions = () => readVersionIndex(modelKey());
export const readVersion = (versionId: string) => readVersionText(modelKey(), versionId);
export const deleteVersion = (versionId: string) => removeVersion(modelKey(), versionId);

/** Puts a version in place of the open model, which is kept as a version first. False when the open one stays. */
export async function restoreVersion(versionId: string): Promise<boolean> {
  if (!(await readyToReplaceModel())) return false;
  const key = modelKey();
  const text = await readVersionText(key, versionId);
  if (text === null) return false;
  await storeDrafts();
  await saveVersion('Auto: before restore');
  const restored = { ...parseModelText(text), id: key, runHistory: openModel().runHistory };
  // Another model may have been opened, or a calculation begun, while this one was read.
  if (modelKey() !== key || !(await readyToReplaceModel())) return false;
  const before = useModelStore.getState();
  const { past, drafts, saveTarget, setModel } = before;
  if (!setModel(restored)) return false;
  // It is still the model of that file, and Undo brings back what it took the place of.
  useModelStore.setState({
    ...{ saveTarget, drafts, dirty: true },
    past: [...past, stepTo(before)].slice(-UNDO_LIMIT),
    future: [],
  });
  return true;
}

/** The open model as a version of it would read, to be compared with one. */
export async function currentAsVersion(): Promise<Model> {
  return parseModelText((await versionSlices(openModel())).join(''));
}

const versionSlices = (model: Model) => modelTextSlices(stripResultsForSnapshot(model));

async function versionOf(model: Model) {
  const { account } = useModelStore.getState();
  const key = ensureModelId(model);
  const record: VersionRecord = {
    id: newUuid(),
    at: Date.now(),
    author: account.status === 'signedIn' ? account.name || account.email : undefined,
    // Calculating alone makes no other version.
    hash: await sha256Hex(await modelFileContents(withoutResults(model))),
    counts: modelCounts(model),
  };
  return { key, record };
}
