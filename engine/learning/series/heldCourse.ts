import type { RandomStream } from '../../numeric/random';
import { type Ahead, type Findings, heldTo } from './ahead';
import { advance, drawNormal, drawnEnd, type Filtered, filter, type LinearSeries } from './kalman';
import { courses } from './smoother';

interface Places {
  rows: number;
  horizon: number;
}

/**
 * What a single linear series does after its last row, some of which is known; step 0 is the first state there. Each
 * value is drawn from what all before it say, so the weight is that of the known ones in their order.
 */
export function heldCourse(
  model: LinearSeries,
  end: Filtered,
  places: Places,
  findings: Findings,
  random: RandomStream,
): { forecast: Float64Array; logWeight: number } {
  const ahead = heldTo(findings, random);
  const law = { mean: end.mean.slice(), covariance: end.covariance.slice() };
  if (findings.points.has(0) || findings.ranges.has(0)) seeFirstState(model, law, ahead);
  return { forecast: stepsFrom(model, law, places, ahead), logWeight: ahead.logWeight };
}

/**
 * A draw of the state after the last row, whose law is `end`, and of what a single series does from there; `ahead` may
 * know some of it.
 */
export function drawnOn(
  model: LinearSeries,
  values: Float64Array,
  horizon: number,
  random: RandomStream,
  { ahead, end }: { ahead?: Ahead; end: StateLaw },
): ReturnType<typeof drawnEnd> {
  if (!ahead) return drawnEnd(model, [values], horizon, random, end);
  const law = { mean: end.mean.slice(), covariance: end.covariance.slice() };
  seeFirstState(model, law, ahead);
  const state = drawNormal(law.mean, law.covariance, random);
  const known = { mean: state.slice(), covariance: new Float64Array(law.covariance.length) };
  return { state, forecasts: [stepsFrom(model, known, { rows: values.length, horizon }, ahead)] };
}

type StateLaw = Pick<Filtered, 'mean' | 'covariance'>;

function seeFirstState(model: LinearSeries, law: StateLaw, ahead: Ahead) {
  see(model, law, { step: 0, window: [1, ...new Array<number>(model.size - 1).fill(0)], noise: 0 }, ahead);
}

function stepsFrom(
  model: LinearSeries,
  law: StateLaw,
  { rows, horizon }: Places,
  ahead: Ahead,
): Float64Array {
  return Float64Array.from({ length: horizon }, (_, step) => {
    advance(model, law.mean, law.covariance, rows + step);
    const window = model.window(rows + step, 0);
    return see(model, law, { step: step + 1, window, noise: model.error[0] }, ahead);
  });
}

/** Draws what is seen of the state, and moves the law of the state to what that tells of it. */
function see(
  { size }: LinearSeries,
  { mean, covariance }: StateLaw,
  { step, window, noise }: { step: number; window: ArrayLike<number>; noise: number },
  ahead: Ahead,
): number {
  const gain = new Float64Array(size);
  let centre = 0;
  let variance = noise;
  for (let i = 0; i < size; i++) {
    for (let j = 0; j < size; j++) gain[i] += covariance[i * size + j] * window[j];
    centre += window[i] * mean[i];
  }
  for (let i = 0; i < size; i++) variance += window[i] * gain[i];
  // What is known already tells nothing new.
  if (!(variance > 0)) return centre;
  const value = ahead.normal(step, centre, Math.sqrt(variance));
  for (let i = 0; i < size; i++) {
    mean[i] += (gain[i] * (value - centre)) / variance;
    for (let j = 0; j < size; j++) covariance[i * size + j] -= (gain[i] * gain[j]) / variance;
  }
  return value;
}

/**
 * A course of a linear series through known values after the data: a free one, moved by what the known values make of the
 * gaps between them and it (the simulation smoother of Durbin and Koopman, 2002).
 */
export function courseThrough(
  model: LinearSeries,
  values: Float64Array,
  horizon: number,
  points: ReadonlyMap<number, number>,
  random: RandomStream,
): Float64Array {
  const { size } = model;
  const last = values.length - 1;
  const { covariance } = filter(model, [values]);
  const [free] = drawnEnd(model, [values], horizon, random).forecasts;
  const gaps = new Float64Array(1 + horizon).fill(Number.NaN);
  for (const [step, value] of points) if (step > 0 && step <= horizon) gaps[step] = value - free[step - 1];
  // The last row of the data stands first, so that the step from it is taken.
  const later: LinearSeries = {
    ...model,
    mean: new Float64Array(size),
    joint: { size, covariance },
    move(row) {
      model.move?.(last + row);
      later.transition = model.transition;
      later.noise = model.noise;
    },
    window: (row) => model.window(last + row, 0),
  };
  const { mean } = courses(later, gaps).value;
  return free.map((value, i) => points.get(i + 1) ?? value + mean[i + 1]);
}
