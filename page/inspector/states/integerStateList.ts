/*
 * Turns rows of text into integer ranges and back, and makes the edits on them. Rows are read by
 * readRow into inclusive ends, changed as numbers and written again by rowText or endText. The
 * edits tolerate unreadable rows, because the editor may hold a half-typed list;
 * integerStateLabels is the strict step that decides whether a list can be stored.
 */
import { formatBound, formatIntervalState, parseBound } from '../../../common/document/stateIntervals';
import { typedNumber } from '../../kit/text/typedNumber';

// The states of an integer node as rows of text: "5", "5 - 9" or, with an open end, "10 - ∞".

interface IntegerRange {
  /**
   * Both ends belong to the range. Either may be infinite, or NaN where the text could not be
   * read.
   */
  lo: number;
  hi: number;
}

/** Rows to go on with, or why they can't be made. */
export type EditedRows = { rows: string[]; problem?: undefined } | { problem: string };

/** Each is a row of fields: a mistyped count would stop the window. */
export const MOST_INTERVALS = 1000;
export const TOO_MANY_INTERVALS = 'Generate: at most 1,000 intervals.';

/**
 * An empty list becomes one row, so callers can rely on a first and a last row.
 */
export function shownIntegerStates(states: readonly string[] = []): string[] {
  if (!states.length) return ['0'];
  return states.map((label) => formatIntervalState(label, true).replaceAll('Infinity', '∞'));
}

/** The labels to be stored, or what is wrong with the first row that can't be. */
export function integerStateLabels(rows: readonly string[]): { labels: string[] } | { problem: string } {
  // A single number reads as a range with equal ends, so "5" is stored as "5 - 5".
  const ranges = rows.map(readRow);
  for (const [i, { lo, hi }] of ranges.entries()) {
    // An infinite end is allowed only on its own side: a start at ∞ or an end at -∞ is refused, as
    // are fractions and unreadable text.
    if (!isEnd(lo) || !isEnd(hi) || lo === Infinity || hi === -Infinity)
      return { problem: 'Each state must be a whole number or "lo - hi".' };
    if (hi < lo) return { problem: 'A state’s upper bound must be ≥ its lower.' };
    // This also keeps open ends at the outside. After "0 - ∞" the next row would have to start at
    // ∞, which is refused above, and a later row starting at -∞ cannot follow on a finite end.
    if (i > 0 && lo !== ranges[i - 1].hi + 1)
      return { problem: 'States must be contiguous (each starts one after the previous ends).' };
  }
  return { labels: ranges.map(({ lo, hi }) => `${formatBound(lo, true)} - ${formatBound(hi, true)}`) };
}

/**
 * After "5 - 9" comes "10". An open last row is split to stay open: "10 - ∞" becomes "10" and "11
 * - ∞". If the last end can't be read, the new row is "0".
 */
export function withStateAdded(rows: readonly string[]): string[] {
  const { lo, hi } = readRow(rows[rows.length - 1]);
  if (hi !== Infinity) return [...rows, String(finiteOr(hi + 1, 0))];
  const last = finiteOr(lo, 0);
  return [...rows.slice(0, -1), String(last), `${last + 1} - ∞`];
}

export function isOpenAtStart(rows: readonly string[]): boolean {
  return readRow(rows[0]).lo === -Infinity;
}

export function isOpenAtEnd(rows: readonly string[]): boolean {
  return readRow(rows[rows.length - 1]).hi === Infinity;
}

/**
 * Keeps the end that touches the second row: "0 - 4" opens to "-∞ - 4" and closes to the point
 * "4", which is still followed by "5". The former lower end is not known here; useEndRow can
 * restore it.
 */
export function withOpenStart(rows: readonly string[], open: boolean): string[] {
  const { lo, hi } = readRow(rows[0]);
  const end = finiteOr(hi, finiteOr(lo, 0));
  return rows.with(0, open ? `-∞ - ${end}` : String(end));
}

/**
 * The mirror image, keeping the lower end: "5 - 9" opens to "5 - ∞" and closes to "5".
 */
export function withOpenEnd(rows: readonly string[], open: boolean): string[] {
  const { lo, hi } = readRow(rows[rows.length - 1]);
  const end = finiteOr(lo, finiteOr(hi, 0));
  return rows.with(-1, open ? `${end} - ∞` : String(end));
}

