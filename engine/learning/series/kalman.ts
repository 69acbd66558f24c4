import { factorise } from '../../numeric/linear';
import type { RandomStream } from '../../numeric/random';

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

/** One pass over the series; missing values tell nothing. */
export function filter(model: LinearSeries, values: readonly Float64Array[]): Filtered {
  const { size } = model;
  const mean = model.mean.slice();
  const covariance = new Float64Array(size * size);
  for (let i = 0; i < size; i++) covariance[i * size + i] = model.variance[i];
  if (model.joint) {
    const { size: own, covariance: given } = model.joint;
    for (let i = 0; i < own; i++) for (let j = 0; j < own; j++) covariance[i * size + j] = given[i * own + j];
  }
  const gain = new Float64Array(size);
  const rows = values[0].length;
  const steps = model.move ? undefined : stepsOf(model.transition);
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
    if (row) advance(model, mean, covariance, row, steps);
    for (let series = 0; series < values.length; series++) {
      const value = values[series][row];
      if (Number.isNaN(value)) continue;
      const window = model.window(row, series);
      let missed = value;
      let variance = model.error[series];
      gain.fill(0);
      for (let j = 0; j < size; j++) {
        const seen = window[j];
        if (!seen) continue;
        for (let i = 0; i < size; i++) gain[i] += covariance[j * size + i] * seen;
        missed -= seen * mean[j];
      }
      for (let i = 0; i < size; i++) variance += window[i] * gain[i];
      if (!(variance > 0)) return { logLikelihood: Number.NaN, mean, covariance };
      logLikelihood -= 0.5 * (Math.log(2 * Math.PI * variance) + (missed * missed) / variance);
      for (let i = 0; i < size; i++) {
        const share = gain[i] / variance;
        mean[i] += share * missed;
        for (let j = 0; j < size; j++) covariance[i * size + j] -= share * gain[j];
      }
      if (steady) {
        settled = gain.every((each, i) => Math.abs(each - steady[i]) <= SETTLED * Math.abs(each));
        settledVariance = variance;
        steady.set(gain);
      }
    }
  }
  return { logLikelihood, mean, covariance };
}

/** Relative change from row to row that counts as none. */
const SETTLED = 1e-12;

let work = new Float64Array(0);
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

/** Moves the law of the state on to a row; `steps` where they are the same for all rows. */
export function advance(
  model: LinearSeries,
  mean: Float64Array,
  covariance: Float64Array,
  row: number,
  steps?: Steps,
) {
  const { size } = model;
  model.move?.(row);
  const { transition, noise } = model;
  const { starts, columns, factors } = steps ?? stepsOf(transition);
  if (work.length < size * size) work = new Float64Array(size * size);
  advanceMean(model, mean);
  // T·P, then (T·P)·Tᵀ; term by term over a whole row, as most rows of T have one or two.
  for (let i = 0; i < size; i++) {
    const to = i * size;
    for (let j = 0; j < size; j++) work[to + j] = 0;
    for (let k = starts[i]; k < starts[i + 1]; k++) {
      const from = columns[k] * size;
      const factor = factors[k];
      for (let j = 0; j < size; j++) work[to + j] += factor * covariance[from + j];
    }
  }
  for (let i = 0; i < size; i++) {
    const from = i * size;
    for (let j = 0; j <= i; j++) {
      let cell = noise[from + j];
      for (let k = starts[j]; k < starts[j + 1]; k++) cell += factors[k] * work[from + columns[k]];
      covariance[from + j] = covariance[j * size + i] = cell;
    }
  }
}

/** What is not 0 of a transition, row after row. */
interface Steps {
  /** Where each row begins. */
  starts: Int32Array;
  columns: Int32Array;
  factors: Float64Array;
}

function stepsOf(transition: LinearSeries['transition']): Steps {
  const starts = new Int32Array(transition.length + 1);
  transition.forEach(({ columns }, i) => {
    starts[i + 1] = starts[i] + columns.length;
  });
  const columns = new Int32Array(starts[transition.length]);
  const factors = new Float64Array(starts[transition.length]);
  transition.forEach((row, i) => {
    columns.set(row.columns, starts[i]);
    factors.set(row.factors, starts[i]);
  });
  return { starts, columns, factors };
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
