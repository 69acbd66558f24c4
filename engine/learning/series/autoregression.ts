/*
 * Turns a specification and the data of a series into a SeriesModel whose values lean on earlier
 * values, on constants and on noise. A maker settles the orders and the laws. A plain
 * autoregression without gaps then becomes a regression whose coefficients are the state; gaps,
 * moving averages and differences need a state that carries the last values themselves. Both ways
 * end in a LinearSeries, so that the filter sums out what is listed as closed, and a draw starts
 * from where the filter ends. Windows are reused buffers and one transition row changes on the
 * way, so rows have to be taken in order.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { keptFor } from '../../../common/lists/keptFor';
import { deviationOf, meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import { freely } from './ahead';
import { drawnOn } from './heldCourse';
import { drawNormal, filter, type LinearSeries } from './kalman';
import { meanConstant, regressorConstants } from './linearModels';
import { ofAverageRow, type SeriesData } from './seriesData';
import {
  placed,
  type SeriesMaker,
  type SeriesModel,
  type SeriesParameter,
  short,
  spread,
} from './seriesModel';
import { aheadOf } from './smoother';

/** What each value is, given the parameters: a sum of those before it, of constants, and of noise that fades by and by. */
interface Sum {
  /** Factors of the values before, the last one first. */
  steps: number[];
  constants: { mean: number; sd: number }[];
  noise: { phi: number[]; theta: number[]; sigma: number };
}

/**
 * The closed parameters, the constants of the sum and the factors of a row have to agree in order
 * and number, since they are matched by position alone. The sum receives its numbers in the order
 * of the parameters.
 */
interface Leaning {
  parameters: SeriesParameter[];
  /** Of the constants. */
  closed: SeriesParameter[];
  /** Values that nothing leads to: as many as a later one looks back. */
  first: number;
  sum(own: ArrayLike<number>): Sum;
  /** What the constants are multiplied by in each row. */
  factors(row: number): number[];
}

/** A series that leans on its own past. Its state holds the last values, so that missing ones are summed out too. */
function leaning(data: SeriesData, { parameters, closed, first, sum, factors }: Leaning): SeriesModel {
  const { values, horizon, mean, deviation } = data;
  const rows = values[0].length;
  const added = Array.from({ length: rows + horizon }, (_, row) => (row < first ? [] : factors(row)));
  const linear = (own: ArrayLike<number>): LinearSeries => {
    const { steps, constants, noise } = sum(own);
    const { phi, theta, sigma } = noise;
    const hidden = Math.max(phi.length, theta.length + 1);
    // The state holds three blocks in this order: the fading noise, the last values with the
    // newest first, and the constants. The indices below rest on this order.
    const size = hidden + first + constants.length;
    const shape = Float64Array.from({ length: hidden }, (_, i) => (i ? (theta[i - 1] ?? 0) : 1));
    const shakes = new Float64Array(size * size);
    for (let i = 0; i < hidden; i++)
      for (let j = 0; j < hidden; j++) shakes[i * size + j] = shape[i] * shape[j] * sigma ** 2;
    // The first values stand in the state from the start, and take turns.
    const turning = new Float64Array(size);
    // With two first values A and B in the slots, row 0 reads B from the last slot. Moving on puts
    // B in front and A last, so row 1 reads A. One more move gives A, B: the value of row 1 before
    // that of row 0, as the steps expect.
    turning[hidden + first - 1] = 1;
    const seen = new Float64Array(size);
    seen[0] = 1;
    seen.set(steps, hidden);
    // The same array comes back for all rows from the first led one on, so its content holds until
    // the next call.
    const window = (row: number) => {
      if (row < first) return turning;
      seen.set(added[row], hidden + first);
      return seen;
    };
    // Without covariates the weights stay the same from row to row, so this copy serves all later
    // moves.
    const told = withoutZeros(window(first));
    // Constants stay as they are, and values move one slot back. A noise cell takes its share of
    // the first cell plus the next cell, so that the first cell alone is the whole noise of a row.
    // The entry of the newest value is replaced in move.
    const transition = Array.from({ length: size }, (_, i): LinearSeries['transition'][number] => {
      if (i >= hidden + first) return { columns: [i], factors: [1] };
      if (i >= hidden) return { columns: [i - 1], factors: [1] };
      return i + 1 < hidden
        ? { columns: [0, i + 1], factors: [phi[i] ?? 0, 1] }
        : { columns: [0], factors: [phi[i] ?? 0] };
    });
    const start = [...new Array(first).fill({ mean, sd: deviation }), ...constants] as Sum['constants'];
    // The noise cells have variance 0 here because their joint covariance is given apart. The
    // error is 0 since a value is exactly what its window makes of the state: all noise is already
    // in there.
    return {
      size,
      mean: Float64Array.from([...new Array<number>(hidden).fill(0), ...start.map((each) => each.mean)]),
      variance: Float64Array.from([...new Array<number>(hidden).fill(0), ...start.map(({ sd }) => sd ** 2)]),
      joint: { size: hidden, covariance: stationaryCovariance(phi, theta, sigma, hidden) },
      transition,
      noise: shakes,
      ...(first && {
        move(row: number) {
          // The last value joins those before it.
          const changes = row <= first || data.covariates.length;
          transition[hidden] = changes ? withoutZeros(window(row - 1)) : told;
        },
      }),
      window,
      error: [0],
    };
  };
  // Only the size is read here. It depends on the number of parameters and not on their values, so
  // any valid ones do.
  const { size } = linear(parameters.map(() => 0.5));
  const end = keptFor((own: Float64Array) => filter(linear(own), values));
  return {
    parameters,
    closed,
    work: rows * size * (size + 10) * 2,
    linear,
    logLikelihood: (own) => filter(linear(own), values).logLikelihood,
    draw(own, random, ahead) {
      const { state, forecasts } = drawnOn(linear(own), values[0], horizon, random, {
        ahead,
        end: end(own),
      });
      // The constants stand at the end of the state and never change on the way, so the tail of
      // the drawn state is their draw.
      return { closed: state.subarray(state.length - closed.length), forecasts };
    },
  };
}

