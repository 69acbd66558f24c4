/*
 * Models counts and shares of successes whose rate or chance follows a random walk that is not
 * observed itself. Each maker checks the data, names its parameters and describes the walk through
 * `latent`: where it starts, how it moves and how well a place on it explains a row's count.
 * wanderingSeries turns that into a likelihood, a smoothed course, one-step draws and forecasts.
 * Parameters travel as one array, `own`, whose order matters: the step size first, then a test's
 * sensitivity and specificity if there is one, then the regressors' coefficients.
 */
import { logChoose } from '../../../common/laws/specialFunctions';
import type { TestValidation } from '../../../common/learning/timeSeriesCatalogue';
import { keptFor } from '../../../common/lists/keptFor';
import { Refusal } from '../../work/refusal';
import { type Ahead, freely } from './ahead';
import { regressorEffects } from './regressorEffects';
import type { SeriesData } from './seriesData';
import { type SeriesMaker, type SeriesModel, type SeriesParameter, spread } from './seriesModel';
import type { Course } from './smoother';
import { drawnFrom, endOf, type LatentPath, latentPath, pathAhead } from './volatility';

/** How far apart logarithms of rates and odds usually lie: a regressor may change them by ten times that. */
export const LOG_DEVIATION = 0.25;

/** Counts whose rate wanders on a log scale. */
export const counts: SeriesMaker = (_spec, data) => {
  const { values, trials } = data;
  const [series] = values;
  if (series.some((value) => !Number.isNaN(value) && !(value >= 0 && Number.isInteger(value))))
    throw new Refusal('Counts must be whole numbers, 0 or more.');
  if (trials.some((exposure) => !(exposure > 0))) throw new Refusal('Each exposure must be above 0.');
  const [total, exposure] = totals(data);
  // The half keeps the logarithm finite when nothing was counted: no events in an exposure of 10
  // start the path at log(0.05), about -3.
  const start = Math.log((total + 0.5) / exposure);
  const { parameters, effects } = regressorEffects(data, LOG_DEVIATION, 1);
  const latent = (own: Float64Array): LatentPath => {
    const added = effects(own);
    return {
      ...wandering(start, own[0]),
      seen(row, place) {
        const count = series[row];
        // A missing count pulls the path nowhere, so zeros let it pass through the gap.
        if (Number.isNaN(count)) return { log: 0, slope: 0, bend: 0 };
        const z = place + added[row];
        const expected = trials[row] * Math.exp(z);
        // The Poisson log likelihood without the terms that neither path nor parameters change.
        // `slope` is its first derivative by z, `bend` the second with its sign turned.
        return { log: count * z - expected, slope: count - expected, bend: expected };
      },
    };
  };
  return {
    parameters: [spread('sw', 'Movement of the log rate (σw)', 2), ...parameters],
    work: 300 * series.length,
    ...wanderingSeries(data, {
      latent,
      effects,
      back: Math.exp,
      drawn: (ahead, step, exposed, z) => ahead.poisson(step, exposed * Math.exp(z)),
    }),
  };
};

/** Successes among trials whose chance wanders on a log odds scale; a test may miss some and flag others. */
export const proportions: SeriesMaker = (spec, data) => {
  const { values, trials } = data;
  const [series] = values;
  series.forEach((value, row) => {
    if (!Number.isNaN(value) && !(Number.isInteger(value) && value >= 0 && value <= trials[row]))
      throw new Refusal(`Row ${row + 1} needs a whole number of successes, from 0 to its trials.`);
  });
  const [total, all] = totals(data);
  // Lies between 0 and 1 even if none or all succeeded, so that the log odds stay finite: 0 of 9
  // gives 0.5 / 10 = 0.05.
  const average = (total + 0.5) / (all + 1);
  const start = Math.log(average / (1 - average));
  const { test } = spec;
  const parameters: SeriesParameter[] = [spread('sw', 'Movement of the log odds (σw)', 2)];
  if (test) {
    // A uniform law updated by the test's own trial: 18 found among 20 give Beta(19, 3, 0, 1).
    const law = (hits: number, tested: number) => `Beta(${1 + hits}, ${1 + tested - hits}, 0, 1)`;
    parameters.push(
      {
        id: 'sensitivity',
        name: 'Sensitivity',
        support: 'unit',
        law: law(test.detected, test.infectedTested),
      },
      {
        id: 'specificity',
        name: 'Specificity',
        support: 'unit',
        law: law(test.cleared, test.uninfectedTested),
      },
    );
  }
  // Has to come after the test's parameters are pushed, since the number passed tells where in
  // `own` the coefficients begin.
  const { parameters: coefficients, effects } = regressorEffects(data, LOG_DEVIATION, parameters.length);
  parameters.push(...coefficients);
  const chance = (z: number, own: ArrayLike<number>) => {
    // With sensitivity 0.9, specificity 0.95 and a true share of 0.2, a positive turns up with
    // chance 0.18 + 0.04 = 0.22.
    const share = shareOf(z);
    return test ? own[1] * share + (1 - own[2]) * (1 - share) : share;
  };
  const latent = (own: Float64Array): LatentPath => {
    const added = effects(own);
    return {
      ...wandering(start, own[0]),
      seen(row, place) {
        const count = series[row];
        if (Number.isNaN(count)) return { log: 0, slope: 0, bend: 0 };
        const n = trials[row];
        const log = (at: number) => {
          // Kept off 0 and 1, where a logarithm would be infinite and 0 times it NaN, which would
          // spoil the differences below.
          const p = Math.min(1 - 1e-12, Math.max(1e-12, chance(at, own)));
          return count * Math.log(p) + (n - count) * Math.log(1 - p);
        };
        const [z, h] = [place + added[row], 1e-3];
        // Differences over a small step stand in for the derivatives, so the same code serves with
        // and without a test. `bend` is again minus the second derivative.
        const [below, middle, above] = [log(z - h), log(z), log(z + h)];
        return { log: middle, slope: (above - below) / (2 * h), bend: (2 * middle - above - below) / h ** 2 };
      },
    };
  };
  return {
    parameters,
    work: 900 * series.length,
    besides: test && (([, sensitivity, specificity]) => validationOf(test, sensitivity, specificity)),
    ...wanderingSeries(data, {
      latent,
      effects,
      back: shareOf,
      drawn: (ahead, step, tested, z, own) => ahead.binomial(step, tested, chance(z, own)),
    }),
  };
};

