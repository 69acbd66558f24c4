import { keptFor } from '../../../common/lists/keptFor';
import type { RandomStream } from '../../numeric/random';
import { freely } from './ahead';
import { regressorEffects } from './regressorEffects';
import { ofAverageRow, type SeriesData } from './seriesData';
import { placed, type SeriesMaker, type SeriesParameter, short, spread } from './seriesModel';
import type { Course } from './smoother';

/** The variance of each step follows from the last surprise and the last variance. */
export const garch: SeriesMaker = (_spec, data) => {
  const { values, deviation, horizon } = data;
  const [series] = values;
  const variance = deviation ** 2;
  const { parameters, effects } = regressorEffects(data, deviation, 4);
  const run = (own: Float64Array) => {
    const [mu, omega, alpha, beta] = own;
    const added = effects(own);
    let now = variance;
    const before = new Float64Array(series.length);
    let logLikelihood = 0;
    series.forEach((value, row) => {
      before[row] = now;
      const surprise = Number.isNaN(value) ? Math.sqrt(now) : value - mu - added[row];
      if (!Number.isNaN(value)) logLikelihood -= 0.5 * (Math.log(2 * Math.PI * now) + surprise ** 2 / now);
      now = omega + alpha * surprise ** 2 + beta * now;
    });
    return { logLikelihood, now, before };
  };
  const end = keptFor((own: Float64Array) => run(own).now);
  return {
    parameters: [
      mean(data),
      {
        id: 'omega',
        name: 'Base variance (ω)',
        support: 'positive',
        law: `Uniform(0.0, ${short(3 * variance)})`,
      },
      { id: 'alpha', name: 'Share of the last surprise (α)', support: 'unit', law: 'Uniform(0.0, 1.0)' },
      { id: 'beta', name: 'Share of the last variance (β)', support: 'unit', law: 'Uniform(0.0, 1.0)' },
      ...parameters,
    ],
    closed: [],
    effects,
    hasLevel: true,
    work: 8 * series.length,
    // Without an end to its variance the series is none that could go on.
    logLikelihood: (own) => (own[2] + own[3] < 1 ? run(own).logLikelihood : -Infinity),
    course(own) {
      const { before, now } = run(own);
      const end = { mean: Float64Array.of(now), variance: new Float64Array(1) };
      return { volatility: before.map(Math.sqrt), end };
    },
    oneStep(own, random) {
      const added = effects(own);
      return run(own).before.map(
        (variance, row) => own[0] + added[row] + Math.sqrt(variance) * random.normal(),
      );
    },
    draw(own, random, ahead = freely(random)) {
      const [mu, omega, alpha, beta] = own;
      const later = effects(own).subarray(series.length);
      let now = end(own);
      const level = Math.sqrt(now);
      const forecast = new Float64Array(horizon);
      for (let step = 0; step < horizon; step++) {
        const expected = mu + later[step];
        forecast[step] = ahead.normal(step + 1, expected, Math.sqrt(now));
        now = omega + alpha * (forecast[step] - expected) ** 2 + beta * now;
      }
      return { closed: [], forecasts: [forecast], level };
    },
  };
};

