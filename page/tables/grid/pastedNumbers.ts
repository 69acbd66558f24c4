import { pastedCells } from '../../kit/text/clipboardText';
import { isMeantAsNumber, typedNumber } from '../../kit/text/typedNumber';

/**
 * The numbers in text copied from a spreadsheet, or the first cell that should be one and is none. Headers above and
 * labels at the left are left out, and an empty cell counts as 0.
 */
export function parsePastedNumbers(text: string): number[][] | string {
  return pastedNumbers(pastedBlock(text));
}

/** The same for cells that were read already. */
export function pastedNumbers(pasted: string[][]): number[][] | string {
  // Such a cell is never a header: what follows it would land in other rows.
  const misspelt = pasted.flat().find((cell) => isMeantAsNumber(cell) && !isNumberText(cell));
  const first = pasted.findIndex((cells) => cells.some(isNumberText));
  if (misspelt !== undefined || first < 0) return misspelt ?? pasted.flat().find(Boolean) ?? '';
  // Empty rows and columns were marked with the others, and keep their places.
  const hasHeader = pasted.slice(0, first).flat().some(Boolean);
  const rows = hasHeader ? pasted.slice(first) : pasted;
  const hasLabels = rows.some(([label]) => label) && rows.every(([label]) => !isNumberText(label));
  const cells = hasLabels ? rows.map((row) => row.slice(1)) : rows;
  const word = cells.flat().find((cell) => cell && !isNumberText(cell));
  return word ?? cells.map((row) => row.map((cell) => typedNumber(cell) ?? 0));
}

/** Empty lines at the end are no rows of a table. */
export function pastedBlock(text: string): string[][] {
  return pastedCells(text.replace(/[\r\n]+$/, ''));
}

export function isNumberText(text: string): boolean {
  return typedNumber(text) !== undefined;
}
