import { normalisedShares } from '../../model/tables/normalisedShares';

// Answers are shown as counts out of 100 and stored as shares of 1.

/** "12.5" for 0.125 */
export function outOf100Text(probability: number): string {
  return oneDecimal(probability * 100);
}

/** Without a trailing zero. */
export function oneDecimal(value: number): string {
  return String(Number(value.toFixed(1)));
}

/** As a box shows a count that can be edited. */
export function countText(count: number | undefined): string {
  return count === undefined || !Number.isFinite(count) ? '' : String(Number(count.toPrecision(4)));
}

export function sumOf(values: readonly (number | undefined)[]): number {
  return values.reduce<number>((sum, value) => sum + (value ?? 0), 0);
}

export function addsTo100(sum: number): boolean {
  return Math.abs(sum - 100) <= 0.05;
}

/** The counts made to add up to 100; nothing where too few are given. */
export function normalisedCounts(counts: readonly (number | undefined)[]): number[] | undefined {
  const shares = normalisedShares(counts.map((count) => (count === undefined ? count : count / 100)));
  return shares?.map((share) => Number((share * 100).toPrecision(10)));
}

/** Each value's share of them all, as answers store it; a missing one has none. */
export function sharesOf(values: readonly (number | undefined)[]): number[] {
  const sum = sumOf(values) || 1;
  return values.map((value) => Number(((value ?? 0) / sum).toPrecision(8)));
}
