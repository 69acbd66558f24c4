/*
 * Fits a linear regression with normal errors by integrating most coefficients out in closed form.
 * The setup boils the rows down to dot products once, and `solve` then needs only these to weigh a
 * set of spreads; the likelihood, the draws and the exact mixture all go through it. What stays
 * unknown is a list of lines, each turning a standard normal place into a value: sigma first, then
 * the spreads, then coefficients with other priors. `solve` writes into arrays shared by its
 * calls, so `scales` must be read before the next call.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ExactForm, MixtureComponent } from '../../../common/document/resultTypes';
import { dot } from '../../numeric/linear';
import { filledCells, productsIn, type SparseFactor, sparsePattern } from '../../numeric/sparse';
import type { Stop } from '../../work/stop';
import { posteriorRange } from '../gridDraws';
import { tabulated } from '../tabulated';
import { residualSpread } from './priors';
import type { Design } from './regressionDesign';
import { coefficientLines, type Line, type RegressionModel, share, spreadLines } from './regressionModel';
import { shownScales, turnedTo } from './scales';

/** Steps over the residual spread: the sums over them are right to many digits. */
const MIXED = 96;
/**
 * Sigma's own law is read off a table of steps instead of a sum of smooth normal laws, so it takes
 * 25 times as many.
 */
const TABLED = 2400;

interface Solved {
  factor: SparseFactor;
  /** What the factor turns the coefficients' mean into. */
  standard: Float64Array;
  /**
   * The closed coefficients are already integrated out of this; it depends on the values of the
   * lines alone.
   */
  logLikelihood: number;
}

/**
 * A numeric outcome: once the spreads are known, the coefficients are jointly normal, so that only the spreads are
 * sought. Coefficients with a prior of another law are sought with them.
 */
