/*
 * Gets the latest copy and pastes it through the store if it holds nodes; a copy of another kind
 * only brings up a notice.
 */
import { latestCopy } from '../../model/clipboard/latestCopy';
import { useModelStore } from '../../model/store/modelStore';

const store = useModelStore.getState;

/** Pastes the nodes that were copied last, from whichever window they come. */
export async function pasteCopiedNodes(options?: Parameters<ReturnType<typeof store>['pasteNodes']>[0]) {
  const copy = await latestCopy();
  // Without any copy nothing happens, not even a notice.
  if (copy?.kind === 'nodes') {
    if (copy.text) store().pasteText(copy.text, options);
    else store().pasteNodes(options);
  } else if (copy)
    store().showNotice(
      'Paste networks in the Model view',
      'The clipboard holds whole networks / a group. Go up to the Model view and paste there — a single network only accepts pasted nodes.',
    );
}
