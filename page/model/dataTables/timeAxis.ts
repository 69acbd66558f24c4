import { numberOrNull } from './columnTypes';

const HOUR = 3_600_000;

/** What people call the column that tells each row's time. */
export const TIME_COLUMN_NAMES = /^(?:t|time|date|year|yr|quarter|month|week|week_ending|day|period|step)$/i;

/**
 * The times of a time column's cells: its numbers, or for dates the hours since the first row.
 * A cell without a time gives NaN; a column that mixes numbers and dates always has one.
 */
export function timeAxisValues(cells: readonly (string | null | undefined)[]): number[] {
  const numbers = cells.map((cell) => numberOrNull(cell) ?? Number.NaN);
  if (numbers.every(Number.isFinite)) return numbers;
  const moments = cells.map((cell) => momentOf(cell?.trim() ?? ''));
  return moments.every(Number.isFinite) ? moments.map((moment) => (moment - moments[0]) / HOUR) : numbers;
}

/** Milliseconds in UTC, so that every day has 24 hours. */
function momentOf(text: string): number {
  const parts = /^(\d{4})-(\d\d)-(\d\d)(?:[ T](\d\d?):(\d\d)(?::(\d\d))?)?$/.exec(text);
  if (!parts) return Number.NaN;
  const [year, month, day, hour, minute, second] = parts.slice(1).map((part) => Number(part ?? 0));
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  const exists = date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  if (!exists || hour > 23 || minute > 59 || second > 59) return Number.NaN;
  return date.setUTCHours(hour, minute, second);
}
