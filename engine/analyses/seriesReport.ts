import type { LearningConstruct, SeriesSpec } from '../../common/document/learningTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import { record } from '../document/foreignRecords';
import { seriesReading } from '../learning/kinds/timeSeries';
import { type Course, courses } from '../learning/series/smoother';
import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { quantileOf } from './fitCheck/checks';

export interface SeriesSettings {
  /** Values that are known of later steps; 0 is the level now. */
  future: { points?: Record<string, number>; ranges?: Record<string, [number | null, number | null]> };
  /** Asks how likely the series passes a value. */
  threshold: { value: number; below?: boolean };
}

/** Quantiles at 5, 25, 50, 75 and 95 %; nothing where too little is known. */
type Band = number[];
const SHARES = [0.05, 0.25, 0.5, 0.75, 0.95];

/** Paths of the forecasts, and draws of the parameters behind bands. */
const PATHS = 2000;
const DRAWS = 200;
/** The first rows only tell where a series starts. */
const FIRST_ROW = 3;
/** Operations that bands from row to row may take where each row needs a pass of its own. */
const MOST_WORK = 3e9;
const PURPOSE = 341;

/** How a learned series runs: what was to be expected of each value, and what comes next. */
export function seriesReport(construct: LearningConstruct, settings: Partial<SeriesSettings>, stop: Stop) {
  const spec = construct.spec as unknown as SeriesSpec;
  const random = randomStream({ seed: 1, purpose: PURPOSE });
  const { data, model, draws, upTo } = seriesReading(spec, PATHS, random, stop);
  const back = spec.log ? Math.exp : (value: number) => value;
  const few = Array.from({ length: DRAWS }, (_, i) => draws[Math.floor((i * PATHS) / DRAWS)]);
  const [series] = data.values;
  const rows = series.length;
  const { points = {}, ranges = {} } = record(settings.future);
  const given = Object.keys(points).length > 0;
  if (Object.keys(ranges).length || '0' in points || (given && !model.linear))
    throw new Refusal(
      'This engine cannot take account of the values entered for later steps in this series. Remove them to see its course.',
    );

  const paths = draws.map((values, i) => {
    if (i % 16 === 0) stop.check();
    return model.draw(values, random);
  });
  const forecastOf = (k: number) =>
    Array.from({ length: data.horizon }, (_, step) =>
      bandOf(
        paths.map(({ forecasts }) => forecasts[k][step]),
        back,
      ),
    );
  const observed = data.values.map((column) =>
    Array.from(column, (value) => (Number.isNaN(value) ? null : back(value))),
  );
  const common = {
    times: Array.from(series, (_, row) => spec.times?.[row] ?? String(row + 1)),
    observed: observed[0],
    particles: PATHS,
  };

  if (model.linear) {
    const extended = new Float64Array(rows + data.horizon).fill(Number.NaN);
    extended.set(series);
    for (const [step, value] of Object.entries(points))
      if (Number(step) <= data.horizon)
        extended[rows + Number(step) - 1] = spec.log ? Math.log(value) : value;
    const found = few.map((values) => {
      stop.check();
      return courses(model.linear!(values), extended);
    });
    const bands = (of: (each: (typeof found)[number]) => Course, from: number, to: number) =>
      Array.from({ length: to - from }, (_, i) => mixtureBand(found.map(of), from + i, back));
    const oneStep = bands(({ ahead }) => ahead, 0, rows).map((band, row) => (row < FIRST_ROW ? [] : band));
    return {
      ...common,
      oneStep,
      oneStepExact: true,
      oneStepCoverage: coverageOf(observed[0], oneStep),
      ...(model.hasLevel && { smoothed: bands(({ level }) => level, 0, rows), smoothedExact: true }),
      forecast: bands(({ value }) => value, rows, rows + data.horizon).map((band, step) => {
        const known = points[step + 1];
        return known === undefined ? band : SHARES.map(() => known);
      }),
      forecastExact: true,
      ...(given
        ? { conditionedOn: settings.future, smoothedConditioned: true }
        : thresholdOf(paths, settings.threshold, back)),
      summary: summaryOf(observed[0], oneStep),
    };
  }

  // Each row needs a pass over those before it, so long series are followed at their end.
  const followed = Math.min(rows - FIRST_ROW, Math.floor(MOST_WORK / (DRAWS * model.work)));
  const ahead: Band[][] = data.names.map(() => Array.from({ length: rows }, () => []));
  for (let row = rows - followed; row < rows; row++) {
    stop.check();
    const before = modelBefore(row, upTo);
    if (!before) continue;
    const next = few.map((values) => before.draw(values, random).forecasts);
    ahead.forEach((bands, k) => {
      bands[row] = bandOf(
        next.map((forecasts) => forecasts[k][0]),
        back,
      );
    });
  }
  const changes = model.changes
    ? Array.from({ length: model.changes }, (_, k) =>
        bandOf(
          paths.map((path) => path.changes![k]),
          (row) => row,
        ),
      )
    : undefined;
  return {
    ...common,
    oneStep: ahead[0],
    oneStepCoverage: coverageOf(observed[0], ahead[0]),
    forecast: forecastOf(0),
    ...(changes && { changeTimes: changes }),
    ...thresholdOf(paths, settings.threshold, back),
    ...(data.names.length > 1 && {
      series: data.names.map((name, k) => ({
        name,
        observed: observed[k],
        oneStep: ahead[k],
        forecast: forecastOf(k),
        oneStepCoverage: coverageOf(observed[k], ahead[k]),
      })),
    }),
    summary: summaryOf(observed[0], ahead[0]),
  };
}

