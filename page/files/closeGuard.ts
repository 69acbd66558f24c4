import { useEffect } from 'react';
import { readAppSettings } from '../model/storage/appSettings';
import { agentWindowShown } from '../model/views/agentWindowShown';
import { keepHiddenWork } from './autosave/autosave';
import { confirmDiscardChanges, isUnsaved, unsavedChanges } from './discardChanges';
import { writeEnded } from './saveOpenModel';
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

async function closeAfterAsking() {
  if (!agentWindowShown()) {
    await keepHiddenWork().catch((error) => console.error('[close] the unsaved model is lost', error));
    return window.desktop?.confirmClose();
  }
  // Who saves and closes has nothing unsaved.
  await writeEnded();
  await keepVersionOnClose();
  const question = unsavedChanges('Close without saving?');
  if (await confirmDiscardChanges(question, 'Close without saving')) window.desktop?.confirmClose();
}

/** Without the host the browser asks. */
function holdUnsavedChanges(event: BeforeUnloadEvent) {
  if (isUnsaved() && readAppSettings().promptOnExit) event.preventDefault();
}