/** The logarithm of the variance wanders around its mean; its path is summed out around its most likely course. */
export const stochasticVolatility: SeriesMaker = (_spec, data) => {
  const { values, deviation, horizon } = data;
  const average = data.mean;
  const known = values[0].map((value) => (Number.isNaN(value) ? Number.NaN : value - average));
  const { parameters, effects } = regressorEffects(data, deviation, 3);
  /** What the regressors leave. */
  const rest = keptFor((own: Float64Array) => {
    const added = effects(own);
    return known.map((value, row) => value - added[row]);
  });
  const path = (own: Float64Array) => {
    const [mu, phi, sigma] = own;
    const left = rest(own);
    return latentPath(known.length, {
      first: { mean: mu, variance: sigma ** 2 / Math.max(1e-6, 1 - phi ** 2) },
      next: (before) => mu + phi * (before - mu),
      slope: phi,
      variance: sigma ** 2,
      seen(row, h) {
        const value = left[row];
        if (Number.isNaN(value)) return { log: 0, slope: 0, bend: 0 };
        const part = 0.5 * value ** 2 * Math.exp(-h);
        return { log: -0.5 * Math.log(2 * Math.PI) - 0.5 * h - part, slope: -0.5 + part, bend: part };
      },
      start: mu,
    });
  };
  const end = keptFor((own: Float64Array) => endOf(path(own)));
  return {
    parameters: [
      {
        id: 'mu',
        name: 'Mean log variance (μ)',
        support: 'real',
        law: `Normal(${short(2 * Math.log(deviation))}, 4)`,
      },
      { id: 'phi', name: 'Persistence (φ)', support: 'unit', law: 'Beta(20, 1.5, 0, 1)' },
      spread('sigma', 'Movement of the log variance (σ)', 2),
      ...parameters,
    ],
    closed: [],
    effects,
    hasLevel: true,
    work: 300 * known.length,
    logLikelihood: (own) => path(own).logLikelihood,
    course(own) {
      const [mu, phi, sigma] = own;
      return { volatility: wanderingSpread(rest(own), mu, phi, sigma), end: end(own) };
    },
    oneStep(own, random) {
      const [mu, phi, sigma] = own;
      const added = effects(own);
      return wanderingSpread(rest(own), mu, phi, sigma).map(
        (spread, row) => average + added[row] + spread * random.normal(),
      );
    },
    draw(own, random, ahead = freely(random)) {
      const [mu, phi, sigma] = own;
      const later = effects(own).subarray(known.length);
      let now = drawnFrom(end(own), random);
      const level = Math.exp(now / 2);
      const forecast = new Float64Array(horizon);
      for (let step = 0; step < horizon; step++) {
        now = mu + phi * (now - mu) + sigma * random.normal();
        forecast[step] = ahead.normal(step + 1, average + later[step], Math.exp(now / 2));
      }
      return { closed: [], forecasts: [forecast], level };
    },
  };
};

/** Places of a normal law, and their weights, over which what a row says is summed. */
const PLACES = Array.from({ length: 25 }, (_, i) => (i - 12) / 3);
const WEIGHTS = PLACES.map((z) => Math.exp(-0.5 * z * z));

/** The spread of each value around 0 as those before it tell it; their logarithm is taken as normal after every row. */
function wanderingSpread(values: Float64Array, mu: number, phi: number, sigma: number): Float64Array {
  let mean = mu;
  let variance = sigma ** 2 / Math.max(1e-6, 1 - phi ** 2);
  return values.map((value) => {
    const spread = Math.exp((mean + variance / 2) / 2);
    if (!Number.isNaN(value)) {
      const sd = Math.sqrt(variance);
      const [sums, places] = [[0, 0, 0], PLACES.map((z) => mean + sd * z)];
      places.forEach((h, i) => {
        const weight = WEIGHTS[i] * Math.exp(-0.5 * (h - mean) - 0.5 * value ** 2 * Math.exp(-h));
        for (let power = 0; power < 3; power++) sums[power] += weight * (h - mean) ** power;
      });
      // So far out that no place has any weight, the value tells no more than that the spread is large.
      if (sums[0] > 0) {
        const shift = sums[1] / sums[0];
        mean += shift;
        variance = Math.max(1e-12, sums[2] / sums[0] - shift ** 2);
      }
    }
    mean = mu + phi * (mean - mu);
    variance = phi ** 2 * variance + sigma ** 2;
    return spread;
  });
}

function mean(data: SeriesData): SeriesParameter {
  const { mean: centre, deviation } = data;
  return {
    id: 'mu',
    name: ofAverageRow('Mean (μ)', data),
    support: 'real',
    law: `Normal(${placed(centre, deviation)}, ${short(deviation ** 2)})`,
  };
}

/** A draw from the law of one place. */
export function drawnFrom({ mean: [mean], variance: [variance] }: Course, random: RandomStream): number {
  return mean + Math.sqrt(variance) * random.normal();
}

/** The law of the last place of a path. */
export function endOf({ mean, variance }: { mean: number; variance: number }): Course {
  return { mean: Float64Array.of(mean), variance: Float64Array.of(variance) };
}

export interface LatentPath {
  first: { mean: number; variance: number };
  /** What the path is expected to do next; linear, with that slope. */
  next(before: number): number;
  slope: number;
  variance: number;
  /** The logarithm of a row's likelihood, its slope, and minus its bend, at a place of the path. */
  seen(row: number, place: number): { log: number; slope: number; bend: number };
  start: number;
}

