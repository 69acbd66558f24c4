/*
 * Fits every series on a constant, the last values of all series and the regressors, one
 * regression per series, and turns the fits into estimates, a joint likelihood, fitted courses and
 * forecasts. All regressions share the same rows and term order, so their residuals can be paired
 * into one noise covariance. That covariance and the coefficients go on to `continued`, which
 * extends the series past their end and works out how forecast errors grow. With several series,
 * regressions are run again without one series' lags to test whether that series helps.
 */
import type { GlmSpec, SeriesSpec } from '../../../common/document/learningTypes';
import { regularizedBetaI } from '../../../common/laws/incompleteFunctions';
import { logDeterminantOf, lowerOf } from '../multivariate/wishart';
import { classicalRegression, termsInPlace } from '../regression/classicalRegression';
import { designOf } from '../regression/regressionDesign';
import type { SeriesData } from './seriesData';
import type { EstimatedParameter, ForecastPlace, SeriesEstimate } from './seriesEstimate';
import type { SeriesModel } from './seriesModel';

/** Series that follow from their last values: one regression for each, by least squares. */
export function leastSquaresSeries(spec: SeriesSpec, data: SeriesData, model: SeriesModel): SeriesEstimate {
  const order = Math.max(1, Math.round(spec.order ?? 1));
  const { values, names, covariates, regressors } = data;
  const count = values.length;
  const total = values[0].length;
  // Lag first, then series: two series of order 2 give (1,0), (1,1), (2,0), (2,1). `continued`
  // finds a coefficient at 1 + (lag - 1) * count + j, so the two must change together.
  const lags = Array.from({ length: order }, (_, lag) =>
    names.map((_name, j) => ({ lag: lag + 1, j })),
  ).flat();
  // A row counts only if it and its lags are present in every series: with order 2, a gap at row 5
  // also drops rows 6 and 7. One shared list keeps the residuals of different series aligned.
  const rows = Array.from({ length: total - order }, (_, i) => i + order).filter((row) =>
    [0, ...lags.map(({ lag }) => lag)].every((lag) =>
      values.every((column) => !Number.isNaN(column[row - lag])),
    ),
  );
  const regression = (i: number, used = lags) => {
    const own: GlmSpec = {
      family: 'gaussian',
      outcome: '',
      standardise: false,
      covariates: [...used.map(({ lag, j }) => `${j} ${lag}`), ...covariates],
      rows: rows.map((row) => ({
        y: values[i][row],
        x: [...used.map(({ lag, j }) => values[j][row - lag]), ...regressors[row]],
      })),
    };
    const design = designOf(own);
    const fit = classicalRegression(own, design);
    const { fitStats } = fit;
    const freedom = Number(fitStats!.dfResidual);
    return { terms: termsInPlace(design, fit), squares: Number(fitStats!.deviance), freedom };
  };
  const found = names.map((_, i) => regression(i));
  const [{ freedom }] = found;
  // Without the last term, a list holds the constant, then the lags, then the regressors, which is
  // how `expected` unpacks it.
  const coefficients = found.map(({ terms }) => terms.slice(0, -1).map(({ estimate }) => estimate));

  const expected = (past: readonly ArrayLike<number>[], row: number, i: number) => {
    const [constant, ...factors] = coefficients[i];
    const sum = lags.reduce((all, { lag, j }, k) => all + factors[k] * past[j][row - lag], constant);
    return regressors[row].reduce((all, x, k) => all + factors[lags.length + k] * x, sum);
  };
  const missed = names.map((_, i) => rows.map((row) => values[i][row] - expected(values, row, i)));
  // `row` is a position in `rows` here, not a row of the series. Dividing by the freedom makes up
  // for the fitted terms; the likelihood scales this back to the row count.
  const noise = (i: number, j: number) =>
    missed[i].reduce((sum, each, row) => sum + each * missed[j][row], 0) / freedom;
  const covariance = names.map((_, i) => names.map((__, j) => noise(i, j)));

  const law = (i: number, term: number, parameter: { id: string; name: string }): EstimatedParameter => {
    const { estimate, se } = found[i].terms[term];
    return { id: parameter.id, name: parameter.name, estimate, se, freedom };
  };
  const shown = [...model.parameters, ...model.closed];
  const spreads = names.map((_, i) => Math.sqrt(covariance[i][i]));
  return {
    method: 'least squares, given the first values',
    failures: [],
    parameters:
      count === 1
        ? inOrder(shown).map((parameter, k) =>
            k <= lags.length + covariates.length
              ? law(0, k, parameter)
              : { id: parameter.id, name: parameter.name, estimate: spreads[0] },
          )
        : shown.map((parameter, k): EstimatedParameter => {
            // Constants come first, then lag effects series by series, spreads and correlations.
            // For two series of order 1, k = 4 gives at = 2, which is term 1 of the second
            // regression; k = 6 and 7 are spreads, and k = 8 is the pair [0, 1].
            if (k < count) return law(k, 0, parameter);
            const at = k - count;
            if (at < count * lags.length)
              return law(Math.floor(at / lags.length), 1 + (at % lags.length), parameter);
            const { id, name } = parameter;
            const rest = at - count * lags.length;
            if (rest < count) return { id, name, estimate: spreads[rest] };
            const pairs = names.flatMap((_, j) => names.slice(0, j).map((__, i) => [i, j]));
            const [i, j] = pairs[rest - count];
            return { id, name, estimate: covariance[i][j] / spreads[i] / spreads[j] };
          }),
    logLik: jointLikelihood(
      covariance.flat().map((each) => (each * freedom) / rows.length),
      rows.length,
      count,
    ),
    n: rows.length,
    free: count * coefficients[0].length + (count * (count + 1)) / 2,
    ahead: names.map((_, i) => {
      const course = { mean: new Float64Array(total).fill(Number.NaN), variance: new Float64Array(total) };
      for (let row = order; row < total; row++) course.mean[row] = expected(values, row, i);
      course.variance.fill(covariance[i][i]);
      return course;
    }),
    ...continued(data, order, { expected, coefficients, covariance }),
    ...(count > 1 && {
      granger: names.flatMap((to, i) =>
        names.flatMap((from, j) => {
          if (i === j) return [];
          const without = regression(
            i,
            lags.filter((lag) => lag.j !== j),
          );
          // An F ratio: the squares lost without the `order` lags of one series, per lag, over the
          // full fit's noise variance. The p-value is its upper tail; at ratio 0 the last argument
          // is 1 and so is p.
          const ratio = (without.squares - found[i].squares) / order / (found[i].squares / freedom);
          return [
            { from, to, p: regularizedBetaI(freedom / 2, order / 2, freedom / (freedom + order * ratio)) },
          ];
        }),
      ),
    }),
  };
}

