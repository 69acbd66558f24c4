import { factorise } from '../../numeric/linear';
import type { RandomStream } from '../../numeric/random';
import { addRow, placedLaw, putInOrder, stepOf, take } from './stateStep';

/** A state that moves on linearly and is seen through a linear window, both with normal noise. */
export interface LinearSeries {
  size: number;
  mean: Float64Array;
  /** Variances at the start. */
  variance: Float64Array;
  /** Of the first states, where they don't start apart from one another; flat rows. */
  joint?: { size: number; covariance: Float64Array };
  /** Row by row, only what is not 0. */
  transition: { columns: number[]; factors: number[] }[];
  /** Flat rows. */
  noise: Float64Array;
  /** Changes `transition` and `noise` for the step that leads to this row. */
  move?(row: number): void;
  /** How the state is seen in each series at this row. */
  window(row: number, series: number): ArrayLike<number>;
  /** Variance of what is seen, by series. */
  error: ArrayLike<number>;
  /** Transition, noise and window are the same in every row. */
  steady?: boolean;
}

export interface Filtered {
  logLikelihood: number;
  /** After the last row. */
  mean: Float64Array;
  covariance: Float64Array;
}

/**
 * The Kalman filter: one pass over the series; missing values tell nothing. The values of a row are taken in one by one
 * (Koopman and Durbin, 2000).
 */
export function filter(model: LinearSeries, values: readonly Float64Array[]): Filtered {
  const { size } = model;
  const mean = model.mean.slice();
  const covariance = new Float64Array(size * size);
  for (let i = 0; i < size; i++) covariance[i * size + i] = model.variance[i];
  if (model.joint) {
    const { size: own, covariance: given } = model.joint;
    for (let i = 0; i < own; i++) for (let j = 0; j < own; j++) covariance[i * size + j] = given[i * own + j];
  }
  const law = placedLaw(mean, covariance);
  const { place } = law;
  const gain = new Float64Array(size);
  const rows = values[0].length;
  const step = model.move ? undefined : stepOf(model);
  let logLikelihood = 0;
  // Where all rows are alike, what they leave open soon stays the same: then only the mean moves on.
  const steady = model.steady && values.length === 1 ? new Float64Array(size) : undefined;
  let settled = false;
  let settledVariance = 0;
  for (let row = 0; row < rows; row++) {
    if (settled && !Number.isNaN(values[0][row])) {
      const window = model.window(row, 0);
      advanceMean(model, mean);
      let missed = values[0][row];
      for (let i = 0; i < size; i++) missed -= window[i] * mean[i];
      for (let i = 0; i < size; i++) mean[i] += (gain[i] * missed) / settledVariance;
      logLikelihood -= 0.5 * (Math.log(2 * Math.PI * settledVariance) + (missed * missed) / settledVariance);
      continue;
    }
    settled = false;
    if (row) {
      model.move?.(row);
      take(step ?? stepOf(model), law);
    }
    for (let series = 0; series < values.length; series++) {
      const value = values[series][row];
      if (Number.isNaN(value)) continue;
      const window = model.window(row, series);
      let missed = value;
      let variance = model.error[series];
      for (let i = 0; i < size; i++) gain[i] = 0;
      for (let k = 0; k < size; k++) {
        const seen = window[k];
        if (!seen) continue;
        addRow(gain, 0, seen, covariance, place[k], size);
        missed -= seen * mean[place[k]];
      }
      for (let k = 0; k < size; k++) variance += window[k] * gain[place[k]];
      if (!(variance > 0)) return { logLikelihood: Number.NaN, mean, covariance };
      logLikelihood -= 0.5 * (Math.log(2 * Math.PI * variance) + (missed * missed) / variance);
      for (let i = 0; i < size; i++) {
        const share = gain[i] / variance;
        mean[i] += share * missed;
        const to = i * size;
        for (let j = 0; j <= i; j++) covariance[to + j] -= share * gain[j];
      }
      if (steady) {
        settled = true;
        for (let k = 0; k < size; k++) {
          const own = gain[place[k]];
          if (Math.abs(own - steady[k]) > SETTLED * Math.abs(own)) settled = false;
          steady[k] = own;
        }
        settledVariance = variance;
        if (settled) {
          gain.set(steady);
          putInOrder(law);
        }
      }
    }
  }
  putInOrder(law);
  return { logLikelihood, mean, covariance };
}

/** Relative change from row to row that counts as none. */
const SETTLED = 1e-12;

let moved = new Float64Array(0);

function advanceMean({ size, transition }: LinearSeries, mean: Float64Array) {
  if (moved.length < size) moved = new Float64Array(size);
  for (let i = 0; i < size; i++) {
    const { columns, factors } = transition[i];
    let sum = 0;
    for (let k = 0; k < columns.length; k++) sum += factors[k] * mean[columns[k]];
    moved[i] = sum;
  }
  for (let i = 0; i < size; i++) mean[i] = moved[i];
}

/** Moves the law of the state on to a row. */
export function advance(model: LinearSeries, mean: Float64Array, covariance: Float64Array, row: number) {
  model.move?.(row);
  const law = placedLaw(mean, covariance);
  take(stepOf(model), law);
  putInOrder(law);
}

/** A draw from a normal law with that mean and covariance. */
export function drawNormal(mean: Float64Array, covariance: Float64Array, random: RandomStream): Float64Array {
  const size = mean.length;
  const lower = covariance.slice();
  factorise(lower, size, 1e-12);
  const normal = Float64Array.from(mean, () => random.normal());
  return mean.map((centre, i) => {
    let sum = centre;
    for (let k = 0; k <= i; k++) sum += lower[i * size + k] * normal[k];
    return sum;
  });
}

/** A draw of the state after the last row, and of what the series do from there. */
export function drawnEnd(
  model: LinearSeries,
  values: readonly Float64Array[],
  horizon: number,
  random: RandomStream,
  { mean, covariance }: Pick<Filtered, 'mean' | 'covariance'> = filter(model, values),
): { state: Float64Array; forecasts: Float64Array[] } {
  const state = drawNormal(mean, covariance, random);
  const places = { rows: values[0].length, horizon, series: values.length };
  return { state, forecasts: continued(model, state, places, random) };
}

function continued(
  model: LinearSeries,
  state: Float64Array,
  { rows, horizon, series }: { rows: number; horizon: number; series: number },
  random: RandomStream,
): Float64Array[] {
  const { size } = model;
  const forecasts = Array.from({ length: series }, () => new Float64Array(horizon));
  let now = state;
  let root: Float64Array | undefined;
  for (let step = 0; step < horizon; step++) {
    const row = rows + step;
    model.move?.(row);
    if (!root || model.move) {
      root = model.noise.slice();
      factorise(root, size, 1e-12);
    }
    const normal = Float64Array.from(now, () => random.normal());
    now = now.map((_, i) => {
      const { columns, factors } = model.transition[i];
      let sum = 0;
      for (let k = 0; k < columns.length; k++) sum += factors[k] * now[columns[k]];
      for (let k = 0; k <= i; k++) sum += root![i * size + k] * normal[k];
      return sum;
    });
    for (let k = 0; k < series; k++) {
      const window = model.window(row, k);
      forecasts[k][step] =
        now.reduce((sum, each, i) => sum + window[i] * each, 0) + Math.sqrt(model.error[k]) * random.normal();
    }
  }
  return forecasts;
}
