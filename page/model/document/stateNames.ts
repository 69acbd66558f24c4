import type { Node } from '../../../common/document/documentTypes';

/** The node's state of that name; letter case counts only where it tells states apart. */
export function matchStateName({ configuration: { states = [] } }: Node, text: string): string | null {
  if (states.includes(text)) return text;
  const sought = text.trim().toLowerCase();
  return states.find((state) => state.toLowerCase() === sought) ?? null;
}
