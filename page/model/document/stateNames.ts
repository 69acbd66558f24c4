import type { Node, NodeType } from '../../../common/document/documentTypes';

/** Labels with the same key name one state: those of a node of numbers are its values, however they are written. */
export function stateKey(label: string, type: NodeType): string {
  const text = label.trim();
  const value = type === 'DiscreteReal' && text ? Number(text) : Number.NaN;
  return Number.isNaN(value) ? text : String(value);
}

/** The node's state of that name; letter case counts only where it tells states apart. */
export function matchStateName({ configuration: { states = [] } }: Node, text: string): string | null {
  if (states.includes(text)) return text;
  const sought = text.trim().toLowerCase();
  return states.find((state) => state.toLowerCase() === sought) ?? null;
}
