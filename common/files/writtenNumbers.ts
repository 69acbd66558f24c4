/*
 * People and spreadsheets write "1.234,50", "€ 12", "45 %" and "n/a". A table holds 1234.50, 12, 0.45 and a blank.
 */

type DecimalMark = '.' | ',';

function numbersWith(mark: DecimalMark, groups: string): RegExp {
  const whole = `[1-9]\\d{0,2}(?:[${groups}\u00a0\u202f]\\d{3})+|\\d*`;
  return new RegExp(`^[-+]?(?=[.,]?\\d)(?:${whole})(?:\\${mark}\\d+)?(?:e[-+]?\\d+)?$`, 'i');
}

const NUMBERS = { '.': numbersWith('.', ','), ',': numbersWith(',', '.') };
const GROUPS = { '.': /[,\u00a0\u202f]/g, ',': /[.\u00a0\u202f]/g };

/** The number in plain digits; nothing for another text. */
function plainDigits(text: string, mark: DecimalMark): string | undefined {
  return NUMBERS[mark].test(text) ? text.replace(GROUPS[mark], '').replace(',', '.') : undefined;
}

const UNITS = /^([-+]?)\s*[€$£¥]\s*|\s*[€$£¥%]$/;

/** So many numbers tell how all are written. */
const ENOUGH = 10_000;

/**
 * Where "1,5" is one and a half, "1.500" is a thousand and a half. One such number tells it between semicolons, which
 * stand where the comma has that use; else most of the numbers do, and "1,234" alone is more than a thousand.
 */
function decimalMark(rows: string[][], separator: string): DecimalMark {
  const isMarked = (cell: string) => cell.includes(',') || cell.includes('.');
  const count = { '.': 0, ',': 0, both: 0 };
  for (const row of rows) {
    for (const cell of row.filter(isMarked)) {
      const number = cell.replace(UNITS, '$1');
      const [point, comma] = [NUMBERS['.'].test(number), NUMBERS[','].test(number)];
      if (point !== comma) count[point ? '.' : ',']++;
      else if (point && number.includes(',')) count.both++;
    }
    if (count['.'] + count[','] > ENOUGH) break;
  }
  const isDecimal = separator === ';' ? count[','] + count.both > 0 : count[','] > count['.'];
  return isDecimal ? ',' : '.';
}

/** The cells with points in their numbers, and without marks between thousands. */
export function withDecimalPoints(rows: string[][], separator = ';'): string[][] {
  return inPlainDigits(rows, separator)?.rows ?? rows;
}

/** Whether the text is a number as people write it, and not several. */
export function isWrittenNumber(text: string): boolean {
  const number = text.trim().replace(UNITS, '$1');
  return NUMBERS['.'].test(number) || NUMBERS[','].test(number);
}

function inPlainDigits(rows: string[][], separator: string) {
  const hasCommas = rows.some((row) => row.some((cell) => cell.includes(',')));
  if (!hasCommas && (separator === ',' || !hasPointsBetweenThousands(rows, separator))) return undefined;
  const mark = hasCommas ? decimalMark(rows, separator) : ',';
  const plain = (cell: string) => (/[.,]/.test(cell) && plainDigits(cell, mark)) || cell;
  return { mark, rows: rows.map((row) => row.map(plain)) };
}

const THOUSANDS = /^[-+]?[1-9]\d{0,2}(?:\.\d{3})+$/;
const BELOW_THOUSAND = /^[-+]?\d{1,3}$/;

/**
 * Whether "1.234" is more than a thousand though no comma tells it: all numbers with a point have three digits behind
 * it, and beside them in a column stand whole ones below a thousand. Between tabs there must be a "2.500" too, which
 * nobody writes for two and a half beside a plain 3.
 */
function hasPointsBetweenThousands(rows: string[][], separator: string): boolean {
  const pointed = new Set<number>();
  for (const row of rows)
    for (const [column, cell] of row.entries()) {
      if (!cell.includes('.')) continue;
      const number = cell.replace(UNITS, '$1');
      if (THOUSANDS.test(number)) pointed.add(column);
      else if (NUMBERS['.'].test(number)) return false;
    }
  return [...pointed].some((column) => {
    const texts = rows.map((row) => row[column]!.replace(UNITS, '$1'));
    const numbers = texts.filter((text) => text && !NOT_AVAILABLE.test(text));
    const others = numbers.filter((text) => !THOUSANDS.test(text));
    const isTold = separator === ';' || numbers.some((text) => /\..*0$/.test(text));
    return isTold && others.length > 0 && others.every((text) => BELOW_THOUSAND.test(text));
  });
}

const NOT_AVAILABLE = /^(?:#?n\/?a|[nk]\.\s?a\.?|#nv|nan|null|[-–—?.]+|#[\p{Lu}/0]+[!?])$/iu;
const YES_OR_NO = /^(?:true|false|yes|no|t|f|y|n)$/i;

/**
 * The rows of a table as its columns are meant: also percentages and sums of money are numbers where all of a column
 * is, and what stands for "not available" is a blank there, or among yes and no.
 */
export function withPlainNumbers(table: string[][], separator: string): string[][] {
  const { mark = '.', rows = table } = inPlainDigits(table, separator) ?? {};
  const changed = new Map(
    rows[0]?.flatMap((_, column) => {
      const cells = plainColumn(rows, column, mark);
      return cells ? [[column, cells] as const] : [];
    }),
  );
  return changed.size ? rows.map((row, i) => row.map((cell, k) => changed.get(k)?.[i] ?? cell)) : rows;
}

/** The column's cells; nothing when they stay as they are. */
function plainColumn(rows: string[][], column: number, mark: DecimalMark): string[] | undefined {
  const first = rows.find((row) => !looksPlain(row[column]!));
  // Most columns of text are told by their first cell.
  if (!first || plainCell(first[column]!, mark) === undefined) return undefined;
  const cells = rows.map((row) => plainCell(row[column]!, mark));
  const isAnswer = (cell: string | undefined) => !!cell && YES_OR_NO.test(cell);
  const filled = cells.filter((cell) => cell !== '');
  const isWhole = filled.every(isAnswer) || filled.every((cell) => cell !== undefined && !isAnswer(cell));
  return isWhole && filled.length > 0 ? (cells as string[]) : undefined;
}

/** Quick, and true for every number in plain digits. */
function looksPlain(cell: string): boolean {
  const first = cell.charCodeAt(0);
  return (
    cell === '' || (isDigit(cell.charCodeAt(cell.length - 1)) && (isDigit(first) || '+-.'.includes(cell[0]!)))
  );
}

const isDigit = (code: number) => code >= 48 && code <= 57;

/** A number or an answer in the cell; "" for none, and nothing for another text. */
function plainCell(cell: string, mark: DecimalMark): string | undefined {
  if (Number.isFinite(Number(cell)) || YES_OR_NO.test(cell)) return cell;
  return NOT_AVAILABLE.test(cell) ? '' : numberWithUnit(cell, mark);
}

function numberWithUnit(cell: string, mark: DecimalMark): string | undefined {
  const digits = plainDigits(cell.replace(UNITS, '$1'), mark);
  if (digits === undefined || !cell.endsWith('%')) return digits;
  return String(Number((Number(digits) / 100).toPrecision(15)));
}
