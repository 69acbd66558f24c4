import { BOOLEAN_STATE_NAMES } from '../../../common/document/booleanStates';
import type { NodeType } from '../../../common/document/documentTypes';
import { isDiscreteStateType, isLabelType } from '../../../common/document/nodeTypeClasses';
import { quoteState } from '../../../common/expressions/quotedStates';
import { laggedParentText } from '../../model/dynamic/lagRules';

/** A parent as the expression of its child may name it. */
export interface ExpressionParent {
  id: string;
  name: string;
  type?: NodeType;
  states?: readonly string[];
  /** How many steps back it is read, where the links give nothing later; nothing within the step. */
  lag?: number;
}

/** The parent as an expression reads it. */
export function parentText({ id, lag = 0 }: ExpressionParent): string {
  return laggedParentText(id, lag);
}

/** A state to test; the hint is the label that the user gave it. */
interface IndicatorChoice {
  label: string;
  hint?: string;
}

/** Whether `Indicator(parent, state)` can be written. */
export function isIndicatorTarget({ type, states = [] }: ExpressionParent): boolean {
  if (!isDiscreteStateType(type) || !states.length) return false;
  return type !== 'DiscreteReal' || states.every(isNumber);
}

/** A Boolean parent's states have the names by which the engine takes them, whatever the node shows. */
export function indicatorStateChoices({ type, states = [] }: ExpressionParent): IndicatorChoice[] {
  if (type !== 'Boolean') return states.map((label) => ({ label }));
  return BOOLEAN_STATE_NAMES.map((label, i) =>
    states[i] && states[i] !== label ? { label, hint: states[i] } : { label },
  );
}

/** 1 while the parent is in the state, else 0; null when that cannot be written. */
export function indicatorExpression(parent: ExpressionParent, label: string): string | null {
  if (!isIndicatorTarget(parent)) return null;
  if (parent.type !== 'DiscreteReal') return `Indicator(${parentText(parent)}, ${quoteState(label)})`;
  return isNumber(label) ? `Indicator(${parentText(parent)}, ${label})` : null;
}

/** A formula reads a parent with labels through one of its states; a rule that yields states reads it as it is. */
export function parentInsertText(parent: ExpressionParent, comparative: boolean): string {
  const [first] = comparative || !isLabelType(parent.type) ? [] : indicatorStateChoices(parent);
  return (first && indicatorExpression(parent, first.label)) ?? parentText(parent);
}

function isNumber(text: string) {
  return text.trim() !== '' && Number.isFinite(Number(text));
}