/** Only what is not 0. */
function withoutZeros(factors: Float64Array): LinearSeries['transition'][number] {
  const columns = [...factors.keys()].filter((i) => factors[i]);
  return { columns, factors: columns.map((i) => factors[i]) };
}

/** Each value follows from the last few. */
export const autoregressive: SeriesMaker = (spec, data) => {
  const order = Math.max(1, Math.round(spec.order ?? 1));
  const { deviation, mean, values } = data;
  if (values[0].length < order + 3)
    throw new Refusal(`A series of order ${order} needs at least ${order + 3} values.`);
  // The constant is sought around the mean with standard deviation 10 · deviation, and turned
  // afterwards. The law shown is for the turned one: each share of variance 1 adds mean² to its
  // variance. A mean of 10, a deviation of 2 and order 1 give 400 + 100 = 500.
  const parts: Parts = {
    noise: spread('sigma', 'Noise (σ)', 5 * deviation),
    constant: {
      id: 'c',
      name: ofAverageRow('Constant (c)', data),
      support: 'real',
      law: `Normal(${placed(mean, deviation)}, ${short((10 * deviation) ** 2 + order * mean ** 2)})`,
    },
    shares: Array.from({ length: order }, (_, k) => ({
      id: `phi${k + 1}`,
      name: `Share of the value ${k ? `${k + 1} steps` : 'a step'} before (φ${k + 1})`,
      support: 'real',
      law: 'Normal(0, 1)',
    })),
    // The series keeps around its mean whatever the shares are, or a far mean would hold them back.
    constantOf: (own, shares) => own + mean * shares.reduce((rest, share) => rest - share, 1),
  };
  return values[0].some(Number.isNaN) ? withGaps(data, parts) : withoutGaps(data, parts);
};

interface Parts {
  noise: SeriesParameter;
  constant: SeriesParameter;
  shares: SeriesParameter[];
  /** The constant of the values from that of the values less their mean. */
  constantOf(own: number, shares: number[]): number;
}

