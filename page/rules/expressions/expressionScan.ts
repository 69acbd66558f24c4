import { quoteEnd } from '../../../common/expressions/expressionCall';
import { NODE_ARGUMENT_POSITIONS, STATISTIC_FUNCTIONS } from '../../../common/expressions/nodeReferences';

// Light scanners over the text of an expression, for what must work while it is still being typed.

/** Character positions; `to` is the one after the last. */
export interface Span {
  from: number;
  to: number;
}

export interface ScannedName extends Span {
  name: string;
  /** A parenthesis follows. */
  call: boolean;
}

interface QuotedString extends Span {
  /** Without quotes and escapes. */
  value: string;
}

/** Functions that only draws can calculate, since they read other nodes as whole laws. */
export const DRAWN_FUNCTIONS: readonly string[] = [
  'CompoundSum',
  'nFold',
  'CountTrue',
  'AggregateCount',
  'AggregateLoss',
  'pointAvailability',
];

/** Functions that read every parent of the node. */
export const PARENT_AGGREGATES: readonly string[] = [
  'sumParents',
  'avgParents',
  'minParents',
  'maxParents',
  'productParents',
  'compoundParents',
];

/** Function → the positions of arguments that must name a node, from 0. */
export const REFERENCE_ARGUMENTS: Readonly<Record<string, readonly number[]>> = {
  CompoundSum: [0],
  nFold: [0],
  pointAvailability: [0, 1],
  ...Object.fromEntries(STATISTIC_FUNCTIONS.map((name) => [name, [0]])),
};

export const IDENTIFIER = /^[A-Za-z_]\w*$/;

/** The names outside quotes, without what is glued to a number, such as the exponent of 2e5. */
export function scanExpressionNames(expression: string): ScannedName[] {
  const names: ScannedName[] = [];
  const pieces = /["']|[A-Za-z_]\w*/g;
  for (let match = pieces.exec(expression); match; match = pieces.exec(expression)) {
    const [name] = match;
    if (name === '"' || name === "'") {
      pieces.lastIndex = quoteEnd(expression, match.index);
      continue;
    }
    if (/[\d.]/.test(expression[match.index - 1] ?? '')) continue;
    const to = match.index + name.length;
    names.push({ name, from: match.index, to, call: nextCharacter(expression, to) === '(' });
  }
  return names;
}

/** The first character at or after the position that is no white space. */
export function nextCharacter(text: string, at: number): string {
  while (/\s/.test(text[at] ?? '')) at++;
  return text[at] ?? '';
}

/** The position of the opening parenthesis of each call of the function. */
export function callPositions(expression: string, name: string): number[] {
  if (!expression.includes(name)) return [];
  return scanExpressionNames(expression)
    .filter((each) => each.call && each.name === name)
    .map(({ to }) => expression.indexOf('(', to));
}

/** The arguments of all calls, by where their parentheses open. A call that is never closed has none. */
export function argumentsByCall(expression: string): Map<number, Span[]> {
  const found = new Map<number, Span[]>();
  const open: { at: number; from: number; spans: Span[] }[] = [];
  for (let at = 0; at < expression.length; at++) {
    const char = expression[at];
    const inner = open.at(-1);
    if (char === '"' || char === "'") at = quoteEnd(expression, at) - 1;
    else if (char === '(') open.push({ at, from: at + 1, spans: [] });
    else if (inner && (char === ',' || char === ')')) {
      inner.spans.push({ from: inner.from, to: at });
      inner.from = at + 1;
      if (char === ',') continue;
      found.set(inner.at, inner.spans);
      open.pop();
    }
  }
  return found;
}

/** The span without the white space at its ends. */
export function trimmedSpan(text: string, { from, to }: Span): Span {
  const piece = text.slice(from, to);
  const start = from + piece.length - piece.trimStart().length;
  return { from: start, to: start + piece.trim().length };
}

/** The nodes named where a call takes a node and not its value. */
export function nodeArgumentIdentifiers(expression: string): Set<string> {
  const spansOf = argumentsByCall(expression);
  const found = Object.entries(NODE_ARGUMENT_POSITIONS).flatMap(([name, positions]) =>
    callPositions(expression, name).flatMap((open) => {
      const spans = spansOf.get(open) ?? [];
      return positions.flatMap((position) => {
        const span = spans[position];
        return span ? expression.slice(span.from, span.to).trim() : [];
      });
    }),
  );
  return new Set(found.filter((name) => IDENTIFIER.test(name)));
}

/** The texts in double quotes. */
export function quotedStrings(expression: string): QuotedString[] {
  return [...expression.matchAll(/"((?:\\.|[^"\\])*)"/gs)].map(({ 0: text, 1: inner, index }) => ({
    value: inner.replace(/\\(["\\])/g, '$1'),
    from: index,
    to: index + text.length,
  }));
}