/** The constant, what the past does, what regressors do, and the noise last. */
function inOrder<Parameter extends { id: string }>(parameters: Parameter[]): Parameter[] {
  // The caller reads term k for parameter k, so these places must match the regression's term
  // order. The sort is stable, which keeps the phis in their given order.
  const place = ({ id }: Parameter) => (id === 'c' ? 0 : id.startsWith('phi') ? 1 : id === 'sigma' ? 3 : 2);
  return [...parameters].sort((a, b) => place(a) - place(b));
}

/**
 * Needs the covariance with the row count as divisor. Only then do the squared, scaled residuals
 * add up to rows * count, which is the + 1 for each series.
 */
function jointLikelihood(covariance: number[], rows: number, count: number): number {
  const determinant = logDeterminantOf(lowerOf(Float64Array.from(covariance), count), count);
  return -0.5 * rows * (count * (Math.log(2 * Math.PI) + 1) + determinant);
}

interface Fitted {
  expected(past: readonly ArrayLike<number>[], row: number, series: number): number;
  coefficients: number[][];
  covariance: number[][];
}

/** The forecasts' laws: each step adds what its own noise, and those before it, have come to by then. */
function continued(
  { values, horizon }: SeriesData,
  order: number,
  fit: Fitted,
): Pick<SeriesEstimate, 'later' | 'together'> {
  const { expected, coefficients, covariance } = fit;
  const count = values.length;
  const total = values[0].length;
  const past = values.map((column) => {
    const known = new Float64Array(total + horizon).fill(Number.NaN);
    known.set(column);
    const mean = column.reduce((sum, value) => sum + (value || 0), 0) / total;
    for (let row = 0; row < order; row++) if (Number.isNaN(known[row])) known[row] = mean;
    return known;
  });
  // Goes row by row because gaps and forecasts read values filled just before. Rows below `order`
  // have too little past for `expected`, so they are filled beforehand, and the regressors must
  // reach `horizon` rows past the series.
  for (let row = order; row < total + horizon; row++)
    past.forEach((column, i) => {
      if (Number.isNaN(column[row])) column[row] = expected(past, row, i);
    });
  const laws = past.map((column) => ({ mean: column.subarray(total), variance: new Float64Array(horizon) }));
  /** What a noise has come to after so many steps, by series. */
  const grown: number[][][] = [];
  // Step 0 is the noise itself; later steps pass it on through the lags. One series with
  // coefficient 0.5 gives 1, 0.5, 0.25, so with noise variance 1 the second forecast has variance
  // 1 + 0.25 = 1.25.
  for (let step = 0; step < horizon; step++) {
    grown.push(
      laws.map((_, i) =>
        laws.map((__, from) => {
          if (!step) return Number(i === from);
          let sum = 0;
          for (let lag = 1; lag <= Math.min(order, step); lag++)
            for (let j = 0; j < count; j++)
              sum += coefficients[i][1 + (lag - 1) * count + j] * grown[step - lag][j][from];
          return sum;
        }),
      ),
    );
  }
  // Covariance of two forecasts, summed over the noises both contain. `a` must not lie later than
  // `b`, or `grown` would be read at a negative index.
  const together = (a: ForecastPlace, b: ForecastPlace) => {
    let sum = 0;
    for (let step = 1; step <= a.step; step++) {
      const [first, second] = [grown[a.step - step][a.k], grown[b.step - step][b.k]];
      first.forEach((one, k) => {
        second.forEach((other, m) => {
          sum += one * other * covariance[k][m];
        });
      });
    }
    return sum;
  };
  laws.forEach(({ variance }, k) => {
    for (let i = 0; i < horizon; i++) variance[i] = together({ step: i + 1, k }, { step: i + 1, k });
  });
  return { later: laws, together };
}
