import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { FoundNode, ToolContext } from '../turn/toolTypes';

/** A node or network as the assistant names it. */
export function labelOf({ name, id }: Pick<Node | Network, 'name' | 'id'>): string {
  return name || id;
}

/** The active network first, the others in the order of the model. */
export function networksFromActive(model: Model, activeNetworkId: string | undefined): Network[] {
  const { networks } = model;
  const active = networks.filter(({ id }) => id === activeNetworkId);
  return [...active, ...networks.filter(({ id }) => id !== activeNetworkId)];
}

export type NodeSearch = FoundNode | { error: string } | undefined;

/**
 * The node that a text names by id or name in one network; nothing without one. Names need not be unique: one that
 * fits several nodes is refused with their ids.
 */
export function findNodeInNetwork(network: Network, reference: string): NodeSearch {
  const wanted = reference.trim().toLowerCase();
  if (!wanted) return undefined;
  const byId = network.nodes.find(({ id }) => id.toLowerCase() === wanted);
  if (byId) return { network, node: byId };
  const named = network.nodes.filter(({ name }) => name?.trim().toLowerCase() === wanted);
  if (named.length < 2) return named.length ? { network, node: named[0] } : undefined;
  const ids = named.map(({ id }) => id).join(', ');
  return { error: `Several nodes are called "${reference.trim()}". Name one by its id: ${ids}.` };
}

/** The node that a text names in the first network that has one, beginning with the active network. */
export function findNodeByIdOrName(
  model: Model,
  reference: string,
  activeNetworkId: string | undefined,
): NodeSearch {
  for (const network of networksFromActive(model, activeNetworkId)) {
    const found = findNodeInNetwork(network, reference);
    if (found) return found;
  }
  return undefined;
}

/** The node that a tool was given, or what to answer in its place. */
export function findToolNode(context: ToolContext, reference: string): FoundNode | { error: string } {
  const model = context.model();
  if (!model) return { error: 'No model is open.' };
  const found = findNodeByIdOrName(model, reference, context.activeNetworkId());
  return found ?? { error: noSuchNode(reference) };
}

export function noSuchNode(reference: string): string {
  return `There is no node called "${reference}".`;
}

/** A node that the language model named, as the user knows it: whoever is asked about "node_5" can't tell what it is. */
export function nodeForUser(context: ToolContext, reference: unknown, network?: Network): string {
  const text = textOf(reference);
  const model = context.model();
  const found = network
    ? findNodeInNetwork(network, text)
    : model && findNodeByIdOrName(model, text, context.activeNetworkId());
  if (!found || 'error' in found) return modelText(text);
  const name = labelOf(found.node);
  const isOnly = found.network.nodes.filter((each) => labelOf(each) === name).length === 1;
  return isOnly ? modelText(name) : `${modelText(name)} (${found.node.id})`;
}

/** The network that a text names by id or name; without a text the active one, else the first. */
export function findNetworkForTool(context: ToolContext, reference: unknown): Network | undefined {
  const model = context.model();
  const wanted = typeof reference === 'string' ? reference.trim().toLowerCase() : '';
  if (!wanted) return model && networksFromActive(model, context.activeNetworkId())[0];
  return (
    model?.networks.find(({ id }) => id.toLowerCase() === wanted) ??
    model?.networks.find(({ name }) => name?.trim().toLowerCase() === wanted)
  );
}
