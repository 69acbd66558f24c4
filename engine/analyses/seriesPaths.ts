/*
 * Draws courses beyond the data, one for each draw of the parameters, and weighs them by how well
 * they agree with what was entered about later steps. The weights then serve both the bands and
 * the counted crossings. What is entered can also be turned into rows, so that the parameters are
 * learned from it first; drawnPaths is told so by its answered flag and does not weigh those
 * points again.
 */
import type { SeriesSpec } from '../../common/document/learningTypes';
import type { SeriesThreshold } from '../../common/routes/seriesReportTypes';
import { type Findings, heldTo, UNLIKELY_COURSE, weighLevels } from '../learning/series/ahead';
import { courseThrough, heldCourse } from '../learning/series/heldCourse';
import { filter } from '../learning/series/kalman';
import type { SeriesData } from '../learning/series/seriesData';
import type { SeriesDraw, SeriesModel } from '../learning/series/seriesModel';
import type { RandomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import type { Back } from './seriesBands';
import type { Crossing } from './seriesCrossing';

/** A course beyond the data, with how well it goes along with what is known of it. */
export interface Path extends SeriesDraw {
  /**
   * The weights of one call to drawnPaths add up to 1, and countedCrossings relies on that.
   */
  weight: number;
}

/** Fewer courses than that say nothing of the rest. */
const FEWEST = 20;

/** The series with what is entered for later steps as further rows, so that its parameters answer for that too. */
export function withKnownRows(spec: SeriesSpec, findings: Findings, back: Back): SeriesSpec {
  const { series, future = [], horizon = 5 } = spec;
  // The furthest step with a point decides how many rows are added, up to the horizon. At least
  // one point is needed, since the maximum of nothing is -Infinity.
  const steps = Math.min(horizon, Math.max(...findings.points.keys()));
  const [before, last] = [series[series.length - 2], series[series.length - 1]];
  // The last two rows set the spacing: times 8 and 10 continue with 12 and 14. The series must
  // have two rows.
  const gap = (last.t ?? 0) - (before.t ?? 0);
  const known = Array.from({ length: steps }, (_, i) => {
    const point = findings.points.get(i + 1);
    return {
      ...last,
      y: point === undefined ? null : back(point),
      ...(last.t !== undefined && { t: last.t + (i + 1) * gap }),
      ...(future[i] && { x: future[i] }),
    };
  });
  // The added rows leave the horizon and the regressors still to come, so no step occurs twice. A
  // point at step 2 of 5 makes two rows and leaves 3 steps to forecast.
  return {
    ...spec,
    series: [...series, ...known],
    horizon: horizon - steps,
    ...(spec.future && { future: future.slice(steps) }),
  };
}

/** A course for each draw of the parameters. `answered`: these have been learned from the findings already. */
export function drawnPaths(
  model: SeriesModel,
  { values, horizon }: SeriesData,
  draws: readonly Float64Array[],
  { findings, answered }: { findings: Findings; answered: boolean },
  random: RandomStream,
  stop: Stop,
): Path[] {
  const [series] = values;
  const isHeld = findings.points.size + findings.ranges.size > 0;
  // Zeros mean equal weights, which is what remains where nothing is entered or it has been
  // answered.
  const logWeights = new Float64Array(draws.length);
  const paths = draws.map((own, i): SeriesDraw => {
    if (i % 16 === 0) stop.check();
    if (!isHeld) return model.draw(own, random);
    if (model.linear) {
      const linear = model.linear(own);
      if (answered) {
        // The parameters have taken account of the points, so the course is only led through them
        // and its log weight stays 0.
        const forecast = courseThrough(linear, series, horizon, findings.points, random);
        return { closed: [], forecasts: [forecast] };
      }
      const places = { rows: series.length, horizon };
      const { forecast, logWeight } = heldCourse(linear, filter(linear, values), places, findings, random);
      logWeights[i] = logWeight;
      return { closed: [], forecasts: [forecast] };
    }
    const ahead = heldTo(findings, random);
    const path = model.draw(own, random, ahead);
    // Read after the draw, because the weight builds up while the model asks ahead for its steps.
    // Each draw needs an object of its own.
    logWeights[i] = ahead.logWeight;
    return path;
  });
  if (isHeld && !model.linear)
    weighLevels(
      paths.map(({ level = Number.NaN }) => level),
      findings,
      logWeights,
    );
  // Taking off the highest first keeps the exponentials from all vanishing: -1000 and -1001 become
  // 1 and 0.37.
  const highest = logWeights.reduce((a, b) => Math.max(a, b), -Infinity);
  const weights = logWeights.map((each) => Math.exp(each - highest));
  const sum = weights.reduce((a, b) => a + b, 0);
  const squares = weights.reduce((a, b) => a + b * b, 0);
  // This counts how many equally weighted courses the weights are worth: 200 equal ones give 200,
  // but 1, 1, 0, 0 give 2. The negated comparison also refuses NaN, which arises when every log
  // weight is -Infinity.
  if (!(sum ** 2 / squares >= FEWEST)) throw new Refusal(UNLIKELY_COURSE);
  return paths.map((path, i) => ({ ...path, weight: weights[i] / sum }));
}

/** The series with its later steps, as far as they are known. */
export function withFindings(series: Float64Array, horizon: number, { points }: Findings): Float64Array {
  const known = new Float64Array(series.length + horizon).fill(Number.NaN);
  known.set(series);
  // Steps count from 1, so step 2 after 60 values goes to index 61. Step 0 has no row here and is
  // skipped, as are steps past the horizon.
  for (const [step, value] of points)
    if (step > 0 && step <= horizon) known[series.length + step - 1] = value;
  return known;
}

/** How often the courses lie beyond a value at each step, and at any up to it. */
export function countedCrossings(paths: readonly Path[], { value, below, limit }: Crossing): SeriesThreshold {
  const steps = paths[0].forecasts[0].length;
  const atStep = new Array<number>(steps).fill(0);
  const byStep = new Array<number>(steps).fill(0);
  for (const { forecasts, weight } of paths) {
    let passed = false;
    for (let step = 0; step < steps; step++) {
      const next = forecasts[0][step];
      // The forecast and the limit are both on the model's scale. A value exactly at the limit is
      // not beyond it.
      const beyond = below ? next < limit : next > limit;
      // Once set it stays set for the course, so byStep can't fall from one step to the next.
      passed ||= beyond;
      if (beyond) atStep[step] += weight;
      if (passed) byStep[step] += weight;
    }
  }
  // Rounding may bring a summed chance slightly above 1, and the root below would then be NaN.
  const widest = Math.max(...[...atStep, ...byStep].map((chance) => Math.max(0, chance * (1 - chance))));
  const squares = paths.reduce((sum, { weight }) => sum + weight ** 2, 0);
  // Two standard errors at the chance that is hardest to count, so one number covers all steps.
  // With 200 equal weights and a chance of 0.5 it is 2 * sqrt(0.25 / 200), about 0.07.
  const countingError = 2 * Math.sqrt(widest * squares);
  return { value, below, atStep, byStep, particles: paths.length, countingError };
}
