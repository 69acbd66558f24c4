import type { Model } from '../../common/document/documentTypes';
import { entriesStored, keepAnalysisData } from '../calculation/run/storeDrafts';
import { leaveField } from '../kit/controls/leaveField';
import { networkById } from '../model/document/modelLookUps';
import { nodeOf } from '../model/networkEdits/editedNodes';
import { readAppSettings } from '../model/storage/appSettings';
import {
  ANALYSIS_DATA,
  type Draft,
  draftAt,
  isUnsaved,
  LIBRARY_ITEM,
  unfinishedDrafts,
} from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import { isRefusedText } from '../model/store/refusedTexts';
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
  return !unfinishedWork().length || confirmUnfinished(confirmLabel);
}

export const unsavedChanges = (question: string) => `This model has unsaved changes.\n${question}`;

const isForLibrary = ({ place }: Draft) => !!place.field?.startsWith(LIBRARY_ITEM);

const unfinishedWork = () =>
  unfinishedDrafts(store()).filter((draft) => draft.place.node || isForLibrary(draft));

/** The model is left, so no calculation goes on, and no form. */
async function saveEverything() {
  if (store().calculating) store().calcCancel?.();
  await entriesStored();
  keepAnalysisData();
  await saveOpenModel();
}

/** Half an expert's answer, such as numbers out of 100 that do not add up yet, half a formula, or an item for My Library. */
async function confirmUnfinished(confirmLabel: string): Promise<boolean> {
  const { model, askConfirm } = store();
  const drafts = unfinishedWork();
  const namesOf = (some: Draft[]) =>
    [
      ...new Set(
        some.flatMap(({ place: { network, node } }) =>
          node ? `“${nodeOf(networkById(model, network), node)?.name}”` : [],
        ),
      ),
    ].join(', ');
  const formulas = namesOf(drafts.filter(isRefusedText));
  const answers = namesOf(drafts.filter((draft) => !isRefusedText(draft)));
  const lines = [
    ...(answers ? [`What was typed for ${answers} is not a whole answer yet and can’t be saved.`] : []),
    ...(formulas
      ? [`What was typed into the formula of ${formulas} is not a whole expression and can’t be saved.`]
      : []),
    ...(drafts.some(isForLibrary) ? ['What was typed for My Library is not saved there.'] : []),
    'Go on without it?',
  ];
  const title = answers
    ? 'An answer is not finished'
    : formulas
      ? 'A formula is not finished'
      : 'Not saved in My Library';
  const isSure = await askConfirm(title, {
    message: lines.join('\n'),
    confirmLabel,
    danger: true,
  });
  if (isSure) letGo.add(model);
  return isSure;
}
