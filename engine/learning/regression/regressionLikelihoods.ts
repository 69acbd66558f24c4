/*
 * Builds the model whose places are standard normal numbers and whose likelihood is summed over
 * the rows of a design. A place is first turned into spreads, coefficients and cut points, in that
 * order, and the same layout is used for the likelihood and for the parameters handed back. Rows
 * with equal terms are merged beforehand and laid out flat. Logit and count families then take one
 * sum over all rows, while the others work out their predictors row by row and pass them to a
 * function chosen by family and link.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import { logFactorial } from '../../../common/laws/specialFunctions';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import { keptFor } from '../../../common/lists/keptFor';
import type { Stop } from '../../work/stop';
import { cutStep } from './cutPoints';
import { suffixesOf } from './equations';
import type { Design } from './regressionDesign';
import { coefficientLines, type RegressionModel, share, spreadLines } from './regressionModel';

/**
 * Outcomes that are counts or labels: all parameters are sought together. `centred`: effects from a population by their
 * own size, which is better where the data say much of each; else in units of the population's spread.
 */
export function likelihoodModel(spec: GlmSpec, design: Design, stop: Stop, centred = false): RegressionModel {
  const { terms, categories } = design;
  const spreads = spreadLines(design);
  const suffixes = suffixesOf(design);
  const priors = suffixes.flatMap((suffix) => coefficientLines(spec, design, spreads, suffix));
  // Ordered labels need one cut point fewer than there are categories.
  const cuts = design.family === 'ordinal' ? categories.length - 1 : 0;
  const dimensions = spreads.length + priors.length + cuts;
  const rows = rowsOf(design);
  const flat = flatRows(rows);
  const logLikelihood = rowLikelihood(design);
  // The quick sum relies on the logistic formula, so probit outcomes go row by row.
  const isLogit = (design.family === 'bernoulli' || design.family === 'binomial') && design.link !== 'probit';
  const wholeSum = isLogit
    ? logisticSumOf(rows, flat)
    : design.family === 'poisson'
      ? countSumOf(rows, flat)
      : undefined;
  const size = terms.length;

  /** Spreads, then coefficients equation by equation, then cut points. */
  const fill = (values: Float64Array, places: readonly Float64Array[], i: number) => {
    // Spreads must be filled first, because coefficients below read them from `values`.
    spreads.forEach(({ valueAt }, k) => {
      values[k] = valueAt(places[k][i]);
    });
    // A prior with a quantile maps the place through its own law; a fixed one gives mean + sd *
    // place. Under a shared spread of 0.5, a place of 2 gives the effect 1, or 2 itself when
    // `centred`.
    priors.forEach(({ mean, sd, spread, quantile }, k) => {
      const place = places[spreads.length + k][i];
      values[spreads.length + k] = quantile
        ? quantile(share(place))
        : mean + (spread < 0 ? sd : centred ? 1 : values[spread]) * place;
    });
    // Each cut point is the one before plus a step; for the first, `k && …` gives 0 to start from.
    for (let k = 0; k < cuts; k++) {
      const at = spreads.length + priors.length + k;
      values[at] = (k && values[at - 1]) + cutStep(k, places[at][i]);
    }
  };

  // Rough cost of one place: 5 for each merged row and 1 for each term in it. With 100 rows of 5
  // terms it is 1000, so the stop is checked at every 1000th place.
  const work = rows.reduce((total, row) => total + 5 + row.terms.length, 0);
  const often = Math.max(1, Math.floor(1e6 / work));
  return {
    dimensions,
    terms: work,
    likelihood(places, count) {
      const result = new Float64Array(count);
      const values = new Float64Array(dimensions);
      const predictors = new Float64Array(suffixes.length);
      // A view into `values`, not a copy: each call of `fill` renews the cut points in it.
      const ends = values.subarray(spreads.length + priors.length);
      for (let i = 0; i < count; i++) {
        if (i % often === 0) stop.check();
        fill(values, places, i);
        let sum = 0;
        // Places count as standard normal, but a centred effect should follow a normal law with
        // its spread as deviation. The logarithm of the ratio of both densities corrects this:
        // effect 2 under spread 2 adds 2 - 0.5 - 0.693 = 0.807.
        if (centred) {
          priors.forEach(({ spread }, k) => {
            if (spread < 0) return;
            const effect = values[spreads.length + k];
            sum += 0.5 * effect ** 2 - 0.5 * (effect / values[spread]) ** 2 - Math.log(values[spread]);
          });
        }
        if (wholeSum) sum += wholeSum(values.subarray(spreads.length));
        // Starts past the end when the whole sum has already covered the rows.
        for (let row = wholeSum ? rows.length : 0; row < rows.length; row++) {
          for (let k = 0; k < predictors.length; k++) {
            // Each equation has its own block of `size` coefficients, after the spreads and the
            // blocks before it.
            const from = spreads.length + k * size;
            let predictor = 0;
            for (let m = flat.starts[row]; m < flat.starts[row + 1]; m++)
              predictor += flat.values[m] * values[from + flat.terms[m]];
            predictors[k] = predictor;
          }
          sum += logLikelihood(predictors, rows[row], ends);
        }
        // Extreme places can give Infinity - Infinity; such a place counts as impossible instead
        // of spoiling later sums with NaN.
        result[i] = Number.isNaN(sum) ? -Infinity : sum;
      }
      return result;
    },
    parameters(places, count) {
      // The order must match that of `fill`, since values are paired with ids by position alone.
      const ids = [
        ...spreads.map(({ id }) => id),
        ...suffixes.flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`)),
        ...Array.from({ length: cuts }, (_, k) => `cut_${k + 1}`),
      ];
      const columns = ids.map(() => new Float64Array(count));
      const values = new Float64Array(dimensions);
      for (let i = 0; i < count; i++) {
        fill(values, places, i);
        for (let k = 0; k < dimensions; k++) columns[k][i] = values[k];
      }
      return new Map(ids.map((id, k) => [id, columns[k]]));
    },
  };
}

/** A row with its terms that are not 0; rows alike stand for several. */
export interface SparseRow {
  terms: number[];
  values: number[];
  outcome: number;
  trials: number;
  exposure: number;
  /** How many rows are like this one. */
  weight: number;
}

export const rowsOf = keptFor(({ terms, outcome, trials, offset, family, rows }: Design): SparseRow[] => {
  // For these families the logarithm of the likelihood is linear in outcomes, trials and exposures
  // once the predictor is fixed, so rows alike can be added up. Two yes/no rows with outcomes 1
  // and 0 become one with outcome 1 of 2 trials, and `weight` stays 1. Other families merge only
  // rows with the same outcome, and count them in `weight`.
  const summable = family === 'bernoulli' || family === 'binomial' || family === 'poisson';
  const found = new Map<string, SparseRow>();
  for (let i = 0; i < rows.length; i++) {
    // Terms with value 0 add nothing to a predictor, so they are dropped; this keeps rows short
    // where factors have many levels.
    const own = terms.flatMap(({ values }, k) => (values[i] ? [k] : []));
    const values = own.map((k) => terms[k].values[i]);
    const key = `${own}|${values}|${summable ? '' : outcome[i]}`;
    const row = found.get(key);
    const exposure = Math.exp(offset[i]);
    if (!row)
      found.set(key, { terms: own, values, outcome: outcome[i], trials: trials[i], exposure, weight: 1 });
    else if (summable) {
      row.outcome += outcome[i];
      row.trials += trials[i];
      row.exposure += exposure;
    } else row.weight++;
  }
  return [...found.values()];
});

/** All rows' terms one after another: loops over them are much quicker so. */
function flatRows(rows: SparseRow[]) {
  // Row i owns the entries from `starts[i]` up to, not including, `starts[i + 1]`; the extra last
  // element closes the last row.
  const starts = new Int32Array(rows.length + 1);
  rows.forEach((row, i) => {
    starts[i + 1] = starts[i] + row.terms.length;
  });
  const terms = new Int32Array(starts[rows.length]);
  const values = new Float64Array(starts[rows.length]);
  rows.forEach((row, i) => {
    terms.set(row.terms, starts[i]);
    values.set(row.values, starts[i]);
  });
  return { starts, terms, values };
}

/** The sum over all rows of yes/no outcomes, where one logarithm serves many rows. */
function logisticSumOf(rows: SparseRow[], { starts, terms, values }: ReturnType<typeof flatRows>) {
  const outcomes = Float64Array.from(rows, ({ outcome }) => outcome);
  const trials = Float64Array.from(rows, ({ trials: own }) => own);
  return (coefficients: Float64Array) => {
    let sum = 0;
    let product = 1;
    for (let row = 0; row < outcomes.length; row++) {
      let predictor = 0;
      for (let m = starts[row]; m < starts[row + 1]; m++) predictor += values[m] * coefficients[terms[m]];
      const tried = trials[row];
      // Between 1 and 2, so that a thousand of them still are a number.
      const rest = 1 + Math.exp(-Math.abs(predictor));
      // Uses log(1 + e^x) = x + log(1 + e^-x) for positive x, so that no exponential overflows.
      // One success in one trial at predictor 2 gives 0 * 2 here, and -log(1 + e^-2) = -0.127
      // comes from `rest`.
      sum += (outcomes[row] - (predictor > 0 ? tried : 0)) * predictor;
      if (tried === 1) product *= rest;
      else sum -= tried * Math.log(rest);
      // At most 512 factors of up to 2 are gathered, which stays below the largest double, near
      // 2^1024. The logarithm after the loop takes the remainder.
      if (row % 512 !== 511) continue;
      sum -= Math.log(product);
      product = 1;
    }
    return sum - Math.log(product);
  };
}

/** The sum over all rows of counts. */
function countSumOf(rows: SparseRow[], { starts, terms, values }: ReturnType<typeof flatRows>) {
  const outcomes = Float64Array.from(rows, ({ outcome }) => outcome);
  const exposures = Float64Array.from(rows, ({ exposure }) => exposure);
  return (coefficients: Float64Array) => {
    let sum = 0;
    for (let row = 0; row < outcomes.length; row++) {
      let predictor = 0;
      for (let m = starts[row]; m < starts[row + 1]; m++) predictor += values[m] * coefficients[terms[m]];
      sum += outcomes[row] * predictor - exposures[row] * Math.exp(predictor);
    }
    return sum;
  };
}

type RowLikelihood = (predictors: Float64Array, row: SparseRow, cuts: Float64Array) => number;

/** What the likelihood of counts leaves out: without it their evidence does not stand beside that of other families. */
export function countTerm({ family, outcome, offset }: Design): number {
  if (family !== 'poisson') return 0;
  // With exposure 2 and count 3 this is 3 * log 2 - log 6 = 0.288. It does not depend on the
  // coefficients, so a search can do without it.
  return outcome.reduce((sum, count, i) => sum + count * offset[i] - logFactorial(count), 0);
}

/** Without factors that no parameter changes. */
export function rowLikelihood({ family, link }: Pick<Design, 'family' | 'link'>): RowLikelihood {
  switch (family) {
    case 'poisson':
      return (predictors, { outcome, exposure }) =>
        outcome * predictors[0] - exposure * Math.exp(predictors[0]);
    case 'categorical':
      return (predictors, { outcome, weight }) => {
        // The first category has no predictor and stands at 0, which is why `highest` starts
        // there. Subtracting the highest keeps each exponential at 1 or less: predictors 1000 and
        // 0 give a sum of 1, not an overflow.
        let highest = 0;
        for (const each of predictors) highest = Math.max(highest, each);
        let sum = Math.exp(-highest);
        for (const each of predictors) sum += Math.exp(each - highest);
        return weight * ((outcome ? predictors[outcome - 1] : 0) - highest - Math.log(sum));
      };
    case 'ordinal':
      return (predictors, { outcome, weight }, cuts) => {
        const predictor = predictors[0];
        // Outcome k lies between cut points k - 1 and k, both shifted by the predictor; the lowest
        // and highest categories are open on one side.
        const below = outcome > 0 ? cuts[outcome - 1] - predictor : -Infinity;
        const above = outcome < cuts.length ? cuts[outcome] - predictor : Infinity;
        // In the upper half the differences of small tails keep their digits.
        const mass =
          below > 0
            ? standardNormalCdf(-below) - standardNormalCdf(-above)
            : standardNormalCdf(above) - standardNormalCdf(below);
        return weight * Math.log(mass);
      };
    default:
      // In the probit case a count of 0 skips its term, so 0 is never multiplied by -Infinity.
      return link === 'probit'
        ? (predictors, { outcome, trials }) =>
            (outcome ? outcome * logNormalCdf(predictors[0]) : 0) +
            (trials > outcome ? (trials - outcome) * logNormalCdf(-predictors[0]) : 0)
        : (predictors, { outcome, trials }) => outcome * predictors[0] - trials * logisticRest(predictors[0]);
  }
}

/** log(1 + e^x) */
function logisticRest(x: number): number {
  // Both branches are equal in exact arithmetic, but e^x overflows for large x: at 1000 the first
  // gives 1000, the second Infinity.
  return x > 0 ? x + Math.log1p(Math.exp(-x)) : Math.log1p(Math.exp(x));
}

function logNormalCdf(z: number): number {
  // Far down the tail the probability becomes too small for a double and its logarithm would be
  // -Infinity. Below -30 the tail's expansion is therefore summed in logarithms: at -40 it gives
  // about -804.61, so a search still sees a slope.
  if (z > -30) return Math.log(standardNormalCdf(z));
  return -0.5 * z * z - Math.log(-z) - 0.5 * Math.log(2 * Math.PI) + Math.log1p(-1 / (z * z));
}
