/*
 * Turns a built design into sentences about what its data leave open, adding them to one list in a
 * fixed order: slopes first, then the row count, factor levels and outcome. Nothing here throws or
 * changes the design, and an empty list means that no check found anything. The slope columns are
 * standardised or scaled, which does not matter to the checks, as they compare spreads,
 * correlations and order.
 */
import { deviationOf, meanOf } from '../../numeric/moments';
import type { Design } from './regressionDesign';

const NEAR_COPY = 0.999;

/** What the data cannot tell apart, in sentences. */
export function regressionChecks(design: Design): string[] {
  const { terms, rows, levels, family, outcome, categories } = design;
  const slopes = terms.filter(({ kind }) => kind === 'slope');
  const spreads = slopes.map(({ values }) => deviationOf(values));
  const texts: string[] = [];
  slopes.forEach(({ name }, i) => {
    if (!spreads[i])
      texts.push(`\`${name}\` has the same value in every row, so its effect cannot be learned.`);
  });
  slopes.forEach((slope, i) => {
    // Stopping before i takes each pair once and never a column with itself.
    for (let k = 0; k < i; k++) {
      // A constant column has squares of 0, and the correlation would be 0 / 0, so both spreads
      // are tested first.
      if (spreads[i] && spreads[k] && Math.abs(correlation(slope.values, slopes[k].values)) > NEAR_COPY)
        texts.push(
          `\`${slope.name}\` and \`${slopes[k].name}\` are copies of each other: only their joint effect can be learned.`,
        );
    }
  });
  // Effects that share a learned spread are held together by it and are not counted as free
  // coefficients.
  const fixed = terms.filter(({ spread }) => !spread).length;
  if (rows.length <= fixed)
    texts.push(
      `There are ${rows.length} rows for ${fixed} coefficients, so the priors decide much of what is learned.`,
    );
  for (const [factor, own] of levels) {
    const members = terms.filter((term) => term.factor === factor && term.slopeOf === undefined);
    // A level's column holds 1 in its rows and 0 elsewhere, so the sum is its number of rows.
    const rare = members.filter(({ values }) => values.reduce((sum, each) => sum + each, 0) < 2);
    if (rare.length && own.length > 1)
      texts.push(
        `\`${factor}\`: ${rare.length === 1 ? `the level \`${rare[0].level}\` has` : `${rare.length} levels have`} a single row.`,
      );
  }
  for (const [position, category] of categories.entries()) {
    if (outcome.filter((each) => each === position).length < 2)
      texts.push(`The outcome \`${category}\` has a single row.`);
  }
  if (family === 'bernoulli') {
    // This must come before the test for separation: with one outcome absent, its ends stay
    // Infinity and -Infinity, and every slope would seem to separate.
    if (new Set(outcome).size === 1) texts.push('The outcome is the same in every row.');
    else
      for (const { name, values } of slopes)
        if (separates(values, outcome))
          texts.push(
            `\`${name}\` separates the outcomes completely: how strong its effect is, the prior decides.`,
          );
  }
  return texts;
}

export function correlation(a: ArrayLike<number>, b: ArrayLike<number>): number {
  const [meanA, meanB] = [meanOf(a), meanOf(b)];
  let [product, squaresA, squaresB] = [0, 0, 0];
  for (let i = 0; i < a.length; i++) {
    product += (a[i] - meanA) * (b[i] - meanB);
    squaresA += (a[i] - meanA) ** 2;
    squaresB += (b[i] - meanB) ** 2;
  }
  return product / Math.sqrt(squaresA * squaresB);
}

/** All values of one outcome lie above all of the other. */
function separates(values: Float64Array, outcome: Float64Array): boolean {
  // Lowest and highest value for outcome 0, then for 1. Highest 3 against lowest 4 separates; a
  // shared value does not, as the comparison is strict.
  const ends = [0, 1].map((state) => {
    const own = values.filter((_, i) => outcome[i] === state);
    return [own.reduce((a, b) => Math.min(a, b), Infinity), own.reduce((a, b) => Math.max(a, b), -Infinity)];
  });
  return ends[0][1] < ends[1][0] || ends[1][1] < ends[0][0];
}
