import { hiddenNodeIds, workingNodeIds } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

/** More hidden nodes than this are shown at once only when the user insists. */
const MANY_HIDDEN = 60;
const FIRST_SHOWN = 40;

/**
 * Shows the hidden nodes that hold a learning network's data and working, or all hidden nodes of the active
 * network; answers how many.
 */
export async function revealWorkingNodes(networkId: string, which: 'working' | 'all'): Promise<number> {
  const { model, askChoice, setShowWorkingNodes, showAllNodes } = useModelStore.getState();
  const network = networkById(model, networkId);
  const construct = constructOfNetwork(model, networkId);
  if (!network || (which === 'working' && !construct)) return 0;
  const count = hiddenNodeIds(network, which === 'working' ? workingNodeIds(construct) : undefined).length;
  const show = (limit?: number) =>
    which === 'all' ? showAllNodes(limit) : setShowWorkingNodes(networkId, true, limit);
  if (count <= MANY_HIDDEN) {
    if (count) show();
    return count;
  }
  const purpose = which === 'working' ? ' that hold its data and working' : '';
  const answer = await askChoice(
    `Show ${count} hidden nodes?`,
    [
      { id: 'first', label: `Show the first ${FIRST_SHOWN}` },
      { id: 'all', label: `Show all ${count} anyway (the canvas will be very slow)` },
    ],
    {
      message: `This network has ${count} hidden nodes${purpose}. Showing them all at once will make the canvas very slow, and it may stop responding for a while. Showing the first ${FIRST_SHOWN} keeps the rest hidden; you can show more later.`,
    },
  );
  if (answer === 'all') {
    show();
    return count;
  }
  if (answer !== 'first') return 0;
  show(FIRST_SHOWN);
  notify({
    id: 'reveal-hidden-nodes',
    intent: 'info',
    title: `Showing ${FIRST_SHOWN} of ${count} hidden nodes`,
    body: `${count - FIRST_SHOWN} are still hidden. The hidden-nodes button on the canvas toolbar shows more; double-click a node in the networks panel to show just that one.`,
    timeout: 8000,
  });
  return FIRST_SHOWN;
}
