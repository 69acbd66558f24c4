/** How the numbers of one expression, or of one table, are written. */
export interface ExpressionNumberFormat {
  significant: number;
  /** What is smaller counts as 0. */
  zeroBelow: number;
}

/** A number as it is shown. */
export interface ShownNumber {
  text: string;
  full: string;
  /** The shown text reads as another number. */
  shortened: boolean;
}

const MIN_PLAIN_SIGNIFICANT = 2;
const MIN_EXP_SIGNIFICANT = 3;
const MAX_SIGNIFICANT = 9;
const PLAIN_UPPER = 1e7;
const PLAIN_LOWER = 1e-4;
const MIN_EXPRESSION_SIGNIFICANT = 4;

/** The fewest digits at which all the numbers still differ. */
export function numberDisplayPrecision(numbers: readonly number[]): ExpressionNumberFormat {
  const finite = numbers.filter(Number.isFinite);
  const zeroBelow = 1e-12 * finite.reduce((most, x) => Math.max(most, Math.abs(x)), 0);
  const distinct = [...new Set(finite.map((x) => snapNumber(x, zeroBelow)))];
  let significant = MIN_PLAIN_SIGNIFICANT;
  while (
    significant < MAX_SIGNIFICANT &&
    new Set(distinct.map((x) => writeSignificant(x, significant))).size < distinct.length
  )
    significant++;
  return { significant, zeroBelow };
}

export function expressionNumberFormat(numbers: readonly number[]): ExpressionNumberFormat {
  const { significant, zeroBelow } = numberDisplayPrecision(numbers);
  return { significant: Math.max(significant, MIN_EXPRESSION_SIGNIFICANT), zeroBelow };
}

export function numberFormatForExpressions(texts: readonly string[]): ExpressionNumberFormat {
  return expressionNumberFormat(texts.flatMap(numbersInText));
}

export function formatExpressionNumber(
  x: number,
  { significant, zeroBelow }: ExpressionNumberFormat,
): ShownNumber {
  const full = numberText(x);
  if (!Number.isFinite(x)) return { text: full, full, shortened: false };
  const text = writeSignificant(snapNumber(x, zeroBelow), significant);
  return { text, full, shortened: Number(text) !== x };
}

/** Takes rounding noise off: next to nothing becomes 0, next to a whole number that number. */
export function snapNumber(x: number, zeroBelow = 0): number {
  if (!Number.isFinite(x)) return x;
  if (Math.abs(x) < zeroBelow) return 0;
  const whole = Math.round(x);
  return whole !== 0 && Math.abs(x - whole) <= 1e-9 * Math.abs(whole) ? whole : x;
}

/** In plain notation, or with an exponent for a very large or small number. */
function writeSignificant(x: number, significant: number): string {
  return usesPlainNotation(x)
    ? plainSignificant(x, Math.max(significant, MIN_PLAIN_SIGNIFICANT))
    : expSignificant(x, Math.max(significant, MIN_EXP_SIGNIFICANT));
}

function usesPlainNotation(x: number): boolean {
  const size = Math.abs(x);
  return x === 0 || (size >= PLAIN_LOWER && size < PLAIN_UPPER);
}

/** Rounding never carries a value into the next power of ten: 0.0999 to two digits stays 0.0999. */
export function plainSignificant(x: number, significant: number): string {
  if (x === 0) return '0';
  const power = powerOfTen(x);
  let decimals = Math.min(20, Math.max(0, significant - 1 - power));
  while (decimals < 20) {
    const rounded = Number(x.toFixed(decimals));
    if (rounded === 0 || powerOfTen(rounded) === power) break;
    decimals++;
  }
  return trimFractionZeros(x.toFixed(decimals));
}

function expSignificant(x: number, significant: number): string {
  const [mantissa, exponent] = x.toExponential(significant - 1).split('e');
  return `${trimFractionZeros(mantissa)}e${Number(exponent)}`;
}

function trimFractionZeros(text: string): string {
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text;
}

function numberText(x: unknown): string {
  return String(x ?? '');
}

/** The numbers written in a text; the digits of a name such as "x1" are none. */
export function numbersInText(text: string): number[] {
  return [...text.matchAll(/(?<![A-Za-z_\d.])\d+(?:\.\d+)?(?:[eE][+-]?\d+)?(?![A-Za-z_\d.])/g)]
    .map(([number]) => Number(number))
    .filter(Number.isFinite);
}

function powerOfTen(x: number) {
  // The logarithm can miss a power of ten by a hair; the exponent form can't.
  return Number(x.toExponential().split('e')[1]);
}
