/*
 * Estimates regression coefficients by least squares, restricted maximum likelihood or maximum
 * likelihood, chosen by the outcome's family and by whether a spread has a factor. Redundant fixed
 * terms are dropped first, since they would make the matrix that the fits invert singular, and the
 * reasons come back as failures. Least squares and the mixed fit share solveSquares, while other
 * families search a log-likelihood for its highest place and fall back on priors when it has none.
 * onBothScales then turns the solved estimates and their covariance into raw and standardised
 * figures.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import { studentQuantile } from '../../../common/laws/inverseFunctions';
import { logChoose } from '../../../common/laws/specialFunctions';
import type { ClassicalFitRecord, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { inverse, newtonMaximum } from '../../numeric/optimise';
import { Refusal } from '../../work/refusal';
import { neverStop } from '../../work/stop';
import type { Design, Term } from './design';
import { suffixesOf } from './equations';
import { independentTerms } from './independentTerms';
import { countTerm, rowLikelihood, rowsOf, type SparseRow } from './likelihoods';
import { modeFinder } from './modeFinder';
import { coefficientPrior } from './priors';
import { turnedTo } from './scales';

/**
 * How many standard errors a Wald ci95 reaches to either side of its estimate; an error of 2 gives
 * about 3.92 each way. Least squares takes a Student quantile instead, as its residual variance is
 * itself estimated.
 */
const Z = 1.959963984540054;

/** Least squares or maximum likelihood, with the coefficients on the data's scale and on the standardised one. */
export function classicalRegression(spec: GlmSpec, given: Design): ClassicalFitRecord {
  // A spread is random only if it has a factor; the terms of other spreads are treated as fixed
  // effects.
  const isRandom = given.spreads.some(({ factor }) => factor !== undefined);
  const { design, untold } = withoutUntold(given);
  const fit = isRandom
    ? design.family === 'gaussian'
      ? mixedFit(design)
      : refuseRandom()
    : design.family === 'gaussian'
      ? leastSquares(design)
      : likelihoodFit(spec, design);
  // The untold terms join after the fit, so they don't alter its method text, which likelihoodFit
  // builds from its own first failure.
  return { ...fit, failures: [...fit.failures, ...untold] };
}

/** The terms of a fit in their places, then the rest; what has no estimate of its own adds nothing. */
export function termsInPlace({ terms }: Design, fit: ClassicalFitRecord): ClassicalTerm[] {
  // Keeps one entry per design term, in the design's order, so that terms and estimates can be
  // paired by index. A dropped term can count as 0 because the terms that were kept already carry
  // its share.
  const own = terms.map(({ id }) => fit.terms.find((term) => term.id === id) ?? { id, estimate: 0 });
  return [...own, ...fit.terms.filter(({ id }) => !terms.some((term) => term.id === id))];
}

