import { sumsToOne } from '../../common/document/columnSums';
import { counted } from '../../common/text/countTexts';

/**
 * Reads a stored grid (a row per state, a column per combination of parent states) into cells by column, each column
 * divided by its sum. Gives a sentence's end in place of cells that cannot be used.
 */
export function gridCells(
  probabilities: unknown,
  states: string[],
  columns: number,
  columnName: (column: number) => string,
): Float64Array | string {
  const rows = Array.isArray(probabilities) ? probabilities : [];
  const count = states.length;
  if (!rows.length) return 'its probability table is empty';
  if (rows.length !== count)
    return `its probability table has ${counted(rows.length, 'row')} for ${count} states`;
  const short = rows.findIndex((row) => !Array.isArray(row) || row.length !== columns);
  if (short >= 0) {
    const length = Array.isArray(rows[short]) ? rows[short].length : 0;
    return `its probability table has ${counted(length, 'column')} where its parents make ${columns}`;
  }
  const cells = new Float64Array(columns * count);
  for (let column = 0; column < columns; column++) {
    const start = column * count;
    let sum = 0;
    for (let state = 0; state < count; state++) {
      const value = Number(rows[state][column] ?? 0);
      if (!(value >= 0 && value < Infinity)) {
        return `the probability of “${states[state]}”${columnName(column)} is not a number from 0 up`;
      }
      cells[start + state] = value;
      sum += value;
    }
    if (!(sum > 0)) return `its probabilities${columnName(column)} are all 0`;
    for (let state = 0; state < count; state++) cells[start + state] /= sum;
  }
  return cells;
}

/** Whether a column of a stored grid had to be divided by its sum. */
export function isScaledGrid(probabilities: number[][]): boolean {
  return probabilities[0].some(
    (_, column) => !sumsToOne(probabilities.reduce((sum, row) => sum + Number(row[column] ?? 0), 0)),
  );
}

/** The rows of a stored grid from cells by column. */
export function gridRows(cells: Float64Array, states: number): number[][] {
  const columns = cells.length / states;
  return Array.from({ length: states }, (_, state) =>
    Array.from({ length: columns }, (_, column) => cells[column * states + state]),
  );
}
