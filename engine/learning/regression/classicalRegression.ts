/*
 * Fits a regression by least squares, by restricted maximum likelihood for a numeric outcome with
 * random effects, or by maximum likelihood for other families. Fixed terms that depend on earlier
 * ones are removed before the fit and named among the failures. The mixed fit searches only over
 * spreads relative to the residual one: mixedModel prepares a sparse matrix once and factorises it
 * anew at each place tried. Each fit hands onBothScales its estimates and a function for the
 * variance of a weighted sum of them, from which the raw and standardised figures come. Only the
 * mixed fit consults stop.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import { studentQuantile } from '../../../common/laws/inverseFunctions';
import { logChoose } from '../../../common/laws/specialFunctions';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { dot } from '../../numeric/linear';
import { inverse, newtonMaximum } from '../../numeric/optimise';
import { filledCells, productsIn, sparsePattern } from '../../numeric/sparse';
import { Refusal } from '../../work/refusal';
import { neverStop, type Stop } from '../../work/stop';
import { usedRows } from '../kinds/rowGroups';
import { suffixesOf } from './equations';
import { independentTerms } from './independentTerms';
import { modeFinder } from './modeFinder';
import { coefficientPrior } from './priors';
import type { Design, Term } from './regressionDesign';
import { countTerm, rowLikelihood, rowsOf, type SparseRow } from './regressionLikelihoods';
import { turnedTo } from './scales';

/**
 * The half width of a Wald ci95 in standard errors; least squares uses a Student quantile with its
 * residual degrees of freedom.
 */
const Z = 1.959963984540054;

/** Least squares or maximum likelihood, with the coefficients on the data's scale and on the standardised one. */
export function classicalRegression(
  spec: GlmSpec,
  given: Design,
  stop: Stop = neverStop,
): ClassicalFitRecord {
  const isRandom = given.spreads.some(({ factor }) => factor !== undefined);
  // Has to come before the fits: a column that repeats others leaves the matrix of products
  // without an inverse. Spreads are kept as they are, so isRandom holds for the reduced design
  // too.
  const { design, untold } = withoutUntold(given);
  const fit = isRandom
    ? design.family === 'gaussian'
      ? mixedFit(design, stop)
      : refuseRandom()
    : design.family === 'gaussian'
      ? leastSquares(design)
      : likelihoodFit(spec, design);
  return { ...fit, failures: [...fit.failures, ...untold] };
}

/** The terms of a fit in their places, then the rest; what has no estimate of its own adds nothing. */
export function termsInPlace({ terms }: Design, fit: ClassicalFitRecord): ClassicalTerm[] {
  // Looks terms up by id and not by index, since withoutUntold may have shortened the list that
  // was fitted. The zeros restore the design's length and order.
  const own = terms.map(({ id }) => fit.terms.find((term) => term.id === id) ?? { id, estimate: 0 });
  return [...own, ...fit.terms.filter(({ id }) => !terms.some((term) => term.id === id))];
}

/** The design without fixed terms that say nothing beside those before them, and why each has no estimate. */
function withoutUntold(design: Design): { design: Design; untold: string[] } {
  // A term whose spread has no factor counts as fixed below and can be dropped; levels of a random
  // factor are kept even if they add up to the intercept.
  const random = new Set(design.spreads.flatMap(({ factor, id }) => (factor === undefined ? [] : [id])));
  const isFixed = ({ spread }: Term) => !spread || !random.has(spread);
  const told = new Set(independentTerms(design.terms.filter(isFixed)).terms);
  const left = design.terms.filter((term) => isFixed(term) && !told.has(term));
  // The usual case hands back the same design object; otherwise a shallow copy with fewer terms is
  // made and the caller's design stays as it was.
  if (!left.length) return { design, untold: [] };
  const reasonOf = ({ values }: Term) =>
    values.every((value) => value === values[0])
      ? 'it is the same in every row'
      : 'it follows from the terms before it';
  return {
    design: { ...design, terms: design.terms.filter((term) => !left.includes(term)) },
    untold: left.map((term) => `${term.name} has no estimate of its own: ${reasonOf(term)}`),
  };
}

