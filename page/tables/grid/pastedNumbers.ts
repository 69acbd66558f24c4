/**
 * The numbers in text copied from a spreadsheet: headers above and labels at the left are left out. An empty
 * cell counts as 0, a cell that is no number as NaN. `columns`: the most that the table can take.
 */
export function parsePastedNumbers(text: string, columns?: number): number[][] {
  const lines = pastedLines(text).map((line) => line.split('\t').map((cell) => cell.trim()));
  const first = lines.findIndex((cells) => cells.some(isNumericText));
  if (first < 0) return [];
  const rows = lines.slice(first);
  const width = Math.max(...rows.map((cells) => cells.length));
  return rows
    .map((cells) => cells.slice(labelColumns(rows, width, columns)))
    .map((cells) => cells.map((cell) => (cell ? finiteNumber(cell) : 0)));
}

function labelColumns(rows: string[][], width: number, columns = Number.POSITIVE_INFINITY) {
  if (width > columns) return width - columns;
  return rows.every(([label]) => !isNumericText(label)) ? 1 : 0;
}

export function pastedLines(text: string): string[] {
  return text.replaceAll('\r', '').replace(/\n+$/, '').split('\n');
}

export function isNumericText(text: string): boolean {
  return text !== '' && Number.isFinite(Number(text));
}

function finiteNumber(text: string) {
  return isNumericText(text) ? Number(text) : Number.NaN;
}

/** The number that the text begins with; NaN also for "0,3", of which only the 0 could be read. */
export function leadingNumber(text: string): number {
  return hasDecimalComma(text) ? Number.NaN : Number.parseFloat(text);
}

export function hasDecimalComma(text: string): boolean {
  return /(^|\t)\s*[-+]?\d*,\d/m.test(text);
}
