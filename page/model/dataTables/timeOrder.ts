import type { DataTable } from '../../../common/document/documentTypes';
import { columnCells } from './columnTypes';
import { type ColumnTimes, columnTimes, directionOf } from './timeAxis';
import { seasonOf, type TimeRaster, timeRaster } from './timeRaster';

/** How the rows of a series stand to the times in one of its columns. */
export interface TimeOrder {
  /** Nothing where the column does not tell, as months that begin again with 1. */
  order?: 'rising' | 'falling' | 'mixed' | 'several';
  /** A date that could also be another, or is none. */
  unclear?: string;
  unread?: string;
  /** Dates of several rows. */
  repeated: string[];
  /** Steps without a row, written as the others. */
  missing: string[];
  /** How many steps make a season. */
  season?: number;
}

/** Why a series cannot be learned from rows in such an order. */
export const ROW_ORDER_PROBLEMS: Record<NonNullable<TimeOrder['order']>, string | undefined> = {
  rising: undefined,
  falling: 'The rows stand newest first. A series begins with its oldest value.',
  mixed: 'The rows do not stand in the order of time.',
  several:
    'Most times stand in several rows, and a series has one row for each: keep one series by a filter of the rows, or choose no time column.',
};

/** More are no gaps, but another kind of column. */
const MOST_MISSING = 10_000;

type Rows = readonly string[][];

/** Rows are never changed in place. */
const known = new WeakMap<Rows, Map<number, TimeOrder>>();

export function timeOrder({ columns, rows }: Pick<DataTable, 'columns' | 'rows'>, name: string): TimeOrder {
  const column = columns.indexOf(name);
  const found = known.get(rows) ?? new Map<number, TimeOrder>();
  known.set(rows, found);
  let order = found.get(column);
  if (!order) found.set(column, (order = orderOf(columnCells(rows, column))));
  return order;
}

function orderOf(cells: string[]): TimeOrder {
  const read = columnTimes(cells);
  const { times, areDates, isUnclear } = read;
  const labelled = new Map<number, string>();
  const repeated = new Set<string>();
  times.forEach((time, row) => {
    if (!Number.isFinite(time)) return;
    if (labelled.has(time)) repeated.add(labelled.get(time)!);
    else labelled.set(time, cells[row].trim());
  });
  // Numbers that come again count something within the time, as months do.
  if (!areDates && (repeated.size || labelled.size < 2)) return { repeated: [], missing: [] };

  const raster = timeRaster(times, areDates);
  const unread = areDates ? cells.find((cell, row) => cell.trim() && Number.isNaN(times[row])) : undefined;
  return {
    order: repeated.size * 2 > labelled.size ? 'several' : (directionOf(times) ?? 'mixed'),
    ...(isUnclear && { unclear: cells.find((cell) => cell.trim())!.trim() }),
    ...(unread && { unread: unread.trim() }),
    repeated: [...repeated],
    missing: raster ? missingSteps(raster, read, cells) : [],
    season: raster && seasonOf(raster),
  };
}

function missingSteps(raster: TimeRaster, read: ColumnTimes, cells: string[]): string[] {
  const { places, step, isWorkdays } = raster;
  const skipped = places.map((place, i) => (i ? Math.round((place - places[i - 1]) / step) - 1 : 0));
  const count = skipped.reduce((sum, each) => sum + each, 0);
  // Markets are closed on some days.
  if (!count || count > MOST_MISSING || isWorkdays) return [];
  const sample = cells.find((cell) => cell.trim())!.trim();
  return skipped.flatMap((length, i) =>
    Array.from({ length }, (_, k) => labelOf(places[i] - (length - k) * step, raster, read, sample)),
  );
}

/** The place as the column's other cells are written, as far as that is easily done. */
function labelOf(place: number, { unit }: TimeRaster, { order, times }: ColumnTimes, sample: string): string {
  if (unit === 'number') return String(Number(place.toPrecision(12)));
  const usualDay = new Date(times.find(Number.isFinite)!).getUTCDate();
  const lastDay = new Date(Date.UTC(0, (place % 12) + 1, 0)).getUTCDate();
  const moment = {
    month: () => Date.UTC(Math.floor(place / 12), place % 12, Math.min(usualDay, lastDay)),
    day: () => place * 86_400_000,
    minute: () => place * 60_000,
  }[unit]();
  const iso = new Date(moment).toISOString();
  const [year, month, day] = iso.slice(0, 10).split('-');
  const separator = /^\d\d?([-/.])\d\d?\1\d{4}/.exec(sample)?.[1];
  if (separator) {
    const isDayFirst = separator === '.' || order === 'dayFirst';
    return [...(isDayFirst ? [day, month] : [month, day]), year].join(separator);
  }
  if (unit === 'minute') return `${iso.slice(0, 10)} ${iso.slice(11, 16)}`;
  return /^\d{4}[-/]\d\d$/.test(sample) ? iso.slice(0, 7) : iso.slice(0, 10);
}

/**
 * The rows in the order of their times, with an empty one for each of the missing. A row without a time stays behind the
 * one that it followed.
 */
export function rowsInOrder(
  columns: readonly string[],
  present: readonly string[][],
  name: string,
  missing: readonly string[] = [],
): string[][] {
  const column = columns.indexOf(name);
  const isFalling = directionOf(columnTimes(columnCells(present, column)).times) === 'falling';
  const added = missing.map((time) => columns.map((_, i) => (i === column ? time : '')));
  const rows = [...(isFalling ? present.toReversed() : present), ...added];
  let last = Number.NEGATIVE_INFINITY;
  return columnTimes(columnCells(rows, column))
    .times.map((time, i) => ({ row: rows[i], time: (last = Number.isFinite(time) ? time : last) }))
    .sort((a, b) => (a.time === b.time ? 0 : a.time - b.time))
    .map(({ row }) => row);
}
