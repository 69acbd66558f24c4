import { dot, factorise, solveLower, solveUpper } from '../numeric/linear';
import type { Rows } from './leastSquares';

const STEPS = 60;

/**
 * The log-odds of each state against the first, linear in the rows: the coefficients with the greatest Σ w Σ p·ln q.
 * One list for each state but the first. Coefficients that are not `free` stay 0.
 */
export function fitOdds(
  rows: Rows,
  shares: number[][],
  weights: ArrayLike<number>,
  free: boolean[][],
): Float64Array[] {
  const odds = free.length;
  const count = free[0]?.length ?? 0;
  const size = odds * count;
  let current = Array.from({ length: odds }, () => new Float64Array(count));
  let value = likelihood(rows, shares, weights, current);
  for (let step = 0; step < STEPS; step++) {
    const gradient = new Float64Array(size);
    const information = new Float64Array(size * size);
    rows.forEach((row, r) => {
      const fitted = oddsShares(current, row);
      for (let s = 0; s < odds; s++) {
        const missing = weights[r] * (shares[r][s + 1] - fitted[s + 1]);
        for (let i = 0; i < count; i++) {
          if (row[i] === 0 || !free[s][i]) continue;
          const at = s * count + i;
          gradient[at] += missing * row[i];
          for (let t = 0; t < odds; t++) {
            const spread = weights[r] * fitted[s + 1] * (Number(s === t) - fitted[t + 1]) * row[i];
            for (let j = 0; j < count; j++) {
              if (free[t][j]) information[at * size + t * count + j] += spread * row[j];
            }
          }
        }
      }
    });
    factorise(information, size, 1e-10);
    solveLower(information, size, gradient);
    solveUpper(information, size, gradient);
    const reach = Math.max(0, ...gradient.map(Math.abs));
    if (!(reach > 1e-11)) break;
    let share = 1;
    for (; share > 1e-6; share /= 2) {
      const next = current.map((each, s) => each.map((b, i) => b + share * gradient[s * count + i]));
      const better = likelihood(rows, shares, weights, next);
      if (better >= value - 1e-12 * Math.abs(value)) {
        current = next;
        value = better;
        break;
      }
    }
    if (share <= 1e-6) break;
  }
  return current;
}

/** The probabilities of all states in one case. */
export function oddsShares(coefficients: Float64Array[], row: ArrayLike<number>): number[] {
  const predictors = [0, ...coefficients.map((each) => dot(row, each))];
  const highest = Math.max(...predictors);
  const powers = predictors.map((each) => Math.exp(each - highest));
  const sum = powers.reduce((a, b) => a + b, 0);
  return powers.map((power) => power / sum);
}

function likelihood(
  rows: Rows,
  shares: number[][],
  weights: ArrayLike<number>,
  coefficients: Float64Array[],
) {
  let sum = 0;
  rows.forEach((row, r) => {
    const fitted = oddsShares(coefficients, row);
    shares[r].forEach((share, s) => {
      if (share > 0) sum += weights[r] * share * Math.log(Math.max(fitted[s], 1e-300));
    });
  });
  return sum;
}
