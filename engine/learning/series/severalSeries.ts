import type { LinearSeries } from './kalman';
import { type Course, courses } from './smoother';

/**
 * What all rows of several series say of one view of their state, row by row. The series are read one after another as a
 * single one: the state stands still within a row, whose last place is the view, where nothing is seen.
 */
export function seenThrough(
  model: LinearSeries,
  values: readonly Float64Array[],
  view: ArrayLike<number>,
): Course {
  const { size } = model;
  const rows = values[0].length;
  const places = values.length + 1;
  const own = Float64Array.from(view);
  const still = Array.from({ length: size }, (_, i) => ({ columns: [i], factors: [1] }));
  const quiet = new Float64Array(size * size);
  const error = new Float64Array(1);
  const single: LinearSeries = {
    ...model,
    move(place) {
      const moves = place % places === 0;
      if (moves) model.move?.(place / places);
      single.transition = moves ? model.transition : still;
      single.noise = moves ? model.noise : quiet;
    },
    // Read right after the window.
    error,
    window(place) {
      const series = place % places;
      error[0] = series < values.length ? model.error[series] : 0;
      return series < values.length ? model.window(Math.floor(place / places), series) : own;
    },
  };
  const all = Float64Array.from(
    { length: rows * places },
    (_, place) => values[place % places]?.[Math.floor(place / places)] ?? Number.NaN,
  );
  const { value } = courses(single, all);
  const atView = (column: Float64Array) =>
    Float64Array.from({ length: rows }, (_, row) => column[row * places + values.length]);
  return { mean: atView(value.mean), variance: atView(value.variance) };
}
