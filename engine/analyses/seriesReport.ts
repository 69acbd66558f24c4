/*
 * Works out what a learned time series was expected to do at each past row and what it will do
 * next. Parameter draws are read once, and the way on depends on the model: a linear one mixes
 * exact courses over a thinned set of draws, any other is followed through weighted random paths.
 * Future values or ranges the user fixes are either added to the data as known rows or met by the
 * paths. The classical fit is computed beside this, and the summary is written last, from the
 * finished result.
 */
import type { LearningConstruct, SeriesSpec } from '../../common/document/learningTypes';
import type { SeriesConfig } from '../../common/routes/analysisRouteTypes';
import type { SeriesBand, TimeSeriesReport } from '../../common/routes/seriesReportTypes';
import type { PosteriorRequest } from '../learning/kinds/kindRules';
import { modelOf, seriesReading } from '../learning/kinds/timeSeries';
import type { ProposalData } from '../learning/proposal';
import { findingsOf } from '../learning/series/ahead';
import { type Course, courses } from '../learning/series/smoother';
import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import type { Stop } from '../work/stop';
import { type Back, coverageOf, drawnBand, mixtureBand } from './seriesBands';
import { observedOf, seriesClassical } from './seriesClassical';
import { type Crossing, crossingChances, crossingOf } from './seriesCrossing';
import { hiddenCourses } from './seriesHidden';
import { countedCrossings, drawnPaths, withFindings, withKnownRows } from './seriesPaths';
import { seriesSummary } from './seriesSummary';

/** Paths of the forecasts, and draws of the parameters behind bands. */
const PATHS = 2000;
const DRAWS = 200;
/** Laws take the place of drawn values where they are known, so fewer draws say as much; passes over a long series add up. */
const [FEWEST_LAWS, LAWS_WORK] = [25, 1e7];
/** The first rows only tell where a series starts. */
const FIRST_ROW = 3;
/** Operations that bands from row to row may take where each row needs a pass of its own. */
const MOST_WORK = 3e9;
const PURPOSE = 341;

/** How a learned series runs: what was to be expected of each value, and what comes next. */
export async function seriesReport(
  construct: LearningConstruct,
  settings: SeriesConfig,
  { stop, workers, search }: { stop: Stop; workers?: RouteContext; search?: ProposalData },
): Promise<TimeSeriesReport> {
  const spec = construct.spec as SeriesSpec;
  // courseOf runs synchronously, so the call to spread has to stand first: the classical fit is
  // then asked for before this thread becomes busy with the draws.
  const [classical, found] = await Promise.all([
    workers && workers.threads > 1
      ? spread(workers, 'seriesClassical', [spec]).then(([fit]) => fit)
      : seriesClassical(spec, { stop }),
    courseOf(spec, settings, { stop, run: workers?.run, search }),
  ]);
  return { ...found, classical, summary: seriesSummary(found) };
}

