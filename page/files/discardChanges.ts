import type { Model } from '../../common/document/documentTypes';
import { hasOpenEdits } from '../data/tables/openEdits';
import { readAppSettings } from '../model/storage/appSettings';
import { useModelStore } from '../model/store/modelStore';
import { saveOpenModel } from './saveOpenModel';

/** Whether closing the model would lose something. */
export const isUnsaved = () => useModelStore.getState().dirty || hasOpenEdits();

const letGo = new WeakSet<Model>();

/** Whether the user agreed to lose the model's unsaved changes; to losing what he changed afterwards he has not. */
export const isLetGo = (model: Model) => letGo.has(model);

/** Asks before unsaved changes are lost; true when there are none (any more), or the user lets them go. */
export async function confirmDiscardChanges(message: string, confirmLabel: string): Promise<boolean> {
  if (!isUnsaved() || !readAppSettings().promptOnExit) return true;
  const { askConfirmOther } = useModelStore.getState();
  const wording = { message, confirmLabel, danger: true, otherLabel: 'Save' };
  const answer = await askConfirmOther('Unsaved changes', wording);
  if (answer === 'other') await saveOpenModel();
  if (answer === 'confirmed') letGo.add(useModelStore.getState().model);
  return answer === 'confirmed' || (answer === 'other' && !isUnsaved());
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;
