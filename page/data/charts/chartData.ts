import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import {
  type ColumnSummary,
  summariseColumn,
  summariseColumnCached,
} from '../../model/dataTables/columnSummaries';
import { columnCells, columnTypeOf, numberOrNull } from '../../model/dataTables/columnTypes';
import { TIME_COLUMN_NAMES } from '../../model/dataTables/timeAxis';

/** Of charts with a column of labels; the others are 520 wide. */
export const DATA_CHART_WIDTH = 560;
export const QUICK_LOOK_WIDTH = 520;

export const DATA_VIEW_LIMITS = {
  height: 120,
  /** More points are drawn as counts in cells. */
  points: 5000,
  crosstabRows: 12,
  crosstabColumns: 8,
  boxes: 12,
  levels: 20,
  /** So few numbers are drawn one by one. */
  dots: 10,
};

/** Names of columns that only tell rows apart. */
const ID_COLUMN_NAMES = /^(?:id|row|index|obs)$/i;

type ColumnKind = 'category' | 'number' | 'empty';

const CATEGORY_TYPES: (DataColumnType | undefined)[] = ['labelled', 'ranked', 'boolean'];
const NUMBER_TYPES: (DataColumnType | undefined)[] = ['continuous', 'integer'];

/** Rows are never changed in place, so what is known of them stays true. */
function keptForRows<T>(make: (table: DataTable, column: number) => T) {
  const known = new WeakMap<readonly string[][], Map<string, T>>();
  return (table: DataTable, column: number): T => {
    const answers = known.get(table.rows) ?? new Map<string, T>();
    known.set(table.rows, answers);
    const key = `${column} ${statedType(table, column)}`;
    if (!answers.has(key)) answers.set(key, make(table, column));
    return answers.get(key)!;
  };
}

function statedType({ types, columns }: DataTable, column: number): DataColumnType | undefined {
  return entryOf(types, columns[column]);
}

/** What a chart can draw of a column. */
export function columnKind(table: DataTable, column: number): ColumnKind {
  if (CATEGORY_TYPES.includes(statedType(table, column))) return 'category';
  const { kind } = summariseColumnCached(table.rows, column);
  return kind === 'category' && holdsNumbers(table, column) ? 'number' : kind;
}

/** A number for each row; NaN where the cell holds none. */
export const columnNumbers = keptForRows((table, column): number[] =>
  columnCells(table.rows, column).map((cell) => numberOrNull(cell) ?? Number.NaN),
);

const holdsNumbers = (table: DataTable, column: number) =>
  NUMBER_TYPES.includes(columnTypeOf(table, table.columns[column]));

/** A column at a glance. In one of numbers, a text is a missing value. */
export const columnSummary = keptForRows((table, column): ColumnSummary => {
  const summary = summariseColumnCached(table.rows, column);
  if (summary.kind !== 'category' || !holdsNumbers(table, column)) return summary;
  const numbers = Float64Array.from(columnNumbers(table, column).filter(Number.isFinite));
  return numbers.length ? summariseColumn(columnCells(table.rows, column), numbers) : summary;
});

export function columnTexts({ rows }: DataTable, column: number): string[] {
  return columnCells(rows, column).map((cell) => cell.trim());
}

export interface Categories {
  labels: string[];
  /** The place of a value's label; -1 for none. */
  index(value: string): number;
}

/** The most frequent values; the rest are "other". */
export function topCategories(values: readonly string[], most: number): Categories {
  const counts = new Map<string, number>();
  for (const value of values) if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  const kept = [...counts]
    .sort(([, a], [, b]) => b - a)
    .slice(0, most)
    .map(([value]) => value);
  const places = new Map(kept.map((value, i) => [value, i]));
  const rest = counts.size > most ? most : -1;
  return {
    labels: rest < 0 ? kept : [...kept, 'other'],
    index: (value) => (value ? (places.get(value) ?? rest) : -1),
  };
}

export function percentText(fraction: number): string {
  return `${Math.round(fraction * 100)}%`;
}

/** So many rows tell what a column is for. */
const TELLING_ROWS = 5000;

/** The columns that a table's first chart draws: -1 where there is none. */
export function timeValueColumns({ columns, rows, types }: DataTable): { time: number; value: number } {
  const first = rows.length > TELLING_ROWS ? rows.slice(0, TELLING_ROWS) : rows;
  return pickTimeAndValueColumns(columns, first, types);
}

function pickTimeAndValueColumns(
  columns: readonly string[],
  rows: readonly string[][],
  types: Record<string, DataColumnType> = {},
): { time: number; value: number } {
  const table = { id: '', name: '', columns, rows, types } as DataTable;
  const time = columns.findIndex(
    (name, i) => TIME_COLUMN_NAMES.test(name) && isIncreasing(columnNumbers(table, i)),
  );
  const candidates = columns.flatMap((name, i) =>
    i !== time && !TIME_COLUMN_NAMES.test(name) && !ID_COLUMN_NAMES.test(name) && isNumeric(table, i)
      ? [i]
      : [],
  );
  const withFractions = candidates.find((i) => {
    const type = statedType(table, i);
    if (type) return type === 'continuous';
    return columnNumbers(table, i).some((value) => Number.isFinite(value) && !Number.isInteger(value));
  });
  return { time, value: withFractions ?? candidates[0] ?? -1 };
}

function isNumeric(table: DataTable, column: number) {
  const type = statedType(table, column);
  return type ? NUMBER_TYPES.includes(type) : columnKind(table, column) === 'number';
}

function isIncreasing(values: readonly number[]) {
  return (
    values.length > 1 &&
    values.every((value, i) => Number.isFinite(value) && (i === 0 || value > values[i - 1]))
  );
}

/** Points that follow one another are a series. */
export function isSeries(points: readonly Point[]): boolean {
  return isIncreasing(points.map(([x]) => x));
}

export type Point = readonly [x: number, y: number];

export interface BoxSummary {
  label: string;
  count: number;
  mean: number;
  median: number;
  q1: number;
  q3: number;
  /** The ends of the whiskers. */
  low: number;
  high: number;
  min: number;
  max: number;
  /** Values past the whiskers. */
  beyond: number;
}
