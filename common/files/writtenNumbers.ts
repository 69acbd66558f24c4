/*
 * People and spreadsheets write "1.234,50", "€ 12", "45 %" and "n/a". A table holds 1234.50, 12, 0.45 and a blank. Each
 * column is read by its own cells, and changed only where one way of reading fits them all.
 */

export type DecimalMark = '.' | ',';

/** These stand between thousands too, as in French and Swiss tables. */
const SPACES = " \u00a0\u202f'’";

function numbersWith(mark: DecimalMark, groups: string): RegExp {
  const whole = `[1-9]\\d{0,2}(?:[${groups}${SPACES}]\\d{3})+|\\d*`;
  return new RegExp(`^[-+]?(?=[.,]?\\d)(?:${whole})(?:\\${mark}\\d+)?(?:e[-+]?\\d+)?$`, 'i');
}

const NUMBERS = { '.': numbersWith('.', ','), ',': numbersWith(',', '.') };
const GROUPS = { '.': new RegExp(`[,${SPACES}]`, 'g'), ',': new RegExp(`[.${SPACES}]`, 'g') };

const isPlain = (text: string) => Number.isFinite(Number(text));
const isNumberWith = (mark: DecimalMark, text: string) =>
  (mark === '.' && isPlain(text)) || NUMBERS[mark].test(text);

/** Whether the text is a number, with a decimal comma or a point. */
export function isNumberText(text: string): boolean {
  return isNumberWith('.', text) || isNumberWith(',', text);
}

/** The number in plain digits; another text as it is. */
function plainDigits(text: string, mark: DecimalMark): string {
  if ((mark === '.' && isPlain(text)) || !NUMBERS[mark].test(text)) return text;
  return text.replace(GROUPS[mark], '').replace(',', '.');
}

const UNITS = /^([-+]?)\s*[€$£¥]\s*|\s*[€$£¥%]$/;
const withoutUnit = (cell: string) => cell.replace(UNITS, '$1');

/** The same, also with the sign of a currency or for per cent. */
export function isWrittenNumber(text: string): boolean {
  const number = text.trim();
  return number !== '' && isNumberText(withoutUnit(number));
}

/** The cells of a table in which commas are decimal marks, with points in their place. */
export function withDecimalPoints(rows: string[][]): string[][] {
  const pointed = (cell: string) => (cell.includes(',') ? plainDigits(cell, ',') : cell);
  return rows.map((row) => row.map(pointed));
}

interface PlainTable {
  rows: string[][];
  /**
   * The columns whose numbers can be read in two ways, such as 1,234, or have no one unit. They stay as they are
   * written.
   */
  unclear: number[];
}

/**
 * The rows of a table as its columns are meant: also percentages and sums of money are numbers where all of a column
 * is, and what stands for "not available" is a blank there, or among yes and no.
 */
export function withPlainNumbers(rows: string[][], separator: string): PlainTable {
  const found = (rows[0] ?? []).map((_, column) => notationOf(rows, column, separator));
  // One column can make another unclear, but never have it read otherwise.
  const shown = new Set(found.map((notation) => notation?.shows));
  const notations = found.map((notation) =>
    notation?.unlessBeside && shown.has(notation.unlessBeside) ? {} : notation,
  );
  const unclear = notations.flatMap((notation, column) => (notation && !notation.mark ? [column] : []));
  if (!notations.some(Boolean)) return { rows, unclear };
  const plain = (cell: string, column: number) => plainCell(cell, notations[column]);
  return { rows: rows.map((row) => row.map(plain)), unclear };
}

/** The cells of an unclear column, once somebody has said what their marks are. */
export function readWith(mark: DecimalMark, cells: string[]): string[] {
  return cells.map((cell) => plainCell(cell, { mark }));
}

