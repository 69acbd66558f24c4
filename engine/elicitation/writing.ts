import { quoteState } from '../../common/expressions/quotedStates';
import type { FactorValue, FixedOutcome } from '../../common/routes/elicitationRouteTypes';

/** A number as expressions write it. */
export function numberText(value: number, digits = 9): string {
  return String(Number(value.toPrecision(digits)));
}

/** A factor's value as formulas compare it. */
export function valueText(value: FactorValue): string {
  return typeof value === 'number' ? numberText(value) : quoteState(value);
}

/** A formula times a number; an empty formula stands for 1. */
export interface Term {
  factor: number;
  text: string;
}

/** The sum of the terms as a formula, the number first. Terms of 0 stay, so that every parent is named. */
export function sumText(terms: Term[], digits = 9): string {
  const factors = new Map<string, number[]>([['', []]]);
  for (const { factor, text } of terms) factors.set(text, [...(factors.get(text) ?? []), factor]);
  let sum = '';
  for (const [text, parts] of factors) {
    const total = parts.reduce((a, b) => a + b, 0);
    // What is left of numbers that cancel is no number.
    const factor = Math.abs(total) < 10 ** -(digits + 3) * Math.max(...parts.map(Math.abs)) ? 0 : total;
    const size = numberText(Math.abs(factor), digits);
    if (!text && size === '0') continue;
    const term = !text ? size : size === '1' ? text : `${size} * ${text}`;
    sum += sum ? (factor < 0 ? ` - ${term}` : ` + ${term}`) : factor < 0 ? `-${term}` : term;
  }
  return sum || '0';
}

/** e to the power of the terms' sum; logarithms in it are written as what they are of. */
export function powerText(terms: Term[], digits?: number): string {
  const isLogarithm = ({ factor, text }: Term) => factor === 1 && text.startsWith('ln(') && isCall(text);
  const inside = terms.filter(isLogarithm).map(({ text }) => text.slice(3, -1));
  const others = terms.filter((term) => !isLogarithm(term));
  const power = others.some(({ text }) => text)
    ? `exp(${sumText(others, digits)})`
    : numberText(Math.exp(others.reduce((sum, { factor }) => sum + factor, 0)), digits);
  if (inside.length === 1 && power === '1') return inside[0];
  const factors = inside.map((text) => (isCall(text) ? text : `(${text})`));
  return [...(power === '1' && inside.length ? [] : [power]), ...factors].join(' * ');
}

/** Whether the whole text is one call of a function. */
function isCall(text: string) {
  let depth = 0;
  const end = [...text].findIndex((letter) => {
    depth += Number(letter === '(') - Number(letter === ')');
    return letter === ')' && depth === 0;
  });
  return /^\w+\(/.test(text) && end === text.length - 1;
}

/** The expression of a case that always ends the same way. */
export function fixedExpression(fixed: FixedOutcome): string {
  return 'value' in fixed
    ? `Arithmetic(${numberText(fixed.value)})`
    : `Comparative(${quoteState(fixed.state)})`;
}
