/*
 * Builds linear state models and hands them to the Kalman filter for their likelihood and to the
 * drawing functions for states and forecasts. Levels, trends, seasons and tracked motion are
 * described as a `Structure`, which `structural` completes with regressor effects as unmoving
 * states; the time-varying regression and the common trends build their `LinearSeries` themselves.
 * Throughout, `own` holds parameter values in the order of `parameters` and is read by position,
 * so the two must stay in step. A draw passes on the filter's result for the same values, then
 * splits the state into level and closed parameters.
 */
import { keptFor } from '../../../common/lists/keptFor';
import { Refusal } from '../../work/refusal';
import { drawnOn } from './heldCourse';
import { drawnEnd, filter, type LinearSeries } from './kalman';
import { regressorSpreads, type SeriesData } from './seriesData';
import {
  placed,
  type SeriesMaker,
  type SeriesModel,
  type SeriesParameter,
  short,
  spread,
} from './seriesModel';

/** A part of the state that stays as it is: a mean, or what a regressor does. */
export interface Constant extends SeriesParameter {
  mean: number;
  sd: number;
  /** What it is multiplied by in a row. */
  factor(row: number): number;
}

/**
 * Sparse matrix entries. In a transition, `row` is the state being made and `column` the one it is
 * made from; in a noise, one entry stands for both halves of a symmetric pair.
 */
export type Rows = [row: number, column: number, factor: number][];

interface Structure {
  parameters: SeriesParameter[];
  constants: Constant[];
  /** The moving part of the state. */
  size: number;
  /**
   * The optional covariance covers the moving part only, size by size, for states that do not
   * start independently of each other.
   */
  start: (values: ArrayLike<number>) => { mean: number[]; variance: number[]; covariance?: Float64Array };
  transition: (values: ArrayLike<number>) => Rows;
  noise: (values: ArrayLike<number>) => Rows;
  window: ArrayLike<number>;
  /** Variance of what is seen. */
  error: (values: ArrayLike<number>) => number;
  hasLevel?: boolean;
  /** Fills transition and noise for the step to a row, where they depend on its time. */
  move?: (values: ArrayLike<number>, row: number) => { transition: Rows; noise: Rows };
}

/** A single series whose state moves on linearly; regressors and means are summed out with the state. */
export function structural(data: SeriesData, structure: Structure): SeriesModel {
  const { values, horizon } = data;
  const { parameters, size, window, hasLevel } = structure;
  const constants = [...structure.constants, ...regressorConstants(data)];
  const all = size + constants.length;
  const rows = values[0].length;
  // These buffers belong to the model, not to one call of `linear`: another call, or `move`,
  // overwrites what an earlier `LinearSeries` points to. Finish with one set of parameter values
  // before asking for the next.
  const noise = new Float64Array(all * all);
  const transition: LinearSeries['transition'] = Array.from({ length: all }, () => ({
    columns: [],
    factors: [],
  }));
  const seen = new Float64Array(all);
  seen.set(Array.from(window));
  // Clears first because entries are appended; otherwise every `move` would add its terms to those
  // of the row before. Only the moving part is rebuilt.
  const fill = (steps: Rows, shakes: Rows) => {
    for (let i = 0; i < size; i++) transition[i] = { columns: [], factors: [] };
    for (const [row, column, factor] of steps) {
      transition[row].columns.push(column);
      transition[row].factors.push(factor);
    }
    noise.fill(0);
    for (const [row, column, variance] of shakes)
      noise[row * all + column] = noise[column * all + row] = variance;
  };
  // Constants carry over unchanged and get no noise, so this is set once and `fill` leaves it
  // alone.
  for (let i = size; i < all; i++) transition[i] = { columns: [i], factors: [1] };

  const linear = (own: ArrayLike<number>): LinearSeries => {
    const start = structure.start(own);
    fill(structure.transition(own), structure.noise(own));
    return {
      size: all,
      mean: Float64Array.from([...start.mean, ...constants.map(({ mean }) => mean)]),
      variance: Float64Array.from([...start.variance, ...constants.map(({ sd }) => sd ** 2)]),
      ...(start.covariance && { joint: { size, covariance: start.covariance } }),
      transition,
      noise,
      ...(structure.move && {
        move(row: number) {
          const moved = structure.move!(own, row);
          fill(moved.transition, moved.noise);
        },
      }),
      // Constants reach what is seen only through this window, which can differ from row to row.
      // That is why a model with constants is not marked steady. The same array comes back each
      // time, changed in place.
      window(row) {
        constants.forEach(({ factor }, k) => {
          seen[size + k] = factor(row);
        });
        return seen;
      },
      error: [structure.error(own)],
      steady: !structure.move && !constants.length,
    };
  };
  const end = keptFor((own: Float64Array) => filter(linear(own), values));
  return {
    parameters,
    closed: constants,
    hasLevel,
    work: rows * all * (all + 10) * 2,
    linear,
    logLikelihood: (own) => filter(linear(own), values).logLikelihood,
    draw(own, random, ahead) {
      const { state, forecasts } = drawnOn(linear(own), values[0], horizon, random, {
        ahead,
        end: end(own),
      });
      // The moving part comes first in the state, so what starts at `size` lines up with `closed`.
      // Setting `hasLevel` promises that index 0 is the level.
      return { closed: state.subarray(size), forecasts, ...(hasLevel && { level: state[0] }) };
    },
  };
}