interface WanderingParts {
  latent(own: Float64Array): LatentPath;
  /** What regressors add to the path in each row, the forecast rows too. */
  effects(own: Float64Array): Float64Array;
  /** From the path's scale to that of the level. */
  back(z: number): number;
  /** A count at a step, by its exposure or trials and the place of the path. */
  drawn(ahead: Ahead, step: number, trials: number, z: number, own: Float64Array): number;
}

/** What all series share whose path wanders unseen; its first parameter is the size of a step. */
function wanderingSeries(
  { values: [series], trials, horizon }: SeriesData,
  { latent, effects, back, drawn }: WanderingParts,
): Omit<SeriesModel, 'parameters' | 'work'> {
  // Forecast steps are taken to have the exposure or trials of the last row.
  const later = trials[trials.length - 1];
  const path = (own: Float64Array) => latentPath(series.length, latent(own));
  const end = keptFor((own: Float64Array) => endOf(path(own)));
  return {
    closed: [],
    effects,
    hasLevel: true,
    logLikelihood: (own) => path(own).logLikelihood,
    course(own) {
      const found = path(own);
      // The course has the regressors' part added, while `end` is the bare path.
      return { latent: { ...shifted(found.course(), effects(own)), back }, end: endOf(found) };
    },
    oneStep(own, random) {
      const added = effects(own);
      const { mean, variance } = pathAhead(series.length, latent(own));
      const free = freely(random);
      return mean.map((place, row) => {
        const z = place + added[row] + Math.sqrt(variance[row]) * random.normal();
        return drawn(free, 1, trials[row], z, own);
      });
    },
    draw(own, random, ahead = freely(random)) {
      // With 8 rows and 2 steps ahead, three effects are left: that of the last row for the
      // present level, then one for each forecast.
      const [last, ...added] = effects(own).subarray(series.length - 1);
      let now = drawnFrom(end(own), random);
      const level = back(now + last);
      const forecast = new Float64Array(horizon);
      for (let step = 0; step < horizon; step++) {
        // The path gathers its steps, whereas a regressor's part counts in its own step and is not
        // carried on.
        now += own[0] * random.normal();
        forecast[step] = drawn(ahead, step + 1, later, now + added[step], own);
      }
      return { closed: [], forecasts: [forecast], level };
    },
  };
}

/** The logarithm of how likely the test did as it did where the truth was known. */
function validationOf(test: TestValidation, sensitivity: number, specificity: number): number {
  // Without hits or without misses the matching logarithm is skipped, as 0 times minus infinity
  // would be NaN: with 20 of 20 found, a sensitivity of 1 scores 0.
  const part = (hits: number, tested: number, chance: number) =>
    logChoose(tested, hits) +
    (hits && hits * Math.log(chance)) +
    (tested > hits ? (tested - hits) * Math.log1p(-chance) : 0);
  return (
    part(test.detected, test.infectedTested, sensitivity) +
    part(test.cleared, test.uninfectedTested, specificity)
  );
}

/** A path that moves by steps of that size from about where it starts. */
function wandering(start: number, size: number): Omit<LatentPath, 'seen'> {
  // One standard deviation is 5 on the log scale, a factor of about 148 either way, so the start
  // hardly binds the path.
  return {
    first: { mean: start, variance: 25 },
    next: (before) => before,
    slope: 1,
    variance: size ** 2,
    start,
  };
}

/** With what the regressors add in each row. */
function shifted({ mean, variance }: Course, added: Float64Array): Course {
  return { mean: mean.map((place, row) => place + added[row]), variance };
}

function shareOf(logOdds: number): number {
  return 1 / (1 + Math.exp(-logOdds));
}

function totals({ values, trials }: SeriesData): [hits: number, trials: number] {
  let [hits, all] = [0, 0];
  values[0].forEach((value, row) => {
    // The row's trials stay out too, or the rate would seem too low.
    if (Number.isNaN(value)) return;
    hits += value;
    all += trials[row];
  });
  return [hits, all];
}
