import { rangeOf } from '../../../common/document/stateIntervals';

/** A range of values; its ends may be infinite. */
export interface ValueRange {
  lo: number;
  hi: number;
}

/** Reads "2 - 5", or "5" as a range of one value. */
export function parseRangeText(value: unknown): ValueRange | null {
  const [lo, hi] = typeof value === 'string' ? rangeOf(value) : [];
  return lo === undefined || Number.isNaN(lo) || Number.isNaN(hi) ? null : { lo, hi: hi! };
}

/** Whether the text names both ends. */
export function isRangeText(value: unknown): value is string {
  return typeof value === 'string' && value.split(' - ').length === 2 && parseRangeText(value) !== null;
}

export function sameRange(a: ValueRange, b: ValueRange): boolean {
  return sameEnd(a.lo, b.lo) && sameEnd(a.hi, b.hi);
}

function sameEnd(x: number, y: number) {
  return x === y || Math.abs(x - y) <= 1e-9 * Math.max(1, Math.abs(x), Math.abs(y));
}
