/** Whether the probabilities of a column add up to 1, as near as rounded numbers come. */
export function sumsToOne(sum: number): boolean {
  return Math.abs(sum - 1) < 1e-6;
}
