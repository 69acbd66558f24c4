import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';

/** In the order in which they are offered. */
export const DATA_COLUMN_TYPE_OPTIONS: readonly { value: DataColumnType; label: string; tip: string }[] = [
  { value: 'continuous', label: 'Continuous', tip: 'Any number: a measurement, an amount.' },
  { value: 'integer', label: 'Integer', tip: 'Whole numbers: counts, trials.' },
  {
    value: 'labelled',
    label: 'Labelled',
    tip: 'Categories with no order: a type, a region, a mode of transport.',
  },
  {
    value: 'ranked',
    label: 'Ranked',
    tip: 'Ordered levels, lowest first: low / medium / high, a grade, a rating. Set the order under the column name.',
  },
  { value: 'boolean', label: 'Boolean', tip: 'Yes or no: true / false, 1 / 0, yes / no.' },
];

const TRUE_WORDS: readonly string[] = ['true', 'yes', 'y', '1', 't'];
const FALSE_WORDS: readonly string[] = ['false', 'no', 'n', '0', 'f'];
const BOOLEAN_TOKENS: readonly string[] = [...TRUE_WORDS, ...FALSE_WORDS];

/** What a cell of a Boolean column says; nothing for any other text. */
export function truthInCell(text: string): boolean | undefined {
  const word = text.trim().toLowerCase();
  return TRUE_WORDS.includes(word) || (FALSE_WORDS.includes(word) ? false : undefined);
}

/** Ordered levels, lowest first; the first list that holds all of a column's texts gives their order. */
const LEVEL_VOCABULARIES: readonly string[][] = [
  ['low', 'medium', 'high'],
  ['low', 'mid', 'high'],
  ['very low', 'low', 'medium', 'high', 'very high'],
  ['poor', 'fair', 'good', 'excellent'],
  ['poor', 'fair', 'good', 'very good', 'excellent'],
  ['bad', 'poor', 'fair', 'good', 'excellent'],
  ['never', 'rarely', 'sometimes', 'often', 'always'],
  ['unlikely', 'somewhat likely', 'very likely'],
  ['strongly disagree', 'disagree', 'neutral', 'agree', 'strongly agree'],
  ['disagree', 'neutral', 'agree'],
  ['small', 'medium', 'large'],
  ['minor', 'moderate', 'major', 'severe'],
  ['none', 'mild', 'moderate', 'severe'],
  ['cold', 'warm', 'hot'],
  ['short', 'medium', 'long'],
  ['slow', 'medium', 'fast'],
];
const MOST_KNOWN_LEVELS = Math.max(...LEVEL_VOCABULARIES.map(({ length }) => length));

