import { counted } from '../../../common/text/countTexts';
import { keepAnalysisData } from '../../calculation/run/storeDrafts';
import { ensureModelId } from '../../model/document/modelTemplate';
import { parseModelText } from '../../model/document/readModelText';
import { appDialogClosed } from '../../model/files/dialogTurns';
import { notify } from '../../model/notices/notifications';
import { appStorage } from '../../model/storage/keyValueStore';
import {
  listRecoverySnapshots,
  type RecoverySnapshot,
  recoveryKey,
  type StoredSnapshot,
  writeRecoverySnapshot,
} from '../../model/storage/recoverySnapshots';
import { draftAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { mayReplaceModel } from '../fileActions';
import { TYPED_FIELD, type TypedField } from './typedField';

/** Offers the newest unsaved work of an earlier session. */
export async function offerRecovery(): Promise<void> {
  const [snapshot] = await listRecoverySnapshots().catch(() => []);
  if (!snapshot) return;
  await appDialogClosed();
  const { askConfirmOther, showNotice } = useModelStore.getState();
  const answer = await askConfirmOther('Recover unsaved work?', {
    message: offerText(snapshot),
    confirmLabel: 'Restore',
    otherLabel: 'Discard',
  });
  if (answer === 'other') await appStorage.delete(snapshot.key).catch(() => {});
  // Who cancels is asked again at the next start.
  if (answer !== 'confirmed') return;
  try {
    await restore(snapshot);
  } catch (error) {
    showNotice('Could not restore the unsaved work', (error as Error).message);
  }
}

function offerText({ fileName, at, counts: { networks, nodes, cases } }: RecoverySnapshot) {
  const size = [counted(networks, 'network'), counted(nodes, 'node'), counted(cases, 'case')].join(', ');
  const file = fileName ?? 'an untitled model';
  return `Unsaved changes to “${file}” from ${snapshotAgeText(at)} were found (${size}).\nRestore them? The last saved file is left untouched until you save.`;
}

/** The snapshot stays until the model is saved. */
async function restore({ key, ...snapshot }: StoredSnapshot) {
  const { contents, fileName, drafts = [], waitingEntries = [] } = snapshot;
  const model = parseModelText(contents);
  const store = useModelStore.getState();
  // Large work takes a while to be found, and the user may have begun something else.
  const mayRestore = await mayReplaceModel('Discard them and restore the earlier work?', 'Discard & restore');
  if (!mayRestore || !store.setModel(model, {})) return;
  store.setFileName(fileName);
  store.setShowWelcome(false);
  useModelStore.setState({ dirty: true, drafts, waitingEntries });
  takeUpDrafts();
  const modelKey = ensureModelId(model);
  if (key === recoveryKey(modelKey)) return;
  // From now on it is this window's. Where that can't be written, the old one stays.
  await writeRecoverySnapshot({ ...snapshot, modelKey }).then(
    () => appStorage.delete(key),
    () => {},
  );
}

/** What was typed into a form or a field that is no longer open. */
function takeUpDrafts() {
  keepAnalysisData();
  const { drafts, setDraft } = useModelStore.getState();
  const typed = draftAt(drafts, TYPED_FIELD) as TypedField | undefined;
  if (typed)
    notify({
      ...{ intent: 'info', timeout: 0, title: `You were typing${typed.name && ` into “${typed.name}”`}` },
      body: `It had not taken this yet: ${typed.text}`,
    });
  setDraft(TYPED_FIELD);
}

/** "2 minutes ago" */
export function snapshotAgeText(at: number): string {
  const seconds = Math.max(0, Math.round((Date.now() - at) / 1000));
  if (seconds < 60) return 'just now';
  const ago = (n: number, unit: string) => `${counted(n, unit)} ago`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return ago(minutes, 'minute');
  const hours = Math.round(minutes / 60);
  return hours < 24 ? ago(hours, 'hour') : ago(Math.round(hours / 24), 'day');
}
