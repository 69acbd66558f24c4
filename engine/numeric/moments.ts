/**
 * Averages numbers in one pass and takes their spread around that mean in a second; without values
 * these give NaN and 0.
 */
export function meanOf(values: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += values[i];
  return sum / values.length;
}

/** The sample standard deviation; 0 for a single value. */
export function deviationOf(values: ArrayLike<number>): number {
  const mean = meanOf(values);
  let squares = 0;
  for (let i = 0; i < values.length; i++) squares += (values[i] - mean) ** 2;
  // For 1, 2 and 3 the squares sum to 2, so this gives √(2 / 2) = 1.
  return values.length > 1 ? Math.sqrt(squares / (values.length - 1)) : 0;
}
