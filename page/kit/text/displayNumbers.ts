import { formatSignificant } from '../../../common/document/stateIntervals';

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
  return formatSignificant(value, 3);
}

/** A figure of a parameter table: four digits, very large and very small ones with an exponent. */
export function formatParameterNumber(value: Maybe): string {
  if (!isFiniteNumber(value)) return NO_FIGURE;
  const size = Math.abs(value);
  if (size !== 0 && (size < 0.0001 || size >= 1_000_000)) return value.toExponential(3);
  return formatSignificant(value, 4);
}