/**
 * Only a Gaussian outcome has a mixed fit here, so any other family with a random factor ends in
 * this refusal.
 */
function refuseRandom(): never {
  throw new Refusal(
    'This engine has no classical estimate for random effects on an outcome that is not numeric.',
  );
}

function leastSquares(design: Design): ClassicalFitRecord {
  const { terms, outcome, rows } = design;
  const size = terms.length;
  const freedom = rows.length - size;
  checkFreedom(freedom);
  const { estimates, unscaled } = solveSquares(terms, outcome);
  // The squared residuals at the estimates. Divided by freedom they give the variance behind sigma
  // and the standard errors, while logLik divides them by n, as maximum likelihood does.
  const squares = outcome.reduce((sum, y, row) => sum + (y - predicted(terms, estimates, row)) ** 2, 0);
  const variance = squares / freedom;
  const n = rows.length;
  const { average } = design;
  const total = outcome.reduce((sum, y) => sum + (y - average) ** 2, 0);
  const logLik = -0.5 * n * (Math.log((2 * Math.PI * squares) / n) + 1);
  const fit = onBothScales(design, estimates, varianceIn(unscaled, variance), {
    quantile: studentQuantile(freedom, 0.975),
    method: 't',
  });
  // The AIC has size + 1 parameters because sigma is estimated too. nullDeviance measures the
  // outcome around design.average, with n - 1 degrees of freedom.
  return {
    method: 'least squares',
    failures: [],
    terms: [...fit, { id: 'sigma', node: 'sigma', estimate: Math.sqrt(variance) }],
    fitStats: {
      deviance: squares,
      dfResidual: freedom,
      nullDeviance: total,
      dfNull: n - 1,
      aic: 2 * (size + 1) - 2 * logLik,
      logLik,
      ...usedRows(design),
    },
  };
}

/**
 * Shared by leastSquares, where each term costs a degree of freedom, and mixedFit, where only
 * fixed effects do. Both divide by the result, so 0 can't be let through.
 */
function checkFreedom(freedom: number): void {
  if (freedom < 1) throw new Refusal('Least squares needs more rows than coefficients.');
}

type Column = Pick<Term, 'values'>;

export function predicted(terms: Column[], estimates: ArrayLike<number>, row: number): number {
  return terms.reduce((sum, { values }, i) => sum + values[row] * estimates[i], 0);
}

/** `weights`: of the rows; `added`: to the diagonal. */
export function solveSquares(
  terms: Column[],
  outcome: ArrayLike<number>,
  weights?: ArrayLike<number>,
  added?: ArrayLike<number>,
) {
  // Builds the products of the columns and of each column with the outcome, then multiplies by the
  // inverse. One column 1, 2 with outcomes 2, 4 gives 5 and 10, so the estimate is 2; 5 added to
  // the diagonal would halve it to 1.
  const size = terms.length;
  const products = new Float64Array(size * size);
  const right = new Float64Array(size);
  terms.forEach(({ values }, i) => {
    for (let j = 0; j <= i; j++) {
      const other = terms[j].values;
      let sum = 0;
      // Without weights each row counts once.
      for (let row = 0; row < values.length; row++) sum += values[row] * other[row] * (weights?.[row] ?? 1);
      products[i * size + j] = products[j * size + i] = sum + (i === j ? (added?.[i] ?? 0) : 0);
    }
    for (let row = 0; row < values.length; row++)
      right[i] += values[row] * outcome[row] * (weights?.[row] ?? 1);
  });
  const unscaled = inverse(products, size);
  const estimates = right.map((_, i) =>
    right.reduce((sum, each, j) => sum + unscaled[i * size + j] * each, 0),
  );
  return { estimates, unscaled };
}

