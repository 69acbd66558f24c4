/*
 * Works out what a model supposes behind the values, in bands or chances for each row. Models with
 * change points, and those of several series that act on each other, read it from the drawn paths;
 * the others compute courses from a few draws of the parameters. The first branch that fits
 * returns, so a model's order among them matters. Fields that a model has nothing to say about
 * stay absent.
 */
import type { SeriesSpec } from '../../common/document/learningTypes';
import type { SeriesBand, TimeSeriesReport } from '../../common/routes/seriesReportTypes';
import type { SeriesData } from '../learning/series/seriesData';
import type { SeriesModel } from '../learning/series/seriesModel';
import { seenThrough } from '../learning/series/severalSeries';
import type { Stop } from '../work/stop';
import { drawnBand, mixtureBands } from './seriesBands';
import type { Path } from './seriesPaths';

type Hidden = Partial<
  Pick<
    TimeSeriesReport,
    | 'regimes'
    | 'regimesExact'
    | 'volatility'
    | 'volatilityExact'
    | 'latent'
    | 'latentLabel'
    | 'latentObserved'
    | 'trend'
    | 'smoothed'
    | 'cross'
  >
>;

/**
 * For figures that are already on the scale to be shown.
 */
const same = (value: number) => value;

/** What lies behind the values, row by row. `few`: draws of the parameters. */
export function hiddenCourses(
  spec: SeriesSpec,
  data: SeriesData,
  model: SeriesModel,
  few: readonly Float64Array[],
  paths: readonly Path[],
  stop: Stop,
): Hidden {
  const { values, trials } = data;
  // A count of 30 among 50 trials shows as 0.6, which can be compared with the latent share or
  // rate.
  const perUnit = () =>
    Array.from(values[0], (value, row) => (Number.isNaN(value) ? null : value / trials[row]));
  if (spec.model === 'changeRate') {
    // Regressors act on the logarithm of a rate, so an effect of 0 leaves it as it is.
    const rate = (own: number, effect: number) => own * Math.exp(effect);
    return { latent: stretches(data, paths, 1, rate), latentObserved: perUnit() };
  }
  if (spec.model === 'changePoint' && spec.changeIn !== 'variance') {
    const level = (own: number, effect: number) => (spec.log ? Math.exp(own + effect) : own + effect);
    // Where both level and variance change, each stretch has two figures in closed, and stretches
    // must step over the second.
    return { smoothed: stretches(data, paths, spec.changeIn === 'both' ? 2 : 1, level) };
  }
  if (spec.model === 'var') return { cross: crossEffects(data, paths) };
  if (model.severalLinear) {
    const trends = few.map((own) => {
      stop.check();
      const linear = model.severalLinear!(own);
      return seenThrough(linear, values, linear.window(0, 0));
    });
    return { trend: mixtureBands(trends, same) };
  }
  if (!model.course) return {};
  const found = few.map((own) => {
    stop.check();
    return model.course!(own);
  });
  // The first draw decides which fields there are. The code below reads the same fields from the
  // other draws without asking, so they must agree, and there must be at least one draw.
  const [{ regimes, volatility, latent }] = found;
  const result: Hidden = {};
  if (regimes) {
    // Averaged by position: regime k has to mean the same one in every draw.
    const average = regimes.map((_, k) => {
      const own = found.map((each) => each.regimes![k]);
      const mean = (of: (regime: (typeof own)[number]) => number) =>
        own.reduce((sum, regime) => sum + of(regime), 0) / own.length;
      return {
        level: mean(({ level }) => level),
        chances: Array.from(values[0], (__, row) => mean(({ chances }) => chances[row])),
      };
    });
    // Sorted only after averaging, and before the rows are read, so that in each row the first
    // chance belongs to the lowest level.
    average.sort((a, b) => a.level - b.level);
    result.regimes = Array.from(values[0], (_, row) => average.map(({ chances }) => chances[row]));
    result.regimesExact = true;
  }
  if (volatility) {
    result.volatility = Array.from(values[0], (_, row) =>
      drawnBand(
        found.map((each) => each.volatility![row]),
        same,
      ),
    );
    result.volatilityExact = spec.model === 'garch';
  }
  if (latent) {
    // All draws share the way back of the first, so it may not depend on the parameters.
    result.latent = mixtureBands(
      found.map((each) => each.latent!),
      latent.back,
    );
    result.latentObserved = perUnit();
    if (spec.model === 'proportions') result.latentLabel = 'prevalence';
  }
  return result;
}

/** The first figure of the stretch in which each row lies, with what regressors do there; each stretch has so many. */
function stretches(
  { values }: SeriesData,
  paths: readonly Path[],
  figures: number,
  shown: (own: number, effect: number) => number,
): SeriesBand[] {
  const weights = paths.map(({ weight }) => weight);
  return Array.from(values[0], (_, row) =>
    drawnBand(
      paths.map(({ changes = [], closed, effects }) => {
        // A change belongs to the row where the new stretch begins. With a change at 30, row 29
        // counts 0 and row 30 counts 1, which with two figures each reads closed[2].
        const stretch = changes.filter((change) => change <= row).length;
        return shown(closed[stretch * figures], effects?.[row] ?? 0);
      }),
      same,
      weights,
    ),
  );
}

/** What each series does to another a step later. */
function crossEffects({ names }: SeriesData, paths: readonly Path[]): TimeSeriesReport['cross'] {
  const count = names.length;
  // The constants come first, then the lags of each series, then what is left; all lags are alike in number.
  const all = paths[0].closed.length - count - count - (count * (count - 1)) / 2;
  return names.flatMap((to, i) =>
    names.flatMap((from, j) => {
      if (i === j) return [];
      // Each receiving series has all / count places in a row, beginning with the first lag of
      // every series. For two series of order 1, closed has 9 entries and all is 4; the effect of
      // the first on the second is at 2 + 2 + 0 = 4.
      const effects = paths.map(({ closed }) => closed[count + (i * all) / count + j]);
      const positive = effects.filter((effect) => effect > 0).length / effects.length;
      return [{ from, to, quantiles: drawnBand(effects, same), pPositive: positive }];
    }),
  );
}
