import { readAppSettings } from '../model/storage/appSettings';
import { useModelStore } from '../model/store/modelStore';

/** Asks before unsaved changes are lost; true when there are none, or the user lets them go. */
export async function confirmDiscardChanges(message: string, confirmLabel: string): Promise<boolean> {
  const { dirty, askConfirm } = useModelStore.getState();
  if (!dirty || !readAppSettings().promptOnExit) return true;
  return askConfirm('Unsaved changes', { message, confirmLabel, danger: true });
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;
