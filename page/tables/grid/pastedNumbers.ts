import { pastedCells } from '../../kit/text/clipboardText';
import { isMeantAsNumber, typedNumber } from '../../kit/text/typedNumber';

/**
 * The numbers in text copied from a spreadsheet, or the first cell that should be one and is none. Headers above and
 * labels at the left are left out, and an empty cell counts as 0. `columns`: the most that the table can take.
 */
export function parsePastedNumbers(text: string, columns?: number): number[][] | string {
  return pastedNumbers(pastedBlock(text), columns);
}

/** The same for cells that were read already. */
export function pastedNumbers(pasted: string[][], columns = Number.POSITIVE_INFINITY): number[][] | string {
  const width = Math.max(...pasted.map((cells) => cells.length));
  const lines = pasted.map((cells) => cells.slice(Math.max(0, width - columns)));
  // Such a cell is never a header: what follows it would land in other rows.
  const misspelt = lines.flat().find((cell) => isMeantAsNumber(cell) && !isNumberText(cell));
  const first = lines.findIndex((cells) => cells.some(isNumberText));
  if (misspelt !== undefined || first < 0) return misspelt ?? lines.flat().find(Boolean) ?? '';
  const rows = lines.slice(first);
  const hasLabels = width <= columns && rows.every(([label]) => !isNumberText(label));
  const cells = hasLabels ? rows.map((row) => row.slice(1)) : rows;
  const word = cells.flat().find((cell) => cell && !isNumberText(cell));
  return word ?? cells.map((row) => row.map((cell) => typedNumber(cell) ?? 0));
}

/** Empty lines at the end are no rows of a table. */
export function pastedBlock(text: string): string[][] {
  return pastedCells(text.replace(/[\r\n]+$/, ''));
}

function isNumberText(text: string) {
  return typedNumber(text) !== undefined;
}
