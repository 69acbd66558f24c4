/*
 * Fits a vector autoregression to several series at once and draws its coefficients, noise and
 * forecasts directly. The complete rows of standardised values are summed into cross products,
 * which together with the prior give the law of the coefficients and the noise, and the log
 * evidence; this happens once, when the model is made. Each draw then takes a noise covariance,
 * coefficients given that noise, and a path of forecasts that starts from the last values, where
 * `lastValues` fills gaps through a Kalman filter. Results return to the units of the series at
 * the end.
 */
import { inverse } from '../../numeric/optimise';
import type { RandomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import { drawCovarianceRoot, logDeterminantOf, logGammaOf, lowerOf } from '../multivariate/wishart';
import { drawNormal, filter, type LinearSeries } from './kalman';
import { placed, type SeriesMaker, type SeriesParameter, short } from './seriesModel';

/**
 * Several series, each following from the last values of all: a vector autoregression in closed form, by a matrix-normal
 * and inverse Wishart prior.
 */
export const vectorAutoregressive: SeriesMaker = (spec, data) => {
  const order = Math.max(1, Math.min(3, Math.round(spec.order ?? 1)));
  const { values, names, ids, horizon } = data;
  const count = values.length;
  const known = values.map((column) => column.filter((value) => !Number.isNaN(value)));
  // A series without a known value gets a mean of NaN, leaves no complete row and so ends in the
  // refusal below.
  const means = known.map((column) => column.reduce((sum, each) => sum + each, 0) / column.length);
  const deviations = known.map(
    (column, i) =>
      Math.sqrt(column.reduce((sum, each) => sum + (each - means[i]) ** 2, 0) / column.length) || 1,
  );
  // Standardised, so that one prior suits all.
  const scaled = values.map((column, i) => column.map((value) => (value - means[i]) / deviations[i]));
  const size = 1 + count * order;
  const total = values[0].length;
  const rows: { x: number[]; y: number[] }[] = [];
  // What nothing is left to follow from counts as values around the mean: models that need more of them compare.
  let beginning = 0;
  // Adds the log density of a row's known values under a standard normal law. Each known value
  // enters the evidence once, either here or as part of a complete row, so models of different
  // orders are compared on the same values.
  const begin = (row: number) => {
    for (const column of scaled)
      if (!Number.isNaN(column[row])) beginning -= 0.5 * (Math.log(2 * Math.PI) + column[row] ** 2);
  };
  for (let row = 0; row < order; row++) begin(row);
  for (let row = order; row < total; row++) {
    const x = [1];
    // Lag by lag, and series by series within a lag; the coefficients, `lags` and the forecasts
    // rely on this order. With 2 series, x[3] is the first series two steps back.
    for (let lag = 1; lag <= order; lag++) for (let k = 0; k < count; k++) x.push(scaled[k][row - lag]);
    const y = scaled.map((column) => column[row]);
    if ([...x, ...y].some(Number.isNaN)) begin(row);
    else rows.push({ x, y });
  }
  if (rows.length < size + count)
    throw new Refusal('There are too few complete rows for so many series and lags.');

  const precision = new Float64Array(size * size);
  // The constant and the shares of past values lie around 0 by a few units of the noise.
  for (let i = 0; i < size; i++) precision[i * size + i] = 1 / 25;
  const priorDeterminant = size * Math.log(1 / 25);
  const products = new Float64Array(size * count);
  const squares = new Float64Array(count * count);
  for (const { x, y } of rows) {
    for (let i = 0; i < size; i++) {
      for (let j = 0; j < size; j++) precision[i * size + j] += x[i] * x[j];
      for (let k = 0; k < count; k++) products[i * count + k] += x[i] * y[k];
    }
    for (let i = 0; i < count; i++) for (let j = 0; j < count; j++) squares[i * count + j] += y[i] * y[j];
  }
  const covariance = inverse(precision, size);
  // The mean of the coefficients: this covariance times the products of x and y. The prior part of
  // the precision pulls it towards 0.
  const centre = new Float64Array(size * count);
  for (let i = 0; i < size; i++)
    for (let k = 0; k < count; k++)
      for (let j = 0; j < size; j++)
        centre[i * count + k] += covariance[i * size + j] * products[j * count + k];
  const prior = new Float64Array(count * count);
  for (let k = 0; k < count; k++) prior[k * count + k] = 1;
  const scale = squares.map((each, at) => {
    const [i, j] = [Math.floor(at / count), at % count];
    let explained = 0;
    for (let k = 0; k < size; k++) explained += centre[k * count + i] * products[k * count + j];
    return each + prior[at] - explained;
  });
  // Degrees of freedom without and with the data: 2 series and 50 complete rows give 4 and 54.
  // With count + 2, the prior mean of the noise covariance is the identity, which suits
  // standardised values.
  const [before, after] = [count + 2, count + 2 + rows.length];
  const lower = lowerOf(scale, count);
  const lowerCovariance = lowerOf(covariance, size);
  // The log determinant of the covariance is minus that of the precision, so it is added. The
  // prior's scale is the identity, whose log determinant of 0 drops out. The last term undoes the
  // standardising: 50 values with a deviation of 10 take off 50 · ln 10, about 115.1.
  const logEvidence =
    beginning +
    (-rows.length * count * Math.log(Math.PI)) / 2 +
    (count / 2) * (priorDeterminant + logDeterminantOf(lowerCovariance, size)) +
    logGammaOf(count, after / 2) -
    logGammaOf(count, before / 2) -
    (after / 2) * logDeterminantOf(lower, count) -
    deviations.reduce((sum, each, i) => sum + known[i].length * Math.log(each), 0);

  const parameter = (
    id: string,
    name: string,
    law: string,
    support: SeriesParameter['support'] = 'real',
  ) => ({
    id,
    name,
    law,
    support,
  });
  const lags = Array.from({ length: order }, (_, lag) =>
    names.map((_name, j) => ({ lag: lag + 1, j })),
  ).flat();
  // The `closed` values of a draw must come in this same order. The correlations of three series
  // run (0, 1), (0, 2), (1, 2).
  const closed: SeriesParameter[] = [
    ...names.map((name, i) =>
      parameter(
        `c_${ids[i]}`,
        `Constant of ${name}`,
        `Normal(${placed(means[i], deviations[i])}, ${short(25 * deviations[i] ** 2)})`,
      ),
    ),
    ...names.flatMap((name, i) =>
      lags.map(({ lag, j }) =>
        parameter(
          `a_${ids[i]}_${ids[j]}_${lag}`,
          `${name} by ${names[j]}, ${lag === 1 ? 'a step' : `${lag} steps`} before`,
          `Normal(0, ${short(25 * (deviations[i] / deviations[j]) ** 2)})`,
        ),
      ),
    ),
    ...names.map((name, i) =>
      parameter(`sd_${ids[i]}`, `Noise of ${name}`, `Uniform(0.0, ${short(5 * deviations[i])})`, 'positive'),
    ),
    ...names.flatMap((name, j) =>
      names
        .slice(0, j)
        .map((other, i) =>
          parameter(
            `cor_${ids[i]}_${ids[j]}`,
            `Correlation of the noise of ${other} and ${name}`,
            'Uniform(-1.0, 1.0)',
          ),
        ),
    ),
  ];
  return {
    parameters: [],
    closed,
    work: 1,
    // The coefficients and the noise are already integrated out, so this is the same for any
    // `own`.
    logLikelihood: () => logEvidence,
    draw(_own, random) {
      const root = drawCovarianceRoot(lower, count, after, random);
      // B = centre + L·Z·Rᵀ, the rows' covariance that of the coefficients and the columns' that of the noise.
      const normal = new Float64Array(size * count).map(() => random.normal());
      const coefficients = centre.slice();
      // `turned` is row i of L·Z, which the root then mixes across the series. The root has to be
      // drawn first, as the spread of the coefficients depends on the noise.
      for (let i = 0; i < size; i++) {
        const turned = new Float64Array(count);
        for (let j = 0; j <= i; j++)
          for (let k = 0; k < count; k++) turned[k] += lowerCovariance[i * size + j] * normal[j * count + k];
        for (let k = 0; k < count; k++)
          for (let m = 0; m < count; m++) coefficients[i * count + k] += root[k * count + m] * turned[m];
      }
      const noise = (i: number, j: number) => {
        let sum = 0;
        for (let m = 0; m < count; m++) sum += root[i * count + m] * root[j * count + m];
        return sum;
      };
      const past = lastValues(scaled, order, coefficients, noise, random);
      const forecasts = names.map(() => new Float64Array(horizon));
      for (let step = 0; step < horizon; step++) {
        const x = [1];
        for (let lag = 1; lag <= order; lag++)
          for (let k = 0; k < count; k++) x.push(past[k][past[k].length - lag]);
        const shock = names.map(() => random.normal());
        const next = names.map((_, k) => {
          let value = 0;
          for (let i = 0; i < size; i++) value += x[i] * coefficients[i * count + k];
          for (let m = 0; m < count; m++) value += root[k * count + m] * shock[m];
          return value;
        });
        next.forEach((value, k) => {
          past[k].push(value);
          forecasts[k][step] = means[k] + deviations[k] * value;
        });
      }
      // A standardised share of 0.4 with deviations 10 and 2 becomes 0.4 · 10 / 2 = 2. Row `at` 0
      // is the constant, so lag k is read at k + 1.
      const share = (i: number, at: number, j: number) =>
        (coefficients[at * count + i] * deviations[i]) / deviations[j];
      // For one series with mean 100, deviation 10, a standardised constant of 0.1 and a share of
      // 0.5, this is 100 + 1 - 50 = 51.
      const constants = names.map((_, i) => {
        const shift = lags.reduce((sum, { j }, k) => sum + share(i, k + 1, j) * means[j], 0);
        return means[i] + deviations[i] * coefficients[i] - shift;
      });
      return {
        closed: [
          ...constants,
          ...names.flatMap((_, i) => lags.map(({ j }, k) => share(i, k + 1, j))),
          ...names.map((_, i) => deviations[i] * Math.sqrt(noise(i, i))),
          ...names.flatMap((_, j) =>
            names.slice(0, j).map((__, i) => noise(i, j) / Math.sqrt(noise(i, i) * noise(j, j))),
          ),
        ],
        forecasts,
      };
    },
  };
};

/** The last values of all series, the newest at the end; those that are missing are drawn from what is known. */
function lastValues(
  series: Float64Array[],
  order: number,
  coefficients: Float64Array,
  noise: (i: number, j: number) => number,
  random: RandomStream,
): number[][] {
  const count = series.length;
  const isWhole = (row: number) => !series.some((column) => Number.isNaN(column[row]));
  let end = series[0].length;
  // Walks back until the `order` rows before `end` are complete. With 10 rows, order 2 and a gap
  // in the last row only, `end` stops at 9: rows 7 and 8 start the state, and row 9 is left to the
  // filter.
  while (!Array.from({ length: order }, (_, lag) => end - 1 - lag).every(isWhole)) end--;
  if (end === series[0].length) return series.map((column) => Array.from(column.slice(-order)));

  // The state: the values of the last steps, the newest first, and 1 for the constant.
  const size = count * order + 1;
  // The coefficients begin with the constant while the state ends with it, so the columns are
  // turned by one: 4, 0, 1, 2, 3 for a size of 5.
  const every = Array.from({ length: size }, (_, i) => (i + size - 1) % size);
  const shocks = new Float64Array(size * size);
  for (let i = 0; i < count; i++) for (let j = 0; j < count; j++) shocks[i * size + j] = noise(i, j);
  const model: LinearSeries = {
    size,
    mean: Float64Array.from({ length: size }, (_, i) =>
      i < size - 1 ? series[i % count][end - 1 - Math.floor(i / count)] : 1,
    ),
    variance: new Float64Array(size),
    transition: Array.from({ length: size }, (_, i) => {
      if (i < count) return { columns: every, factors: every.map((_each, k) => coefficients[k * count + i]) };
      return { columns: [i < size - 1 ? i - count : i], factors: [1] };
    }),
    noise: shocks,
    window: (_row, k) => Float64Array.from({ length: size }, (_, i) => Number(i === k)),
    error: new Float64Array(count),
  };
  // The first row is the starting state itself, known with a variance of 0, so nothing is seen
  // there; seeing it again would divide by a spread of 0. In later rows, the known values of some
  // series still tell of the missing ones beside them.
  const later = series.map((column) => Float64Array.of(Number.NaN, ...column.subarray(end)));
  const { mean, covariance } = filter(model, later);
  const state = drawNormal(mean, covariance, random);
  return series.map((_, k) =>
    Array.from({ length: order }, (__, row) => state[(order - 1 - row) * count + k]),
  );
}