export function regressorConstants(data: SeriesData): Constant[] {
  const spreads = regressorSpreads(data);
  const ids = data.covariateIds;
  return data.covariates.map((name, k) => ({
    id: `b_${ids[k]}`,
    name: `Effect of ${name}`,
    support: 'real',
    law: `Normal(0, ${short(spreads[k] ** 2)})`,
    mean: 0,
    sd: spreads[k],
    factor: (row) => data.regressors[row][k],
  }));
}

/**
 * `law` puts in words the prior that `mean` and `sd` give as numbers, so they must change
 * together. With deviation 2, `sd` is 20 and the variance shown is 400.
 */
export function meanConstant({ mean, deviation }: SeriesData, id: string, name: string): Constant {
  return {
    id,
    name,
    support: 'real',
    law: `Normal(${placed(mean, deviation)}, ${short((10 * deviation) ** 2)})`,
    mean,
    sd: 10 * deviation,
    factor: () => 1,
  };
}

function firstValue({ values }: SeriesData): number {
  // Skips gaps at the start, and needs at least one value that is not NaN.
  return values[0].find((value) => !Number.isNaN(value))!;
}

/**
 * How far from 0 a series may begin to rise or fall: as much as its own steps. A prior far beyond what the data can hold
 * would speak against every trend.
 */
export function firstSlopeSpread({ roughness }: SeriesData): number {
  return roughness;
}

/** How far an effect of the season may lie from 0, for the same reason. */
export function seasonSpread({ deviation }: SeriesData): number {
  return deviation;
}

/** A level that wanders, with a slope that wanders too where there is one. */
function trended(data: SeriesData, { trend, damped }: { trend: boolean; damped: boolean }) {
  const { deviation } = data;
  const wide = (10 * deviation) ** 2;
  // A steady rise is the slope's; without one, the level itself has to move as far.
  const roughness = trend ? data.unevenness : data.roughness;
  const parameters = [
    spread('sw', 'Movement of the level (σw)', 5 * roughness),
    ...(trend ? [spread('ss', 'Movement of the slope (σs)', 2 * roughness)] : []),
    ...(damped
      ? [{ id: 'phi', name: 'Damping (φ)', support: 'unit' as const, law: 'Uniform(0.0, 1.0)' }]
      : []),
  ];
  // Looks up by id because not every form has every parameter: a damped trend has `sw` at 0, `ss`
  // at 1 and `phi` at 2, while a plain level has only `sw`.
  const at = (id: string) => parameters.findIndex((parameter) => parameter.id === id);
  return {
    parameters,
    size: trend ? 2 : 1,
    start: {
      mean: trend ? [firstValue(data), 0] : [firstValue(data)],
      variance: trend ? [wide, firstSlopeSpread(data) ** 2] : [wide],
    },
    // Damping shrinks the slope before the level takes it. From slope 2 with phi 0.5, the level
    // gains 1, then 0.5, then 0.25, nearing 2 in all instead of rising forever.
    transition(own: ArrayLike<number>): Rows {
      if (!trend) return [[0, 0, 1]];
      const phi = damped ? own[at('phi')] : 1;
      return [
        [0, 0, 1],
        [0, 1, phi],
        [1, 1, phi],
      ];
    },
    noise: (own: ArrayLike<number>): Rows => [
      [0, 0, own[at('sw')] ** 2],
      ...(trend ? ([[1, 1, own[at('ss')] ** 2]] as Rows) : []),
    ],
  };
}