/** A missing value reads as "". */
export function cellText(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

export function numberOrNull(cell: string | null | undefined): number | null {
  const text = cell?.trim();
  const value = text ? Number(text) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}

/** The numbers of the cells that are not blank; nothing when one of those holds something else. */
export function numbersIn(cells: readonly string[]): Float64Array | undefined {
  const numbers = new Float64Array(cells.length);
  let count = 0;
  for (const cell of cells) {
    const value = Number(cell);
    if (!Number.isFinite(value)) return undefined;
    // A blank text reads as 0.
    if (value !== 0 || cell.trim()) numbers[count++] = value;
  }
  return numbers.subarray(0, count);
}

type Rows = readonly string[][];

const LONG = 5000;

const numbersOfRows = new WeakMap<Rows, Map<number, Float64Array>>();
let lastLongRows: WeakRef<Rows> | undefined;

/** Each row's number in a column; NaN where there is none. Reading the texts of a long table takes longest. */
export function columnNumbers(rows: Rows, column: number): Float64Array {
  let columns = numbersOfRows.get(rows);
  if (!columns) numbersOfRows.set(rows, (columns = numbersBeforeEdit(rows)));
  if (rows.length >= LONG) lastLongRows = new WeakRef(rows);
  let numbers = columns.get(column);
  if (!numbers) columns.set(column, (numbers = Float64Array.from(rows, (row) => numberIn(row[column]))));
  return numbers;
}

/** The numbers of a column whose other cells are blank; nothing when one of those holds something else. */
export function numbersInColumn(rows: Rows, column: number): Float64Array | undefined {
  // Most columns of text are told by their first cell.
  const first = rows.find((row) => row[column]?.trim());
  if (first && numberOrNull(first[column]) === null) return undefined;
  const numbers = columnNumbers(rows, column);
  if (!numbers.includes(Number.NaN)) return numbers;
  const isText = (number: number, i: number) => Number.isNaN(number) && !!rows[i][column]?.trim();
  return numbers.some(isText) ? undefined : numbers.filter((number) => !Number.isNaN(number));
}

function numberIn(cell: string | undefined) {
  return numberOrNull(cell) ?? Number.NaN;
}

/** An edit makes new rows, but most are the ones that were read last. */
function numbersBeforeEdit(rows: Rows): Map<number, Float64Array> {
  const before = lastLongRows?.deref();
  const known = before?.length === rows.length && numbersOfRows.get(before);
  if (!known) return new Map();
  const changed = [...rows.keys()].filter((i) => rows[i] !== before[i]);
  if (changed.length * 2 > rows.length) return new Map();
  // Each step of an edit would else keep numbers of its own.
  numbersOfRows.delete(before);
  return new Map(
    Array.from(known, ([column, numbers]) => {
      const own = numbers.slice();
      for (const i of changed) own[i] = numberIn(rows[i][column]);
      return [column, own];
    }),
  );
}

export function numberOrZero(cell: string | null | undefined): number {
  return numberOrNull(cell) ?? 0;
}

interface ColumnGuess {
  type: DataColumnType;
  /** Of a ranked column, lowest first. */
  levels?: string[];
}

/** A column of only 0 and 1 counts as whole numbers, not as yes and no. */
export function guessColumnType(
  cells: readonly string[],
  numbers = numbersIn(cells) ?? numbersBesideMistakes(cells),
): ColumnGuess {
  if (numbers) return { type: numbers.length && numbers.every(Number.isInteger) ? 'integer' : 'continuous' };

  // The form of the last occurrence stands for a level in several letter cases.
  const spelled = new Map<string, string>();
  for (const cell of cells) {
    const text = cell.trim();
    if (text) spelled.set(text.toLowerCase(), text);
    if (spelled.size > MOST_KNOWN_LEVELS) return { type: 'labelled' };
  }
  const words = [...spelled.keys()];
  if (words.length <= 2 && words.every((word) => BOOLEAN_TOKENS.includes(word))) return { type: 'boolean' };
  const order =
    words.length >= 2 && LEVEL_VOCABULARIES.find((levels) => words.every((word) => levels.includes(word)));
  if (!order) return { type: 'labelled' };
  return { type: 'ranked', levels: order.flatMap((level) => spelled.get(level) ?? []) };
}

const MISTAKES = 0.05;
const MANY_NUMBERS = 20;

/** A few texts among many different numbers are mistakes: they make no categories of these. */
function numbersBesideMistakes(cells: readonly string[]): Float64Array | undefined {
  const numbers = new Set<number>();
  let mistakes = 0;
  for (const cell of cells) {
    const value = numberOrNull(cell);
    if (value !== null) numbers.add(value);
    else if (cell.trim() && ++mistakes > cells.length * MISTAKES) return undefined;
  }
  return numbers.size > MANY_NUMBERS ? Float64Array.from(numbers) : undefined;
}

/** Each made when it is first read. */
interface ColumnFacts {
  guess: ColumnGuess;
  /** The distinct texts that are not blank, in the order in which they appear. */
  readonly present: readonly string[];
}

/** Rows are never changed in place, so what is known of them stays true. */
const factsOfRows = new WeakMap<Rows, Map<number, ColumnFacts>>();

export function columnFacts(rows: Rows, column: number): ColumnFacts {
  let columns = factsOfRows.get(rows);
  if (!columns) factsOfRows.set(rows, (columns = new Map()));
  let facts = columns.get(column);
  if (!facts) columns.set(column, (facts = factsWhenRead(rows, column)));
  return facts;
}

function factsWhenRead(rows: Rows, column: number): ColumnFacts {
  const cells = () => columnCells(rows, column);
  let guess: ColumnGuess | undefined;
  let present: string[] | undefined;
  return {
    get guess() {
      return (guess ??= guessColumnType(cells(), numbersInColumn(rows, column)));
    },
    set guess(known) {
      guess = known;
    },
    get present() {
      return (present ??= [...new Set(cells().map((cell) => cell.trim()))].filter(Boolean));
    },
  };
}

export function columnCells(rows: Rows, column: number): string[] {
  return rows.map((row) => row[column] ?? '');
}

/** Nothing also for a type that only other programs know. */
export function statedTypeOf({ types }: Pick<DataTable, 'types'>, name: string): DataColumnType | undefined {
  const stated = entryOf(types, name);
  return DATA_COLUMN_TYPE_OPTIONS.find(({ value }) => value === stated)?.value;
}

export function columnTypeOf(
  table: Pick<DataTable, 'types' | 'columns' | 'rows'>,
  name: string,
): DataColumnType {
  const column = table.columns.indexOf(name);
  const guessed = () => (column < 0 ? 'continuous' : columnFacts(table.rows, column).guess.type);
  return statedTypeOf(table, name) ?? guessed();
}

/** The column's distinct texts in order: as stated, else as guessed, else as they appear. */
export function columnLevels({ levels, columns, rows }: DataTable, name: string): string[] {
  const column = columns.indexOf(name);
  if (column < 0) return [];
  const { present, guess } = columnFacts(rows, column);
  const stated = levels && Object.hasOwn(levels, name) ? levels[name] : [];
  const ordered = stated.length ? stated : (guess.levels ?? []);
  const found = new Set(present);
  return [...new Set([...ordered.filter((level) => found.has(level)), ...present])];
}

/** The table with guessed types and levels in place of its own. */
export function guessColumnTypes(table: DataTable): DataTable {
  const guesses = table.columns.map((name, i) => [name, columnFacts(table.rows, i).guess] as const);
  return {
    ...table,
    types: Object.fromEntries(guesses.map(([name, { type }]) => [name, type])),
    levels: Object.fromEntries(guesses.flatMap(([name, { levels }]) => (levels ? [[name, levels]] : []))),
  };
}

/** Why a cell does not fit its column's type; a blank cell always does. */
export function cellTypeProblem(type: DataColumnType, cell: string): string | undefined {
  const text = cell.trim();
  if (!text) return undefined;
  const value = numberOrNull(text);
  if (type === 'continuous' && value === null) return 'not a number';
  if (type === 'integer' && !Number.isInteger(value)) return 'not a whole number';
  if (type === 'boolean' && !BOOLEAN_TOKENS.includes(text.toLowerCase())) return 'not yes / no';
  return undefined;
}
