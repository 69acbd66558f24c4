/*
 * Derives from the model, the active network and a node the flags that decide which elicitation
 * commands can be used. The latest result is kept with the three objects it came from and handed
 * out again while they stay the same.
 */
import type { Model, Network, Node } from '../../common/document/documentTypes';
import { canFitMainEffects } from '../elicitation/fit/fittedTable';
import { elicitationListCandidate } from '../elicitation/record/elicitationList';
import { elicitationStatus } from '../elicitation/record/elicitationStatus';
import { elicitationBlocker, networkKindNote } from '../model/elicitation/elicitationRecord';

let last:
  | { model: Model; network?: Network; node?: Node; conditions: ReturnType<typeof conditionsOf> }
  | undefined;

/** What the elicitation commands find. The store changes often, the model much less. */
export function elicitationConditions(model: Model, network: Network | undefined, node: Node | undefined) {
  // Compares by identity, so a change has to arrive as a new object; a model altered in place
  // would get the old flags. Just one result is kept.
  if (last?.model !== model || last.network !== network || last.node !== node)
    last = { model, network, node, conditions: conditionsOf(model, network, node) };
  return last.conditions;
}

function conditionsOf(model: Model, network: Network | undefined, node: Node | undefined) {
  const holdsJudgement = !!network && !networkKindNote(model, network);
  const isListed = (each: Node) => holdsJudgement && elicitationListCandidate(model, network, each).listed;
  // The `!` relies on the callers: each checks for a network first, `hasNodeToElicit` by way of
  // `isListed`, which is false without one.
  const statusOf = (each: Node) => elicitationStatus(network!, each).status;
  const canElicit = !!network && !!node && !elicitationBlocker(network, node, model);
  return {
    /** Some node of the list waits for the expert. */
    hasNodeToElicit: !!network?.nodes.some((each) => isListed(each) && statusOf(each) !== 'signedOff'),
    canElicit,
    hasMainEffects: canElicit && canFitMainEffects(network, node),
    isAcceptable: !!network && !!node && ['coherent', 'needsReview'].includes(statusOf(node)),
    isElicited: !!node?.configuration.table?.elicitation,
    isListed: !!node && isListed(node),
  };
}
