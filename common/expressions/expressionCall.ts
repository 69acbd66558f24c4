/** One call of the expression language, as `Normal(0, 4)`: its name and the texts of its arguments. */
export interface ExpressionCall {
  token: string;
  args: string[];
}

/** Calls that only carry a formula: a number, or a formula that yields a state. */
const EXPRESSION_WRAPPER_TOKENS = ['Arithmetic', 'Comparative'];

/** The text as one call; nothing when it is no call, or more than one. */
export function parseExpressionCall(expression: unknown): ExpressionCall | undefined {
  const text = String(expression ?? '').trim();
  const head = /^([A-Za-z_]\w*)\s*\(/.exec(text);
  if (!head || matchingParenthesis(text, head[0].length - 1) !== text.length - 1) return undefined;
  const body = text.slice(head[0].length, -1).trim();
  return { token: head[1], args: body ? splitTopLevelArguments(body).map((piece) => piece.trim()) : [] };
}

/** The pieces between the commas that stand outside quotes and parentheses; an empty last piece counts. */
export function splitTopLevelArguments(body: string): string[] {
  const pieces: string[] = [];
  let depth = 0;
  let start = 0;
  for (let at = 0; at < body.length; at++) {
    const char = body[at];
    if (isQuote(char)) at = quoteEnd(body, at) - 1;
    else if (char === '(') depth++;
    else if (char === ')') depth--;
    else if (char === ',' && depth === 0) {
      pieces.push(body.slice(start, at));
      start = at + 1;
    }
  }
  return [...pieces, body.slice(start)];
}

/** The position of the parenthesis that closes the one at `open`, or -1; parentheses in quotes don't count. */
export function matchingParenthesis(text: string, open: number): number {
  let depth = 0;
  for (let at = open; at < text.length; at++) {
    const char = text[at];
    if (isQuote(char)) at = quoteEnd(text, at) - 1;
    else if (char === '(') depth++;
    else if (char === ')' && --depth === 0) return at;
  }
  return -1;
}

/**
 * The position after the quoted text that opens at `start`, or the end of the text when it is never closed.
 * A backslash takes the next character with it, as state labels are written.
 */
export function quoteEnd(text: string, start: number): number {
  for (let at = start + 1; at < text.length; at++) {
    if (text[at] === '\\') at++;
    else if (text[at] === text[start]) return at + 1;
  }
  return text.length;
}

export function joinCall(token: string, args: string[]): string {
  return `${token}(${args.join(', ')})`;
}

/** A formula as an expression: one call stays as it is, anything else becomes `Arithmetic(…)`. */
export function wrapArithmetic(expression: string): string {
  const text = expression.trim();
  const isWrapped = unwrapArithmetic(text) !== text;
  return !text || isWrapped || parseExpressionCall(text) ? text : joinCall('Arithmetic', [text]);
}

/** The formula inside `Arithmetic(…)` or `Comparative(…)`, for display; any other text as it came. */
export function unwrapArithmetic(expression: string): string {
  const call = parseExpressionCall(expression);
  if (call) return EXPRESSION_WRAPPER_TOKENS.includes(call.token) ? call.args.join(', ') : expression;
  // A formula with a bracket too few or too many was wrapped as it was typed, and is no call.
  const [, broken] = /^(?:Arithmetic|Comparative)\((.*)\)$/s.exec(expression.trim()) ?? [];
  return broken === undefined || isClosed(expression) ? expression : broken;
}

/** A typed text as an expression: a call of an allowed name stays, anything else goes into `token(…)`. */
export function wrapInToken(expression: string, token: string, allowed: ReadonlySet<string>): string {
  const text = expression.trim();
  if (!text || allowed.has(parseExpressionCall(text)?.token ?? '')) return text;
  return joinCall(token, [text]);
}

/** Whether the text can stand as one argument: another comma or bracket would change what the others are. */
export function isOneArgument(text: string): boolean {
  return isClosed(text) && splitTopLevelArguments(text).length === 1;
}

/** Whether every bracket and quote of the text has its partner in it. */
function isClosed(text: string) {
  return matchingParenthesis(`(${text})`, 0) === text.length + 1;
}

const DECIMAL_NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** Whether all arguments are plain numbers, so that the law they describe can be drawn. */
export function isNumericList(args: string[]): boolean {
  return (
    args.length > 0 && args.every((arg) => DECIMAL_NUMBER.test(arg.trim()) && Number.isFinite(Number(arg)))
  );
}

function isQuote(char: string) {
  return char === '"' || char === "'";
}
