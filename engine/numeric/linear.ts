/** Symmetric matrices as flat rows: cell (i, j) stands at i · size + j. */

/**
 * Writes Cholesky's lower triangle L with L·Lᵀ = matrix over it; what is above the diagonal stays as it was. Gives the
 * rows whose pivot vanished: they follow from those before them, and their column is 0.
 */
export function factorise(matrix: Float64Array, size: number, smallest = 1e-12): number[] {
  const dependent: number[] = [];
  for (let j = 0; j < size; j++) {
    const row = j * size;
    const own = matrix[row + j];
    let pivot = own;
    for (let k = 0; k < j; k++) pivot -= matrix[row + k] * matrix[row + k];
    const usable = pivot > smallest * own;
    if (!usable) dependent.push(j);
    const root = usable ? Math.sqrt(pivot) : 0;
    matrix[row + j] = root;
    for (let i = j + 1; i < size; i++) {
      const other = i * size;
      let sum = matrix[other + j];
      for (let k = 0; k < j; k++) sum -= matrix[other + k] * matrix[row + k];
      matrix[other + j] = usable ? sum / root : 0;
    }
  }
  return dependent;
}

/** Solves L·x = values in place, for the L of `factorise`; dependent rows get 0. */
export function solveLower(lower: Float64Array, size: number, values: Float64Array): void {
  for (let i = 0; i < size; i++) {
    const row = i * size;
    let sum = values[i];
    for (let k = 0; k < i; k++) sum -= lower[row + k] * values[k];
    values[i] = lower[row + i] > 0 ? sum / lower[row + i] : 0;
  }
}

/** Solves Lᵀ·x = values in place. */
export function solveUpper(lower: Float64Array, size: number, values: Float64Array): void {
  for (let i = size - 1; i >= 0; i--) {
    let sum = values[i];
    for (let k = i + 1; k < size; k++) sum -= lower[k * size + i] * values[k];
    const pivot = lower[i * size + i];
    values[i] = pivot > 0 ? sum / pivot : 0;
  }
}

export function dot(a: ArrayLike<number>, b: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < a.length; i++) sum += a[i] * b[i];
  return sum;
}
