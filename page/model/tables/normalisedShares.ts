import { sumsToOne } from '../../../common/document/columnSums';
import { keptFor } from '../../../common/lists/keptFor';

/**
 * What an expert said of some states made to add up to 1, in proportion. One that is missing takes the rest. Nothing
 * where more are missing: what was said of one state would become certain. Zeros beside a single share count as missing.
 */
export function normalisedShares(shares: readonly (number | undefined)[]): number[] | undefined {
  const isAlone = shares.length > 1 && shares.filter((share) => share).length === 1;
  const given = isAlone ? shares.map((share) => share || undefined) : shares;
  const sum = given.reduce<number>((total, share) => total + (share ?? 0), 0);
  const missing = given.filter((share) => share === undefined).length;
  if (!(sum > 0) || missing > 1 || (missing === 1 && sum > 1)) return undefined;
  return given.map((share) => (missing ? (share ?? 1 - sum) : share! / sum));
}

/**
 * A column of a table divided by its sum; nothing where that is 0. `bound` cells show constants: they keep their
 * values, and the others share the rest.
 */
export function normalisedColumn(
  shares: readonly number[],
  bound: readonly (string | null | undefined)[] = [],
): number[] | undefined {
  const free = shares.filter((_, i) => !bound[i]);
  if (free.length === shares.length) {
    const sum = sumOf(shares);
    return sum > 0 ? shares.map((share) => share / sum) : undefined;
  }
  const rest = 1 - sumOf(shares.filter((_, i) => bound[i]));
  const total = sumOf(free);
  // Rounding may leave a little less than nothing.
  if (!free.length || !(rest > -1e-9) || (free.length > 1 && !(total > 0))) return undefined;
  const scaled = (share: number) => Math.max(0, free.length > 1 ? (share * rest) / total : rest);
  return shares.map((share, i) => (bound[i] ? share : scaled(share)));
}

/** The columns of a grid that do not add up to 1, which a calculation scales. */
export const unevenColumns = keptFor((probabilities: number[][]): number[] => {
  const sum = (column: number) => probabilities.reduce((total, row) => total + (row[column] ?? 0), 0);
  return [...(probabilities[0] ?? []).keys()].filter((column) => !sumsToOne(sum(column)));
});

function sumOf(values: readonly number[]) {
  return values.reduce((sum, value) => sum + value, 0);
}