/** Of the outcome's deviation: smaller spreads between levels are none. */
const NO_SPREAD = 1e-3;
/** A search ends where little is gained: so much steeper, the likelihood leads it to many digits. */
const STEEPER = 1e5;

/** Levels drawn from a population: their spread makes the data most likely when the fixed effects are summed out. */
function mixedFit(design: Design, stop: Stop): ClassicalFitRecord {
  const { terms, spreads, rows, deviation, standardisation } = design;
  const own = spreads.filter(({ factor }) => factor !== undefined);
  // For each term the index of its random spread, or -1 for a fixed effect. mixedModel and the
  // mapping of the results rely on that sign.
  const spreadOf = terms.map(({ spread }) => own.findIndex(({ id }) => id === spread));
  const freedom = rows.length - spreadOf.filter((spread) => spread < 0).length;
  checkFreedom(freedom);
  const fitOf = mixedModel(design, spreadOf);
  // The residual spread needs no search: at given relative spreads its best value follows from
  // squares and freedom, which leaves one dimension fewer. A value that isn't finite ranks lowest,
  // and NaN never gets out, which startsOf depends on.
  const valueAt = (spreads: ArrayLike<number>) => {
    stop.check();
    const { logDeterminant, squares } = fitOf(spreads);
    const value = -logDeterminant - (freedom / 2) * Math.log(squares);
    return Number.isFinite(value) ? STEEPER * value : -Infinity;
  };
  const hasIntercept = terms.some(({ kind }) => kind === 'intercept');
  // One search per start, keeping the highest peak and the earlier one on a tie. The step sizes
  // are 5% of the start, because the starts range from 0.1 to 1e4.
  const peaks = startsOf(own.length, hasIntercept, valueAt).map((start) =>
    newtonMaximum(
      (places, count) =>
        Float64Array.from({ length: count }, (_, i) => valueAt(places.map((column) => column[i]))),
      start,
      start.map((each) => 0.05 * each),
      stop,
    ),
  );
  const { place } = peaks.reduce((best, peak) => (peak.value > best.value ? peak : best));
  // A spread and its negative fit alike, so that the search may pass 0.
  const relative = place.map(Math.abs);
  // Fitted again at the positive spreads, which also gives the coefficients and variances there.
  // With squares 180 and freedom 45, sigma is 2.
  const { squares, estimates, varianceOf } = fitOf(relative);
  const sigma = Math.sqrt(squares / freedom);
  const variance = (row: Float64Array) => sigma ** 2 * varianceOf(row);
  return {
    method: 'restricted maximum likelihood',
    failures: [],
    terms: [
      ...onBothScales(design, estimates, variance, { quantile: Z, method: 'Wald' }).map((term, i) =>
        spreadOf[i] < 0 ? term : asLevel(term),
      ),
      ...own.map(({ id, slopeOf }, i): ClassicalTerm => {
        // Relative spreads become absolute through sigma: 1.5 with a sigma of 2 is 3. For a
        // deviation of 20, a spread under 0.02 is reported as 0.
        const estimate = sigma * relative[i] < NO_SPREAD * deviation ? 0 : sigma * relative[i];
        if (slopeOf === undefined) return { id, node: id, estimate };
        // A spread of slopes is per standard deviation of its column, so dividing gives it per raw
        // unit: 6 with an sd of 3 becomes 2.
        const raw = estimate / standardisation.sd[slopeOf];
        return { id, node: id, estimate: raw, scale: 'raw', standardised: { estimate } };
      }),
      { id: 'sigma', node: 'sigma', estimate: sigma },
    ],
    fitStats: { dfResidual: freedom, ...usedRows(design) },
  };
}

/**
 * Where to search for the spreads, which count in residual ones. Without an intercept, levels far apart can stand for
 * one, so that the likelihood has several peaks.
 */
