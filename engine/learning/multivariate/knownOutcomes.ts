import { factorise, solveLower, solveUpper } from '../../numeric/linear';

/** One outcome of the new row that is known. */
export interface KnownOutcome {
  outcome: number;
  value: number;
}

/** What is jointly normal once the spreads are given. */
interface GivenSpreads {
  /** The lower factor of the coefficients' precision; they stand outcome by outcome. */
  precision: Float64Array;
  /** Covariance of the new row's outcomes around their lines. */
  around: Float64Array;
}

/** How known outcomes of the new row, whose regressors are `row`, bear on the coefficients and the other outcomes. */
export function knownOutcomes(
  known: readonly KnownOutcome[],
  row: readonly number[],
  count: number,
  { precision, around }: GivenSpreads,
) {
  const size = row.length;
  const lineAt = (coefficients: ArrayLike<number>, outcome: number) =>
    row.reduce((sum, x, k) => sum + x * coefficients[outcome * size + k], 0);
  /** The covariances with each outcome that is known. */
  const shares = known.map(({ outcome }) => {
    const coefficients = new Float64Array(count * size);
    coefficients.set(row, outcome * size);
    solveLower(precision, count * size, coefficients);
    solveUpper(precision, count * size, coefficients);
    const outcomes = Array.from(
      { length: count },
      (_, i) => lineAt(coefficients, i) + around[i * count + outcome],
    );
    return { coefficients, outcomes };
  });
  const factor = Float64Array.from(
    shares.flatMap(({ outcomes }) => known.map((each) => outcomes[each.outcome])),
  );
  factorise(factor, known.length, 0);
  const missed = (expected: (outcome: number) => number) => {
    const gaps = Float64Array.from(known, ({ outcome, value }) => value - expected(outcome));
    solveLower(factor, known.length, gaps);
    return gaps;
  };
  return {
    /** Of what is known, with the coefficients expected to be these. */
    logDensity(expected: ArrayLike<number>): number {
      const gaps = missed((outcome) => lineAt(expected, outcome));
      return gaps.reduce(
        (sum, gap, k) =>
          sum - 0.5 * gap ** 2 - Math.log(factor[k * (known.length + 1)]) - 0.5 * Math.log(2 * Math.PI),
        0,
      );
    },
    /** Turns a draw that knew nothing into one that agrees with what is known. */
    agree(coefficients: Float64Array, outcomes: number[]): void {
      const weights = missed((outcome) => outcomes[outcome]);
      solveUpper(factor, known.length, weights);
      shares.forEach((share, k) => {
        share.coefficients.forEach((each, at) => {
          coefficients[at] += weights[k] * each;
        });
        share.outcomes.forEach((each, at) => {
          outcomes[at] += weights[k] * each;
        });
      });
    },
  };
}
