/*
 * Turns a request into one of two shapes: groups of numbers reduced to mean and standard
 * deviation, or delimited text as headers and rows whose cells become numbers, names or null.
 * Input that fits neither is refused.
 */
import { parseDelimitedText } from '../../common/files/delimitedText';
import type { DataRequest, ImportedData, ReducedGroup } from '../../common/routes/learningRouteTypes';
import { records } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';

/** Pasted or imported data as a table, or groups of values as their means and spreads. */
export function importedData({ text, groups, reduce }: DataRequest): ImportedData {
  if (reduce === 'normal') {
    if (!Array.isArray(groups)) throw new Refusal('There are no groups of values to reduce.');
    return { normal: records(groups).map(meanAndSpread) };
  }
  const table = typeof text === 'string' ? parseDelimitedText(text) : undefined;
  if (!table) throw new Refusal('The text holds no data.');
  return { headers: table.columns, rows: table.rows.map((row) => row.map(cellValue)) };
}

/** A number only where it is written as numbers are: "007" and "1.50" are names. */
function cellValue(cell: string): number | string | null {
  // Without this an empty cell would stay an empty string instead of a missing value.
  if (cell === '') return null;
  const number = Number(cell);
  // “1e3” stays text as well, because 1000 is written back as “1000”.
  return Number.isFinite(number) && String(number) === cell ? number : cell;
}

function meanAndSpread({ group = '', values = [] }: { group?: string; values?: number[] }): ReducedGroup {
  const numbers = values.filter(Number.isFinite);
  const mean = numbers.reduce((sum, value) => sum + value, 0) / numbers.length;
  // For 2, 4 and 9 the mean is 5 and the squares add up to 26, so the sd is √(26 / 2) = 3.61. One
  // number has no sd, and none has no mean either.
  const squares = numbers.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  return {
    group,
    estimate: numbers.length ? mean : null,
    sd: numbers.length > 1 ? Math.sqrt(squares / (numbers.length - 1)) : null,
  };
}
