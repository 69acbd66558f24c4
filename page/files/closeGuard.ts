import { useEffect } from 'react';
import { leaveField } from '../kit/controls/leaveField';
import { readAppSettings } from '../model/storage/appSettings';
import { hasUnsavedWork } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import { agentWindowShown } from '../model/views/agentWindowShown';
import { forgetWork, keepHiddenWork } from './autosave/autosave';
import { confirmDiscardChanges, isLetGo, unsavedChanges } from './discardChanges';
import { isWriting, writeEnded } from './saveOpenModel';
import { keepVersionOnClose } from './versions/versionHistory';

/** The window closes over unsaved changes only when the user agrees. */
export function useCloseGuard(): void {
  useEffect(() => {
    const { desktop } = window;
    if (desktop) return desktop.onRequestClose(closeAfterAsking);
    window.addEventListener('beforeunload', holdUnsavedChanges);
    return () => window.removeEventListener('beforeunload', holdUnsavedChanges);
  }, []);
}

/** For a page that can ask nothing, since it failed to draw: it keeps the unsaved work and closes. */
export function useCloseUnasked(): void {
  useEffect(() => window.desktop?.onRequestClose(closeUnasked), []);
}

async function closeUnasked() {
  await keepHiddenWork().catch((error) => console.error('[close] the unsaved model is lost', error));
  window.desktop?.confirmClose();
}

async function closeAfterAsking() {
  if (!agentWindowShown()) return closeUnasked();
  leaveField();
  const timer = setInterval(offerToCloseUnwritten, PATIENCE_MS);
  try {
    // Who saves and closes has nothing unsaved.
    await writeEnded();
    await keepVersionOnClose();
    const question = unsavedChanges('Close without saving?');
    if (!(await confirmDiscardChanges(question, 'Close without saving'))) return;
    const { model } = useModelStore.getState();
    if (isLetGo(model)) await forgetWork(model);
    window.desktop?.confirmClose();
  } finally {
    clearInterval(timer);
  }
}

/** So long a window that is to be closed waits for its file before it asks. */
const PATIENCE_MS = 10_000;

/** A drive that went away in the middle of a write can keep it waiting for minutes. */
async function offerToCloseUnwritten() {
  const { appDialog, fileName, askConfirm, closeAppDialog } = useModelStore.getState();
  if (!isWriting() || appDialog) return;
  const answer = askConfirm('The file is still being written', {
    message: `“${fileName ?? 'The file'}” takes long to write: its drive may no longer answer.\nYou can close without waiting. Your changes are then kept as a recovery copy, which the next start offers to restore.`,
    confirmLabel: 'Close without waiting',
    cancelLabel: 'Wait',
  });
  const { appDialog: question } = useModelStore.getState();
  const withdraw = () => {
    if (useModelStore.getState().appDialog === question) closeAppDialog(false);
  };
  void writeEnded().then(withdraw, withdraw);
  if (await answer) await closeUnasked();
}

/** Without the host the browser asks. */
function holdUnsavedChanges(event: BeforeUnloadEvent) {
  leaveField();
  if (hasUnsavedWork(useModelStore.getState()) && readAppSettings().promptOnExit) event.preventDefault();
}
