import { numberOrNull } from './columnTypes';
import { timeRaster } from './timeRaster';
import { type DateOrder, dateReader } from './writtenDates';

const HOUR = 3_600_000;

/** What people call the column that tells each row's time. */
export const TIME_COLUMN_NAMES = /^(?:t|time|date|year|quarter|month|week|week_ending|day|period)$/i;

type Cells = readonly (string | null | undefined)[];

/** What a time column's cells say. */
export interface ColumnTimes {
  /** A number for each cell, or the milliseconds of its date; NaN for a cell without a time. */
  times: number[];
  areDates: boolean;
  /** Day and month could also stand the other way round, and the series would be another. */
  isUnclear: boolean;
  order: DateOrder;
}

/**
 * The times of a time column's cells: its numbers, or for dates the hours since the first row.
 * A cell without a time gives NaN; a column that mixes numbers and dates always has one.
 */
export function timeAxisValues(cells: Cells): number[] {
  const { times, areDates } = columnTimes(cells);
  if (!areDates) return times;
  if (times.every(Number.isFinite)) return times.map((moment) => (moment - times[0]) / HOUR);
  return numbersOf(cells);
}

const numbersOf = (cells: Cells) => cells.map((cell) => numberOrNull(cell) ?? Number.NaN);

/** 20240131, 202401 and 2024.01 may be dates where all cells are such. */
const COMPACT_DATE = /^(?:1[6-9]|20)\d\d(?:\.(?:0?[1-9]|1[0-2])|(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])?)$/;
const EITHER_ORDER = /^\d\d?([-/])\d\d?\1\d/;
/** "Mar 17" may be a month, "17.03" a number, or both a day. */
const MAYBE_DAY = /^(?:\p{L}{3,}[-., ]*\d\d|(?:0?[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2]))$/u;

export function columnTimes(cells: Cells): ColumnTimes {
  const texts = cells.map((cell) => cell?.trim() ?? '');
  const read = readTimes(cells, texts);
  // Days of a year that nobody names follow each other as the rows do.
  const areDays = !directionOf(read.times) && texts.every((text) => !text || MAYBE_DAY.test(text));
  return areDays ? { ...read, times: texts.map(() => Number.NaN), areDates: false } : read;
}

/** Which way the times run from row to row; nothing for both. Rows without a time do not count. */
export function directionOf(all: readonly number[]): 'rising' | 'falling' | undefined {
  const times = all.filter(Number.isFinite);
  if (times.every((time, i) => i === 0 || time >= times[i - 1])) return 'rising';
  return times.every((time, i) => i === 0 || time <= times[i - 1]) ? 'falling' : undefined;
}

function readTimes(cells: Cells, texts: string[]): ColumnTimes {
  const numbers = numbersOf(cells);
  const asNumbers: ColumnTimes = { times: numbers, areDates: false, isUnclear: false, order: 'dayFirst' };
  const isCompact = texts.length > 1 && texts.every((text) => COMPACT_DATE.test(text));
  if (numbers.every(Number.isFinite) && !isCompact) return asNumbers;

  const read = (order: DateOrder): ColumnTimes => ({
    ...{ times: texts.map(dateReader(order)), areDates: true, isUnclear: false, order },
  });
  const dayFirst = read('dayFirst');
  if (isCompact) return fullness(dayFirst) >= fullness(asNumbers) ? dayFirst : asNumbers;
  const found = texts.some((text) => EITHER_ORDER.test(text))
    ? likelier(dayFirst, read('monthFirst'))
    : dayFirst;
  const dates = found.times.filter(Number.isFinite).length;
  return dates * 2 > texts.filter(Boolean).length ? found : asNumbers;
}

/** How evenly the times follow each other, from 0 to 1. */
const fullness = ({ times, areDates }: ColumnTimes) => timeRaster(times, areDates)?.fullness ?? 0;

/** Most orders are impossible for some row, or leave large gaps in the series. */
function likelier(first: ColumnTimes, second: ColumnTimes): ColumnTimes {
  const readable = ({ times }: ColumnTimes) => times.filter(Number.isFinite).length;
  if (readable(first) !== readable(second)) return readable(first) > readable(second) ? first : second;
  const [a, b] = [first, second].map(fullness);
  if (Math.max(a, b) > 2 * Math.min(a, b)) return a > b ? first : second;
  return { ...first, isUnclear: String(first.times) !== String(second.times) };
}
