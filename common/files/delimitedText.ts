import { isWrittenNumber, withDecimalPoints, withPlainNumbers } from './writtenNumbers';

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
  const steps = parsing(text);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** The same for a long text: `pause` is called between the steps and may answer a promise to wait for. */
export async function parseLongDelimitedText(
  text: string,
  pause: () => Promise<void> | undefined,
): Promise<DelimitedTable | undefined> {
  const steps = parsing(text);
  for (;;) {
    const { done, value } = steps.next();
    await pause();
    if (done) return value;
  }
}

const ROWS_IN_STEP = 5000;

function* parsing(text: string): Generator<undefined, DelimitedTable | undefined> {
  const { separator, lines } = separatedLines(text.replaceAll('\r', ''));
  if (lines.length === 0) return undefined;
  const cells: string[][] = [];
  for (const line of lines) {
    if (cells.push(cellsOf(line, separator)) % ROWS_IN_STEP === 0) yield;
  }
  const [first] = withDecimalPoints(cells.slice(0, 1), separator) as [string[]];
  const header = first.some((cell) => cell !== '' && !isNumber(cell)) ? cells.shift()! : [];
  if (header.length > 0 && lacksFirstName(header, cells)) header.unshift('');
  const width = cells.reduce((widest, row) => Math.max(widest, row.length), header.length);
  const rows = cells.map((row) => padded(row, width));
  yield;
  return {
    columns: differentNames(Array.from({ length: width }, (_, i) => header[i] || `column ${i + 1}`)),
    rows: withPlainNumbers(rows, separator),
  };
}

/** Statistics programs write the rows' names without a heading: the other headings would stand over the wrong columns. */
function lacksFirstName({ length }: string[], rows: string[][]): boolean {
  return rows.every((row) => row.length === length + 1) && rows.some((row) => row[length] !== '');
}

/** Spreadsheets may name the separator in a line of its own. */
const SEPARATOR_LINE = /^\s*"?sep=([^\w\s"]|\t)"?\s*$/i;

/** The rows that are not blank, and what stands between their cells. */
function separatedLines(text: string): { separator: string; lines: string[] } {
  const all = text.split('\n');
  const top = all.findIndex((line) => line.trim() !== '');
  const named = SEPARATOR_LINE.exec(all[top] ?? '')?.[1];
  const known = named ?? (all[top]?.includes('\t') ? '\t' : undefined);
  const rows = named ? all.slice(top + 1) : all;
  const whole = text.includes('"') ? wholeRows(rows, known ?? ',;') : rows;
  const lines = whole.filter((line) => line.trim() !== '');
  return { separator: known ?? separatorIn(lines), lines };
}

function separatorIn(lines: string[]): string {
  const [header = '', row = ''] = lines;
  if (hasSemicolons(header)) return ';';
  if (isOneColumn(lines)) return '\t';
  return SPACED_NAMES.test(header) && SPACED_CELLS.test(row) ? ' ' : ',';
}

/** One column has no separator: the commas under its name are those of its numbers. */
function isOneColumn([header = '', ...rows]: string[]): boolean {
  if (/[,;]/.test(header) || !rows.some((row) => row.includes(','))) return false;
  return rows.every((row) => !row.includes(',') || isWrittenNumber(row));
}

/** As statistics programs print a table: every text in quotes, and a space between the cells. */
const SPACED_NAMES = /^"[^"]*"(?: "[^"]*")*$/;
const SPACED_CELLS =
  /^(?:"[^"]*"|NA|TRUE|FALSE|[-+\d][-+\d.,:e]*)(?: (?:"[^"]*"|NA|TRUE|FALSE|[-+\d][-+\d.,:e]*))+$/;

/** The rows' texts: the lines between which a quoted cell goes on, as spreadsheets write a long heading, are one. */
function wholeRows(lines: string[], separators: string): string[] {
  const patterns = cellPatterns(separators);
  const rows: string[] = [];
  for (let at = 0; at < lines.length; at++) {
    const isOpen = hasOddQuote(lines[at]!) && endsInCell(lines[at]!, patterns);
    const last = isOpen ? endOfCell(lines, at, patterns) : at;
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

interface CellPatterns {
  /** A quoted cell that does not end in its line. */
  open: RegExp;
  whole: RegExp[];
}

function cellPatterns(separators: string): CellPatterns {
  const end = `(?:[${separators}]|$)`;
  return {
    open: /\s*"[^"]*(?:""[^"]*)*$/y,
    whole: [
      new RegExp(`\\s*"[^"]*(?:""[^"]*)*"\\s*${end}`, 'y'),
      new RegExp(`(?!\\s*")[^${separators}]*${end}`, 'y'),
    ],
  };
}

/** The line in which the cell ends that is open after this one; this one when its quote is a stray one. */
function endOfCell(lines: string[], from: number, patterns: CellPatterns): number {
  for (let at = from + 1; at < lines.length; at++) {
    const isOpen = endsInCell(`"${lines[at]}`, patterns);
    if (isOpen === undefined) return from;
    if (!isOpen) return at;
  }
  return from;
}

/** Whether a quoted cell is open at the end of the line; undefined where one ends in the middle of a text. */
function endsInCell(line: string, { open, whole }: CellPatterns): boolean | undefined {
  for (let at = 0; at < line.length; ) {
    const cell = [open, ...whole].find((pattern) => {
      pattern.lastIndex = at;
      return pattern.test(line);
    });
    if (!cell || cell === open) return cell && true;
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

/** Between tabs a quote is a sign like any other, unless a whole cell stands in quotes. */
function cellsOf(line: string, separator: string): string[] {
  if (separator !== '\t') return splitOutsideQuotes(line, separator);
  return line.split('\t').map((cell) => {
    const text = cell.trim();
    return QUOTED.test(text) ? text.slice(1, -1).replace(/""|\\"/g, '"') : text;
  });
}

const QUOTED = /^"(?:[^"\\]|""|\\"?)*"$/;

/** Where the comma divides a number from its fraction, spreadsheets put semicolons between the cells. */
export function hasSemicolons(line: string): boolean {
  const cells = splitOutsideQuotes(line, ';');
  const isRowOfNumbers = () => withDecimalPoints([cells])[0]!.every(isNumber);
  return cells.length > 1 && (splitOutsideQuotes(line, ',').length < 2 || isRowOfNumbers());
}

/** The trimmed cells. A quote may open and close anywhere in one; two quotes inside quotes are one literal quote. */
function splitOutsideQuotes(line: string, separator: string): string[] {
  if (!line.includes('"')) return line.split(separator).map((cell) => cell.trim());
  const cells: string[] = [];
  let cell = '';
  let quoted = false;
  for (let i = 0; i < line.length; i++) {
    const character = line[i]!;
    if (quoted && line[i + 1] === '"' && (character === '"' || isEscape(line, i, separator))) {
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

/** Some programs write a backslash before a quote; one at the end of a cell belongs to the text. */
function isEscape(line: string, at: number, separator: string): boolean {
  if (line[at] !== '\\' || separator === ' ') return line[at] === '\\';
  const rest = line.slice(at + 2).trimStart();
  return rest !== '' && !rest.startsWith(separator);
}

function isNumber(cell: string): boolean {
  return Number.isFinite(Number(cell));
}

function padded(row: string[], width: number): string[] {
  return row.length === width ? row : [...row, ...Array<string>(width - row.length).fill('')];
}
