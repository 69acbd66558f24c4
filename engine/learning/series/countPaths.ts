import { logChoose } from '../../../common/laws/specialFunctions';
import type { TestValidation } from '../../../common/learning/timeSeriesCatalogue';
import { Refusal } from '../../work/refusal';
import { freely } from './ahead';
import type { SeriesData } from './seriesData';
import { keptFor, type SeriesMaker, type SeriesParameter, spread } from './seriesModel';
import { drawnFrom, endOf, type LatentPath, latentPath, pathAhead } from './volatility';

/** Counts whose rate wanders on a log scale. */
export const counts: SeriesMaker = (_spec, data) => {
  const { values, trials, horizon } = data;
  const [series] = values;
  if (series.some((value) => !Number.isNaN(value) && !(value >= 0 && Number.isInteger(value))))
    throw new Refusal('Counts must be whole numbers, 0 or more.');
  if (trials.some((exposure) => !(exposure > 0))) throw new Refusal('Each exposure must be above 0.');
  const [total, exposure] = totals(data);
  const start = Math.log((total + 0.5) / exposure);
  const later = trials[trials.length - 1];
  const latent = (sw: number): LatentPath => ({
    first: { mean: start, variance: 25 },
    next: (before) => before,
    slope: 1,
    variance: sw ** 2,
    start,
    seen(row, z) {
      const count = series[row];
      if (Number.isNaN(count)) return { log: 0, slope: 0, bend: 0 };
      const expected = trials[row] * Math.exp(z);
      return { log: count * z - expected, slope: count - expected, bend: expected };
    },
  });
  const path = (sw: number) => latentPath(series.length, latent(sw));
  const end = keptFor(([sw]) => endOf(path(sw)));
  return {
    parameters: [spread('sw', 'Movement of the log rate (σw)', 2)],
    closed: [],
    hasLevel: true,
    work: 300 * series.length,
    logLikelihood: ([sw]) => path(sw).logLikelihood,
    course([sw]) {
      const found = path(sw);
      return { latent: { ...found.course(), back: Math.exp }, end: endOf(found) };
    },
    oneStep([sw], random) {
      const { mean, variance } = pathAhead(series.length, latent(sw));
      const { poisson } = freely(random);
      return mean.map((place, row) => {
        const z = place + Math.sqrt(variance[row]) * random.normal();
        return poisson(1, trials[row] * Math.exp(z));
      });
    },
    draw(own, random, ahead = freely(random)) {
      const [sw] = own;
      let now = drawnFrom(end(own), random);
      const level = Math.exp(now);
      const forecast = new Float64Array(horizon);
      for (let step = 0; step < horizon; step++) {
        now += sw * random.normal();
        forecast[step] = ahead.poisson(step + 1, later * Math.exp(now));
      }
      return { closed: [], forecasts: [forecast], level };
    },
  };
};

/** Successes among trials whose chance wanders on a log odds scale; a test may miss some and flag others. */
export const proportions: SeriesMaker = (spec, data) => {
  const { values, trials, horizon } = data;
  const [series] = values;
  series.forEach((value, row) => {
    if (!Number.isNaN(value) && !(Number.isInteger(value) && value >= 0 && value <= trials[row]))
      throw new Refusal(`Row ${row + 1} needs a whole number of successes, from 0 to its trials.`);
  });
  const [total, all] = totals(data);
  const average = (total + 0.5) / (all + 1);
  const start = Math.log(average / (1 - average));
  const { test } = spec;
  const parameters: SeriesParameter[] = [spread('sw', 'Movement of the log odds (σw)', 2)];
  if (test) {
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
  const later = trials[trials.length - 1];
  const chance = (z: number, own: ArrayLike<number>) => {
    const share = shareOf(z);
    return test ? own[1] * share + (1 - own[2]) * (1 - share) : share;
  };
  const latent = (own: ArrayLike<number>): LatentPath => ({
    first: { mean: start, variance: 25 },
    next: (before) => before,
    slope: 1,
    variance: own[0] ** 2,
    start,
    seen(row, z) {
      const count = series[row];
      if (Number.isNaN(count)) return { log: 0, slope: 0, bend: 0 };
      const n = trials[row];
      const log = (at: number) => {
        const p = Math.min(1 - 1e-12, Math.max(1e-12, chance(at, own)));
        return count * Math.log(p) + (n - count) * Math.log(1 - p);
      };
      const h = 1e-3;
      const [below, middle, above] = [log(z - h), log(z), log(z + h)];
      return { log: middle, slope: (above - below) / (2 * h), bend: (2 * middle - above - below) / h ** 2 };
    },
  });
  const path = (own: ArrayLike<number>) => latentPath(series.length, latent(own));
  const end = keptFor((own) => endOf(path(own)));
  return {
    parameters,
    closed: [],
    hasLevel: true,
    work: 900 * series.length,
    logLikelihood: (own) => path(own).logLikelihood,
    besides: test && (([, sensitivity, specificity]) => validationOf(test, sensitivity, specificity)),
    course(own) {
      const found = path(own);
      return { latent: { ...found.course(), back: shareOf }, end: endOf(found) };
    },
    oneStep(own, random) {
      const { mean, variance } = pathAhead(series.length, latent(own));
      const { binomial } = freely(random);
      return mean.map((place, row) => {
        const z = place + Math.sqrt(variance[row]) * random.normal();
        return binomial(1, trials[row], chance(z, own));
      });
    },
    draw(own, random, ahead = freely(random)) {
      let now = drawnFrom(end(own), random);
      const level = shareOf(now);
      const forecast = new Float64Array(horizon);
      for (let step = 0; step < horizon; step++) {
        now += own[0] * random.normal();
        forecast[step] = ahead.binomial(step + 1, later, chance(now, own));
      }
      return { closed: [], forecasts: [forecast], level };
    },
  };
};

/** The logarithm of how likely the test did as it did where the truth was known. */
function validationOf(test: TestValidation, sensitivity: number, specificity: number): number {
  const part = (hits: number, tested: number, chance: number) =>
    logChoose(tested, hits) +
    (hits && hits * Math.log(chance)) +
    (tested > hits ? (tested - hits) * Math.log1p(-chance) : 0);
  return (
    part(test.detected, test.infectedTested, sensitivity) +
    part(test.cleared, test.uninfectedTested, specificity)
  );
}

function shareOf(logOdds: number): number {
  return 1 / (1 + Math.exp(-logOdds));
}

function totals({ values, trials }: SeriesData): [hits: number, trials: number] {
  let [hits, all] = [0, 0];
  values[0].forEach((value, row) => {
    if (Number.isNaN(value)) return;
    hits += value;
    all += trials[row];
  });
  return [hits, all];
}