const levels =
  (form: { trend: boolean; damped: boolean }): SeriesMaker =>
  (_spec, data) => {
    const { parameters, size, start, transition, noise } = trended(data, form);
    const error = spread('sv', 'Noise around the level (σv)', 5 * data.deviation);
    return structural(data, {
      parameters: [...parameters, error],
      constants: [],
      size,
      start: () => start,
      transition,
      noise,
      window: [1, 0].slice(0, size),
      // The error's spread is appended after the trend's parameters, so their count is its index:
      // 1 for the local level, 3 for the damped trend.
      error: (own) => own[parameters.length] ** 2,
      hasLevel: true,
    });
  };

export const localLevel = levels({ trend: false, damped: false });
export const localTrend = levels({ trend: true, damped: false });
export const dampedTrend = levels({ trend: true, damped: true });

/** A level with effects that come back every period: summing to 0, or as waves. */
export const seasonal: SeriesMaker = (spec, data) => {
  const period = Math.round(spec.period ?? 12);
  // Written as a negation so that NaN is refused too.
  if (!(period >= 2)) throw new Refusal('A season needs a period of 2 steps or more.');
  const rows = data.values[0].length;
  if (period > rows)
    throw new Refusal(`A season of ${period} steps cannot be learned from a series of ${rows}.`);
  // Waves beyond half the period would look the same at whole steps as slower ones, so they are
  // cut off. With 0, the effects that sum to 0 are used instead.
  const harmonics = Math.min(Math.floor(period / 2), Math.round(spec.harmonics ?? 0));
  const base = trended(data, { trend: !!spec.trend, damped: !!spec.trend && !!spec.damped });
  // A wave takes two states, except the one that lasts 2 steps, which only changes sign. Period 12
  // with 6 harmonics needs 5 * 2 + 1 = 11; without harmonics there is one state for each step of
  // the period.
  const effects = harmonics
    ? Array.from({ length: harmonics }, (_, k) => (2 * (k + 1) === period ? 1 : 2)).reduce((a, b) => a + b, 0)
    : period;
  const { size } = base;
  const steps: Rows = [];
  const window = [1, ...new Array<number>(size - 1).fill(0)];
  if (harmonics) {
    for (let k = 1, at = size; k <= harmonics; k++) {
      const angle = (2 * Math.PI * k) / period;
      if (2 * k === period) {
        steps.push([at, at, -1]);
        window.push(1);
        at += 1;
      } else {
        // Turns the pair by `angle` at each step: for period 12 and k = 1 that is 30 degrees, so
        // the wave is back after 12 steps. Only the first of the pair is seen; the second is
        // needed to know whether the wave is rising or falling.
        steps.push([at, at, Math.cos(angle)], [at, at + 1, Math.sin(angle)]);
        steps.push([at + 1, at, -Math.sin(angle)], [at + 1, at + 1, Math.cos(angle)]);
        window.push(1, 0);
        at += 2;
      }
    }
  } else {
    // They go round: the last one is what makes their sum 0, and comes next.
    for (let k = 0; k < period; k++) steps.push([size + k, size + ((k + period - 1) % period), 1]);
    // Only the front effect is read. With period 4, the front takes the old fourth and the second
    // takes the old first, so an effect read now is at the front again 4 steps later.
    window.push(1, ...new Array<number>(period - 1).fill(0));
  }
  const { parameters } = base;
  const wide = seasonSpread(data) ** 2;
  const variance = [...base.start.variance, ...new Array<number>(effects).fill(wide)];
  const last = size + effects - 1;
  // Without waves, the front and the last effect get the same shock with opposite signs: variance
  // `shaken` for both and covariance `-shaken`. The sum therefore stays 0; separate shocks would
  // let it drift and be confused with the level.
  const seasonNoise = (shaken: number): Rows =>
    harmonics
      ? Array.from({ length: effects }, (_, k) => [size + k, size + k, shaken])
      : [
          [size, size, shaken],
          [last, last, shaken],
          [last, size, -shaken],
        ];
  return structural(data, {
    parameters: [
      ...parameters,
      spread('sk', 'Movement of the season (σk)', data.roughness),
      spread('sv', 'Noise around the level (σv)', 5 * data.deviation),
    ],
    constants: [],
    size: size + effects,
    start: () => ({
      mean: [...base.start.mean, ...new Array<number>(effects).fill(0)],
      variance,
      ...(!harmonics && { covariance: roundCovariance(variance, size) }),
    }),
    transition: (own) => [...base.transition(own), ...steps],
    noise: (own) => [...base.noise(own), ...seasonNoise(own[parameters.length] ** 2)],
    window,
    // `parameters` is the trend's own list here; `sk` sits right after it and `sv` one further.
    error: (own) => own[parameters.length + 1] ** 2,
    hasLevel: true,
  });
};

