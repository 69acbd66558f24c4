import { LAWS } from '../../../common/laws/lawTable';
import { logGamma } from '../../../common/laws/specialFunctions';
import { Refusal } from '../../work/refusal';
import { LOG_DEVIATION } from './countPaths';
import { changing, oneOf, type Stretches } from './placements';
import { regressorEffects } from './regressorEffects';
import { ofAverageRow, type SeriesData } from './seriesData';
import { placed, type SeriesMaker, type SeriesParameter, short } from './seriesModel';

/** Values of a spread that all stretches share. */
const SPREADS = 48;
/** The variance of a mean before the data, in units of that of the values. */
const WIDE = 25;
/** How much the series' mean weighs beside values whose spread is not known: their means may lie many spreads apart. */
const FREE = 1 / 2500;
/** The typical spread before the data, as a part of the step from one value to the next: too low a one hardly matters. */
const LOW = 0.5;
const MOST_KEPT = 1e5;
const LOG_2PI = Math.log(2 * Math.PI);

/** Values whose mean, spread, or both change. */
export const changePoint: SeriesMaker = (spec, data) => {
  const { mean, deviation, covariates } = data;
  const { changeIn = 'level', changes = 1 } = spec;
  const mu: SeriesParameter = {
    id: 'mu',
    name: ofAverageRow('Mean', data),
    law: `Normal(${placed(mean, deviation)}, ${short(WIDE * deviation ** 2)})`,
    support: 'real',
  };
  const sigma: SeriesParameter = {
    id: 'sigma',
    name: 'Spread',
    law: `Uniform(0.0, ${short(5 * deviation)})`,
    support: 'positive',
  };
  if (changeIn !== 'level') {
    const own = changeIn === 'both' ? [mu, sigma] : [sigma];
    const { parameters, effects } = regressorEffects(data, deviation, 0);
    const stretches = (shared: Float64Array) => ownSpreads(data, effects(shared), changeIn === 'both');
    return changing(data, { changes, parameters, own, stretches, effects });
  }
  const top = 1.5 * deviation;
  const noise: SeriesParameter = { ...sigma, name: 'Noise (σ)', law: `Uniform(0.0, ${short(top)})` };
  if (covariates.length) {
    const { parameters, effects } = regressorEffects(data, deviation, 0);
    const stretches = (shared: Float64Array) =>
      sharedSpread(data, effects(shared), shared[covariates.length]);
    return changing(data, { changes, parameters: [...parameters, noise], own: [mu], stretches, effects });
  }
  // A spread that is as likely anywhere up to there, summed over in cells that widen with it.
  const ends = Array.from({ length: SPREADS + 1 }, (_, i) => top * 0.02 ** (1 - i / SPREADS));
  const none = new Float64Array(data.regressors.length);
  const effects = () => none;
  return oneOf(
    ends.slice(1).map((end, i) => {
      const stretches = () => sharedSpread(data, none, (ends[i] + end) / 2);
      return {
        model: changing(data, { changes, parameters: [], own: [mu], stretches, effects }),
        weight: (end - ends[i]) / top,
        place: (share: number) => ends[i] + share * (end - ends[i]),
      };
    }),
    noise,
  );
};

/** Sums up to each row of what the regressors leave of the values, around their mean. */
export function remainders({ values: [series], mean }: SeriesData, added: Float64Array) {
  const sumsOf = (of: (value: number) => number) =>
    cumulative(series.map((value, row) => (Number.isNaN(value) ? 0 : of(value - mean - added[row]))));
  return { numbers: sumsOf(() => 1), sums: sumsOf((rest) => rest), squares: sumsOf((rest) => rest ** 2) };
}

/** Each stretch has a mean of its own. */
function sharedSpread(data: SeriesData, added: Float64Array, sigma: number): Stretches {
  const { mean, deviation } = data;
  const { numbers, sums, squares } = remainders(data, added);
  const variance = sigma ** 2;
  const before = WIDE * deviation ** 2;
  // By how many values a stretch has.
  const sizes = Array.from(numbers, (_, n) => 1 + (n * before) / variance);
  const constants = sizes.map((all, n) => -0.5 * (n * (LOG_2PI + Math.log(variance)) + Math.log(all)));
  const factors = sizes.map((all) => (0.5 * before) / variance ** 2 / all);
  return {
    evidence(from, to) {
      const n = numbers[to] - numbers[from];
      const sum = sums[to] - sums[from];
      return constants[n] + factors[n] * sum * sum - (0.5 * (squares[to] - squares[from])) / variance;
    },
    parameters(from, to, random) {
      const left = 1 / (1 / before + (numbers[to] - numbers[from]) / variance);
      return [mean + (left * (sums[to] - sums[from])) / variance + Math.sqrt(left) * random.normal()];
    },
    next: ([mu], row, step, ahead) => ahead.normal(step, mu + added[row], sigma),
  };
}

