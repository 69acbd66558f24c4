/*
 * Writes what the gallery's pictures of time series show: the end of each kind's example data and what the engine
 * makes of it. Run it again when the examples or the models change:
 *   node bench/run.mjs scripts/seriesForecasts/main.ts && npm run format
 */
import { writeFileSync } from 'node:fs';
import type { LearningConstruct } from '../../common/document/learningTypes';
import { TimeSeriesCatalogue, type TimeSeriesKindEntry } from '../../common/learning/timeSeriesCatalogue';
import type { SeriesBand, TimeSeriesReport } from '../../common/routes/seriesReportTypes';
import { seriesReport } from '../../engine/analyses/seriesReport';
import { neverStop } from '../../engine/work/stop';
import type { PreviewSeries } from '../../page/library/gallery/previews/seriesForecast';
import { dampedSample } from './dampedSample';
import { exampleSpec } from './exampleSpec';

const FILE = 'page/library/gallery/previews/seriesForecasts.json';

/** Steps ahead, and rows of the data, where they are not as for most. */
const HORIZONS: Partial<Record<string, number>> = { seasonal: 24, timeVaryingRegression: 5 };
const ROWS: Partial<Record<string, number>> = {
  seasonal: 72,
  garch: 120,
  stochasticVolatility: 120,
  changePoint: 120,
  changeRate: 112,
  hiddenMarkov: 112,
  regimeSwitching: 520,
};
const MOST_ROWS = 36;
/** The kinds whose picture shows what lies behind the values. */
const HIDDEN = new Set<string>([
  'counts',
  'proportions',
  'hiddenMarkov',
  'regimeSwitching',
  'tracking',
  'timeVaryingRegression',
  'commonTrend',
]);

const pictures = await Promise.all(
  TimeSeriesCatalogue.filter(({ value }) => value !== 'stateSpace').map(
    async (entry) => [entry.value, await pictureOf(entry)] as const,
  ),
);
writeFileSync(FILE, JSON.stringify(Object.fromEntries(pictures)));

async function pictureOf(entry: TimeSeriesKindEntry): Promise<PreviewSeries> {
  const { value } = entry;
  const sampled = value === 'dampedTrend' ? { ...entry, example: dampedSample() } : entry;
  const spec = exampleSpec(sampled, HORIZONS[value] ?? 12);
  const construct = { kind: 'timeSeries', spec } as LearningConstruct;
  const report = await seriesReport(construct, {}, { stop: neverStop });
  const { observed, series, volatility, changeTimes } = report;
  const rows = ROWS[entry.value] ?? MOST_ROWS;
  const end = <T>(values: T[]) => values.slice(-rows);
  if (series && entry.value === 'var') {
    const [first, second] = series.map(({ name, ...own }) => ({
      name,
      observed: end(own.observed),
      forecast: own.forecast.map(outer),
    }));
    return { ...first, second };
  }
  const tested = spec.series.at(-1)!.n ?? 1;
  const latent = HIDDEN.has(entry.value) && latentOf(report);
  return {
    observed: end(report.latentObserved ?? observed).map(short),
    // Positives as a share of those tested.
    forecast: report.forecast.map((band) => outer(band.map((value) => value / tested))),
    ...(latent && { latent: end(latent).map(short) }),
    ...(volatility && { volatility: end(volatility).map((band) => short(band[2])) }),
    ...(changeTimes && { change: Math.round(changeTimes[0][2]) }),
  };
}

/** The hidden quantity at each row. */
function latentOf({ latent, trend, smoothed, regimes, observed }: TimeSeriesReport) {
  if (regimes) return regimeLevels(regimes, observed);
  return (latent ?? trend ?? smoothed)?.map((band) => band[2]);
}

/** What is to be expected of each value from the regimes that the series may be in. */
function regimeLevels(regimes: number[][], observed: (number | null)[]) {
  const levels = regimes[0].map((_, k) => {
    const chances = regimes.map((row) => row[k]);
    const sum = observed.reduce<number>((total, value, row) => total + chances[row] * (value ?? 0), 0);
    return sum / chances.reduce((a, b) => a + b);
  });
  return regimes.map((row) => row.reduce((sum, chance, k) => sum + chance * levels[k], 0));
}

function outer([low, , median, , high]: SeriesBand): [low: number, median: number, high: number] {
  return [short(low), short(median), short(high)];
}

function short<T extends number | null>(value: T): T {
  return (value === null ? null : Number(value.toPrecision(4))) as T;
}