function startsOf(size: number, hasIntercept: boolean, valueAt: (spreads: Float64Array) => number) {
  // With every spread equal to the residual one, this is the only start when there is an
  // intercept.
  const even = new Float64Array(size).fill(1);
  if (hasIntercept) return [even];
  // For each spread, tries 12 places where it is large against the residual and the others share
  // one of three sizes, and keeps the best as a further start. Two spreads thus lead to three
  // searches.
  const wide = Array.from(even, (_, i) => {
    const starts = [0.1, 1, 10].flatMap((others) =>
      [10, 100, 1e3, 1e4].map((own) => even.map((_each, j) => (i === j ? own : others))),
    );
    const values = starts.map(valueAt);
    // The first of equal values wins. A NaN among them would make the maximum NaN, which indexOf
    // can't find.
    return starts[values.indexOf(Math.max(...values))];
  });
  return [even, ...wide];
}

/** What is drawn from a population is no estimate, so it has no standard error. */
function asLevel({ id, node, estimate, se, scale, standardised }: ClassicalTerm): ClassicalTerm {
  // The fields are listed one by one, so that ci95 and ciMethod fall away on both scales.
  return {
    ...{ id, node, estimate, conditionalSd: se },
    ...(standardised && {
      scale,
      standardised: { estimate: standardised.estimate, conditionalSd: standardised.se },
    }),
  };
}

/**
 * The fit at given spreads, which count in residual ones. `spreadOf`: the spread of each term, below 0 for fixed effects.
 */
function mixedModel({ terms, outcome }: Design, spreadOf: number[]) {
  // The work that doesn't depend on the spreads is done here once; the function returned is called
  // for each place of the search.
  const levels = new Set(terms.flatMap((_, i) => (spreadOf[i] < 0 ? [] : [i])));
  const filled = filledCells(terms.map(({ values }) => values));
  const pattern = sparsePattern(terms.length, filled, levels);
  const products = productsIn(pattern, filled);
  const { first, second } = pattern.cells;
  const withOutcome = terms.map(({ values }) => dot(values, outcome));
  return (relative: ArrayLike<number>) => {
    // Instead of a ridge of 1 / relative ** 2, each level's column is multiplied by its relative
    // spread and 1 is added to its diagonal. The fit is the same, but nothing is divided by the
    // spread, so 0 is a valid value and simply makes the levels 0.
    const scales = Float64Array.from(terms, (_, i) => (levels.has(i) ? relative[spreadOf[i]] : 1));
    const matrix = products.map((product, cell) => product * scales[first[cell]] * scales[second[cell]]);
    for (const i of levels) matrix[pattern.diagonal[i]] += 1;
    const factor = pattern.factorise(matrix);
    // Two triangular solves give the coefficients of the scaled columns, and scaling once more
    // gives those of the design. A level alone in 3 rows with outcomes summing to 6.5 and a
    // relative spread of 2 has 13 on both sides, so 1 is solved and the estimate is 2.
    const solution = factor.upper(factor.lower(scales.map((scale, i) => scale * withOutcome[i])));
    const estimates = scales.map((scale, i) => scale * solution[i]);
    // Adds the squared scaled levels to the squared residuals. Without the levels' part, sigma and
    // the search would ignore how far the levels stray from 0.
    let squares = 0;
    for (const i of levels) squares += solution[i] ** 2;
    for (let row = 0; row < outcome.length; row++) {
      let missed = outcome[row];
      // Visits only the filled cells of the row, as a level's column is mostly empty when there
      // are many levels.
      for (let cell = filled.starts[row]; cell < filled.starts[row + 1]; cell++)
        missed -= filled.values[cell] * estimates[filled.columns[cell]];
      squares += missed ** 2;
    }
    /** In residual variances; of levels when the fixed effects are as estimated. */
    const varianceOf = (factors: Float64Array) => {
      // The squared length of this solve is the variance of the weighted sum, so no full inverse
      // has to be formed.
      const row = factor.lower(scales.map((scale, i) => scale * factors[i]));
      // If the first weight that isn't 0 belongs to a level, only the leading entries count, which
      // leaves out the uncertainty of the fixed effects. This relies on the factor placing the
      // levels first.
      const end = levels.has(factors.findIndex(Boolean)) ? levels.size : row.length;
      return row.subarray(0, end).reduce((sum, each) => sum + each ** 2, 0);
    };
    return { estimates, squares, logDeterminant: factor.logDeterminant, varianceOf };
  };
}