/** A regression on the values before, summed out given its spread. */
function withoutGaps(data: SeriesData, { noise, constant, shares, constantOf }: Parts): SeriesModel {
  const { values, horizon, deviation, mean, regressors } = data;
  const order = shares.length;
  const around = values[0].map((value) => value - mean);
  const rows = around.length;
  const effects = regressorConstants(data);
  // Standard deviations of the constant, the shares and the effects, in the same order as the
  // window and the closed parameters.
  const spreads = [10 * deviation, ...shares.map(() => 1), ...effects.map(({ sd }) => sd)];
  const size = spreads.length;
  const seen = new Float64Array(size);
  const window = (past: ArrayLike<number>, row: number) => {
    seen[0] = 1;
    for (let k = 1; k <= order; k++) seen[k] = past[row - k];
    seen.set(regressors[row], 1 + order);
    return seen;
  };
  // The first rows have no full past: their window reads before the start and holds NaN. As
  // missing values they are left out of the filter and enter the likelihood through the sum below.
  const target = around.map((value, row) => (row < order ? Number.NaN : value));
  // The first values, which others follow from, count as values around the mean: models that need more of them compare.
  const beginning = around
    .subarray(0, order)
    .reduce(
      (sum, value) => sum - 0.5 * (Math.log(2 * Math.PI * deviation ** 2) + (value / deviation) ** 2),
      0,
    );
  const linear = (own: ArrayLike<number>): LinearSeries => ({
    size,
    mean: new Float64Array(size),
    variance: Float64Array.from(spreads, (sd) => sd ** 2),
    transition: spreads.map((_, i) => ({ columns: [i], factors: [1] })),
    noise: new Float64Array(size * size),
    window: (row) => window(around, row),
    error: [own[0] ** 2],
  });
  const end = keptFor((own: Float64Array) => filter(linear(own), [target]));
  return {
    parameters: [noise],
    closed: [constant, ...shares, ...effects],
    work: rows * size * (size + 10) * 2,
    logLikelihood: (own) => beginning + filter(linear(own), [target]).logLikelihood,
    oneStep(own, random) {
      const { mean: expected, variance } = aheadOf(linear(own), target);
      return expected.map((each, row) => mean + each + Math.sqrt(variance[row]) * random.normal());
    },
    draw(own, random, ahead = freely(random)) {
      const { mean: centre, covariance } = end(own);
      const closed = drawNormal(centre, covariance, random);
      const past = new Float64Array(rows + horizon);
      past.set(around);
      // Each forecast joins the past, so the next step follows from it, whether drawn or known in
      // advance.
      for (let row = rows; row < rows + horizon; row++) {
        const before = window(past, row);
        // The past is kept less its mean, but known values come on the full scale, so the mean is
        // added here and taken off again below. With mean 50, constant 1, share 0.5 and a last
        // value of 54, this is 50 + 1 + 0.5 · 4 = 53.
        const expected = closed.reduce((sum, each, k) => sum + each * before[k], mean);
        past[row] = ahead.normal(row - rows + 1, expected, own[0]) - mean;
      }
      // Turned only after the forecasts, which need the constant around the mean. With mean 100, a
      // share of 0.8 and 2 drawn, it becomes 2 + 100 · 0.2 = 22.
      closed[0] = constantOf(closed[0], Array.from(closed.subarray(1, 1 + order)));
      return { closed, forecasts: [past.subarray(rows).map((value) => value + mean)] };
    },
  };
}

/** Where values are missing, the shares have to be sought: only given them can the missing ones be summed out. */
function withGaps(data: SeriesData, { noise, constant, shares, constantOf }: Parts): SeriesModel {
  const effects = regressorConstants(data);
  return leaning(data, {
    parameters: [noise, ...shares.map((share) => ({ ...share, shownLaw: share.law }))],
    closed: [constant, ...effects],
    first: shares.length,
    sum([sigma, ...steps]: number[]) {
      // Values are not centred here, so the constant's expected value moves with the shares
      // instead.
      const own = { mean: constantOf(0, steps), sd: 10 * data.deviation };
      return { steps, constants: [own, ...effects], noise: { phi: [], theta: [], sigma } };
    },
    factors: (row) => [1, ...data.regressors[row]],
  });
}

