/*
 * Adds or removes one link between two nodes of a network. Both ends are looked up first, and a
 * link that already is as asked is refused before the store is touched. After the store was called
 * the links are read again, because success is judged by the network and not by an answer of the
 * store.
 */
import type { Node } from '../../../common/document/documentTypes';
import { isGeneratedOrLearningNetwork } from '../../model/document/ownedNetworkView';
import { useModelStore } from '../../model/store/modelStore';
import type { ToolArguments } from '../turn/toolTypes';
import { type Edited, ensure, namedNode, networkNow } from './editReading';
import { labelOf } from './nodeLookup';

export function addLink(operation: ToolArguments, networkId: string): Edited {
  const { parent, child, parentLabel, childLabel } = endsOf(operation, networkId);
  ensure(!isLinked(networkId, parent, child), `"${parentLabel}" is already a parent of "${childLabel}".`);
  const { model, canLink, addLink: add } = useModelStore.getState();
  // In a generated or learning network a "no" from `canLink` need not mean a loop. It is let
  // through here, so that the check after the adding gives the fitting reason.
  ensure(
    canLink(parent.id, child.id) || isGeneratedOrLearningNetwork(model, networkId),
    `Linking "${parentLabel}" to "${childLabel}" would make a loop.`,
  );
  add(parent.id, child.id);
  ensure(
    isLinked(networkId, parent, child),
    'The link was not added (this network is generated, or locked).',
  );
  return { done: `linked "${parentLabel}" → "${childLabel}"` };
}

export function removeLink(operation: ToolArguments, networkId: string): Edited {
  const { parent, child, parentLabel, childLabel } = endsOf(operation, networkId);
  ensure(isLinked(networkId, parent, child), `"${parentLabel}" is not a parent of "${childLabel}".`);
  useModelStore.getState().deleteLink(parent.id, child.id);
  ensure(!isLinked(networkId, parent, child), 'The link was not removed.');
  return { done: `removed the link "${parentLabel}" → "${childLabel}"` };
}

function endsOf(operation: ToolArguments, networkId: string) {
  const parent = namedNode(networkId, operation.parent, 'parent node');
  const child = namedNode(networkId, operation.child, 'child node');
  return { parent, child, parentLabel: labelOf(parent), childLabel: labelOf(child) };
}

/**
 * Direction counts: with A → B in the network, B → A is not linked.
 */
function isLinked(networkId: string, parent: Node, child: Node) {
  return networkNow(networkId).links.some((link) => link.parent === parent.id && link.child === child.id);
}
