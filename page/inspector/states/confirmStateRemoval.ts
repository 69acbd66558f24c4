/*
 * Works out which hand-entered tables a removal or merge would reset and asks the user only if
 * there are some. It changes nothing itself: the caller waits for the answer and makes the edit on
 * true.
 */
import type { Node } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { handEditedTablesAffected } from './handEditedTables';

/** What is done to what, with the button that goes on. */
const REMOVALS = {
  state: ['Removing', 'this state', 'Remove and clear'],
  value: ['Removing', 'this value', 'Remove and clear'],
  bins: ['Merging', 'these bins', 'Merge and clear'],
} as const;

/** Asks before an edit clears probabilities that somebody typed; true when it may go ahead. */
export async function confirmStateRemoval(
  node: Node,
  networkId: string,
  removal: keyof typeof REMOVALS,
): Promise<boolean> {
  // Read from the store at the time of the call, not from the render that showed the button.
  const { model, askConfirm } = useModelStore.getState();
  const current = networkById(model, networkId);
  // The node may lie outside the given network; then the first network that holds it is used.
  const network = nodeOf(current, node.id) ? current : model.networks.find((each) => nodeOf(each, node.id));
  const names = network ? handEditedTablesAffected(network, node.id) : [];
  // With no table affected, or no network found, the edit goes ahead without a question.
  if (!names.length) return true;
  const [action, what, confirmLabel] = REMOVALS[removal];
  return askConfirm('Discard hand-entered probabilities?', {
    message:
      `${action} ${what} reshapes the table${names.length > 1 ? 's' : ''} for ${names.join(', ')} ` +
      `and clears the hand-entered values of ${what} there. This can be undone.`,
    confirmLabel,
    cancelLabel: 'Keep',
  });
}
