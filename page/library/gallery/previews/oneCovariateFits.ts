/** Of a line a + b·x, on whichever scale the outcome has. */
export interface Line {
  a: number;
  b: number;
}

/**
 * The slope is the summed product of the deviations over the summed squares of x. For x = 1, 2, 3
 * and y = 2, 4, 6 that is 4 / 2 = 2, with intercept 4 − 2 × 2 = 0.
 */
export function leastSquaresLine(x: readonly number[], y: readonly number[]): Line {
  const [meanX, meanY] = [meanOf(x), meanOf(y)];
  const spread = x.reduce((sum, value) => sum + (value - meanX) ** 2, 0);
  const together = x.reduce((sum, value, i) => sum + (value - meanX) * (y[i] - meanY), 0);
  // When all x are equal no slope can be told, so the line is level at the mean of y.
  const b = spread ? together / spread : 0;
  return { a: meanY - b * meanX, b };
}

export function meanOf(values: readonly number[]): number {
  return values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : 0;
}

interface CountsFit {
  x: readonly number[];
  y: readonly number[];
  exposure?: readonly number[];
}

export const logistic = (score: number) => 1 / (1 + Math.exp(-score));

/** Fits the chance of a yes, or the rate of a count, by Newton's method. */
export function fitOneCovariate(kind: 'logistic' | 'poisson', { x, y, exposure }: CountsFit): Line {
  // Without exposures each row counts as one unit.
  const exposureOf = (row: number) => exposure?.[row] ?? 1;
  const total = y.reduce((sum, value) => sum + value, 0);
  const exposed = x.reduce((sum, _, row) => sum + exposureOf(row), 0);
  // The Poisson fit starts from the overall rate with no slope: 12 events over 4 units start at ln
  // 3. The floor of 0.5 keeps the logarithm finite when no event occurred.
  let [a, b] = [kind === 'poisson' ? Math.log(Math.max(total, 0.5) / exposed) : 0, 0];
  for (let pass = 0; pass < 50; pass++) {
    let [s0, s1, w0, w1, w2] = [0, 0, 0, 0, 0];
    x.forEach((value, row) => {
      const score = a + b * value;
      const expected = kind === 'logistic' ? logistic(score) : exposureOf(row) * Math.exp(score);
      // The variance of the outcome at the current fit, which is also the curvature Newton's
      // method needs.
      const weight = kind === 'logistic' ? expected * (1 - expected) : expected;
      s0 += y[row] - expected;
      s1 += (y[row] - expected) * value;
      w0 += weight;
      w1 += weight * value;
      w2 += weight * value ** 2;
    });
    const determinant = w0 * w2 - w1 ** 2;
    // Written as a negation so that NaN stops the loop too. A nearly singular matrix, as from a
    // constant covariate, keeps the last line instead of dividing by almost 0.
    if (!(Math.abs(determinant) > 1e-12)) break;
    // Solves the two equations for the step by Cramer's rule.
    const [da, db] = [(w2 * s0 - w1 * s1) / determinant, (w0 * s1 - w1 * s0) / determinant];
    [a, b] = [a + da, b + db];
    if (Math.abs(da) + Math.abs(db) < 1e-10) break;
  }
  return { a, b };
}

const PASSES = 4000;
const STEP = 0.05;
/** Keeps categories that the data part completely from running away. */
const PENALTY = 0.01;

/** Fits the chance of each category by ascending the likelihood; the first is what the others compare with. */
export function fitCategories(x: readonly number[], category: readonly number[], count: number): Line[] {
  const mean = meanOf(x);
  // A constant covariate has deviation 0; dividing by 1 instead leaves z at 0.
  const deviation = Math.sqrt(meanOf(x.map((value) => (value - mean) ** 2))) || 1;
  // Standardised so that one step size suits covariates of any unit.
  const z = x.map((value) => (value - mean) / deviation);
  const lines = Array.from({ length: count }, (): Line => ({ a: 0, b: 0 }));
  for (let pass = 0; pass < PASSES; pass++) {
    // Gathered over all rows before a line moves, so a pass uses the same chances throughout.
    const slopes = lines.map(() => [0, 0]);
    z.forEach((value, row) => {
      categoryChances(lines, value).forEach((chance, k) => {
        const missed = Number(category[row] === k) - chance;
        slopes[k][0] += missed;
        slopes[k][1] += missed * value;
      });
    });
    lines.forEach((line, k) => {
      // The first line stays at 0; adding the same amount to all lines would not change the
      // chances, so one must be fixed.
      if (!k) return;
      line.a += STEP * (slopes[k][0] - PENALTY * line.a);
      line.b += STEP * (slopes[k][1] - PENALTY * line.b);
    });
  }
  // Turns the lines back to the unit of x. With mean 10, deviation 2, a = 1 and b = 4 this gives a
  // = −19 and b = 2, and both forms score 1 at x = 10.
  return lines.map(({ a, b }) => ({ a: a - (b * mean) / deviation, b: b / deviation }));
}

export function categoryChances(lines: readonly Line[], x: number): number[] {
  const weights = lines.map(({ a, b }) => Math.exp(a + b * x));
  const sum = weights.reduce((total, weight) => total + weight, 0);
  return weights.map((weight) => weight / sum);
}