/** The state that holds the point is cut in up to three. */
export function withPointAdded(rows: readonly string[], text: string): EditedRows {
  const point = Math.round(numberIn(text));
  if (!Number.isFinite(point)) return { problem: 'Point: enter a whole number.' };
  // A row with a NaN end matches no point, since comparisons with NaN are false.
  const position = rows.map(readRow).findIndex(({ lo, hi }) => lo <= point && point <= hi);
  if (position < 0) return { problem: `${point} is not inside any existing state.` };
  const { lo, hi } = readRow(rows[position]);
  if (lo === hi) return { problem: `${point} is already a single point.` };
  // Point 3 in "0 - 9" gives "0 - 2", "3", "4 - 9". Point 0 has nothing below it and gives just
  // "0", "1 - 9". The parts cover the old range exactly, so the neighbours still fit.
  const parts = [
    ...(lo < point ? [rowText(lo, point - 1)] : []),
    String(point),
    ...(point < hi ? [rowText(point + 1, hi)] : []),
  ];
  return { rows: rows.toSpliced(position, 1, ...parts) };
}

export function equalIntegerStates(countText: string, minText: string, maxText: string): EditedRows {
  const [count, min, max] = [
    Math.floor(numberIn(countText)),
    Math.round(numberIn(minText)),
    Math.round(numberIn(maxText)),
  ];
  // Written as a negation so that NaN from an empty or unreadable box fails too.
  if (!(max > min && count >= 1 && Number.isFinite(max - min)))
    return { problem: 'Generate: need max > min and count ≥ 1.' };
  if (count > MOST_INTERVALS) return { problem: TOO_MANY_INTERVALS };
  // With at least one whole number per interval, neighbouring boundaries differ and no range comes
  // out reversed.
  if (count > max - min)
    return { problem: `At most ${max - min} whole intervals fit between ${min} and ${max}.` };
  // Each boundary is rounded from the start and not added to the last one, so errors don't build
  // up. From 0 to 10 in 3 intervals gives 0, 3, 7, 10 and the rows "0 - 2", "3 - 6", "7 - 9".
  const boundary = (k: number) => Math.round(min + (k * (max - min)) / count);
  return { rows: Array.from({ length: count }, (_, k) => rowText(boundary(k), boundary(k + 1) - 1)) };
}

/** A row a line, with infinity in words that a spreadsheet keeps. */
export function integerStatesText(rows: readonly string[]): string {
  // Finite and unreadable ends have no entry among the words and are copied as they stand.
  const ends = (row: string) => endsOf(row).map((end) => INFINITY_WORDS[parseBound(end)] ?? end);
  return rows.map((row) => ends(row).join(' - ')).join('\n');
}

const INFINITY_WORDS: Record<number, string> = {
  [-Infinity]: 'minus infinity',
  [Infinity]: 'plus infinity',
};

export function pastedIntegerStates(text: string): string[] {
  return textLines(text).map((line) =>
    endsOf(line)
      .map((end) => {
        const value = numberIn(end);
        // Fractions are rounded, so "2.6 - 4.2" becomes "3 - 4". An unreadable end is kept as
        // text, so that the later check refuses the list instead of a line vanishing from it.
        return Number.isNaN(value) ? end : endText(Math.round(value));
      })
      .join(' - '),
  );
}

/**
 * Carriage returns are dropped, so Windows line ends work; blank lines don't count as rows.
 */
export function textLines(text: string): string[] {
  return text
    .replaceAll('\r', '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
}

/** The number in a field, which may be infinite; an empty one has none. */
export function numberIn(text: string): number {
  // parseBound serves only to recognise infinity; finite numbers go through typedNumber, and what
  // it can't read becomes NaN.
  const bound = parseBound(text);
  return Math.abs(bound) === Infinity ? bound : (typedNumber(text) ?? Number.NaN);
}

function readRow(text: string): IntegerRange {
  const ends = endsOf(text).map(numberIn);
  // One end serves as both; more than two make the row unreadable.
  return ends.length > 2 ? { lo: Number.NaN, hi: Number.NaN } : { lo: ends[0], hi: ends[ends.length - 1] };
}

function endsOf(text: string) {
  // The spaces around the dash are required, which keeps minus signs apart: "-5 - -1" splits into
  // "-5" and "-1", while "5-9" is not split.
  return text.trim().split(' - ');
}

function isEnd(value: number) {
  return Number.isInteger(value) || Math.abs(value) === Infinity;
}

function finiteOr(value: number, other: number) {
  return Number.isFinite(value) ? value : other;
}

function rowText(lo: number, hi: number) {
  // A range of one number is written as that number alone.
  return lo === hi ? endText(lo) : `${endText(lo)} - ${endText(hi)}`;
}

function endText(value: number) {
  // The sign stays in front, so negative infinity becomes "-∞".
  return String(value).replace('Infinity', '∞');
}
