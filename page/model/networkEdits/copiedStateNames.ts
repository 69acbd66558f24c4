/*
 * Carries renamed states of a node on to the nodes in other networks that take its value, and from
 * these to the ones that read them in turn. Each link is judged on its own, and where the target
 * isn't a plain copy of the source the model is handed back unchanged. The result is a new model;
 * no store is involved.
 */
import { booleanStatesOrder } from '../../../common/document/booleanStates';
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { networkById, withNetwork } from '../document/modelLookUps';
import { isGeneratedOrLearningNetwork } from '../document/ownedNetworkView';
import { incomingLinksOf } from '../links/linkRoles';
import { readsPassedValue } from '../links/passedValues';
import { withNodeStates } from '../tables/nodeStates';
import type { StateRenames } from '../tables/stateLabelRewriters';
import { renameStatesInObservations } from '../tables/stateRenames';
import { nodeOf } from './editedNodes';

/** Nodes of other networks that take a node's value call its renamed states by the new names, where they had the old ones. */
export function withCopiesRenamed(
  model: Model,
  networkId: string,
  nodeId: string,
  renames: StateRenames,
): Model {
  if (!renames.size) return model;
  const links = (model.links ?? []).filter(
    ({ sourceNetwork, sourceNode }) => sourceNetwork === networkId && sourceNode === nodeId,
  );
  // Each link works on the model that the one before it left, so no renaming is lost.
  return links.reduce((changed, link) => withCopyRenamed(changed, link, renames), model);
}

function withCopyRenamed(model: Model, link: NetworkLink, renames: StateRenames): Model {
  const { sourceNetwork, sourceNode, targetNetwork, targetNode } = link;
  const source = nodeOf(networkById(model, sourceNetwork), sourceNode);
  const copy = nodeOf(networkById(model, targetNetwork), targetNode);
  const { type, states = [] } = copy?.configuration ?? {};
  // Without a shared type, or with continuous values, there are no common state names to carry
  // over.
  if (!copy || type !== source?.configuration.type || isContinuousNode(copy)) return model;
  // Such a link passes a number or another derived value, not the states themselves.
  if (isStatisticLink(link) || readsPassedValue(model, link, copy)) return model;
  // With a link for each step it takes the value of other nodes too.
  if (incomingLinksOf(model, targetNetwork, targetNode).length > 1) return model;
  if (isGeneratedOrLearningNetwork(model, targetNetwork)) return model;
  const labels = states.map((label) => renames.get(label) ?? label);
  // Only the names that this copy really had are renamed here and passed on; a copy with its own
  // labels ends the chain.
  const own = new Map([...renames].filter(([old]) => states.includes(old)));
  // Two states must not end up with one name: renaming Yes to Wet in a copy with the states Yes
  // and Wet would give Wet twice, so that copy keeps its names.
  if (!own.size || new Set(labels).size < labels.length) return model;

  const renamed = type === 'Boolean' ? booleanStatesOrder(labels) : labels;
  const inTables = withNetwork(model, targetNetwork, (network) =>
    withNodeStates(network, targetNode, renamed, true),
  );
  const everywhere = renameStatesInObservations(inTables, targetNetwork, targetNode, own);
  // The copy may itself be the source of further links.
  return withCopiesRenamed(everywhere, targetNetwork, targetNode, own);
}
