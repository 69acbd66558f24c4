import { formatSignificant } from '../../../common/document/stateIntervals';

type Maybe = number | null | undefined;

/** What a table shows for a figure that is missing. */
export const NO_FIGURE = '—';

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/** "1 node", "2 nodes". */
export function counted(count: number, word: string): string {
  return `${count} ${word}${count === 1 ? '' : 's'}`;
}

export function numberOrBlank(value: Maybe): string {
  return isFiniteNumber(value) ? String(value) : '';
}

export function fixedOrBlank(value: Maybe, decimals: number): string {
  return isFiniteNumber(value) ? value.toFixed(decimals) : '';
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

/** A smooth curve needs three points. */
export function curveOrNothing<Point>(points: Point[] | null | undefined): Point[] | undefined {
  return points && points.length >= 3 ? points : undefined;
}
