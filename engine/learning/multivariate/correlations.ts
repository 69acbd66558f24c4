import { betaQuantile } from '../../../common/laws/inverseFunctions';

/** How many numbers say all about the correlations of so many variables. */
export function correlationCount(size: number): number {
  return (size * (size - 1)) / 2;
}

/**
 * Each of these numbers at a share of its prior, so that every correlation matrix is equally likely (Lewandowski,
 * Kurowicka and Joe, 2009).
 */
export function correlationQuantiles(size: number): ((share: number) => number)[] {
  return Array.from({ length: size }, (_, i) =>
    Array.from({ length: i }, (__, j) => {
      const shape = 1 + (size - 2 - j) / 2;
      return (share: number) => 2 * betaQuantile(shape, shape, share) - 1;
    }),
  ).flat();
}

/** The lower triangle L of the correlation matrix L·Lᵀ, from partial correlations row by row. */
export function correlationRoot(partial: ArrayLike<number>, size: number): Float64Array {
  const lower = new Float64Array(size * size);
  for (let i = 0, k = 0; i < size; i++) {
    let left = 1;
    for (let j = 0; j < i; j++, k++) {
      lower[i * size + j] = partial[k] * Math.sqrt(left);
      left *= 1 - partial[k] ** 2;
    }
    lower[i * size + i] = Math.sqrt(left);
  }
  return lower;
}
