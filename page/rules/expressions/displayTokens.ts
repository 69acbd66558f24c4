/*
 * Cuts an expression into typed pieces for display, and rewrites bounds that stand for none as the
 * law's limit or infinity. The tokenizer takes one piece at a time from the left, and what it
 * cannot place becomes plain text, so no character is dropped. Each reading looks at the text
 * before it and at the pieces already collected, so the order of the walk matters. The bounds are
 * rewritten on the string itself, apart from the tokenizer.
 */
import { formatBound } from '../../../common/document/stateIntervals';
import { joinCall, parseExpressionCall, quoteEnd } from '../../../common/expressions/expressionCall';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { distributionSupport } from '../../../common/laws/lawCdf';
import type { ShownNumber } from './numberDisplay';

export type DisplayTokenKind = 'text' | 'num' | 'fn' | 'ident' | 'comma' | 'punct' | 'op';

/** A piece of an expression as it is shown. */
export interface DisplayToken {
  kind: DisplayTokenKind;
  text: string;
  /** A number as it is written in the expression. */
  full?: string;
  /** The shown number reads as another one. */
  shortened?: boolean;
  /** An operator between two operands. */
  spaced?: boolean;
  /** An operator that binds closely. */
  tight?: boolean;
  padLeft?: boolean;
  padRight?: boolean;
}

/**
 * No sign is read here: the minus of "-3" becomes an operator piece of its own.
 */
const NUMBER = /^\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/;
const NAME = /^[A-Za-z_]\w*/;
/**
 * The operators of two characters come first, or "<=" would be read as "<" and then "=".
 */
const OPERATOR = /^(?:<=|>=|==|!=|&&|\|\||[+\-*/^%<>=!&|])/;
const PUNCTUATION = /^[()[\]{}:;]/;
const TIGHT_OPERATORS = ['*', '/', '^', '%'];
/** A bound so far out that it stands for none. */
const HUGE = 1e30;

export function tokenizeExpressionForDisplay(
  expression: string,
  format?: (x: number) => ShownNumber,
): DisplayToken[] {
  const tokens: DisplayToken[] = [];
  let at = 0;
  while (at < expression.length) {
    const rest = expression.slice(at);
    const [token, length] = readToken(rest, expression.slice(0, at), tokens, format);
    const last = tokens.at(-1);
    // Neighbours of one kind become one piece, so "))" is a single punct. The first piece keeps
    // its flags, and only the room on the right comes from the newcomer. Numbers stay apart, as
    // each has its own written form.
    if (last && last.kind === token.kind && token.kind !== 'num') {
      last.text += token.text;
      last.padRight = token.padRight;
    } else tokens.push(token);
    at += length;
  }
  return tokens;
}

function readToken(
  rest: string,
  before: string,
  tokens: readonly DisplayToken[],
  format?: (x: number) => ShownNumber,
): [DisplayToken, length: number] {
  // A state's label is no formula: "Low-risk", "2.50".
  const text = /^["']/.test(rest) ? rest.slice(0, quoteEnd(rest, 0)) : /^\s+/.exec(rest)?.[0];
  if (text) return [{ kind: 'text', text }, text.length];
  // Digits after a point are the rest of something else: "1.2.3" gives the number 1.2 and then the
  // text ".3".
  const number = /[A-Za-z_.]$/.test(before) ? undefined : NUMBER.exec(rest)?.[0];
  if (number) return [numberToken(number, format), number.length];
  const name = NAME.exec(rest)?.[0];
  if (name) {
    const called = /^\s*\(/.test(rest.slice(name.length));
    return [{ kind: called ? 'fn' : 'ident', text: name }, name.length];
  }
  if (rest[0] === ',') return [{ kind: 'comma', text: ',', padRight: !/^\s/.test(rest.slice(1)) }, 1];
  if (PUNCTUATION.test(rest)) return [{ kind: 'punct', text: rest[0] }, 1];
  const operator = OPERATOR.exec(rest)?.[0];
  if (!operator) return [{ kind: 'text', text: rest[0] }, 1];
  const tight = TIGHT_OPERATORS.includes(operator);
  const spaced = isBinaryOperatorPosition(tokens, operator);
  const token: DisplayToken = { kind: 'op', text: operator, spaced, tight };
  // Room is asked for only where the expression has no blank itself, or the gap would double. A
  // sign such as the minus in "(-3" is neither spaced nor tight and gets none.
  if (spaced || tight) {
    token.padLeft = !/\s$/.test(before);
    token.padRight = !/^\s/.test(rest.slice(operator.length));
  }
  return [token, operator.length];
}

function numberToken(written: string, format?: (x: number) => ShownNumber): DisplayToken {
  const value = Number(written);
  const shown = format && Number.isFinite(value) ? format(value).text : undefined;
  // A formatted number longer than the written one is not used. If 0.123456 is shown as 0.123,
  // "full" keeps the written digits and "shortened" is true; 1E5 shown as 1e5 has the same value
  // and is not shortened.
  const text = shown !== undefined && shown.length <= written.length ? shown : written.replace('E', 'e');
  return { kind: 'num', text, full: written, shortened: Number(text) !== value };
}

/** Whether an operator here stands between two operands and gets room around it. */
function isBinaryOperatorPosition(tokens: readonly DisplayToken[], operator: string): boolean {
  if (TIGHT_OPERATORS.includes(operator)) return false;
  // Blanks are skipped, so "x - 1" finds the operand x. After ")" a minus is binary, after "(" it
  // is a sign.
  const last = tokens.findLast(({ kind, text }) => kind !== 'text' || text.trim());
  if (!last || last.kind === 'op' || last.kind === 'comma') return false;
  return last.kind !== 'punct' || /[)\]}]$/.test(last.text);
}

/** The expression with bounds that stand for none written as the law's own limit, or "∞". */
export function displayTruncationBounds(expression: string): string {
  // The second way knows no law: -1e30 becomes "−∞", while 0.5e30 stays because its mantissa is
  // below 1.
  return (
    withSupportLimits(expression) ??
    expression.replace(
      /(?<![\w.])(-?)(\d+(?:\.\d+)?)[eE]\+?(\d+)(?![\w.])/g,
      (number, sign: string, mantissa: string, exponent: string) =>
        Number(exponent) >= 30 && Number(mantissa) >= 1 ? `${sign && '−'}∞` : number,
    )
  );
}

function withSupportLimits(expression: string) {
  const call = parseExpressionCall(expression);
  const law = call && Object.hasOwn(DISTRIBUTIONS, call.token) ? DISTRIBUTIONS[call.token] : undefined;
  // Only a call with exactly two arguments more than the law's parameters carries bounds; these
  // are its last two.
  if (!call || !law || call.args.length !== law.defaults.length + 2) return undefined;
  const isHuge = (text: string) => Math.abs(Number(text)) >= HUGE;
  const bounds = call.args.slice(-2);
  if (!bounds.some(isHuge)) return undefined;
  const params = call.args.slice(0, -2);
  const support = distributionSupport(call.token, params.map(Number));
  const shown = bounds.map((bound, i) => {
    if (!isHuge(bound)) return bound;
    // The lower bound is paired with the lower end of the support and the upper with the upper.
    // With a support from 0 to infinity, -1e30 and 1e30 become 0 and "∞".
    if (Number.isFinite(support[i])) return formatBound(support[i], false);
    return Number(bound) < 0 ? '−∞' : '∞';
  });
  return joinCall(call.token, [...params, ...shown]);
}
