import { dot } from '../../numeric/linear';
import type { LinearSeries } from './kalman';

/** Normal laws, row after row. */
export interface Course {
  mean: Float64Array;
  variance: Float64Array;
}

interface Row {
  mean: Float64Array;
  covariance: Float64Array;
  window: Float64Array;
  /** What the value was off by, and the variance of that; nothing without a value. */
  missed?: number;
  spread: number;
  /** Covariance of the state with what is seen. */
  gain: Float64Array;
  /** The step that leads to this row. */
  transition: LinearSeries['transition'];
}

/** What is known of a single series at every row. */
export interface Courses {
  /** Of its value, from the rows before it. */
  ahead: Course;
  /** Of one more value there, from all rows. */
  value: Course;
  /** Of what its value is without its noise, from all rows. */
  signal: Course;
  /** Of the first state, from all rows. */
  level: Course;
}

/** The law of each value as those before it tell it. */
export function aheadOf(model: LinearSeries, values: Float64Array): Course {
  return aheadIn(filtered(model, values));
}

function aheadIn(rows: Row[]): Course {
  return {
    mean: Float64Array.from(rows, ({ window, mean }) => dot(window, mean)),
    variance: Float64Array.from(rows, ({ spread }) => spread),
  };
}

/** The fixed-interval smoother of de Jong (1989): a Kalman filter, then one pass back. */
export function courses(model: LinearSeries, values: Float64Array): Courses {
  const rows = filtered(model, values);
  const { size } = model;
  const count = values.length;
  const course = (): Course => ({ mean: new Float64Array(count), variance: new Float64Array(count) });
  const [ahead, value, signal, level] = [aheadIn(rows), course(), course(), course()];

  // What later rows say of a state: the direction in which they pull it, and how much they narrow it.
  let pull = new Float64Array(size);
  let narrow = new Float64Array(size * size);
  for (let row = count - 1; row >= 0; row--) {
    const { mean, covariance, window, missed, spread, gain } = rows[row];
    if (row < count - 1) ({ pull, narrow } = stepBack(rows[row + 1].transition, pull, narrow));
    if (missed !== undefined) {
      const along = dot(gain, pull) / spread;
      const weights = new Float64Array(size);
      for (let i = 0; i < size; i++)
        for (let j = 0; j < size; j++) weights[i] += narrow[i * size + j] * gain[j];
      const inner = dot(gain, weights) / spread ** 2;
      const next = new Float64Array(size * size);
      for (let i = 0; i < size; i++)
        for (let j = 0; j < size; j++)
          next[i * size + j] =
            narrow[i * size + j] -
            (window[i] * weights[j] + weights[i] * window[j]) / spread +
            window[i] * window[j] * (inner + 1 / spread);
      pull = pull.map((each, i) => each + window[i] * (missed / spread - along));
      narrow = next;
    }
    /** Of what goes along with the state in this way. */
    const known = (along: Float64Array) => {
      let less = 0;
      for (let i = 0; i < size; i++)
        for (let j = 0; j < size; j++) less += along[i] * narrow[i * size + j] * along[j];
      return [dot(along, pull), less];
    };
    const [up, less] = known(covariance.subarray(0, size));
    level.mean[row] = mean[0] + up;
    level.variance[row] = Math.max(0, covariance[0] - less);
    const [rise, sure] = known(gain);
    value.mean[row] = dot(window, mean) + rise;
    value.variance[row] = Math.max(0, spread - sure);
    signal.mean[row] = value.mean[row];
    signal.variance[row] = Math.max(0, dot(window, gain) - sure);
  }
  return { ahead, value, signal, level };
}

function stepBack(transition: LinearSeries['transition'], pull: Float64Array, narrow: Float64Array) {
  const size = pull.length;
  const before = new Float64Array(size);
  const half = new Float64Array(size * size);
  const whole = new Float64Array(size * size);
  transition.forEach(({ columns, factors }, i) => {
    columns.forEach((column, k) => {
      before[column] += factors[k] * pull[i];
      for (let j = 0; j < size; j++) half[column * size + j] += factors[k] * narrow[i * size + j];
    });
  });
  transition.forEach(({ columns, factors }, j) => {
    columns.forEach((column, k) => {
      for (let i = 0; i < size; i++) whole[i * size + column] += factors[k] * half[i * size + j];
    });
  });
  return { pull: before, narrow: whole };
}

/** The state at every row, before its value is known. */
function filtered(model: LinearSeries, values: Float64Array): Row[] {
  const { size, joint } = model;
  let mean = model.mean.slice();
  let covariance = new Float64Array(size * size);
  for (let i = 0; i < size; i++) covariance[i * size + i] = model.variance[i];
  if (joint)
    for (let i = 0; i < joint.size; i++)
      for (let j = 0; j < joint.size; j++) covariance[i * size + j] = joint.covariance[i * joint.size + j];
  return Array.from(values, (value, row): Row => {
    if (row) {
      model.move?.(row);
      ({ mean, covariance } = advanced(model, mean, covariance));
    }
    const window = Float64Array.from(model.window(row, 0));
    const gain = new Float64Array(size);
    for (let i = 0; i < size; i++) gain[i] = dot(covariance.subarray(i * size, (i + 1) * size), window);
    const spread = dot(window, gain) + model.error[0];
    const missed = Number.isNaN(value) ? undefined : value - dot(window, mean);
    const found = { mean, covariance, window, missed, spread, gain, transition: model.transition.slice() };
    if (missed !== undefined) {
      mean = mean.map((each, i) => each + (gain[i] * missed) / spread);
      covariance = covariance.slice();
      for (let i = 0; i < size; i++)
        for (let j = 0; j < size; j++) covariance[i * size + j] -= (gain[i] * gain[j]) / spread;
    }
    return found;
  });
}

function advanced({ size, transition, noise }: LinearSeries, mean: Float64Array, covariance: Float64Array) {
  const half = new Float64Array(size * size);
  const next = noise.slice();
  const moved = new Float64Array(size);
  transition.forEach(({ columns, factors }, i) => {
    columns.forEach((column, k) => {
      moved[i] += factors[k] * mean[column];
      for (let j = 0; j < size; j++) half[i * size + j] += factors[k] * covariance[column * size + j];
    });
  });
  transition.forEach(({ columns, factors }, j) => {
    columns.forEach((column, k) => {
      for (let i = 0; i < size; i++) next[i * size + j] += factors[k] * half[i * size + column];
    });
  });
  return { mean: moved, covariance: next };
}