/** Of a state whose last parts sum to 0, from `first` on; all others start apart. */
function roundCovariance(variance: readonly number[], first: number): Float64Array {
  // The last part is minus the sum of the others, so its variance is the sum of theirs and its
  // covariance with each is minus that one's variance. With period 4 and variances of 1, it gets
  // 3, and each seasonal row adds up to 0. The variance passed in for the last part is not read.
  const size = variance.length;
  const last = size - 1;
  const covariance = new Float64Array(size * size);
  let sum = 0;
  for (let i = 0; i < last; i++) {
    covariance[i * (size + 1)] = variance[i];
    if (i < first) continue;
    covariance[i * size + last] = covariance[last * size + i] = -variance[i];
    sum += variance[i];
  }
  covariance[last * (size + 1)] = sum;
  return covariance;
}

/** Something that moves: its position is seen, its speed (and acceleration) wander. */
export const tracking: SeriesMaker = (spec, data) => {
  const { times, deviation, roughness } = data;
  const second = spec.order === 2;
  const size = second ? 3 : 2;
  // The first row has nothing before it, so its gap is set to 1. Elsewhere equal times give 0,
  // which the check below refuses along with NaN.
  const gaps = times.map((time, i) => (i ? time - times[i - 1] : 1));
  if (gaps.some((gap) => !(gap > 0))) throw new Refusal('The times must rise from row to row.');
  const usual = gaps.slice(1).sort()[Math.floor((gaps.length - 1) / 2)] || 1;
  const steps = (gap: number): Rows => {
    const all: Rows = [
      [0, 0, 1],
      [0, 1, gap],
      [1, 1, 1],
    ];
    return second ? [...all, [0, 2, gap ** 2 / 2], [1, 2, gap], [2, 2, 1]] : all;
  };
  // Noise enters the highest derivative and is integrated over the gap, so the result does not
  // depend on how a stretch is divided. With power 1 and order other than 2, two gaps of 1 give a
  // position variance of 1/3 + 1 + 2 * 1/2 + 1/3 = 8/3, the same as one gap of 2.
  const shakes = (own: ArrayLike<number>, gap: number): Rows => {
    const power = own[0] ** 2;
    if (!second)
      return [
        [0, 0, (power * gap ** 3) / 3],
        [0, 1, (power * gap ** 2) / 2],
        [1, 1, power * gap],
      ];
    return [
      [0, 0, (power * gap ** 5) / 20],
      [0, 1, (power * gap ** 4) / 8],
      [0, 2, (power * gap ** 3) / 6],
      [1, 1, (power * gap ** 3) / 3],
      [1, 2, (power * gap ** 2) / 2],
      [2, 2, power * gap],
    ];
  };
  // The prior for `sa` is divided by that power of `usual` because its noise reaches the position
  // as gap ** 1.5 with two states and gap ** 2.5 with three. This keeps the prior on the scale of
  // the series' own steps, whatever the unit of time.
  return structural(data, {
    parameters: [
      spread(
        'sa',
        second ? 'Movement of the acceleration (σa)' : 'Movement of the speed (σa)',
        (10 * roughness) / usual ** (size - 0.5),
      ),
      spread('sv', 'Measurement error (σv)', 5 * roughness),
    ],
    constants: [],
    size,
    start: () => ({
      mean: [firstValue(data), 0, 0].slice(0, size),
      variance: [
        (10 * deviation) ** 2,
        ((10 * roughness) / usual) ** 2,
        ((10 * roughness) / usual ** 2) ** 2,
      ].slice(0, size),
    }),
    transition: () => steps(usual),
    noise: (own) => shakes(own, usual),
    // Replaces the matrices made from `usual` by those for the row's own gap. A row without a gap
    // of its own falls back to `usual`.
    move: (own, row) => {
      const gap = gaps[row] ?? usual;
      return { transition: steps(gap), noise: shakes(own, gap) };
    },
    window: [1, 0, 0].slice(0, size),
    error: (own) => own[1] ** 2,
    hasLevel: true,
  });
};

