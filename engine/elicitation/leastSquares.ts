import { dot, factorise, solveLower, solveUpper } from '../numeric/linear';
import type { JointRule } from './jointRules';

export type Rows = ArrayLike<number>[];

interface LeastSquares {
  coefficients: Float64Array;
  /** Σ w·(target − fitted)². */
  misfit: number;
}

/** So far a coefficient is moved to see what it does. */
const STEP = 1e-6;
/** How much a target that is met by less still holds its row, so that others can move it. */
const MET = 1e-3;
/** A pivot below this share of its own entry comes from rounding. */
const ROUNDING = 1e-10;

/** Coefficients that follow from others, or that no row shows, are 0; so are those that are not `free`. */
export function leastSquares(
  rows: Rows,
  targets: ArrayLike<number>,
  weights: ArrayLike<number>,
  free?: boolean[],
): LeastSquares {
  const count = rows[0]?.length ?? 0;
  const matrix = crossProducts(rows, weights, count, free);
  const coefficients = new Float64Array(count);
  rows.forEach((row, r) => {
    for (let i = 0; i < count; i++) {
      if (free?.[i] !== false) coefficients[i] += weights[r] * row[i] * targets[r];
    }
  });
  factorise(matrix, count, ROUNDING);
  solveLower(matrix, count, coefficients);
  solveUpper(matrix, count, coefficients);
  let misfit = 0;
  rows.forEach((row, r) => {
    misfit += weights[r] * (targets[r] - dot(row, coefficients)) ** 2;
  });
  return { coefficients, misfit };
}

/**
 * The same for effects that go together by a rule: Gauss and Newton's steps of least squares, from the cases in which one
 * factor acts. `atMost`: rows whose target is met by whatever is less.
 */
export function jointSquares(
  rows: Rows,
  targets: ArrayLike<number>,
  weights: ArrayLike<number>,
  rule: JointRule,
  free?: boolean[],
  atMost?: boolean[],
): LeastSquares {
  const single = rows.flatMap((row, r) => (rule.isSum(row) ? [r] : []));
  const start = leastSquares(
    single.map((r) => rows[r]),
    single.map((r) => targets[r]),
    single.map((r) => weights[r]),
    free,
  );
  if (single.length === rows.length && !atMost?.includes(true)) return start;
  const missed = (effects: Float64Array) =>
    rows.map((row, r) => {
      const miss = targets[r] - rule.at(row, effects);
      return atMost?.[r] ? Math.min(0, miss) : miss;
    });
  const misfitOf = (effects: Float64Array) =>
    missed(effects).reduce((sum, miss, r) => sum + weights[r] * miss * miss, 0);
  let coefficients = single.length ? start.coefficients : new Float64Array(rows[0].length);
  let misfit = misfitOf(coefficients);
  for (let step = 0; step < 60 && misfit > 1e-18; step++) {
    const slopes = rows.map((row) => slopesAt(row, coefficients, rule));
    const misses = missed(coefficients);
    const counting = Float64Array.from(weights, (weight, r) =>
      atMost?.[r] && !misses[r] ? MET * weight : weight,
    );
    const way = leastSquares(slopes, misses, counting, free).coefficients;
    let share = 1;
    let next = coefficients;
    let better = misfit;
    for (; share > 1e-4 && !(better < misfit); share /= 2) {
      next = coefficients.map((b, i) => b + share * way[i]);
      better = misfitOf(next);
    }
    if (!(better < misfit)) break;
    const isDone = misfit - better < 1e-12 * misfit;
    coefficients = next;
    misfit = better;
    if (isDone) break;
  }
  return { coefficients, misfit };
}

/** How the fitted value changes with each coefficient. */
function slopesAt(row: ArrayLike<number>, effects: Float64Array, rule: JointRule) {
  const from = rule.at(row, effects);
  const moved = effects.slice();
  return effects.map((effect, i) => {
    if (row[i] === 0 && i !== rule.home) return 0;
    // Whatever the unit of the factor is, the case moves by as little.
    const step = STEP / (Math.abs(row[i]) || 1);
    moved[i] = effect + step;
    const slope = (rule.at(row, moved) - from) / step;
    moved[i] = effect;
    return slope;
  });
}

/** The directions in which the coefficients can move without changing any row's value. */
export function openDirections(rows: Rows, count: number): Float64Array[] {
  const ones = new Float64Array(rows.length).fill(1);
  const matrix = crossProducts(rows, ones, count);
  const whole = matrix.slice();
  return factorise(matrix, count, ROUNDING).map((dependent) => {
    const direction = Float64Array.from({ length: count }, (_, i) => -whole[i * count + dependent]);
    solveLower(matrix, count, direction);
    solveUpper(matrix, count, direction);
    direction[dependent] = 1;
    return direction;
  });
}

/** Whether a row's value is pinned down by the rows behind the open directions. */
export function isPinned(row: ArrayLike<number>, open: Float64Array[]): boolean {
  return open.every((direction) => {
    let size = 0;
    for (let i = 0; i < row.length; i++) size += Math.abs(row[i] * direction[i]);
    return Math.abs(dot(row, direction)) <= 1e-6 * size;
  });
}

/** The trace of the inverse of Σ w·row·rowᵀ: the total variance of the coefficients. */
export function totalVariance(rows: Rows, weights: ArrayLike<number>): number {
  const count = rows[0]?.length ?? 0;
  const matrix = crossProducts(rows, weights, count);
  if (factorise(matrix, count, ROUNDING).length) return Number.POSITIVE_INFINITY;
  let trace = 0;
  for (let i = 0; i < count; i++) {
    const unit = new Float64Array(count);
    unit[i] = 1;
    solveLower(matrix, count, unit);
    for (let j = i; j < count; j++) trace += unit[j] * unit[j];
  }
  return trace;
}

function crossProducts(rows: Rows, weights: ArrayLike<number>, count: number, free?: boolean[]) {
  const matrix = new Float64Array(count * count);
  rows.forEach((row, r) => {
    for (let i = 0; i < count; i++) {
      const left = free?.[i] === false ? 0 : weights[r] * row[i];
      if (left === 0) continue;
      for (let j = 0; j < count; j++) if (free?.[j] !== false) matrix[i * count + j] += left * row[j];
    }
  });
  return matrix;
}
