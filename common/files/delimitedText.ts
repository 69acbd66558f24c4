import { isNumberText, isWrittenNumber, withPlainNumbers } from './writtenNumbers';

export interface DelimitedTable {
  columns: string[];
  /** Text cells, every row as long as `columns`. */
  rows: string[][];
  /** The columns whose numbers can be read in two ways, such as 1,234. They stay as they are written. */
  unclear?: string[];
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

/** A few bytes of a packed file can stand for any number of equal cells. */
export const MOST_CELLS = 50_000_000;

function requireFewCells(cells: number) {
  if (cells > MOST_CELLS)
    throw new Error(`The table has more than ${MOST_CELLS.toLocaleString('en')} cells.`);
}

/** Whether the text has more lines than a table may have cells, which no list of them could hold. */
function requireFewLines(text: string) {
  if (text.length <= MOST_CELLS) return;
  let lines = 0;
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines++;
  requireFewCells(lines);
}

function* parsing(text: string): Generator<undefined, DelimitedTable | undefined> {
  const plain = text.replace(/\r\n?/g, '\n');
  requireFewLines(plain);
  const { separator, lines } = separatedLines(plain);
  if (lines.length === 0) return undefined;
  const cells: string[][] = [];
  let count = 0;
  for (const line of lines) {
    const row = cellsOf(line, separator);
    count += row.length;
    if (cells.push(row) % ROWS_IN_STEP !== 0) continue;
    requireFewCells(count);
    yield;
  }
  const header = cells[0]!.every(isNumberText) ? [] : cells.shift()!;
  const width = cells.reduce((widest, row) => Math.max(widest, row.length), header.length);
  if (header.length > 0 && header.length + 1 === width && haveNames(lines.slice(1), cells))
    header.unshift('');
  const padded = cells.map((row) => (row.length === width ? row : withBlanks(row, width)));
  yield;
  const columns = differentNames(Array.from({ length: width }, (_, i) => header[i] || `column ${i + 1}`));
  const { rows, unclear } = withPlainNumbers(padded, separator);
  return { columns, rows, ...(unclear.length && { unclear: unclear.map((column) => columns[column]!) }) };
}

/**
 * Statistics programs write the rows' names without a heading, and put them in quotes, but not the numbers. The headings
 * would stand over the wrong columns.
 */
function haveNames(lines: string[], rows: string[][]): boolean {
  const areQuoted = lines.every((line) => /^\s*"/.test(line));
  const names = new Set(rows.map(([name]) => name));
  const hasNumber = (line: string) => /\d/.test(line.replace(/"[^"]*"/g, ''));
  return areQuoted && names.size === rows.length && lines.some(hasNumber);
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
  const isFilled = (line: string) => line.trim() !== '';
  // Cells copied in a spreadsheet may all be blank in a row, which is a step without a value. Only at the end it is none.
  const isRow = (line: string) =>
    isFilled(line) || (known === '\t' && (named !== undefined || line.includes('\t')));
  const lines = whole.slice(whole.findIndex(isFilled), whole.findLastIndex(isFilled) + 1).filter(isRow);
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
export function wholeRows(lines: string[], separators: string): string[] {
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
  return cells.length > 1 && (splitOutsideQuotes(line, ',').length < 2 || cells.every(isNumberText));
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

function withBlanks(row: string[], width: number): string[] {
  return [...row, ...Array<string>(width - row.length).fill('')];
}
