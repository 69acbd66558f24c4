/**
 * The shares of some states made to add up to 1, in proportion. One that is missing takes the rest. Nothing where more
 * are missing: what was said of one state would become certain. Zeros beside a single share count as missing.
 */
export function normalisedShares(shares: readonly (number | undefined)[]): number[] | undefined {
  const isAlone = shares.length > 1 && shares.filter((share) => share).length === 1;
  const given = isAlone ? shares.map((share) => share || undefined) : shares;
  const sum = given.reduce<number>((total, share) => total + (share ?? 0), 0);
  const missing = given.filter((share) => share === undefined).length;
  if (!(sum > 0) || missing > 1 || (missing === 1 && sum > 1)) return undefined;
  return given.map((share) => (missing ? (share ?? 1 - sum) : share! / sum));
}
