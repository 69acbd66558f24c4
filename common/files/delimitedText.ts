export interface DelimitedTable {
  columns: string[];
  /** Text cells, every row as long as `columns`. */
  rows: string[][];
}

/**
 * The table in a text whose cells are separated by tabs, commas or semicolons, with or without a header row; undefined
 * for a blank text.
 */
export function parseDelimitedText(text: string): DelimitedTable | undefined {
  const lines = rowTexts(text.replaceAll('\r', '')).filter((line) => line.trim() !== '');
  if (lines.length === 0) return undefined;
  const cells = cellsOf(lines);
  const width = cells.reduce((widest, row) => Math.max(widest, row.length), 0);
  const header = cells[0]!.some((cell) => cell !== '' && !isNumber(cell)) ? cells[0]! : [];
  return {
    columns: differentNames(Array.from({ length: width }, (_, i) => header[i] || `column ${i + 1}`)),
    rows: (header.length > 0 ? cells.slice(1) : cells).map((row) => padded(row, width)),
  };
}

const QUOTED_CELL = /\s*"[^"]*(?:""[^"]*)*"\s*(?:[,;]|$)/y;
const OPEN_CELL = /\s*"[^"]*(?:""[^"]*)*$/y;
const PLAIN_CELL = /(?!\s*")[^,;]*(?:[,;]|$)/y;

/** The lines; those between which a quoted cell goes on, as spreadsheets write a long heading, are one. */
function rowTexts(text: string): string[] {
  const lines = text.split('\n');
  if (!text.includes('"') || lines.find((line) => line.trim() !== '')?.includes('\t')) return lines;
  const rows: string[] = [];
  for (let at = 0; at < lines.length; at++) {
    const last = hasOddQuote(lines[at]!) && endsInCell(lines[at]!) ? endOfCell(lines, at) : at;
    rows.push(last > at ? lines.slice(at, last + 1).join(' ') : lines[at]!);
    at = last;
  }
  return rows;
}

/** Quick, and true for every line at whose end a cell is open. */
function hasOddQuote(line: string): boolean {
  let odd = false;
  for (let at = line.indexOf('"'); at >= 0; at = line.indexOf('"', at + 1)) odd = !odd;
  return odd;
}

/** The line in which the cell ends that is open after this one; this one when its quote is a stray one. */
function endOfCell(lines: string[], from: number): number {
  for (let at = from + 1; at < lines.length; at++) {
    const isOpen = endsInCell(`"${lines[at]}`);
    if (isOpen === undefined) return from;
    if (!isOpen) return at;
  }
  return from;
}

/** Whether a quoted cell is open at the end of the line; undefined where one ends in the middle of a text. */
function endsInCell(line: string): boolean | undefined {
  for (let at = 0; at < line.length; ) {
    const cell = [OPEN_CELL, QUOTED_CELL, PLAIN_CELL].find((pattern) => {
      pattern.lastIndex = at;
      return pattern.test(line);
    });
    if (!cell || cell === OPEN_CELL) return cell && true;
    at = cell.lastIndex;
  }
  return false;
}

/** Columns are known by their names: the second "a" becomes "a (2)". */
function differentNames(names: string[]): string[] {
  const taken = new Set(names);
  const seen = new Set<string>();
  return names.map((name) => {
    let own = name;
    for (let n = 2; seen.has(own) || (own !== name && taken.has(own)); n++) own = `${name} (${n})`;
    seen.add(own);
    return own;
  });
}

function cellsOf(lines: string[]): string[][] {
  const [first] = lines as [string];
  if (first.includes('\t')) return lines.map((line) => line.split('\t').map((cell) => cell.trim()));
  return hasSemicolons(first)
    ? withDecimalPoints(lines.map((line) => splitOutsideQuotes(line, ';')))
    : lines.map((line) => splitOutsideQuotes(line, ','));
}

/** Where the comma divides a number from its fraction, spreadsheets put semicolons between the cells. */
export function hasSemicolons(line: string): boolean {
  const cells = splitOutsideQuotes(line, ';');
  const isRowOfNumbers = () => withDecimalPoints([cells])[0]!.every(isNumber);
  return cells.length > 1 && (splitOutsideQuotes(line, ',').length < 2 || isRowOfNumbers());
}

const DECIMAL_COMMA = /^[-+]?(?:\d*|\d{1,3}(?:\.\d{3})+),\d+(?:e[-+]?\d+)?$/i;
const GROUPED_DIGITS = /^[-+]?\d{1,3}(?:\.\d{3})+$/;

/** Where "1,5" is one and a half, "1.500" is a thousand and a half; without such a number nobody can tell. */
export function withDecimalPoints(rows: string[][]): string[][] {
  if (!rows.some((row) => row.some((cell) => DECIMAL_COMMA.test(cell)))) return rows;
  return rows.map((row) =>
    row.map((cell) =>
      DECIMAL_COMMA.test(cell) || GROUPED_DIGITS.test(cell)
        ? cell.replaceAll('.', '').replace(',', '.')
        : cell,
    ),
  );
}

/** The trimmed cells. A quote may open and close anywhere in one; two quotes inside quotes are one literal quote. */
function splitOutsideQuotes(line: string, separator: string): string[] {
  if (!line.includes('"')) return line.split(separator).map((cell) => cell.trim());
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
    } else if (character === separator && !quoted) {
      cells.push(cell);
      cell = '';
    } else {
      cell += character;
    }
  }
  return [...cells, cell].map((each) => each.trim());
}

function isNumber(cell: string): boolean {
  return Number.isFinite(Number(cell));
}

function padded(row: string[], width: number): string[] {
  return row.length === width ? row : [...row, ...Array<string>(width - row.length).fill('')];
}