/** Nothing while there are too few rows for the model. */
function modelBefore(row: number, upTo: ReturnType<typeof seriesReading>['upTo']) {
  try {
    return upTo(row);
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

function bandOf(values: number[], back: (value: number) => number): Band {
  const known = Float64Array.from(values.filter(Number.isFinite)).sort();
  return known.length < values.length / 2 ? [] : SHARES.map((share) => back(quantileOf(known, share)));
}

/** Quantiles of Normal laws that weigh alike, one for each draw of the parameters. */
function mixtureBand(found: Course[], row: number, back: (value: number) => number): Band {
  const means = found.map(({ mean }) => mean[row]);
  const spreads = found.map(({ variance }) => Math.sqrt(variance[row]));
  if (!means.every(Number.isFinite)) return [];
  const widest = 8 * Math.max(...spreads);
  return SHARES.map((share) => {
    let [low, high] = [Math.min(...means) - widest, Math.max(...means) + widest];
    for (let round = 0; round < 40 && high > low; round++) {
      const middle = (low + high) / 2;
      let below = 0;
      for (let i = 0; i < means.length; i++)
        below +=
          spreads[i] > 0 ? standardNormalCdf((middle - means[i]) / spreads[i]) : Number(means[i] <= middle);
      if (below < share * means.length) low = middle;
      else high = middle;
    }
    return back((low + high) / 2);
  });
}

/** The share of values inside the outer band. */
function coverageOf(observed: (number | null)[], bands: Band[]): number | undefined {
  const told = observed.flatMap((value, row) =>
    value !== null && bands[row].length ? [{ value, band: bands[row] }] : [],
  );
  if (!told.length) return undefined;
  return told.filter(({ value, band }) => value >= band[0] && value <= band[4]).length / told.length;
}

/** How likely the series lies beyond a value at each step, and at any up to it. */
function thresholdOf(
  paths: { forecasts: ArrayLike<number>[] }[],
  threshold: SeriesSettings['threshold'] | undefined,
  back: (value: number) => number,
) {
  if (!threshold || !Number.isFinite(threshold.value)) return {};
  const { value, below = false } = threshold;
  const steps = paths[0].forecasts[0].length;
  const atStep = new Array<number>(steps).fill(0);
  const byStep = new Array<number>(steps).fill(0);
  for (const { forecasts } of paths) {
    let passed = false;
    for (let step = 0; step < steps; step++) {
      const next = back(forecasts[0][step]);
      const beyond = below ? next < value : next > value;
      passed ||= beyond;
      if (beyond) atStep[step] += 1 / paths.length;
      if (passed) byStep[step] += 1 / paths.length;
    }
  }
  return { threshold: { value, below, atStep, byStep, particles: paths.length } };
}

function summaryOf(observed: (number | null)[], bands: Band[]) {
  const coverage = coverageOf(observed, bands);
  if (coverage === undefined) return [];
  const percent = `**${Math.round(100 * coverage)} %** of the values lie inside the band that should hold 90 %`;
  return coverage < 0.8
    ? [{ level: 'warning', text: `${percent}: the series is less certain than the model says.` }]
    : [{ level: 'finding', text: `${percent}.` }];
}