/** The design without fixed terms that say nothing beside those before them, and why each has no estimate. */
function withoutUntold(design: Design): { design: Design; untold: string[] } {
  const random = new Set(design.spreads.flatMap(({ factor, id }) => (factor === undefined ? [] : [id])));
  const isFixed = ({ spread }: Term) => !spread || !random.has(spread);
  // Only fixed terms are compared. The levels of a random factor may add up to the intercept
  // without harm, as the ridge in mixedFit keeps the matrix invertible.
  const told = new Set(independentTerms(design.terms.filter(isFixed)).terms);
  const left = design.terms.filter((term) => isFixed(term) && !told.has(term));
  if (!left.length) return { design, untold: [] };
  // The values tell the two reasons apart: a column of 4, 4, 4 is a multiple of the intercept,
  // while one that varies has to be a combination of earlier terms.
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
 * The return type never lets this stand as a branch in classicalRegression without widening the
 * type of the fit.
 */
function refuseRandom(): never {
  throw new Refusal(
    'This engine has no classical estimate for random effects on an outcome that is not numeric.',
  );
}

function leastSquares(design: Design): ClassicalFitRecord {
  const { terms, outcome, rows } = design;
  const size = terms.length;
  // The residual variance is divided by this, so 0 is refused: 5 rows with 5 coefficients leave 0,
  // while 6 rows leave 1.
  const freedom = rows.length - size;
  if (freedom < 1) throw new Refusal('Least squares needs more rows than coefficients.');
  const { estimates, unscaled } = solveSquares(terms, outcome);
  const squares = outcome.reduce((sum, y, row) => sum + (y - predicted(terms, estimates, row)) ** 2, 0);
  const variance = squares / freedom;
  const n = rows.length;
  const { average } = design;
  const total = outcome.reduce((sum, y) => sum + (y - average) ** 2, 0);
  // The Gaussian log-likelihood at its highest place, where the variance is squares / n and not
  // squares / freedom. With that variance the squared residuals contribute n / 2, which is the + 1
  // in the brackets.
  const logLik = -0.5 * n * (Math.log((2 * Math.PI * squares) / n) + 1);
  const fit = onBothScales(
    design,
    estimates,
    unscaled.map((each) => each * variance),
    {
      quantile: studentQuantile(freedom, 0.975),
      method: 't',
    },
  );
  // sigma counts as a parameter in the AIC: 3 coefficients give 2 * 4 - 2 * logLik.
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
 * When leftOut is 0 or undefined, both fields about left out rows are absent rather than 0.
 */
function usedRows({ rows, leftOut }: Design) {
  return { nUsed: rows.length, ...(leftOut && { rowsLeftOut: leftOut, rowsLeftOutWhy: 'a blank' }) };
}

type Column = Pick<Term, 'values'>;

/**
 * Terms and estimates are paired by index, so the estimates must belong to these terms in this
 * order.
 */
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
  // Solves the normal equations. For an intercept and x = 0, 1, 2 with outcomes 1, 3, 5 the
  // products are [3, 3; 3, 5] and the right side is [9, 13], which gives the estimates 1 and 2.
  const size = terms.length;
  const products = new Float64Array(size * size);
  const right = new Float64Array(size);
  terms.forEach(({ values }, i) => {
    // The matrix is symmetric, so pairs with j <= i are summed and then mirrored. A number added
    // to the diagonal acts as a ridge that draws its estimate towards 0.
    for (let j = 0; j <= i; j++) {
      const other = terms[j].values;
      let sum = 0;
      for (let row = 0; row < values.length; row++) sum += values[row] * other[row] * (weights?.[row] ?? 1);
      products[i * size + j] = products[j * size + i] = sum + (i === j ? (added?.[i] ?? 0) : 0);
    }
    for (let row = 0; row < values.length; row++)
      right[i] += values[row] * outcome[row] * (weights?.[row] ?? 1);
  });
  // The inverse is returned without the residual variance; callers multiply by it to get the
  // covariance of the estimates.
  const unscaled = inverse(products, size);
  const estimates = right.map((_, i) =>
    right.reduce((sum, each, j) => sum + unscaled[i * size + j] * each, 0),
  );
  return { estimates, unscaled };
}

/** Levels drawn from a population: their spread makes the data most likely when the fixed effects are summed out. */
function mixedFit(design: Design): ClassicalFitRecord {
  const { terms, outcome, spreads, rows, deviation } = design;
  const size = terms.length;
  const own = spreads.filter(({ factor }) => factor !== undefined);
  // A level's ridge is the residual variance over the variance between levels: sigma 2 and tau 4
  // add 0.25. A fixed term is not found in own and gets 0, so it is not drawn in.
  const ridge = (tau: ArrayLike<number>, sigma: number) =>
    terms.map(({ spread }) => {
      const at = own.findIndex(({ id }) => id === spread);
      return at < 0 ? 0 : (sigma / tau[at]) ** 2;
    });
  // A place holds logs, sigma first and then one tau per random spread, so that the search can
  // step freely while the spreads stay positive.
  const at = (place: ArrayLike<number>) => {
    const [sigma, ...tau] = Array.from(place, Math.exp);
    const { estimates, unscaled } = solveSquares(terms, outcome, undefined, ridge(tau, sigma));
    return { sigma, tau, estimates, unscaled };
  };
  // Only fixed effects use up residual degrees of freedom: 100 rows with 2 of them and 12 levels
  // leave 98.
  const fixed = terms.filter(({ spread }) => !own.some(({ id }) => id === spread)).length;
  // Sums out all coefficients, fixed and random. For a Gaussian outcome this is exact: the joint
  // log density at its peak plus half the log determinant of the coefficients' covariance.
  // Constants are dropped, so the value serves only to compare places.
  const likelihood = (place: ArrayLike<number>) => {
    const { sigma, tau, estimates, unscaled } = at(place);
    let missed = 0;
    for (let row = 0; row < rows.length; row++)
      missed += (outcome[row] - predicted(terms, estimates, row)) ** 2;
    let penalty = 0;
    let scales = 0;
    terms.forEach(({ spread }, i) => {
      const k = own.findIndex(({ id }) => id === spread);
      if (k < 0) return;
      penalty += (estimates[i] / tau[k]) ** 2;
      scales += Math.log(tau[k]);
    });
    // The covariance is unscaled times sigma ** 2, and a factor on a matrix enters its determinant
    // once per row, hence 2 * size * log(sigma).
    const determinant = logDeterminant(unscaled, size) + 2 * size * Math.log(sigma);
    return (
      -rows.length * Math.log(sigma) - missed / (2 * sigma ** 2) - penalty / 2 - scales + determinant / 2
    );
  };
  // The callback gets many places at once, one column per coordinate, and returns one value per
  // place. NaN, as from a negative pivot in logDeterminant, can't be ranked and so becomes
  // -Infinity.
  const found = newtonMaximum(
    (places, count) =>
      Float64Array.from({ length: count }, (_, i) => {
        const value = likelihood(places.map((column) => column[i]));
        return Number.isNaN(value) ? -Infinity : value;
      }),
    new Float64Array(1 + own.length).fill(Math.log(deviation / 2)),
    new Float64Array(1 + own.length).fill(0.05),
    neverStop,
  );
  const { sigma, tau, estimates, unscaled } = at(found.place);
  const all = onBothScales(
    design,
    estimates,
    unscaled.map((each) => each * sigma ** 2),
    { quantile: Z, method: 'Wald' },
  );
  // On the log scale a tau can only approach 0, so one below a thousandth of the deviation is
  // reported as 0: with a deviation of 20, anything under 0.02.
  return {
    method: 'restricted maximum likelihood',
    failures: [],
    terms: [
      ...all.map((term, i): ClassicalTerm => {
        // A random level is drawn, not estimated, so it loses its interval and its error is given
        // as conditionalSd. The index works because all has one entry per term, in order.
        if (!own.some(({ id }) => id === terms[i].spread)) return term;
        const { id, node, estimate, se } = term;
        return { id, node, estimate, conditionalSd: se };
      }),
      ...own.map(({ id, unit }, i) => ({
        ...{ id, node: id },
        estimate: tau[i] < 1e-3 * deviation ? 0 : tau[i] / unit,
      })),
      { id: 'sigma', node: 'sigma', estimate: sigma },
    ],
    fitStats: { dfResidual: rows.length - fixed, ...usedRows(design) },
  };
}

/**
 * Sums the logs of the pivots of an elimination without row swaps, which suits a positive definite
 * matrix. [4, 2; 2, 3] has the pivots 4 and 2, so the result is log 8. It works on a copy, as the
 * matrix is still needed.
 */
function logDeterminant(matrix: Float64Array, size: number): number {
  const work = matrix.slice();
  let sum = 0;
  for (let k = 0; k < size; k++) {
    const pivot = work[k * size + k];
    sum += Math.log(pivot);
    for (let i = k + 1; i < size; i++) {
      const factor = work[i * size + k] / pivot;
      for (let j = k; j < size; j++) work[i * size + j] -= factor * work[k * size + j];
    }
  }
  return sum;
}

/** Of a log-likelihood, which is 0 when each row is certain. */
const CERTAIN = 1e-3;

function likelihoodFit(spec: GlmSpec, design: Design): ClassicalFitRecord {
  const { terms, categories, family } = design;
  const suffixes = suffixesOf(design);
  // Cut points lie between neighbouring categories and are stored behind the coefficients: 4
  // ordered categories and one equation of 3 terms give a size of 3 + 3.
  const cuts = family === 'ordinal' ? categories.length - 1 : 0;
  const rows = rowsOf(design);
  const size = suffixes.length * terms.length + cuts;
  const logLikelihood = equationsLikelihood(design, rows);
  // In the order of the coefficients, equation by equation; cut points have no prior. One that
  // isn't normal is replaced, as both searches can use only a mean and an sd.
  const priors = suffixes.flatMap((suffix) =>
    terms.map((term) => {
      const prior = coefficientPrior(spec, design, term, suffix);
      return prior.kind === 'normal' ? prior : { mean: 0, sd: 2.5 };
    }),
  );
  const search = (penalised: boolean) =>
    categories.length
      ? searchedMode(logLikelihood, cuts, penalised ? priors : [], size)
      : newtonMode(design, rows, priors, penalised);
  let found = search(false);
  // A negative diagonal gives NaN here. The test !(each < 100) catches that too, where each >= 100
  // would let it pass.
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
    // The first result is discarded, and the priors now hold the coefficients at finite values. As
    // an example of CERTAIN, 50 rows each foretold with 0.99999 sum to about -0.0005, which is
    // above -0.001.
    failures.push('the data separate the outcome, so the likelihood has no highest place');
    found = search(true);
  }
  // Deviances compare likelihoods that all lack this constant, so it cancels; logLik and the AIC
  // need it. After a penalised search, value is still the likelihood alone, without the priors.
  const constant = constantOf(design);
  const value = logLikelihood(found.place);
  const logLik = value + constant;
  const known = onBothScales(design, found.place, inverse(found.curvature, size), {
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
 * curvature is the precision at place, so its inverse is the covariance. When settled is false,
 * likelihoodFit searches again with the priors.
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
  // The prior means enter as offsets, so the finder solves for deviations from them, starting at
  // 0. A mean of 2 and a value of 3 give an offset of 6; a centre of 0.5 then means a coefficient
  // of 2.5.
  const offsets = rows.map((row) => row.terms.reduce((sum, term, k) => sum + row.values[k] * means[term], 0));
  const units = new Array<number>(size).fill(1);
  const precision = priors.map(({ sd }) => (penalised ? 1 / sd ** 2 : 0));
  const { centre, lower } = modeFinder(design, rows, offsets, units)(new Float64Array(size), precision);
  // Multiplies the triangular factor by its transpose; k stops at the smaller index, beyond which
  // one of the two entries is above the diagonal.
  const curvature = new Float64Array(size * size);
  for (let i = 0; i < size; i++)
    for (let j = 0; j < size; j++)
      for (let k = 0; k <= Math.min(i, j); k++)
        curvature[i * size + j] += lower[i * size + k] * lower[j * size + k];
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
  // Three cuts start at -1, 0 and 1, centred on 0, behind coefficients that start at 0.
  for (let k = 0; k < cuts; k++) start[size - cuts + k] = k - (cuts - 1) / 2;
  return newtonMaximum(
    (places, count) => {
      // One buffer serves all places of a call, so logLikelihood may read it but must not keep it.
      const values = new Float64Array(size);
      return Float64Array.from({ length: count }, (_, i) => {
        for (let k = 0; k < size; k++) values[k] = places[k][i];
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
  const predictors = new Float64Array(equations);
  return (values: Float64Array) => {
    // A view of the cut points, empty when there are none. Before it, coefficient term of equation
    // k sits at k * terms.length + term.
    const ends = values.subarray(equations * terms.length);
    let sum = 0;
    for (const row of rows) {
      for (let k = 0; k < equations; k++) {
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
  return family === 'binomial'
    ? outcome.reduce((sum, count, i) => sum + logChoose(trials[i], count), 0)
    : countTerm(design);
}

/** The likelihood if every row were met exactly. */
function saturatedLikelihood({ family, outcome, trials, offset }: Design): number | undefined {
  // Zero is handled apart, since 0 * Math.log(0) is NaN while the limit wanted here is 0.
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
  // A row with a single class that is met exactly has probability 1, whose log is 0.
  return 0;
}

function interceptOnly({ family, outcome, trials, offset, categories }: Design): number | undefined {
  const total = outcome.reduce((sum, each) => sum + each, 0);
  const share = (part: number, whole: number) => (part ? part * Math.log(part / whole) : 0);
  if (family === 'poisson') {
    // The best common rate is total / exposure: counts 2 and 4 with offsets 0 give 6 / 2 = 3.
    // Count times offset is left out here as in saturatedLikelihood, so their difference is right.
    const exposure = offset.reduce((sum, each) => sum + Math.exp(each), 0);
    return total ? total * Math.log(total / exposure) - total : 0;
  }
  // The best intercepts reproduce the observed shares: 6 and 4 of 10 rows give 6 * log 0.6 + 4 *
  // log 0.4, about -6.73.
  if (categories.length)
    return categories.reduce(
      (sum, _, k) => sum + share(outcome.filter((each) => each === k).length, outcome.length),
      0,
    );
  const all = trials.reduce((sum, each) => sum + each, 0);
  return share(total, all) + share(all - total, all);
}

/** Turns standardised coefficients into those of the data's own units, errors included. */
function onBothScales(
  design: Design,
  estimates: ArrayLike<number>,
  covariance: Float64Array,
  { quantile, method }: { quantile: number; method: string },
): ClassicalTerm[] {
  const { terms } = design;
  const size = estimates.length;
  const suffixes = suffixesOf(design);
  const ids = [
    ...suffixes.flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`)),
    ...Array.from({ length: size - suffixes.length * terms.length }, (_, k) => `cut_${k + 1}`),
  ];
  // row holds the weights of the solved estimates in one reported figure. Covariances between them
  // count too, so errors can't be converted one by one.
  const figures = (row: Float64Array) => {
    let estimate = 0;
    let variance = 0;
    for (let i = 0; i < size; i++) {
      if (!row[i]) continue;
      estimate += row[i] * estimates[i];
      for (let j = 0; j < size; j++) variance += row[i] * covariance[i * size + j] * row[j];
    }
    const se = Math.sqrt(variance);
    return { estimate, se, ci95: [estimate - quantile * se, estimate + quantile * se] as [number, number] };
  };
  const hasScales = terms.some(({ kind }) => kind === 'slope');
  return ids.map((id, i): ClassicalTerm => {
    const [raw, standardised] = (['raw', 'standardised'] as const).map((scale) =>
      figures(turnedTo(design, ['solved', scale], i, size)),
    );
    // Past the coefficients come the cut points, which have no term and so no kind; with a slope
    // in the design they are shown on both scales.
    const { kind, slopeOf } = (i < suffixes.length * terms.length && terms[i % terms.length]) || {};
    const isSame = !hasScales || (kind === 'level' && slopeOf === undefined);
    return { id, node: id, ...raw, ciMethod: method, ...(!isSame && { scale: 'raw', standardised }) };
  });
}
