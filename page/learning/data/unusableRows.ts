import { counted } from '../../../common/text/countTexts';

const NAMED = 6;

/** Says how many rows hold a cell that cannot be read, and names the first ones by their places, from 1. */
export function unusableRowsText<Row extends { reason: string }>(
  rows: readonly Row[],
  numberOf: (row: Row) => number,
): string {
  const named = rows.slice(0, NAMED).map((row) => `row ${numberOf(row)} (${row.reason})`);
  return `${counted(rows.length, 'row')} it cannot use: ${named.join('; ')}${rows.length > NAMED ? '; …' : ''}.`;
}
