/*
 * Shows the hidden nodes of a network, asking first when there are very many, and turns a learned
 * network into an ordinary one once the user agrees. Both functions count hidden nodes with the
 * same helper and hold the count against the same limit, so the two dialogs speak of the same
 * threshold. The store opens the dialogs and carries out the change; what was asked about waits
 * for the answer.
 */
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { learningKindInfo, learningPreset } from '../../../common/learning/learningKinds';
import { networkById } from '../../model/document/modelLookUps';
import {
  FIRST_HIDDEN_NODES,
  hiddenNodeIds,
  MANY_HIDDEN_NODES,
  workingNodeIds,
} from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Shows the hidden nodes that hold a learning network's data and working, or all hidden nodes of the active
 * network; answers how many.
 */
export async function revealWorkingNodes(networkId: string, which: 'working' | 'all'): Promise<number> {
  const { model, askChoice, setShowWorkingNodes, showAllNodes } = useModelStore.getState();
  const network = networkById(model, networkId);
  const construct = constructOfNetwork(model, networkId);
  // Zero also stands for an unknown network, and for one without a construct when its working
  // nodes are wanted. For 'all' no construct is needed.
  if (!network || (which === 'working' && !construct)) return 0;
  const count = hiddenNodeIds(network, which === 'working' ? workingNodeIds(construct) : undefined).length;
  // showAllNodes is given no network: it works on the active one, so for 'all' networkId has to be
  // the active network, or the count belongs to another one.
  const show = (limit?: number) =>
    which === 'all' ? showAllNodes(limit) : setShowWorkingNodes(networkId, true, limit);
  // A count equal to the limit still goes through without a question. With nothing hidden the
  // store is left alone.
  if (count <= MANY_HIDDEN_NODES) {
    if (count) show();
    return count;
  }
  const purpose = which === 'working' ? ' that hold its data and working' : '';
  const answer = await askChoice(
    `Show ${count} hidden nodes?`,
    [
      { id: 'first', label: `Show the first ${FIRST_HIDDEN_NODES}` },
      { id: 'all', label: `Show all ${count} anyway (the canvas will be very slow)` },
    ],
    {
      message: `This network has ${count} hidden nodes${purpose}. Showing them all at once will make the canvas very slow, and it may stop responding for a while. Showing the first ${FIRST_HIDDEN_NODES} keeps the rest hidden; you can show more later.`,
    },
  );
  if (answer === 'all') {
    show();
    return count;
  }
  // A dialog closed without a choice lands here, and nothing is shown.
  if (answer !== 'first') return 0;
  show(FIRST_HIDDEN_NODES);
  notify({
    id: 'reveal-hidden-nodes',
    intent: 'info',
    title: `Showing ${FIRST_HIDDEN_NODES} of ${count} hidden nodes`,
    body: `${count - FIRST_HIDDEN_NODES} are still hidden. The hidden-nodes button on the canvas toolbar shows more; double-click a node in the networks panel to show just that one.`,
    timeout: 8000,
  });
  return FIRST_HIDDEN_NODES;
}

/** Makes a learned network an ordinary one, when the user agrees. */
export async function confirmConvertToBayesianNetwork(construct: LearningConstruct): Promise<void> {
  const { model, askConfirm, convertConstructToStandard } = useModelStore.getState();
  const hidden = hiddenNodeIds(networkById(model, construct.network), workingNodeIds(construct)).length;
  const { label } = learningKindInfo(construct.kind, learningPreset(construct));
  // The same comparison as in the reveal: a count equal to the limit adds no sentence.
  const manyText =
    hidden > MANY_HIDDEN_NODES
      ? ` Its ${hidden} hidden working nodes are too many to show at once: the first ${FIRST_HIDDEN_NODES} are shown and the rest stay hidden until you show them.`
      : '';
  const agreed = await askConfirm('Convert to a Bayesian network?', {
    message: `The nodes stay as they are, but this network stops being a ${label} network you edit through its card. You can then add, remove and link nodes by hand.${manyText} You can undo it (Ctrl+Z).`,
    confirmLabel: 'Convert',
    danger: true,
  });
  if (agreed) convertConstructToStandard(construct.id);
}