/** What regressors do changes by and by. */
export const timeVaryingRegression: SeriesMaker = (_spec, data) => {
  const { covariates, regressors, deviation, values, horizon } = data;
  const spreads = [10 * deviation, ...regressorSpreads(data)];
  const size = 1 + covariates.length;
  const rows = values[0].length;
  const parameters = [
    spread('sb_0', 'Movement of the level (σ0)', deviation),
    ...covariates.map((name, k) =>
      spread(`sb_${k + 1}`, `Movement of the effect of ${name} (σ${k + 1})`, spreads[k + 1] / 10),
    ),
    spread('sv', 'Noise (σv)', 5 * deviation),
  ];
  // Index 0 stays 1 for the level, and the rest is overwritten for each row. The same array is
  // returned every time, so whoever keeps it must copy it.
  const seen = new Float64Array(size).fill(1);
  const linear = (own: ArrayLike<number>): LinearSeries => {
    const noise = new Float64Array(size * size);
    // own[0] moves the level and own[k + 1] the effect of covariate k. What follows at own[size]
    // is the noise of what is seen, index 3 with two covariates.
    for (let i = 0; i < size; i++) noise[i * size + i] = own[i] ** 2;
    return {
      size,
      mean: Float64Array.from({ length: size }, (_, i) => (i ? 0 : data.mean)),
      variance: Float64Array.from(spreads, (each) => each ** 2),
      transition: Array.from({ length: size }, (_, i) => ({ columns: [i], factors: [1] })),
      noise,
      window(row) {
        for (let k = 0; k < covariates.length; k++) seen[k + 1] = regressors[row][k];
        return seen;
      },
      error: [own[size] ** 2],
    };
  };
  const end = keptFor((own: Float64Array) => filter(linear(own), values));
  return {
    parameters,
    closed: covariates.map((name, k) => ({
      id: `b_${data.covariateIds[k]}_now`,
      name: `Effect of ${name} now`,
      support: 'real',
      law: `Normal(0, ${short(spreads[k + 1] ** 2)})`,
    })),
    hasLevel: true,
    work: rows * size * (size + 10) * 2,
    linear,
    logLikelihood: (own) => filter(linear(own), values).logLikelihood,
    draw(own, random, ahead) {
      const { state, forecasts } = drawnOn(linear(own), values[0], horizon, random, {
        ahead,
        end: end(own),
      });
      // The level is at 0, so the effects begin at 1, in the order of `closed`.
      return { closed: state.subarray(1), forecasts, level: state[0] };
    },
  };
};

