/*
 * Finds the links that arrive at a node and fills in missing input and output marks at the ends of
 * links. The marking first indexes the nodes under their network and node ids, then goes over the
 * links twice, for targets and then for sources, collecting new roles and refusals under the same
 * keys. The collected roles are written into copies at the end, so the given model stays as it
 * was.
 */
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { nodeKey } from '../../../common/document/ids';
import { isStepLink } from './stepLinks';

/**
 * Both ids are compared, as two networks may each have a node "yes". The result keeps the order of
 * the model's links and is a new array, empty when there are none.
 */
export function incomingLinksOf(model: Model, networkId: string, nodeId: string): NetworkLink[] {
  return (model.links ?? []).filter((link) => link.targetNetwork === networkId && link.targetNode === nodeId);
}

/** By rising step. */
function incomingStepLinksOf(model: Model, networkId: string, nodeId: string): NetworkLink[] {
  // The sort works on the array that the filters made, so the links of the model keep their order.
  return incomingLinksOf(model, networkId, nodeId)
    .filter(isStepLink)
    .sort((a, b) => a.step! - b.step!);
}

/** The link that feeds the node; with a link for each step, that of the earliest. */
export function firstIncomingLink(model: Model, networkId: string, nodeId: string): NetworkLink | undefined {
  const links = incomingLinksOf(model, networkId, nodeId);
  // With steps 3, 1 and 2 this gives the link of step 1. One link alone, or a mix with a link that
  // names no step, gives the first in the model's order.
  return links.length > 1 && links.every(isStepLink)
    ? incomingStepLinksOf(model, networkId, nodeId)[0]
    : links[0];
}

/** Names, not ids. */
interface MarkedRole {
  network: string;
  node: string;
  role: 'input' | 'output';
}

export interface LinkRoles {
  model: Model;
  marked: MarkedRole[];
  notMarked: { network: string; node: string; why: string }[];
}

/** Marks the ends of links as inputs and outputs where older files did not. */
export function markLinkRoles(model: Model): LinkRoles {
  const links = model.links ?? [];
  const ends = nodesByKey(model);
  const targets = new Set(links.map(targetKey));
  const roles = new Map<string, MarkedRole['role']>();
  const refused = new Map<string, string>();

  for (const link of links) {
    const key = targetKey(link);
    const end = ends.get(key);
    // A link with step 0 sets an initial state, and its target needs no input mark for that.
    if (link.step === 0 || !end || end.node.configuration.input) continue;
    const why = whyNoInput(end);
    if (!why) roles.set(key, 'input');
    else if (!refused.has(key)) refused.set(key, why);
  }
  for (const link of links) {
    const key = nodeKey(link.sourceNetwork, link.sourceNode);
    const end = ends.get(key);
    if (!end || end.node.configuration.output) continue;
    // In a chain A to B to C, B becomes an input in the first pass and is refused as an output
    // here, so it can appear in both lists. A reason from the first pass is kept.
    if (!end.node.configuration.input && !targets.has(key)) roles.set(key, 'output');
    else if (!refused.has(key))
      refused.set(
        key,
        'it is also the target of a link - a value passed straight on, which the engine refuses; give it its own expression',
      );
  }

  const notMarked = [...refused].map(([key, why]) => ({ ...namesOf(ends.get(key)!), why }));
  // Without new roles the same object comes back, so a caller can tell by identity that nothing
  // changed; refusals are still told.
  if (!roles.size) return { model, marked: [], notMarked };
  // Going over the nodes instead of the roles lists the marks in the order of the networks.
  const marked = [...ends].flatMap(([key, end]) => {
    const role = roles.get(key);
    return role ? [{ ...namesOf(end), role }] : [];
  });
  return { model: withRoles(model, roles), marked, notMarked };
}

interface End {
  network: Network;
  node: Node;
}

function nodesByKey(model: Model): Map<string, End> {
  return new Map(
    model.networks.flatMap((network) =>
      network.nodes.map((node) => [nodeKey(network.id, node.id), { network, node }] as const),
    ),
  );
}

function targetKey({ targetNetwork, targetNode }: NetworkLink) {
  return nodeKey(targetNetwork, targetNode);
}

/**
 * A node that reads its own earlier value counts as its own parent here.
 */
function whyNoInput({ network, node }: End) {
  if (network.links.some(({ child }) => child === node.id))
    return 'it has parents in its own network, and an input has none';
  return node.configuration.output
    ? 'it is marked output, and a node is an input or an output, never both'
    : undefined;
}

function namesOf({ network, node }: End) {
  return { network: network.name || network.id, node: node.name || node.id };
}

function withRoles(model: Model, roles: Map<string, MarkedRole['role']>): Model {
  const networks = model.networks.map((network) => {
    const nodes = network.nodes.map((node) => {
      const role = roles.get(nodeKey(network.id, node.id));
      return role ? { ...node, configuration: { ...node.configuration, [role]: true } } : node;
    });
    // A network in which no node changed stays the same object.
    return nodes.some((node, i) => node !== network.nodes[i]) ? { ...network, nodes } : network;
  });
  return { ...model, networks };
}
