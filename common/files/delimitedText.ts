export interface DelimitedTable {
  columns: string[];
  /** Text cells, every row as long as `columns`. */
  rows: string[][];
}

/**
 * The table in a comma- or tab-separated text, with or without a header row; undefined for a blank text.
 * Lines are split before quotes are read, so a quoted cell cannot hold a line break.
 */
export function parseDelimitedText(text: string): DelimitedTable | undefined {
  const lines = text
    .replaceAll('\r', '')
    .split('\n')
    .filter((line) => line.trim() !== '');
  if (lines.length === 0) return undefined;
  const splitLine = lines[0]!.includes('\t') ? (line: string) => line.split('\t') : splitAtCommas;
  const cells = lines.map((line) => splitLine(line).map((cell) => cell.trim()));
  const width = cells.reduce((widest, row) => Math.max(widest, row.length), 0);
  const header = cells[0]!.some((cell) => cell !== '' && !isNumber(cell)) ? cells[0]! : [];
  return {
    columns: Array.from({ length: width }, (_, i) => header[i] || `column ${i + 1}`),
    rows: (header.length > 0 ? cells.slice(1) : cells).map((row) => padded(row, width)),
  };
}

/** A quote may open and close anywhere in a cell; two quotes inside quotes are one literal quote. */
function splitAtCommas(line: string): string[] {
  if (!line.includes('"')) return line.split(',');
  const cells: string[] = [];
  let cell = '';
  let quoted = false;
  for (let i = 0; i < line.length; i++) {
    const character = line[i]!;
    if (character === '"' && quoted && line[i + 1] === '"') {
      cell += '"';
      i++;
    } else if (character === '"') {
      quoted = !quoted;
    } else if (character === ',' && !quoted) {
      cells.push(cell);
      cell = '';
    } else {
      cell += character;
    }
  }
  return [...cells, cell];
}

function isNumber(cell: string): boolean {
  return Number.isFinite(Number(cell));
}

function padded(row: string[], width: number): string[] {
  return row.length === width ? row : [...row, ...Array<string>(width - row.length).fill('')];
}