/** Several series that share what wanders. */
export const commonTrend: SeriesMaker = (spec, data) => {
  const { values, names, ids, horizon } = data;
  const count = values.length;
  // At least one trend and, with several series, fewer trends than series: three series asked for
  // 5 trends get 2.
  const trends = Math.max(1, Math.min(count - 1, Math.round(spec.trends ?? 1)));
  const known = values.map((column) => column.filter((value) => !Number.isNaN(value)));
  const means = known.map((column) => column.reduce((sum, each) => sum + each, 0) / column.length);
  // A series that never changes has deviation 0. Taking 1 instead keeps its priors from shrinking
  // to a point and the ratios in `loadings` from dividing by 0.
  const deviations = known.map(
    (column, i) =>
      Math.sqrt(column.reduce((sum, each) => sum + (each - means[i]) ** 2, 0) / column.length) || 1,
  );
  // The first series of each trend reads it as it is, and later trends start with later series.
  const loadings = Array.from({ length: trends }, (_, k) =>
    names.flatMap((name, i): (SeriesParameter & { series: number; trend: number })[] =>
      i > k
        ? [
            {
              id: trends > 1 ? `l_${ids[i]}_${k + 1}` : `l_${ids[i]}`,
              name: `Share of ${name} in the trend${trends > 1 ? ` ${k + 1}` : ''}`,
              support: 'real',
              law: `Normal(0, ${short((3 * deviations[i]) / deviations[k]) ** 2})`,
              series: i,
              trend: k,
            },
          ]
        : [],
    ),
  ).flat();
  const moves = Array.from({ length: trends }, (_, k) =>
    spread(
      trends > 1 ? `sw_${k + 1}` : 'sw',
      `Movement of the trend${trends > 1 ? ` ${k + 1}` : ''} (σw)`,
      3 * deviations[k],
    ),
  );
  const errors = names.map((name, i) => spread(`sv_${ids[i]}`, `Noise of ${name} (σv)`, 5 * deviations[i]));
  // `linear` relies on this order. Three series with two trends have loadings at 0 to 2, movements
  // at 3 and 4, and errors at 5 to 7.
  const parameters = [...loadings, ...moves, ...errors];
  const size = trends + count;
  const rows = values[0].length;
  const linear = (own: ArrayLike<number>): LinearSeries => {
    const noise = new Float64Array(size * size);
    for (let k = 0; k < trends; k++) noise[k * size + k] = own[loadings.length + k] ** 2;
    // Series i reads trend i with weight 1, earlier trends by their loadings and later ones not at
    // all. With free weights everywhere, trends could be mixed or rescaled without changing the
    // fit. For three series and two trends, the third window is its two loadings followed by 0, 0,
    // 1.
    const windows = names.map((_, i) => {
      const window = new Float64Array(size);
      if (i < trends) window[i] = 1;
      loadings.forEach(({ series, trend }, k) => {
        if (series === i) window[trend] = own[k];
      });
      window[trends + i] = 1;
      return window;
    });
    return {
      size,
      mean: Float64Array.from({ length: size }, (_, i) => (i < trends ? 0 : means[i - trends])),
      // The trends start at 0: where they begin is part of each series' own constant.
      variance: Float64Array.from({ length: size }, (_, i) =>
        i < trends ? 0 : (10 * deviations[i - trends]) ** 2,
      ),
      transition: Array.from({ length: size }, (_, i) => ({ columns: [i], factors: [1] })),
      noise,
      window: (_row, series) => windows[series],
      error: names.map((_, i) => own[loadings.length + trends + i] ** 2),
    };
  };
  const end = keptFor((own: Float64Array) => filter(linear(own), values));
  return {
    parameters,
    closed: names.map((name, i) => ({
      id: `c_${ids[i]}`,
      name: `Constant of ${name}`,
      support: 'real',
      law: `Normal(${placed(means[i], deviations[i])}, ${short((10 * deviations[i]) ** 2)})`,
    })),
    hasLevel: true,
    work: rows * count * size * (size + 10) * 2,
    severalLinear: linear,
    logLikelihood: (own) => filter(linear(own), values).logLikelihood,
    draw(own, random) {
      const { state, forecasts } = drawnEnd(linear(own), values, horizon, random, end(own));
      // Trends come first in the state, so the constants begin at `trends`. The level given is the
      // first trend alone, which starts at 0 and leaves out the constants.
      return { closed: state.subarray(trends), forecasts, level: state[0] };
    },
  };
};
