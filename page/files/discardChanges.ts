import type { Model } from '../../common/document/documentTypes';
import { entriesStored, keepAnalysisData } from '../calculation/run/storeDrafts';
import { leaveField } from '../kit/controls/leaveField';
import { nodeOf } from '../model/networkEdits/editedNodes';
import { readAppSettings } from '../model/storage/appSettings';
import { ANALYSIS_DATA, draftAt, isUnsaved, unfinishedDrafts } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import { networkById } from '../model/store/storeModelHelpers';
import { saveOpenModel } from './saveOpenModel';

const store = useModelStore.getState;

const letGo = new WeakSet<Model>();

/** Whether the user agreed to lose the model's unsaved changes; to losing what he changed afterwards he has not. */
export const isLetGo = (model: Model) => letGo.has(model);

/** Asks before unsaved changes are lost; true when there are none (any more), or the user lets them go. */
export async function confirmDiscardChanges(message: string, confirmLabel: string): Promise<boolean> {
  leaveField();
  if (!readAppSettings().promptOnExit) return true;
  if (isUnsaved(store()) || draftAt(store().drafts, ANALYSIS_DATA)) {
    const wording = { message, confirmLabel, danger: true, otherLabel: 'Save' };
    const answer = await store().askConfirmOther('Unsaved changes', wording);
    if (answer === 'other') await saveEverything();
    if (answer === 'confirmed') letGo.add(store().model);
    if (answer !== 'other' || isUnsaved(store())) return answer === 'confirmed';
  }
  return !unfinishedAnswers().length || confirmUnfinished(confirmLabel);
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;

const unfinishedAnswers = () => unfinishedDrafts(store()).filter(({ place }) => place.node);

/** The model is left, so no calculation goes on, and no form. */
async function saveEverything() {
  if (store().calculating) store().calcCancel?.();
  await entriesStored();
  keepAnalysisData();
  await saveOpenModel();
}

/** Half an expert's answer: numbers out of 100 that do not add up yet, say. */
async function confirmUnfinished(confirmLabel: string): Promise<boolean> {
  const { model, askConfirm } = store();
  const names = unfinishedAnswers().map(
    ({ place: { network, node } }) => `“${nodeOf(networkById(model, network), node ?? '')?.name}”`,
  );
  const isSure = await askConfirm('An answer is not finished', {
    message: `What was typed for ${[...new Set(names)].join(', ')} is not a whole answer yet and can’t be saved.\nGo on without it?`,
    confirmLabel,
    danger: true,
  });
  if (isSure) letGo.add(model);
  return isSure;
}
