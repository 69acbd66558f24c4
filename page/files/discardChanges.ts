import { hasOpenEdits } from '../data/tables/openEdits';
import { readAppSettings } from '../model/storage/appSettings';
import { useModelStore } from '../model/store/modelStore';
import { saveOpenModel } from './saveOpenModel';

/** Whether closing the model would lose something. */
export const isUnsaved = () => useModelStore.getState().dirty || hasOpenEdits();

/** Asks before unsaved changes are lost; true when there are none (any more), or the user lets them go. */
export async function confirmDiscardChanges(message: string, confirmLabel: string): Promise<boolean> {
  if (!isUnsaved() || !readAppSettings().promptOnExit) return true;
  const { askConfirmOther } = useModelStore.getState();
  const wording = { message, confirmLabel, danger: true, otherLabel: 'Save' };
  const answer = await askConfirmOther('Unsaved changes', wording);
  if (answer === 'other') await saveOpenModel();
  return answer === 'confirmed' || (answer === 'other' && !isUnsaved());
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;
