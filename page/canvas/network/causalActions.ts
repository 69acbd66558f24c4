import type { Case, Intervention, Network, Node } from '../../../common/document/documentTypes';
import { IDENTIFIABILITY_TITLE, identificationLines } from '../../engine/causal/causalIdentification';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { asOneStep } from '../controls/asOneStep';

/** What a network's do() settings are in a case. Those of older files, without a network, count as its own. */
export function interventionsIn(each: Case | undefined, networkId: string): Intervention[] {
  return each?.interventions?.filter(({ network }) => !network || network === networkId) ?? [];
}

interface InterventionPlace {
  node: Pick<Node, 'id' | 'name'>;
  networkId: string;
  caseId: string;
}

/** Asks for the value that the node is to be set to. What isn't a number changes nothing. */
export async function askInterventionValue(
  { node, networkId, caseId }: InterventionPlace,
  { title = `do( ${node.name || node.id} = ? )`, value = '' } = {},
): Promise<void> {
  const { askPrompt, setIntervention } = useModelStore.getState();
  const answer = await askPrompt(title, {
    label: 'Value to clamp this node to',
    value,
    confirmLabel: 'Set intervention',
  });
  if (answer?.trim() && Number.isFinite(Number(answer)))
    setIntervention(node.id, { value: Number(answer) }, caseId, networkId);
}

/** Takes away the node's do() setting in the case, or all of the network when the node has none. */
export function clearInterventions(networkId: string, caseId: string, nodeId?: string): void {
  const { model, clearIntervention } = useModelStore.getState();
  const each = model.dataSets.find(({ id }) => id === caseId);
  const set = interventionsIn(each, networkId);
  const own = set.filter(({ node }) => node === nodeId);
  asOneStep(() => {
    for (const { node, network } of own.length ? own : set)
      clearIntervention(node, caseId, network ?? networkId);
  });
}

/** Whether the two nodes are marked to have an unmeasured common cause. */
export function hasCommonCause({ confounders = [] }: Network, first: string, second: string): boolean {
  return confounders.some(({ a, b }) => (a === first && b === second) || (a === second && b === first));
}

export function toggleCommonCause(network: Network, first: string, second: string): void {
  if (refusedWhileCalculating()) return;
  const { addConfounder, removeConfounder } = useModelStore.getState();
  if (hasCommonCause(network, first, second)) removeConfounder(network.id, first, second);
  else addConfounder(network.id, first, second);
}

/** Tells whether the effects of two nodes on each other are identifiable. */
export async function showIdentifiability(networkId: string, pair: readonly string[]): Promise<void> {
  const { model, showNotice } = useModelStore.getState();
  const lines = await identificationLines(model, networkId, pair);
  showNotice(IDENTIFIABILITY_TITLE, lines.join('\n\n'));
}

export async function convertToStandard(networkId: string): Promise<void> {
  if (refusedWhileCalculating()) return;
  const { askConfirm, setNetworkCausal } = useModelStore.getState();
  const agreed = await askConfirm('Convert to a Bayesian network?', {
    message:
      'This removes the unmeasured-common-cause (confounder) links and any do() interventions on this network. Its structure, tables and observations are kept.',
    confirmLabel: 'Convert',
    danger: true,
  });
  if (agreed) setNetworkCausal(networkId, false);
}
