/*
 * Carries what hangs on a node through a cut and back: the links between networks, confounders and
 * do() settings that are stored outside the node. One function copies those parts out of the
 * model, the other adds them to a model in which the nodes stand again. Putting back is selective:
 * a link or confounder that no longer fits is dropped quietly while the rest returns.
 */
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { NodeClipboard } from '../clipboard/clipboardTypes';
import { networkById, withNetwork } from '../document/modelLookUps';
import { incomingLinksOf } from '../links/linkRoles';
import { downstreamNetworks } from '../networks/networkOrder';

/** What the model loses with the nodes, beside what copies of them take along. */
export function takenWithNodes(
  model: Model,
  { id: networkId, confounders }: Network,
  nodeIds: ReadonlySet<string>,
): NodeClipboard['taken'] {
  // A do() setting without a network id counts for any network, so a matching node id is enough.
  const isCut = (network: string | undefined, node: string) =>
    nodeIds.has(node) && (!network || network === networkId);
  const interventions = model.dataSets.map(
    ({ id, interventions = [] }) =>
      [id, interventions.filter(({ network, node }) => isCut(network, node))] as const,
  );
  // The clone shares no objects with the model, so a later change to one leaves the other as it
  // is.
  return structuredClone({
    links: model.links?.filter(
      (link) => isCut(link.sourceNetwork, link.sourceNode) || isCut(link.targetNetwork, link.targetNode),
    ),
    confounders: confounders?.filter(({ a, b }) => nodeIds.has(a) || nodeIds.has(b)),
    interventions: Object.fromEntries(interventions.filter(([, taken]) => taken.length)),
  });
}

/** The model in which cut nodes are back in their network, with what went with them as far as it still fits. */
export function withTakenBack(model: Model, { network: networkId, nodes, taken }: NodeClipboard): Model {
  const network = networkById(model, networkId);
  const isBack = (nodeId: string) => network?.nodes.some(({ id }) => id === nodeId);
  // The nodes have to be back before this runs; if one is absent, nothing is restored and the same
  // model is returned.
  if (!taken || !network || !nodes.every(({ id }) => isBack(id))) return model;
  const links = (taken.links ?? []).filter((link) => isFree(model, link));
  const confounders = taken.confounders?.filter(({ a, b }) => isBack(a) && isBack(b)) ?? [];
  const marked = confounders.length
    ? withNetwork(model, networkId, (each) => ({
        ...each,
        confounders: [...(each.confounders ?? []), ...confounders],
      }))
    : model;
  return {
    ...marked,
    ...(links.length && { links: [...(model.links ?? []), ...links] }),
    dataSets: marked.dataSets.map((each) => {
      const back = entryOf(taken.interventions, each.id);
      return back ? { ...each, interventions: [...(each.interventions ?? []), ...back] } : each;
    }),
  };
}

/** Both ends are there, and nothing that was linked since is in the way. */
function isFree(model: Model, { sourceNetwork, sourceNode, targetNetwork, targetNode, step }: NetworkLink) {
  const hasNode = (networkId: string, nodeId: string) =>
    networkById(model, networkId)?.nodes.some(({ id }) => id === nodeId);
  // A target may have several incoming links as long as their steps differ. The last check
  // prevents a cycle: if the source already lies downstream of the target, this link would close
  // the loop.
  return (
    hasNode(sourceNetwork, sourceNode) &&
    hasNode(targetNetwork, targetNode) &&
    !incomingLinksOf(model, targetNetwork, targetNode).some((link) => link.step === step) &&
    !downstreamNetworks(model, targetNetwork).includes(sourceNetwork)
  );
}
