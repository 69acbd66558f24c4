import { dot } from './linear';

interface EigenPair {
  value: number;
  vector: Float64Array;
}

/**
 * The outermost eigenvalues of a symmetric matrix, at both ends, with their vectors; those between are not told apart. In
 * the books: the Lanczos method, orthogonalised in full, and QL steps with implicit shifts.
 */
export function outerEigenPairs(
  multiply: (vector: Float64Array) => Float64Array,
  start: Float64Array,
  most: number,
): EigenPair[] {
  const basis: Float64Array[] = [];
  const diagonal: number[] = [];
  const beside: number[] = [];
  let next = start;
  while (basis.length < Math.min(most, start.length)) {
    const length = Math.sqrt(dot(next, next));
    if (length < 1e-9) break;
    if (basis.length) beside.push(length);
    const vector = next.map((each) => each / length);
    basis.push(vector);
    next = multiply(vector);
    diagonal.push(dot(vector, next));
    // Once leaves rounding errors, which grow.
    for (const each of [...basis, ...basis]) {
      const part = dot(each, next);
      for (let i = 0; i < next.length; i++) next[i] -= part * each[i];
    }
  }
  const turned = diagonalise(diagonal, [...beside, 0]);
  return diagonal.map((value, k) => {
    const vector = new Float64Array(start.length);
    basis.forEach((each, j) => {
      for (let i = 0; i < vector.length; i++) vector[i] += turned[j][k] * each[i];
    });
    return { value, vector };
  });
}

/** Turns a tridiagonal matrix until only its diagonal is left, in place; gives the eigenvectors as columns. */
function diagonalise(diagonal: number[], beside: number[]): Float64Array[] {
  const size = diagonal.length;
  const vectors = diagonal.map((_, i) => Float64Array.from(diagonal, (_, k) => Number(i === k)));
  const endOf = (first: number) => {
    let last = first;
    while (
      last < size - 1 &&
      Math.abs(beside[last]) > 1e-15 * (Math.abs(diagonal[last]) + Math.abs(diagonal[last + 1]))
    )
      last++;
    return last;
  };
  for (let first = 0; first < size; first++) {
    for (let last = endOf(first); last > first; last = endOf(first)) {
      const half = (diagonal[first + 1] - diagonal[first]) / (2 * beside[first]);
      const root = Math.hypot(half, 1);
      let g = diagonal[last] - diagonal[first] + beside[first] / (half + (half < 0 ? -root : root));
      let [sine, cosine, shift] = [1, 1, 0];
      for (let i = last - 1; i >= first; i--) {
        const f = sine * beside[i];
        const b = cosine * beside[i];
        // Where both vanish the matrix falls apart, and any turn will do.
        const length = Math.hypot(f, g) || 1e-300;
        beside[i + 1] = length;
        sine = f / length;
        cosine = g / length;
        g = diagonal[i + 1] - shift;
        const r = (diagonal[i] - g) * sine + 2 * cosine * b;
        shift = sine * r;
        diagonal[i + 1] = g + shift;
        g = cosine * r - b;
        for (const row of vectors) {
          const [low, high] = [row[i], row[i + 1]];
          row[i + 1] = sine * low + cosine * high;
          row[i] = cosine * low - sine * high;
        }
      }
      diagonal[first] -= shift;
      beside[first] = g;
      beside[last] = 0;
    }
  }
  return vectors;
}
