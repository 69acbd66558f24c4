import { formatSignificant } from '../../../common/document/stateIntervals';
import { withMinusSign } from '../../../common/text/minusSign';

type Maybe = number | null | undefined;

/** What a table shows for a figure that is missing. */
export const NO_FIGURE = '—';

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

export function numberOrBlank(value: Maybe): string {
  return isFiniteNumber(value) ? String(value) : '';
}

export function threeSignificant(value: number): string {
  return withMinusSign(formatSignificant(value, 3));
}

/**
 * A figure of a parameter table: four digits, more only where a whole number has them, as 299,852 is not 299,900; very
 * large and very small ones with an exponent.
 */
export function formatParameterNumber(value: Maybe): string {
  if (!isFiniteNumber(value)) return NO_FIGURE;
  const size = Math.abs(value);
  if (size !== 0 && (size < 0.0001 || size >= 1_000_000)) return withMinusSign(value.toExponential(3));
  return withMinusSign(size >= 10_000 ? String(Math.round(value)) : formatSignificant(value, 4));
}
