import { trueStateIndex } from '../../../common/document/booleanStates';
import type { Node, NodeType } from '../../../common/document/documentTypes';
import { truthInCell } from '../dataTables/columnTypes';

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
  return states.find((state) => state.trim().toLowerCase() === sought) ?? null;
}

/** The node's state that a cell of a data set gives: for a Boolean node "yes" and "1" are true too. */
export function stateInCell(node: Node, cell: string): string | null {
  const { type, states = [] } = node.configuration;
  const truth = type === 'Boolean' && states.length === 2 ? truthInCell(cell) : undefined;
  const named = matchStateName(node, cell);
  if (named !== null || truth === undefined) return named;
  const trueState = trueStateIndex(states);
  return states[truth ? trueState : 1 - trueState];
}
