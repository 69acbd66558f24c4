import { LAWS } from '../../../common/laws/lawTable';
import { logGamma } from '../../../common/laws/specialFunctions';
import { factorise } from '../../numeric/linear';
import type { RandomStream } from '../../numeric/random';

/** Lower triangle L with L·Lᵀ = matrix, all cells above the diagonal 0. */
export function lowerOf(matrix: Float64Array, size: number): Float64Array {
  const lower = matrix.slice();
  factorise(lower, size);
  for (let i = 0; i < size; i++) for (let j = i + 1; j < size; j++) lower[i * size + j] = 0;
  return lower;
}

/** ln |matrix| from its lower triangle. */
export function logDeterminantOf(lower: Float64Array, size: number): number {
  let sum = 0;
  for (let i = 0; i < size; i++) sum += 2 * Math.log(lower[i * size + i]);
  return sum;
}

/**
 * A root of a covariance matrix from an inverse Wishart law with that scale (its lower triangle) and these degrees of
 * freedom: R with R·Rᵀ = Σ. By Bartlett's decomposition.
 */
export function drawCovarianceRoot(
  scale: Float64Array,
  size: number,
  freedom: number,
  random: RandomStream,
): Float64Array {
  // Σ = S·(A·Aᵀ)⁻¹·Sᵀ with A the triangle of a standard Wishart matrix, so that R = S·A⁻ᵀ.
  const triangle = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    triangle[i * size + i] = Math.sqrt(LAWS.Gamma.draw(random, (freedom - i) / 2, 2, 0, 0));
    for (let j = 0; j < i; j++) triangle[i * size + j] = random.normal();
  }
  const root = new Float64Array(size * size);
  for (let row = 0; row < size; row++) {
    // Solves x·Aᵀ = the row of S.
    for (let j = 0; j < size; j++) {
      let sum = scale[row * size + j];
      for (let k = 0; k < j; k++) sum -= root[row * size + k] * triangle[j * size + k];
      root[row * size + j] = sum / triangle[j * size + j];
    }
  }
  return root;
}

/** ln Γ of several dimensions. */
export function logGammaOf(dimensions: number, x: number): number {
  let sum = (dimensions * (dimensions - 1) * Math.log(Math.PI)) / 4;
  for (let i = 0; i < dimensions; i++) sum += logGamma(x - i / 2);
  return sum;
}
