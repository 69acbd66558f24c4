/*
 * Turns a node into text to read, be it a short label, a tip of several lines or a network's
 * label, and filters lists by the same label or the id.
 */
import type { Network } from '../../../common/document/documentTypes';
import type { ScopeEntry } from '../particles/particleScope';

export interface Named {
  id: string;
  name?: string;
}

/**
 * An empty name counts as none, so the id stands in for it.
 */
export const labelOf = ({ id, name }: Named): string => name || id;

/** What tells a node from others of its name. */
export function nodeTip(node: Named, networkLabel: string): string {
  return [labelOf(node), `id: ${node.id}`, `network: ${networkLabel}`].join('\n');
}

export function networkLabelOf(
  { netId }: Pick<ScopeEntry, 'netId'>,
  netById: ReadonlyMap<string, Network>,
): string {
  return netById.get(netId)?.name || netId;
}

/** The entries whose name or id holds the text. */
export function searched<Item>(items: readonly Item[], text: string, named: (item: Item) => Named): Item[] {
  const sought = text.trim().toLowerCase();
  // Blank text matches everything, and the copy leaves the caller's list untouched.
  if (!sought) return [...items];
  return items.filter((item) => {
    const node = named(item);
    return labelOf(node).toLowerCase().includes(sought) || node.id.toLowerCase().includes(sought);
  });
}
