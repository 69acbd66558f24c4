/*
 * Looks for references to networks or nodes that are gone and, if there are any, tells the user
 * about them. The text is made from the model passed in, but it is shown only after the open
 * dialog has closed and if that model is still the one in the store. If something can be repaired
 * or removed, the user is asked first and the store does the change; otherwise a plain notice is
 * shown.
 */
import type { Model } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import {
  type DanglingReference,
  findDanglingReferences,
  repairableNetworkIds,
} from '../networks/danglingReferences';
import { useModelStore } from '../store/modelStore';
import { appDialogClosed } from './dialogTurns';

const TITLE = 'Dangling references in this model';
/** How many of a kind are listed one by one. */
const LISTED = 5;

/** After a model was opened: tells of references to what no longer exists, and offers to put them right. */
export async function offerDanglingRepair(model: Model): Promise<void> {
  const references = findDanglingReferences(model);
  if (!references.length) return;
  const lines = referenceLines(model, references);
  const isFixable = ({ removable, repairable }: DanglingReference) => removable || repairable;

  // Showing the offer at once would end a dialog that is still open. The store is read after the
  // wait because the user may have opened another model meanwhile, and the offer is then dropped.
  await appDialogClosed();
  const store = useModelStore.getState();
  if (store.model.id !== model.id) return;
  if (!references.some(isFixable)) {
    store.showNotice(TITLE, [...lines, '', 'Nothing was changed.'].join('\n'));
    return;
  }
  const offer =
    'Nothing has been changed yet. Repair re-points the exact matches, and drops unused group members, ' +
    'risk-table questions about nodes that no longer exist, and the records of learning networks that were deleted. ' +
    'You can undo it afterwards (Ctrl+Z).';
  const repairs = await store.askConfirm(TITLE, {
    message: [...lines, '', offer].join('\n'),
    confirmLabel: 'Repair',
    cancelLabel: 'Leave as is',
  });
  if (!repairs) return;
  // The state is read afresh, since time has passed while the user decided.
  const fixed = useModelStore.getState().fixDanglingRefs(model.id);
  // With 2 references and 1 fixed, 1 is left and a notice says so. If everything was fixed, or
  // nothing, no second dialog appears.
  const left = references.length - fixed;
  if (fixed && left > 0)
    useModelStore
      .getState()
      .showNotice('Repaired', `${counted(fixed, 'reference')} repaired. ${left} remain for you to review.`);
}

function referenceLines(model: Model, references: DanglingReference[]): string[] {
  // Pairs of old and new network ids. Several references can share one old id, so the sentence
  // counts references while the list below it shows ids.
  const repairs = [...repairableNetworkIds(model)];
  const repairable = references.filter((each) => each.repairable).length;
  // Removable references get no section of their own, but they are part of the total in the first
  // line.
  const kept = references.filter((each) => !each.removable && !each.repairable);
  return [
    `This model refers to ${counted(references.length, 'network/node id')} that no longer exist.`,
    ...(repairs.length
      ? [
          '',
          `${counted(repairable, 'reference')} use an old network id that matches an existing network exactly once spaces and punctuation are removed (the file was saved after an id repair that left them behind):`,
          ...listed(repairs.map(([old, id]) => `“${old}” → ${id}`)),
        ]
      : []),
    ...(kept.length
      ? [
          '',
          `${counted(kept.length, 'reference')} cannot be repaired safely and will be kept for you to review:`,
          ...listed(kept.map(({ where, missing }) => `${where} → “${missing}”`)),
        ]
      : []),
  ];
}

function listed(items: string[]): string[] {
  // Seven items give five lines and "…and 2 more."; five or fewer give no closing line.
  const more = items.length - LISTED;
  return [
    ...items.slice(0, LISTED).map((item) => `  • ${item}`),
    ...(more > 0 ? [`  …and ${more} more.`] : []),
  ];
}
