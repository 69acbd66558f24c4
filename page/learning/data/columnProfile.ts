import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { levelCounts, summariseColumnCached } from '../../model/dataTables/columnSummaries';
import {
  columnCells,
  columnFacts,
  columnNumbers,
  columnTypeOf,
  numberOrNull,
  numbersInColumn,
} from '../../model/dataTables/columnTypes';

/** What is found quickly of a column. */
interface ColumnOutline {
  kind: 'count' | 'number' | 'yes/no' | 'text';
  /** It holds labels, not numbers. */
  label: boolean;
  /** It alone has no heading, as the names and numbers of rows in many files. */
  isUnnamed: boolean;
  /** How many different values it has. */
  readonly levels: number;
  /** Whether each row has a value of its own. */
  readonly isUnique: boolean;
  /** Whether its whole numbers may only count or name the rows, going by their name or having no gap. */
  readonly isNumbering: boolean;
  /** Whether each row has a value. */
  readonly isWhole: boolean;
  /** How many different values it has, counted only so far. */
  levelsUpTo(most: number): number;
}

/** What is known of a column. */
export interface ColumnProfile extends ColumnOutline {
  /** The share of blank cells. */
  missing: number;
  /** The heights of its bars, the highest being 1. */
  dist: number[];
  commonest?: { value: string; share: number };
}

const KINDS = {
  integer: 'count',
  continuous: 'number',
  boolean: 'yes/no',
  labelled: 'text',
  ranked: 'text',
} as const;

const MOST_BARS = 12;

type Rows = readonly string[][];
type Columns = Pick<DataTable, 'columns' | 'rows' | 'types'>;

/** Rows are never changed in place. */
const known = new WeakMap<Rows, Map<string, { outline?: ColumnOutline; profile?: ColumnProfile }>>();

function knownOf({ columns, rows, types }: Columns, name: string) {
  let found = known.get(rows);
  if (!found) known.set(rows, (found = new Map()));
  const key = [columns.indexOf(name), entryOf(types, name), isUnnamed(columns, name)].join();
  let facts = found.get(key);
  if (!facts) found.set(key, (facts = {}));
  return facts;
}

function isUnnamed(columns: string[], name: string) {
  return name === 'column 1' && columns.length > 1 && !columns.includes('column 2');
}

/** The part of the profile that is found quickly. */
export function columnOutline(table: Columns, name: string): ColumnOutline {
  const facts = knownOf(table, name);
  return (facts.outline ??= outlineOf(table, name));
}

export function columnProfile(table: Columns, name: string): ColumnProfile {
  const facts = knownOf(table, name);
  return (facts.profile ??= profileOf(table, name));
}

/** Whether the column's profile was made before. */
export function columnFactsCached(table: Columns, name: string): boolean {
  return !!knownOf(table, name).profile;
}

/** The column as it is read: where it holds numbers, any other text is as good as a blank. */
function columnRead(table: Columns, name: string): { rows: Rows; column: number } {
  const { columns, rows } = table;
  const column = columns.indexOf(name);
  const type = columnTypeOf(table, name);
  const isNumber = type === 'continuous' || type === 'integer';
  if (!isNumber || numbersInColumn(rows, column)) return { rows, column };
  const read = columnNumbers(rows, column);
  const numbers = rows.map((row, i) => [Number.isNaN(read[i]) ? '' : row[column]]);
  return numbers.some(([cell]) => cell) ? { rows: numbers, column: 0 } : { rows, column };
}

/** The table with columns that are known to hold numbers, unless it states what they hold. */
export function withKnownNumbers(table: DataTable, names: readonly string[] = []): DataTable {
  const mistaken = names.filter(
    (name) => table.columns.includes(name) && !entryOf(table.types, name) && columnOutline(table, name).label,
  );
  if (!mistaken.length) return table;
  const types = Object.fromEntries(mistaken.map((name) => [name, 'continuous' as const]));
  return { ...table, types: { ...table.types, ...types } };
}

function outlineOf(table: Columns, name: string): ColumnOutline {
  const { rows, column } = columnRead(table, name);
  const kind = KINDS[columnFacts(rows, column).guess.type];
  let isUnique: boolean | undefined;
  let isNumbering: boolean | undefined;
  let isWhole: boolean | undefined;
  return {
    ...{ kind, label: kind === 'yes/no' || kind === 'text', isUnnamed: isUnnamed(table.columns, name) },
    get levels() {
      return columnFacts(rows, column).present.length;
    },
    get isUnique() {
      return (isUnique ??= isEachDifferent(rows, column));
    },
    get isNumbering() {
      return (isNumbering ??= ROW_NAMES.some((names) => names.test(name)) || hasNoGap(rows, column));
    },
    get isWhole() {
      return (isWhole ??= rows.every((row) => row[column]?.trim()));
    },
    levelsUpTo: (most) => {
      const seen = new Set<string>();
      rows.some((row) => {
        const text = row[column]?.trim();
        return text && seen.add(text).size >= most;
      });
      return seen.size;
    },
  };
}

