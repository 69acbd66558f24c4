import type { FactorValue, FixedOutcome } from '../../common/routes/elicitationRouteTypes';

/** A number as expressions write it. */
export function numberText(value: number): string {
  return String(Number(value.toPrecision(9)));
}

export function quoted(text: string): string {
  return `"${text.replace(/[\\"]/g, '\\$&')}"`;
}

/** A factor's value as formulas compare it. */
export function valueText(value: FactorValue): string {
  return typeof value === 'number' ? numberText(value) : quoted(value);
}

/** A sum of coefficients times formulas; an empty formula stands for 1. Terms of 0 are left out. */
export function sumText(terms: { factor: number; text: string }[]): string {
  let sum = '';
  for (const { factor, text } of terms) {
    const size = numberText(Math.abs(factor));
    if (size === '0') continue;
    const term = !text ? size : size === '1' ? text : `${size} * ${text}`;
    sum += sum ? (factor < 0 ? ` - ${term}` : ` + ${term}`) : factor < 0 ? `-${term}` : term;
  }
  return sum || '0';
}

/** The expression of a case that always ends the same way. */
export function fixedExpression(fixed: FixedOutcome): string {
  return 'value' in fixed ? `Arithmetic(${numberText(fixed.value)})` : `Comparative(${quoted(fixed.state)})`;
}