export interface IndicatorCall {
  parent: string;
  parentFrom: number;
  parentTo: number;
  /** Absent when the second argument is no quoted text. */
  label?: string;
  /** The second argument as written. */
  raw: string;
  labelFrom: number;
  labelTo: number;
}

/** Calls of a function that takes a node and one of its states. */
export function findIndicatorCalls(
  expression: string,
  name: 'Indicator' | 'pstate' = 'Indicator',
): IndicatorCall[] {
  const spansOf = argumentsByCall(expression);
  return callPositions(expression, name).flatMap((open) => {
    const spans = spansOf.get(open) ?? [];
    if (spans.length < 2) return [];
    const [parent, state] = spans.map((span) => trimmedSpan(expression, span));
    const raw = expression.slice(state.from, state.to);
    const [quoted] = quotedStrings(raw);
    return {
      parent: expression.slice(parent.from, parent.to),
      parentFrom: parent.from,
      parentTo: parent.to,
      ...(quoted && quoted.to - quoted.from === raw.length && { label: quoted.value }),
      raw,
      labelFrom: state.from,
      labelTo: state.to,
    };
  });
}

/** The first comparison or logical operator outside quotes and parentheses. */
export function topLevelComparison(text: string): Span | undefined {
  let depth = 0;
  for (let at = 0; at < text.length; at++) {
    const char = text[at];
    if (char === '"' || char === "'") at = quoteEnd(text, at) - 1;
    else if (char === '(') depth++;
    else if (char === ')') depth--;
    else if (depth === 0) {
      const operator = /^(?:&&|\|\||<=|>=|==|!=|<|>)/.exec(text.slice(at, at + 2))?.[0];
      if (operator) return { from: at, to: at + operator.length };
    }
  }
  return undefined;
}

export function usesParentAggregate(expression: string): boolean {
  return scanExpressionNames(expression).some(({ name, call }) => call && PARENT_AGGREGATES.includes(name));
}

/** Every state is as likely as the others. */
export function isDecisionUniform(expression: string | null | undefined): boolean {
  return expression?.replace(/\s/g, '') === 'Comparative(DecisionUniform())';
}

/** The candidate most like the text, when it is near enough to be what was meant. */
export function nearestName(text: string, candidates: readonly string[]): string | undefined {
  const allowed = Math.max(2, Math.floor(text.length / 3));
  let nearest: string | undefined;
  let smallest = allowed + 1;
  for (const candidate of candidates) {
    const distance = editDistance(text.toLowerCase(), candidate.toLowerCase());
    if (distance < smallest) [nearest, smallest] = [candidate, distance];
  }
  return nearest;
}

function editDistance(a: string, b: string): number {
  let row = Array.from({ length: b.length + 1 }, (_, i) => i);
  for (let i = 1; i <= a.length; i++) {
    const next = [i];
    for (let j = 1; j <= b.length; j++)
      next.push(Math.min(row[j] + 1, next[j - 1] + 1, row[j - 1] + (a[i - 1] === b[j - 1] ? 0 : 1)));
    row = next;
  }
  return row[b.length];
}

/** The text with all that stands in quotes blanked out, so that positions stay the same. */
export function withoutQuotedText(expression: string): string {
  let text = '';
  for (let at = 0; at < expression.length; ) {
    const isQuote = expression[at] === '"' || expression[at] === "'";
    const end = isQuote ? quoteEnd(expression, at) : at + 1;
    text += isQuote ? ' '.repeat(end - at) : expression[at];
    at = end;
  }
  return text;
}