/** From one value to the next, on average: a few changes hardly show in it. */
function stepSize({ values: [series], deviation }: SeriesData): number {
  const known = series.filter((value) => !Number.isNaN(value));
  const way = known.reduce((sum, value, i) => sum + (i ? Math.abs(value - known[i - 1]) : 0), 0);
  return way / (known.length - 1) || deviation;
}

/** Each stretch has a spread of its own, whose variance is inverse gamma, and perhaps a mean. */
function ownSpreads(data: SeriesData, added: Float64Array, hasMean: boolean): Stretches {
  const { mean } = data;
  const { numbers, sums, squares } = remainders(data, added);
  // The law of one value: what changes between stretches must not count as spread within them.
  const [shape, rate] = [0.5, 0.5 * (LOW * stepSize(data)) ** 2];
  // A fixed mean counts as known.
  const weight = hasMean ? FREE : Infinity;
  const rateOf = (from: number, to: number) => {
    const sum = sums[to] - sums[from];
    const shift = hasMean ? sum ** 2 / (weight + numbers[to] - numbers[from]) : 0;
    return rate + (squares[to] - squares[from] - shift) / 2;
  };
  const constants = Array.from(numbers, (_, n) => {
    const scale = hasMean ? 0.5 * Math.log(weight / (weight + n)) : 0;
    return scale - (n / 2) * LOG_2PI + shape * Math.log(rate) + logGamma(shape + n / 2) - logGamma(shape);
  });
  return {
    evidence(from, to) {
      const n = numbers[to] - numbers[from];
      return constants[n] - (shape + n / 2) * Math.log(rateOf(from, to));
    },
    parameters(from, to, random) {
      const n = numbers[to] - numbers[from];
      const sigma = Math.sqrt(rateOf(from, to) / LAWS.Gamma.draw(random, shape + n / 2, 1, 0, 0));
      if (!hasMean) return [sigma];
      const centre = mean + (sums[to] - sums[from]) / (weight + n);
      return [centre + (sigma / Math.sqrt(weight + n)) * random.normal(), sigma];
    },
    next: (own, row, step, ahead) =>
      ahead.normal(step, (hasMean ? own[0] : mean) + added[row], own[own.length - 1]),
  };
}

/** Counts whose rate changes. */
export const changeRate: SeriesMaker = (spec, data) => {
  const { values, trials } = data;
  const [series] = values;
  if (series.some((value) => !Number.isNaN(value) && !(value >= 0 && Number.isInteger(value))))
    throw new Refusal('Counts must be whole numbers, 0 or more.');
  const rows = series.length;
  const counts = series.map((value) => (Number.isNaN(value) ? 0 : value));
  const events = cumulative(counts);
  const exposures = trials
    .subarray(0, rows)
    .map((exposure, row) => (Number.isNaN(series[row]) ? 0 : exposure));
  const scale = (events[rows] + 0.5) / exposures.reduce((sum, exposure) => sum + exposure, 0);
  // Asked for with every pair of rows.
  const logGammas = Float64Array.from({ length: Math.min(MOST_KEPT, events[rows]) + 1 }, (_, x) =>
    logGamma(1 + x),
  );
  const { parameters, effects } = regressorEffects(data, LOG_DEVIATION, 0);
  const logScale = Math.log(scale);
  const stretches = (shared: Float64Array): Stretches => {
    const added = effects(shared);
    // A regressor does what more exposure would.
    const exposure = cumulative(exposures.map((own, row) => own * Math.exp(added[row])));
    const weights = cumulative(counts.map((count, row) => count * added[row]));
    const precision = (from: number, to: number) => 1 / scale + exposure[to] - exposure[from];
    return {
      evidence(from, to) {
        const x = events[to] - events[from];
        const given = weights[to] - weights[from];
        return given + (logGammas[x] ?? logGamma(1 + x)) - logScale - (1 + x) * Math.log(precision(from, to));
      },
      parameters: (from, to, random) => [
        LAWS.Gamma.draw(random, 1 + events[to] - events[from], 1 / precision(from, to), 0, 0),
      ],
      next: ([rate], row, step, ahead) =>
        ahead.poisson(step, rate * trials[Math.min(row, trials.length - 1)] * Math.exp(added[row])),
    };
  };
  const own: SeriesParameter = {
    id: 'rate',
    name: ofAverageRow('Rate', data),
    law: `Gamma(1, ${short(scale)})`,
    support: 'positive',
  };
  return changing(data, { changes: spec.changes ?? 1, parameters, own: [own], stretches, effects });
};

export function cumulative(values: ArrayLike<number>): Float64Array {
  const sums = new Float64Array(values.length + 1);
  for (let i = 0; i < values.length; i++) sums[i + 1] = sums[i] + values[i];
  return sums;
}