/** Of a log-likelihood, which is 0 when each row is certain. */
const CERTAIN = 1e-3;

function likelihoodFit(spec: GlmSpec, design: Design): ClassicalFitRecord {
  const { terms, categories, family } = design;
  const suffixes = suffixesOf(design);
  const cuts = family === 'ordinal' ? categories.length - 1 : 0;
  const rows = rowsOf(design);
  // The length of a place: the coefficients of all equations, then the cut points. Two equations
  // of 3 terms without cuts make 6.
  const size = suffixes.length * terms.length + cuts;
  const logLikelihood = equationsLikelihood(design, rows);
  const priors = suffixes.flatMap((suffix) =>
    terms.map((term) => {
      const prior = coefficientPrior(spec, design, term, suffix);
      // Both searches penalise by a mean and an sd, so another kind of prior gives way to this
      // normal one.
      return prior.kind === 'normal' ? prior : { mean: 0, sd: 2.5 };
    }),
  );
  // searchedMode drops the penalty through an empty list, newtonMode through a precision of 0; the
  // latter needs the priors either way for their means.
  const search = (penalised: boolean) =>
    categories.length
      ? searchedMode(logLikelihood, cuts, penalised ? priors : [], size)
      : newtonMode(design, rows, priors, penalised);
  let found = search(false);
  // Square roots of the diagonal of the inverse curvature; a NaN among them counts as a failed fit
  // because of the negated comparison below.
  const errors = (matrix: Float64Array) =>
    Array.from({ length: size }, (_, i) => Math.sqrt(inverse(matrix, size)[i * size + i]));
  const failures: string[] = [];
  // Classes that are all foretold for certain have no estimate, however small the curvature still is.
  const isCertain =
    (family === 'bernoulli' || categories.length > 0) && logLikelihood(found.place) > -CERTAIN;
  // Without a maximum the steps go on until nothing changes any more, where the curvature has vanished.
  if (
    isCertain ||
    !found.settled ||
    found.place.some((each, k) => Math.abs(each - (priors[k]?.mean ?? 0)) > 30) ||
    errors(found.curvature).some((each) => !(each < 100))
  ) {
    // This text also becomes part of the method, so a reader sees that the estimates are shaped by
    // the priors.
    failures.push('the data separate the outcome, so the likelihood has no highest place');
    found = search(true);
  }
  const constant = constantOf(design);
  // Evaluated without the priors even after a penalised search, so the deviance and AIC describe
  // the data alone.
  const value = logLikelihood(found.place);
  const logLik = value + constant;
  const known = onBothScales(design, found.place, varianceIn(inverse(found.curvature, size)), {
    quantile: Z,
    method: 'Wald',
  });
  const baseline = interceptOnly(design);
  const saturated = saturatedLikelihood(design);
  return {
    method: failures.length ? `posterior mode - ${failures[0]}` : 'maximum likelihood',
    failures,
    terms: known,
    fitStats: {
      ...(saturated !== undefined && {
        deviance: 2 * (saturated - value),
        ...(baseline !== undefined && {
          nullDeviance: 2 * (saturated - baseline),
          dfNull: design.rows.length - 1,
        }),
      }),
      dfResidual: design.rows.length - size,
      aic: 2 * size - 2 * logLik,
      logLik,
      ...usedRows(design),
    },
  };
}

/**
 * A highest place and its precision matrix, in the order of the coefficients. newtonMode reports
 * itself as settled, so its results are judged by their size and errors instead.
 */