/** How a column's numbers are written. */
interface Notation {
  /** What is before their decimals; nothing where that is unclear. */
  mark?: DecimalMark;
  /** Nothing in the column speaks against the mark, but another one that shows this would. */
  unlessBeside?: DecimalMark;
  /** The decimal mark that the cells seem to have. */
  shows?: DecimalMark;
}

/** Nothing for texts and for plain numbers. */
function notationOf(rows: string[][], column: number, separator: string): Notation | undefined {
  const first = rows.find((row) => isFilled(row[column]!))?.[column];
  // Most columns are told quickly: texts by their first cell, and numbers that are plain already.
  if (first === undefined || !(YES_OR_NO.test(first) || isWrittenNumber(first))) return undefined;
  if (separator === ',' && rows.every((row) => isPlain(row[column]!))) return undefined;
  const filled = rows.map((row) => row[column]!).filter(isFilled);
  if (filled.every((cell) => YES_OR_NO.test(cell))) return { mark: '.' };

  const numbers = filled.map((cell) => (unitOf(cell) ? withoutUnit(cell) : cell));
  const marks = MARKS.filter((mark) => numbers.every((number) => isNumberWith(mark, number)));
  const [pointed, withCommas] = MARKS.map((sign) => numbers.filter((number) => number.includes(sign)));
  // A "1,5" among "1.125" may be a mistake: only "1.234,50" shows that a point stands between thousands.
  const areMixed = pointed!.length > 0 && withCommas!.length > 0 && !numbers.some(hasTwoMarks);
  if (!marks.length) return undefined;
  // Nothing is 0 in every unit.
  const units = new Set(filled.map((cell, i) => (/[1-9]/.test(numbers[i]!) ? unitOf(cell) : undefined)));
  units.delete(undefined);
  if (areMixed || units.size > 1) return {};
  const [mark] = marks;
  if (marks.length === 1) {
    // Among whole numbers "1,3" may be two of them, where decimals have a point.
    const isPart = !pointed!.length && withCommas!.length < numbers.length;
    const maybeList = mark === ',' && separator !== ';' && isPart;
    if (maybeList && separator === ',') return { shows: mark };
    return { mark, shows: mark, ...(maybeList && { unlessBeside: '.' }) };
  }
  // What is left are numbers without a mark, and those such as 1.234 or 1,234.
  if (withCommas!.length && separator === ',') return { mark, unlessBeside: ',' };
  if (withCommas!.length && separator === ';') return { mark: ',' };
  const isClear = separator === ',' || !(pointed!.length || withCommas!.length);
  return isClear ? { mark } : {};
}

const MARKS = ['.', ','] as const;
const hasTwoMarks = (number: string) => /[.,].*[.,]/.test(number);

const NOT_AVAILABLE = /^(?:#?n\/?a|[nk]\.\s?a\.?|#nv|nan|null|[-–—?.]+|#[\p{Lu}/0]+[!?])$/iu;
const YES_OR_NO = /^(?:true|false|yes|no|t|f|y|n)$/i;

const isDigit = (code: number) => code >= 48 && code <= 57;

function isFilled(cell: string): boolean {
  return cell !== '' && (isDigit(cell.charCodeAt(0)) || !NOT_AVAILABLE.test(cell));
}

function unitOf(cell: string): string {
  const isBare = isDigit(cell.charCodeAt(0)) && isDigit(cell.charCodeAt(cell.length - 1));
  return isBare ? '' : (UNITS.exec(cell)?.[0].replace(/[-+\s]/g, '') ?? '');
}

function plainCell(cell: string, notation: Notation | undefined): string {
  if (!notation) return cell;
  if (!isFilled(cell)) return '';
  const { mark } = notation;
  if (!mark) return cell;
  const unit = unitOf(cell);
  const number = unit ? withoutUnit(cell) : cell;
  if (!isNumberWith(mark, number)) return cell;
  const digits = plainDigits(number, mark);
  return unit === '%' ? String(Number((Number(digits) / 100).toPrecision(15))) : digits;
}
