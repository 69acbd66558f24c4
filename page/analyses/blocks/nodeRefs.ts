/*
 * Turns the nodes kept in an analysis's settings or result into text for display. The two stored
 * forms are brought to one shape, each reference is looked up in the model, and the names are
 * joined into a count with a shortened list.
 */
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import type { ShortText } from '../catalogue/analysisDefinition';
import { WHOLE_MODEL } from '../particles/particleScope';

export interface NodeRef {
  node: string;
  network?: string;
}

/** Settings name nodes by their ids alone, or with their networks. */
export function nodeRefList(value: unknown): NodeRef[] {
  if (!Array.isArray(value)) return [];
  return value.map((item: string | NodeRef) => (typeof item === 'string' ? { node: item } : item));
}

/**
 * Without a usable network, the first network that holds the id decides the name. A node that is
 * gone, or has an empty name, shows its id.
 */
export function nodeRefName(model: Model, { node, network }: NodeRef): string {
  const named = network && network !== WHOLE_MODEL ? networkById(model, network) : undefined;
  const home = named ?? model.networks.find(({ nodes }) => nodes.some(({ id }) => id === node));
  return home?.nodes.find(({ id }) => id === node)?.name || node;
}

const MOST_NAMES = 6;

/** "Rain, Wind, …, Cost +2 others" */
export function shortNameList(names: readonly string[]): string {
  // Eight names leave 2, so six are listed and " +2 others" follows.
  const left = names.length - MOST_NAMES;
  return names.slice(0, MOST_NAMES).join(', ') + (left > 0 ? ` +${left} others` : '');
}

/** "2 nodes · Rain, Wind": the nodes of a result, else those that are chosen. */
export function chosenNodesText(
  model: Model,
  { settings, data }: { settings: { selNodes?: unknown }; data?: unknown },
): ShortText | undefined {
  const { nodes } = (data ?? {}) as { nodes?: (Partial<NodeRef> & { name?: string })[] };
  // An empty list in the result still wins over the settings, because only a missing one falls
  // through.
  const named =
    nodes?.map(({ name, node = '', network }) => ({ name: name || node, network })) ??
    nodeRefList(settings.selNodes).map((each) => ({ ...each, name: nodeRefName(model, each) }));
  if (!named.length) return undefined;
  const names = named.map(({ name, network }) => {
    // Two nodes called "Rain" in different networks each get their network's name added.
    const isShared = named.some((each) => each.name === name && each.network !== network);
    return isShared ? `${name} · ${networkById(model, network)?.name || network}` : name;
  });
  const list = shortNameList(names);
  return { text: `${names.length} ${names.length > 1 ? 'nodes' : 'node'} · ${list}`, full: list };
}