interface Mode {
  place: Float64Array;
  curvature: Float64Array;
  settled: boolean;
}

type Prior = { mean: number; sd: number };

/** For outcomes with one equation. The steps begin at the priors' centres, also where these don't count. */
function newtonMode(design: Design, rows: SparseRow[], priors: Prior[], penalised: boolean): Mode {
  const { terms } = design;
  const size = terms.length;
  const means = priors.map(({ mean }) => mean);
  // What the prior means already contribute to each row. The finder then seeks the distance from
  // them, and the means are added back at the end: mean 1 and centre 0.25 give 1.25.
  const offsets = rows.map((row) => row.terms.reduce((sum, term, k) => sum + row.values[k] * means[term], 0));
  const units = new Array<number>(size).fill(1);
  const precision = priors.map(({ sd }) => (penalised ? 1 / sd ** 2 : 0));
  const { pattern, mode } = modeFinder(design, rows, offsets, units);
  const { centre, precision: cells } = mode(new Float64Array(size), precision);
  const curvature = new Float64Array(size * size);
  // Each cell stands for a pair of terms, so it is written to both halves; pairs without a cell
  // stay 0.
  for (const [cell, value] of cells.entries()) {
    const [a, b] = [pattern.cells.first[cell], pattern.cells.second[cell]];
    curvature[a * size + b] = curvature[b * size + a] = value;
  }
  return { place: centre.map((each, k) => each + means[k]), curvature, settled: true };
}

/** For outcomes with several equations or cut points, which begin in order. */
function searchedMode(
  logLikelihood: (values: Float64Array) => number,
  cuts: number,
  priors: Prior[],
  size: number,
): Mode {
  const start = new Float64Array(size);
  // Puts the cuts one apart around 0: four start at -1.5, -0.5, 0.5 and 1.5.
  for (let k = 0; k < cuts; k++) start[size - cuts + k] = k - (cuts - 1) / 2;
  return newtonMaximum(
    (places, count) => {
      const values = new Float64Array(size);
      return Float64Array.from({ length: count }, (_, i) => {
        for (let k = 0; k < size; k++) values[k] = places[k][i];
        // Adds the log density of each normal prior, up to a constant. The list ends before the
        // cut points, which therefore stay unpenalised.
        const found = priors.reduce(
          (sum, { mean, sd }, k) => sum - 0.5 * ((values[k] - mean) / sd) ** 2,
          logLikelihood(values),
        );
        return Number.isNaN(found) ? -Infinity : found;
      });
    },
    start,
    new Float64Array(size).fill(0.05),
    neverStop,
  );
}

/** Of all coefficients in a row, equation by equation, then the cut points. */
function equationsLikelihood(design: Design, rows: SparseRow[]) {
  const { terms } = design;
  const equations = suffixesOf(design).length;
  const own = rowLikelihood(design);
  // Reused for every row and call, so the row's likelihood has to consume it at once.
  const predictors = new Float64Array(equations);
  return (values: Float64Array) => {
    const ends = values.subarray(equations * terms.length);
    let sum = 0;
    for (const row of rows) {
      for (let k = 0; k < equations; k++) {
        // row.terms holds the indices of the terms in the row and row.values their values at the
        // same positions, so absent terms cost nothing.
        predictors[k] = row.terms.reduce(
          (total, term, m) => total + row.values[m] * values[k * terms.length + term],
          0,
        );
      }
      sum += own(predictors, row, ends);
    }
    return sum;
  };
}

/** What the likelihood leaves out, as it is the same for all parameters. */
function constantOf(design: Design): number {
  const { family, outcome, trials } = design;
  // For 3 successes in 10 trials this adds log 120, the number of ways to arrange them.
  return family === 'binomial'
    ? outcome.reduce((sum, count, i) => sum + logChoose(trials[i], count), 0)
    : countTerm(design);
}