/** Autoregression and moving averages of the series or of its differences. */
export const movingAverages: SeriesMaker = (spec, data) => {
  const [p, d, q] = ordersOf(spec);
  let differences = data.values[0];
  // A missing value makes the differences on both sides of it missing too.
  for (let k = 0; k < d; k++) differences = differences.slice(1).map((value, i) => value - differences[i]);
  const known = differences.filter((value) => !Number.isNaN(value));
  if (known.length < p + q + 3) throw new Refusal('The series is too short for so many parameters.');
  // Serves the scale of the laws and the regressors. The model itself runs on the undifferenced
  // data, where a gap costs one value only.
  const own: SeriesData = {
    ...data,
    values: [differences],
    mean: meanOf(known),
    deviation: deviationOf(known) || 1,
    regressors: differencedRows(data.regressors, d),
  };
  // Without differences a mean is included unless refused; with them, a drift only on request.
  const hasMean = spec.mean !== false && (d === 0 || !!spec.mean);
  const constants = [
    ...(hasMean ? [meanConstant(own, 'mu', d ? 'Drift (μ)' : ofAverageRow('Mean (μ)', data))] : []),
    ...regressorConstants(own),
  ];
  const partial = (id: string, name: string): SeriesParameter => ({
    id,
    name,
    support: 'real',
    law: 'Uniform(-1.0, 1.0)',
  });
  const coefficients = (found: ArrayLike<number>) => {
    const list = Array.from(found);
    // The recursion yields factors that are subtracted in the polynomial, while those of a moving
    // average are added, hence the minus: a single partial value of 0.5 gives θ = −0.5.
    return {
      phi: fromPartial(list.slice(0, p)),
      theta: fromPartial(list.slice(p, p + q)).map((each) => -each),
      sigma: list[p + q],
    };
  };
  return {
    ...leaning(data, {
      parameters: [
        ...Array.from({ length: p }, (_, k) => partial(`phi${k + 1}`, `Autoregression ${k + 1} (φ${k + 1})`)),
        ...Array.from({ length: q }, (_, k) =>
          partial(`theta${k + 1}`, `Moving average ${k + 1} (θ${k + 1})`),
        ),
        spread('sigma', 'Noise (σ)', 5 * own.deviation),
      ],
      closed: constants,
      first: d,
      // Undoes the differences: one adds to the last value, two go on along the last slope. After
      // 5 and 8 that is 2 · 8 − 5 = 11, plus the new second difference.
      sum: (found) => ({ steps: [[], [1], [2, -1]][d], constants, noise: coefficients(found) }),
      // The first difference belongs to row d, so the differenced rows are counted from there.
      factors: (row) => constants.map(({ factor }) => factor(row - d)),
    }),
    shown(found) {
      const { phi, theta, sigma } = coefficients(found);
      return [...phi, ...theta, sigma];
    },
  };
};

/**
 * Orders end up between 0 and 3, and differences at 2 at most, which the table of steps relies on.
 * An arima with p = 5 and d = 0 becomes 3 and 1.
 */
function ordersOf({ model, p = 0, d = 0, q = 0 }: SeriesSpec): [number, number, number] {
  const orders = [
    model === 'ma' ? 0 : p,
    model === 'arima' ? Math.max(1, d) : 0,
    model === 'ma' ? Math.max(1, q) : q,
  ];
  const [ar, differences, ma] = orders.map((each) => Math.max(0, Math.min(3, Math.round(each))));
  return [ar, Math.min(2, differences), ma];
}

function differencedRows(rows: number[][], times: number): number[][] {
  let result = rows;
  for (let k = 0; k < times; k++)
    result = result.slice(1).map((row, i) => row.map((value, column) => value - result[i][column]));
  return result;
}

/** Coefficients of a stationary series from partial ones between −1 and 1, by Durbin and Levinson's recursion. */
function fromPartial(partial: number[]): number[] {
  let found: number[] = [];
  // Partial values 0.5 and 0.4 give first [0.5], then [0.5 − 0.4 · 0.5, 0.4] = [0.3, 0.4].
  for (const each of partial)
    found = [...found.map((before, k) => before - each * found[found.length - 1 - k]), each];
  return found;
}

/** Of the state when the series has run for long: its weights on all noises before, multiplied and summed. */
function stationaryCovariance(phi: number[], theta: number[], sigma: number, size: number): Float64Array {
  // What a single noise of size 1 leaves in the state, first at once and then step by step. With φ
  // = 0.5 alone it is 1, 0.5, 0.25 and so on, whose squares sum to about 1.333.
  let state = [1, ...theta, ...new Array<number>(size).fill(0)].slice(0, size);
  const sums = new Float64Array(size * size);
  for (let lag = 0; lag < 1000; lag++) {
    let most = 0;
    for (let i = 0; i < size; i++) {
      most = Math.max(most, Math.abs(state[i]));
      for (let j = 0; j < size; j++) sums[i * size + j] += state[i] * state[j];
    }
    if (most < 1e-7) break;
    // The same step as the transition of the noise cells; the two have to stay alike.
    state = state.map((_, i) => (phi[i] ?? 0) * state[0] + (state[i + 1] ?? 0));
  }
  return sums.map((each) => each * sigma ** 2);
}