const MOST_STEPS = 60;

/**
 * Sums out a path of which each row tells something: a normal law around its most likely course. Every step solves a
 * system in which each place is tied to its neighbours only. Gives where the path ends too. Laplace's approximation.
 */
export function latentPath(rows: number, { first, next, slope, seen, start, variance: given }: LatentPath) {
  // Below that the ties between neighbours swallow what the rows say.
  const variance = Math.max(given, 1e-8);
  const path = new Float64Array(rows).fill(start);
  const diagonal = new Float64Array(rows);
  const gradient = new Float64Array(rows);
  const step = new Float64Array(rows);
  const tie = -slope / variance;
  const height = (places: Float64Array) => {
    let sum =
      -0.5 * ((places[0] - first.mean) ** 2 / first.variance + Math.log(2 * Math.PI * first.variance));
    for (let i = 0; i < rows; i++) {
      sum += seen(i, places[i]).log;
      if (i)
        sum -= 0.5 * ((places[i] - next(places[i - 1])) ** 2 / variance + Math.log(2 * Math.PI * variance));
    }
    return sum;
  };
  let value = height(path);
  let determinant = 0;
  for (let round = 0; ; round++) {
    for (let i = 0; i < rows; i++) {
      const own = seen(i, path[i]);
      const before = i ? (path[i] - next(path[i - 1])) / variance : (path[0] - first.mean) / first.variance;
      const after = i + 1 < rows ? (slope * (path[i + 1] - next(path[i]))) / variance : 0;
      gradient[i] = own.slope - before + after;
      diagonal[i] =
        Math.max(0, own.bend) +
        (i ? 1 / variance : 1 / first.variance) +
        (i + 1 < rows ? slope ** 2 / variance : 0);
    }
    determinant = 0;
    for (let i = 0; i < rows; i++) {
      if (i) {
        const factor = tie / diagonal[i - 1];
        diagonal[i] -= factor * tie;
        gradient[i] -= factor * gradient[i - 1];
      }
      determinant += Math.log(diagonal[i]);
    }
    for (let i = rows - 1; i >= 0; i--)
      step[i] = (gradient[i] - (i + 1 < rows ? tie * step[i + 1] : 0)) / diagonal[i];
    let length = round < MOST_STEPS && step.some((each) => Math.abs(each) > 1e-6) ? 1 : 0;
    for (; length > 1e-4; length /= 2) {
      const tried = path.map((place, i) => place + length * step[i]);
      const reached = height(tried);
      if (!(reached > value)) continue;
      path.set(tried);
      value = reached;
      break;
    }
    if (length > 1e-4) continue;
    return {
      logLikelihood: value + 0.5 * rows * Math.log(2 * Math.PI) - 0.5 * determinant,
      mean: path[rows - 1],
      variance: 1 / diagonal[rows - 1],
      /** The law of every place. */
      course() {
        const variances = new Float64Array(rows);
        for (let i = rows - 1; i >= 0; i--)
          variances[i] = 1 / diagonal[i] + (i + 1 < rows ? (tie / diagonal[i]) ** 2 * variances[i + 1] : 0);
        return { mean: path, variance: variances };
      },
    };
  }
}

/** The law of every place as the rows before it tell it, taken as normal after each: an assumed-density filter. */
export function pathAhead(rows: number, { first, next, slope, seen, variance }: LatentPath): Course {
  const course: Course = { mean: new Float64Array(rows), variance: new Float64Array(rows) };
  let { mean, variance: wide } = first;
  for (let row = 0; row < rows; row++) {
    course.mean[row] = mean;
    course.variance[row] = wide;
    let place = mean;
    let bend = 0;
    for (let round = 0; round < MOST_STEPS; round++) {
      const own = seen(row, place);
      bend = Math.max(0, own.bend);
      const step = (own.slope - (place - mean) / wide) / (bend + 1 / wide);
      // Far from what the row says, a bend tells little of the way there.
      place += Math.max(-2, Math.min(2, step));
      if (Math.abs(step) < 1e-6) break;
    }
    mean = next(place);
    wide = slope ** 2 / (bend + 1 / wide) + variance;
  }
  return course;
}