/** The likelihood if every row were met exactly. */
function saturatedLikelihood({ family, outcome, trials, offset }: Design): number | undefined {
  // A part of 0 contributes 0; computed directly, it would be NaN.
  const share = (part: number, whole: number) => (part ? part * Math.log(part / whole) : 0);
  if (family === 'poisson')
    return outcome.reduce(
      (sum, count, i) => sum + (count ? count * (Math.log(count) - offset[i]) - count : 0),
      0,
    );
  if (family === 'binomial')
    return outcome.reduce(
      (sum, count, i) => sum + share(count, trials[i]) + share(trials[i] - count, trials[i]),
      0,
    );
  return 0;
}

function interceptOnly({ family, outcome, trials, offset, categories }: Design): number | undefined {
  const total = outcome.reduce((sum, each) => sum + each, 0);
  const share = (part: number, whole: number) => (part ? part * Math.log(part / whole) : 0);
  if (family === 'poisson') {
    // With offsets the expected counts are one rate times exp(offset), and the best rate is total
    // / exposure. No counts at all give 0, the limit as the rate falls to 0.
    const exposure = offset.reduce((sum, each) => sum + Math.exp(each), 0);
    return total ? total * Math.log(total / exposure) - total : 0;
  }
  if (categories.length)
    return categories.reduce(
      (sum, _, k) => sum + share(outcome.filter((each) => each === k).length, outcome.length),
      0,
    );
  // One shared probability for all trials: 3 successes in 10 give 3 * log 0.3 + 7 * log 0.7.
  const all = trials.reduce((sum, each) => sum + each, 0);
  return share(total, all) + share(all - total, all);
}

/** Of sums over estimates with this covariance. */
function varianceIn(covariance: Float64Array, factor = 1) {
  // The covariance must have the side row.length. With variances 0.04 and 0.16, no covariance and
  // weights 1 and -0.5, the result is 0.04 + 0.25 * 0.16 = 0.08, times factor.
  return (row: Float64Array) => {
    let variance = 0;
    for (let i = 0; i < row.length; i++)
      if (row[i])
        for (let j = 0; j < row.length; j++) variance += row[i] * covariance[i * row.length + j] * row[j];
    return factor * variance;
  };
}

/** Turns standardised coefficients into those of the data's own units, errors included. */
function onBothScales(
  design: Design,
  estimates: ArrayLike<number>,
  varianceOf: (row: Float64Array) => number,
  { quantile, method }: { quantile: number; method: string },
): ClassicalTerm[] {
  const { terms } = design;
  const size = estimates.length;
  const suffixes = suffixesOf(design);
  // Must follow the order of estimates, as the index picks both the id and the row of weights.
  // What lies beyond the equations is named as a cut point.
  const ids = [
    ...suffixes.flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`)),
    ...Array.from({ length: size - suffixes.length * terms.length }, (_, k) => `cut_${k + 1}`),
  ];
  // Works for any weighted sum of the solved estimates. Taking the variance as a function lets the
  // mixed fit answer from its sparse factor instead of a dense covariance.
  const figures = (row: Float64Array) => {
    const estimate = dot(row, estimates);
    const se = Math.sqrt(varianceOf(row));
    return { estimate, se, ci95: [estimate - quantile * se, estimate + quantile * se] as [number, number] };
  };
  const hasScales = terms.some(({ kind }) => kind === 'slope');
  return ids.map((id, i): ClassicalTerm => {
    const on = (scale: 'raw' | 'standardised') => figures(turnedTo(design, ['solved', scale], i, size));
    const { kind, slopeOf } = (i < suffixes.length * terms.length && terms[i % terms.length]) || {};
    // Without slopes, or for a level that belongs to no slope, the two scales agree and
    // standardised is omitted. Cut points have no kind, so they show both once there is a slope.
    const isSame = !hasScales || (kind === 'level' && slopeOf === undefined);
    return {
      ...{ id, node: id, ...on('raw'), ciMethod: method },
      ...(!isSame && { scale: 'raw', standardised: on('standardised') }),
    };
  });
}