/** What people call the numbers that name their rows: "id", "Patient no.", "orderId". */
const ROW_NAMES = [/(?:^|[^a-z])(?:id|no|nr|number|serial|code|index)\.?$/i, /[a-z]I[dD]$/];

/** Different whole numbers one after the other, in any order. */
function hasNoGap(rows: Rows, column: number): boolean {
  const numbers = columnNumbers(rows, column);
  const [least, most] = [Math.min, Math.max].map((end) => numbers.reduce((a, b) => end(a, b)));
  return most - least === rows.length - 1;
}

/** Most columns are told by their first rows. */
function isEachDifferent(rows: Rows, column: number): boolean {
  const seen = new Set([undefined, '']);
  return rows.every((row) => seen.size < seen.add(row[column]?.trim()).size);
}

/** Whether the column holds numbers and nothing else. */
export function isNumericColumn(table: Columns, name: string): boolean {
  const { label } = columnOutline(table, name);
  const column = table.columns.indexOf(name);
  return !label && table.rows.some((row) => row[column]?.trim());
}

function profileOf(table: Columns, name: string): ColumnProfile {
  const { rows, column } = columnRead(table, name);
  const summary = summariseColumnCached(rows, column);
  const levels = summary.kind === 'category' ? summary.levels : levelCounts(columnCells(rows, column));
  const bars = summary.kind === 'number' ? summary.bins : levels.slice(0, MOST_BARS).map(({ n }) => n);
  const highest = bars.reduce((most, bar) => Math.max(most, bar), 0);
  const [commonest] = levels;
  const outline = columnOutline(table, name);
  const { kind, label, isUnnamed, levelsUpTo } = outline;
  return {
    ...{ kind, label, isUnnamed, levelsUpTo },
    get isNumbering() {
      return outline.isNumbering;
    },
    levels: levels.length,
    isWhole: summary.missing === 0,
    isUnique: levels.length === rows.length,
    missing: rows.length ? summary.missing / rows.length : 0,
    dist: bars.map((bar) => bar / highest),
    ...(commonest && { commonest: { value: commonest.label, share: commonest.n / rows.length } }),
  };
}

/** Fewer rows say nothing about what a column is. */
const FEW_ROWS = 20;

/**
 * A different text in every row: a name or a number of the row, not something that was measured. Weights in grams and
 * incomes may all differ too.
 */
export function looksLikeRowId(facts: ColumnOutline | undefined, rowCount: number): boolean {
  if (!facts || !(facts.kind === 'count' || facts.kind === 'text')) return false;
  if (facts.isUnnamed) return facts.isUnique;
  return rowCount > FEW_ROWS && facts.isUnique && (facts.kind === 'text' || facts.isNumbering);
}

/** Why a column is no measurement; nothing when it may be one. */
export function notMeasurementReason(facts: ColumnOutline | undefined, rowCount: number): string | undefined {
  if (looksLikeRowId(facts, rowCount)) return 'every value different: a row id, not a measurement';
  if (!facts || rowCount <= FEW_ROWS) return undefined;
  const levels = facts.levelsUpTo(3);
  if (levels === 1) return 'one value: a yes/no or a group, not a measurement';
  return levels === 2 ? 'two values: a yes/no or a group, not a measurement' : undefined;
}

/** A number such as -1 or 999 that fills half of a column probably stands for "not known". */
export function suspectedMissingCode(
  facts: ColumnProfile | undefined,
  rowCount: number,
): ColumnProfile['commonest'] {
  if (!facts || facts.label || rowCount < FEW_ROWS || facts.levels < 3) return undefined;
  const { commonest } = facts;
  if (!commonest || commonest.share < 0.5) return undefined;
  const value = numberOrNull(commonest.value);
  return (value !== null && value < 0) || /^9{2,}$/.test(commonest.value) ? commonest : undefined;
}

export function missingShareText(share: number): string {
  if (share > 0 && share < 0.01) return '<1%';
  return `${Math.round(share * 100)}%`;
}
