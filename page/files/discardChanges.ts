import { hasOpenEdits } from '../data/tables/openEdits';
import { readAppSettings } from '../model/storage/appSettings';
import { useModelStore } from '../model/store/modelStore';

/** Whether closing the model would lose something. */
export const isUnsaved = () => useModelStore.getState().dirty || hasOpenEdits();

/** Asks before unsaved changes are lost; true when there are none, or the user lets them go. */
export async function confirmDiscardChanges(message: string, confirmLabel: string): Promise<boolean> {
  const { askConfirm } = useModelStore.getState();
  if (!isUnsaved() || !readAppSettings().promptOnExit) return true;
  return askConfirm('Unsaved changes', { message, confirmLabel, danger: true });
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;