function courseOf(
  spec: SeriesSpec,
  settings: SeriesConfig,
  { stop, run, search }: Pick<PosteriorRequest, 'stop' | 'run' | 'search'>,
): Omit<TimeSeriesReport, 'summary' | 'classical'> {
  // The seed is fixed, so equal input starts from the same stream. Reading, paths and row bands
  // take from it in turn, so reordering those calls changes the numbers reported.
  const random = randomStream({ seed: 1, purpose: PURPOSE });
  const { data, model } = modelOf(spec);
  const back: Back = spec.log ? Math.exp : (value) => value;
  const [series] = data.values;
  const rows = series.length;
  const findings = findingsOf(settings.future, !!spec.log);
  const { points, ranges } = findings;
  const isHeld = points.size + ranges.size > 0;
  // Values of later steps stand behind the data; a range, or the level now, only tells drawn courses apart.
  const answered = isHeld && !!model.linear && !ranges.size && !points.has(0);
  const crossing = crossingOf(settings, !!spec.log);
  // Paths are needed without a linear form, or where a finding is a range or sits at step 0. A
  // linear model with a single point at step 3 needs none, so 200 draws are read instead of 2000.
  const isDrawn = !model.linear || (isHeld && !answered);
  // The search is left out when the findings are answered, because the reading then runs on a spec
  // with added rows and not on the given one.
  const asked = { random, stop, run, ...(!answered && { search }) };
  const read = (count: number) =>
    seriesReading(answered ? withKnownRows(spec, findings, back) : spec, count, asked);
  const { draws, upTo } = read(isDrawn ? PATHS : DRAWS);
  // Evenly spaced picks from the draws: of 2000 every tenth is taken, of 200 each one.
  const few = Array.from({ length: DRAWS }, (_, i) => draws[Math.floor((i * draws.length) / DRAWS)]);
  const pathsOf = (each: typeof draws) => drawnPaths(model, data, each, { findings, answered }, random, stop);
  const paths = isDrawn ? pathsOf(draws) : [];
  const weights = paths.map(({ weight }) => weight);
  // Needs paths, which stay empty unless isDrawn. Both callers keep to this: a linear model comes
  // here only when its forecast is not exact, and other models always have paths.
  const forecastOf = (k: number) =>
    Array.from({ length: data.horizon }, (_, step) =>
      drawnBand(
        paths.map(({ forecasts }) => forecasts[k][step]),
        back,
        weights,
      ),
    );
  const observed = observedOf(data, back);
  const chancesOf = (passed: Crossing) => {
    if (isDrawn) return countedCrossings(paths, passed);
    // Draws of its own: to ask for a chance must not move the bands.
    const { draws: own } = read(PATHS);
    if (answered) return countedCrossings(pathsOf(own), passed);
    return crossingChances(model, own, { series, horizon: data.horizon }, passed, random, stop);
  };
  const threshold = crossing && chancesOf(crossing);
  const common = {
    times: Array.from(series, (_, row) => spec.times?.[row] ?? String(row + 1)),
    observed: observed[0],
    particles: PATHS,
    ...(isHeld && { conditionedOn: settings.future }),
    ...(threshold && { threshold }),
  };

  if (model.linear) {
    const exact = answered || !isHeld;
    // Findings that only paths can meet have their points taken out here, so the smoothed course
    // rests on the series alone and smoothedConditioned is reported as false.
    const known = withFindings(series, data.horizon, exact ? findings : { ...findings, points: new Map() });
    // Costly models get fewer laws, within 25 to 200: work of 100,000 gives 100, while work of
    // 1,000,000 would give 10 and is raised to 25.
    const laws = Math.max(FEWEST_LAWS, Math.min(DRAWS, Math.floor(LAWS_WORK / model.work)));
    run?.expect(laws);
    const found = Array.from({ length: laws }, (_, i) => {
      stop.check();
      run?.done(1);
      return courses(model.linear!(few[Math.floor((i * DRAWS) / laws)]), known);
    });
    // The end is exclusive. Rows of the data come first in a course and forecast steps follow, so
    // step 1 is at index rows.
    const bands = (of: (each: (typeof found)[number]) => Course, from: number, to: number) =>
      Array.from({ length: to - from }, (_, i) => mixtureBand(found.map(of), from + i, back));
    // Early bands are emptied, not removed, so that a band's index still matches its row in times
    // and observed.
    const oneStep = bands(({ ahead }) => ahead, 0, rows).map((band, row) => (row < FIRST_ROW ? [] : band));
    const forecast = exact ? bands(({ value }) => value, rows, rows + data.horizon) : forecastOf(0);
    return {
      ...common,
      particles: isDrawn ? PATHS : laws,
      oneStep,
      oneStepExact: true,
      oneStepCoverage: coverageOf(observed[0], oneStep),
      // With its season, which the forecasts have too.
      ...(model.hasLevel && { smoothed: bands(({ signal }) => signal, 0, rows), smoothedExact: true }),
      forecast: forecast.map((band, step) => {
        // Points are keyed by steps ahead, starting at 1, while the forecast array starts at 0. A
        // fixed step has no spread, so each edge of its band becomes the fixed value, brought back
        // from the log scale where one is used.
        const point = points.get(step + 1);
        return point === undefined ? band : band.map(() => back(point));
      }),
      ...(exact && { forecastExact: true }),
      ...(isHeld && { smoothedConditioned: exact }),
    };
  }

  // Rows that are never reached below keep their empty band, which stands for no expectation.
  const ahead: SeriesBand[][] = data.names.map(() => Array.from({ length: rows }, () => []));
  if (model.oneStep) {
    const drawn = few.map((values) => {
      stop.check();
      return model.oneStep!(values, random);
    });
    for (let row = FIRST_ROW; row < rows; row++)
      ahead[0][row] = drawnBand(
        drawn.map((next) => next[row]),
        back,
      );
  }
  // Else each row needs a pass over those before it, so long series are followed at their end.
  const followed = model.oneStep
    ? 0
    : Math.min(rows - FIRST_ROW, Math.floor(MOST_WORK / (DRAWS * model.work)));
  // With work of 100,000 per pass, 3e9 / (200 * 100,000) allows 150 rows, so a series of 1000 is
  // followed from row 850. Nothing runs here when the model gave its one-step values itself, or
  // when there are three rows or fewer.
  for (let row = rows - followed; row < rows; row++) {
    stop.check();
    // A model's own way to stand before a row is preferred; otherwise the parameters in few are
    // applied to a model built up to that row.
    const before = model.before ? model.before(row) : modelBefore(row, upTo);
    if (!before) continue;
    const next = few.map((values) => before.draw(values, random).forecasts);
    ahead.forEach((bands, k) => {
      bands[row] = drawnBand(
        next.map((forecasts) => forecasts[k][0]),
        back,
      );
    });
  }
  // Changes are places among the rows, not values of the series, so they are passed through
  // unchanged even when the series is on a log scale.
  const changes = Array.from({ length: model.changes ?? 0 }, (_, k) =>
    drawnBand(
      paths.map((path) => path.changes![k]),
      (row) => row,
      weights,
    ),
  );
  return {
    ...common,
    oneStep: ahead[0],
    oneStepCoverage: coverageOf(observed[0], ahead[0]),
    forecast: forecastOf(0),
    ...(changes.length && { changeTimes: changes }),
    ...hiddenCourses(spec, data, model, few, paths, stop),
    ...(isHeld && { smoothedConditioned: false }),
    ...(data.names.length > 1 && {
      series: data.names.map((name, k) => ({
        name,
        observed: observed[k],
        oneStep: ahead[k],
        forecast: forecastOf(k),
        oneStepCoverage: coverageOf(observed[k], ahead[k]),
      })),
    }),
  };
}

/** Nothing while there are too few rows for the model. */
function modelBefore(row: number, upTo: ReturnType<typeof seriesReading>['upTo']) {
  // Only a Refusal means that no model can be had for this row, and its band then stays empty.
  // Other errors must reach the caller.
  try {
    return upTo(row);
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}
