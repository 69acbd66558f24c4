import type { ComparisonOperator } from '../../../common/document/tableTypes';
import { matchingParenthesis, quoteEnd } from '../../../common/expressions/expressionCall';

/** The pieces between the separators that stand outside quotes and brackets, untrimmed. */
export function splitTopLevel(text: string, separator: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  for (const at of topLevelPositions(text)) {
    if (at < start || !text.startsWith(separator, at)) continue;
    pieces.push(text.slice(start, at));
    start = at + separator.length;
  }
  return [...pieces, text.slice(start)];
}

/** The text trimmed and without the parentheses that enclose all of it. */
export function stripOuterParens(text: string): string {
  const inner = text.trim();
  const encloses = inner.startsWith('(') && matchingParenthesis(inner, 0) === inner.length - 1;
  return encloses ? stripOuterParens(inner.slice(1, -1)) : inner;
}

const OPERATORS: ComparisonOperator[] = ['<=', '>=', '==', '!=', '<', '>'];

/** The first comparison outside quotes and brackets. */
export function findComparisonOperator(text: string): { index: number; op: ComparisonOperator } | undefined {
  for (const index of topLevelPositions(text)) {
    const op = OPERATORS.find((each) => text.startsWith(each, index));
    if (op) return { index, op };
  }
  return undefined;
}

/** `Weather=="Rain"` for a quoted state, `(Temp > 30)` for anything else. */
export function comparisonText(left: string, op: ComparisonOperator, right: string): string {
  return /^".*"$/s.test(right) ? `${left}${op}${right}` : `(${left} ${op} ${right})`;
}

function* topLevelPositions(text: string) {
  let depth = 0;
  for (let at = 0; at < text.length; at++) {
    const char = text[at];
    if (char === '"' || char === "'") at = quoteEnd(text, at) - 1;
    else if (char === '(' || char === '[') depth++;
    else if (char === ')' || char === ']') depth--;
    else if (depth === 0) yield at;
  }
}