export function gaussianModel(spec: GlmSpec, design: Design, stop: Stop): RegressionModel {
  const { terms, outcome, rows } = design;
  const sigma = residualSpread(spec, design);
  const lines: Line[] = [
    { id: 'sigma', valueAt: (place) => sigma.quantile(share(place)) },
    ...spreadLines(design),
  ];
  // Must run before the odd coefficients join `lines`: a prior's `spread` is a position in that
  // list, and `solve` reads the odd values from its end.
  const priors = coefficientLines(spec, design, lines);
  const odd = priors.flatMap((prior, i) => (prior.quantile ? [i] : []));
  for (const i of odd) lines.push({ id: terms[i].id, valueAt: (place) => priors[i].quantile!(share(place)) });
  const closed = terms.flatMap((_, i) => (priors[i].quantile ? [] : [i]));
  const size = closed.length;
  const filled = filledCells(closed.map((i) => terms[i].values));
  const pattern = sparsePattern(size, filled);
  const products = productsIn(pattern, filled);
  const { first, second } = pattern.cells;

  // Around the means of the priors, so that large sums don't swallow the scatter.
  const rest = outcome.slice();
  for (const i of closed)
    if (priors[i].mean)
      rest.forEach((_, row) => {
        rest[row] -= priors[i].mean * terms[i].values[row];
      });
  // Taken against every term, as `solve` needs the odd columns' products both with each other and
  // with the closed ones.
  const productsWith = odd.map((i) => terms.map(({ values }) => dot(values, terms[i].values)));
  const withRest = terms.map(({ values }) => dot(values, rest));
  const squares = dot(rest, rest);

  const scales = new Float64Array(size);
  const precision = new Float64Array(products.length);
  const vector = new Float64Array(size);
  /** The coefficients in units of their priors, whose deviations `scales` gets: a factor of their precision, and their mean. */
  const solve = (values: ArrayLike<number>): Solved => {
    const own = odd.map((_, a) => values[lines.length - odd.length + a]);
    const variance = values[0] ** 2;
    // Becomes the squared length of what the odd coefficients leave of `rest`, without visiting a
    // row. With squares 10, one coefficient of 2, `withRest` 3 and a product of 1, it is 10 - 12 +
    // 4 = 2.
    let left = squares;
    odd.forEach((i, a) => {
      left -= 2 * own[a] * withRest[i];
      odd.forEach((j, b) => {
        left += own[a] * own[b] * productsWith[a][j];
      });
    });
    closed.forEach((term, k) => {
      const { sd, spread } = priors[term];
      // A negative `spread` marks a prior with a fixed deviation; otherwise it is the position of
      // the spread among the values.
      scales[k] = spread < 0 ? sd : values[spread];
      let product = withRest[term];
      for (let a = 0; a < odd.length; a++) product -= own[a] * productsWith[a][term];
      vector[k] = (scales[k] * product) / variance;
    });
    for (let cell = 0; cell < precision.length; cell++)
      precision[cell] = (products[cell] * scales[first[cell]] * scales[second[cell]]) / variance;
    // In units of its prior deviation each coefficient has prior precision 1. This keeps the
    // matrix positive definite even where columns depend on each other or a scale is 0.
    for (const cell of pattern.diagonal) precision[cell] += 1;
    const factor = pattern.factorise(precision);
    const standard = factor.lower(vector);
    // The determinant counts once, not by half, since it is the triangular factor's. The squared
    // length of `standard` is what the closed coefficients explain of `left`.
    const logLikelihood =
      -0.5 * rows.length * Math.log(2 * Math.PI * variance) -
      factor.logDeterminant -
      0.5 * (left / variance - dot(standard, standard));
    return { factor, standard, logLikelihood };
  };
  const valuesAt = (places: readonly Float64Array[], i: number) =>
    lines.map(({ valueAt }, k) => valueAt(places[k][i]));

  const work = pattern.work + 20 * size + 20;
  // Checks for a stop about once per million units of work: with `work` at 2000, every 500 draws.
  const often = Math.max(1, Math.floor(1e6 / work));
  const likelihood: RegressionModel['likelihood'] = (places, count) => {
    const result = new Float64Array(count);
    for (let i = 0; i < count; i++) {
      if (i % often === 0) stop.check();
      const { logLikelihood } = solve(valuesAt(places, i));
      // A spread of 0 divides by zero above; such a place counts as impossible, so that no NaN
      // reaches the sums over places.
      result[i] = Number.isFinite(logLikelihood) ? logLikelihood : -Infinity;
    }
    return result;
  };
  return {
    dimensions: lines.length,
    terms: work,
    likelihood,
    parameters(places, count, random) {
      // An odd coefficient is both a line and a term, but the map keeps one column for its id,
      // which the lines fill.
      const columns = new Map(
        [...lines.map(({ id }) => id), ...terms.map(({ id }) => id)].map((id) => [
          id,
          new Float64Array(count),
        ]),
      );
      for (let i = 0; i < count; i++) {
        if (i % often === 0) stop.check();
        const values = valuesAt(places, i);
        lines.forEach(({ id }, k) => {
          columns.get(id)![i] = values[k];
        });
        const { factor, standard } = solve(values);
        // Noise added before the back substitution gives mean and scatter in one step, with the
        // inverse of the precision as covariance.
        const drawn = factor.upper(standard.map((each) => each + random.normal()));
        closed.forEach((term, k) => {
          columns.get(terms[term].id)![i] = priors[term].mean + scales[k] * drawn[k];
        });
      }
      return columns;
    },
    // With the residual spread alone unknown, all is a mixture over its values.
    ...(lines.length === 1 && { exact: exactForms }),
  };

  // Offered only when sigma is the sole line, so there are no odd coefficients and positions in
  // `closed` equal positions in `terms`.
  function exactForms() {
    const range = posteriorRange(likelihood, stop);
    if (!range) return undefined;
    const [lower, upper] = range;
    const at = (count: number) => {
      const places = Float64Array.from(
        { length: count },
        (_, i) => lower + ((i + 0.5) * (upper - lower)) / count,
      );
      // Half the square is the standard normal prior of a place; its constant is left out here and
      // put back in `logEvidence`.
      const logarithms = likelihood([places], count).map((each, i) => each - 0.5 * places[i] ** 2);
      const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
      // Relative to the highest, as the exponentials of the plain logarithms could all underflow
      // to 0.
      const weights = logarithms.map((each) => Math.exp(each - highest));
      const sum = weights.reduce((a, b) => a + b, 0);
      return { places, weights: weights.map((each) => each / sum), highest, sum };
    };
    const { places, weights, highest, sum } = at(MIXED);
    const { shown, hidden } = shownScales(design);
    const mixturesOn = (scale: typeof shown) =>
      terms.map(({ id }, i) => ({
        id,
        factors: turnedTo(design, ['solved', scale], i, size),
        components: [] as MixtureComponent[],
      }));
    const [own, turned] = [mixturesOn(shown), mixturesOn(hidden)];
    places.forEach((place, i) => {
      // The steps left out weigh less than 1e-10 together, too little to rescale the others for.
      if (weights[i] < 1e-12) return;
      const { factor, standard } = solve([lines[0].valueAt(place)]);
      const solved = factor.upper(standard);
      const means = closed.map((term, k) => priors[term].mean + scales[k] * solved[k]);
      const lawOfSum = (factors: Float64Array): MixtureComponent => {
        // The squared length of this row is the variance of the sum, so no covariance matrix is
        // ever formed.
        const row = factor.lower(factors.map((each, k) => each * scales[k]));
        return { family: 'Normal', params: [dot(factors, means), dot(row, row)], weight: weights[i] };
      };
      for (const { factors, components } of [...own, ...turned]) components.push(lawOfSum(factors));
    });
    const formsOf = (mixtures: typeof own) =>
      new Map(
        mixtures.map(({ id, components }): [string, ExactForm] => [id, { kind: 'mixture', components }]),
      );
    const forms = formsOf(own);
    forms.set('sigma', lawOfPlaces(at(TABLED), lines[0], (upper - lower) / TABLED));
    // Turns the sum of scaled weights back into an integral: the highest term, the step width and
    // the normal constant return as logarithms.
    const logEvidence =
      highest + Math.log(sum) + Math.log((upper - lower) / MIXED) - 0.5 * Math.log(2 * Math.PI);
    return { forms, turned: formsOf(turned), logEvidence };
  }
}

/** The law of a value whose places are weighed. */
function lawOfPlaces(
  { places, weights }: { places: Float64Array; weights: Float64Array },
  { valueAt }: Line,
  width: number,
): ExactForm {
  // Edges of the steps, one more than there are places; the search below needs them to rise.
  const ends = [valueAt(places[0] - width / 2), ...Array.from(places, (place) => valueAt(place + width / 2))];
  let sum = 0;
  const shares = [0, ...weights.map((weight) => (sum += weight))];
  return tabulated(
    (x) => {
      let [low, high] = [0, ends.length - 1];
      if (x >= ends[high]) return sum;
      while (high - low > 1) {
        const middle = (low + high) >> 1;
        if (ends[middle] <= x) low = middle;
        else high = middle;
      }
      // Linear within a step, and 0 below the first edge. With edges 1, 2, 4 and shares 0, 0.25,
      // 1, an x of 3 lies halfway through the second step and gives 0.625.
      const part = Math.max(0, (x - ends[low]) / (ends[high] - ends[low]));
      return shares[low] + part * (shares[high] - shares[low]);
    },
    ends[0],
    ends[ends.length - 1],
  );
}
