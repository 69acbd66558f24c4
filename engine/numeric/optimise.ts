import type { Stop } from '../work/stop';
import { factorise, solveLower, solveUpper } from './linear';

/** A function of many places at once: one column for each dimension, one value for each place. */
export type BatchFunction = (places: readonly Float64Array[], count: number) => Float64Array;

export interface Maximum {
  place: Float64Array;
  value: number;
  /** Minus the matrix of second derivatives, in flat rows; positive definite. */
  curvature: Float64Array;
  /** The same as it was measured, where the function may be flat along some dimensions. */
  measured: Float64Array;
  /** The steps ended because there was nothing more to gain. */
  settled: boolean;
}

const MOST_STEPS = 100;
/** Gains below this are no gain. */
const SETTLED = 1e-8;

/**
 * The highest place of a smooth function, by Newton's steps whose derivatives are differences: all places of a step are
 * evaluated at once. `widths`: over which the function changes noticeably along each dimension.
 */
export function newtonMaximum(
  f: BatchFunction,
  start: Float64Array,
  widths: Float64Array,
  stop: Stop,
): Maximum {
  const size = start.length;
  let place = start.slice();
  const width = widths.slice();
  let settled = false;
  let value = Number.NaN;
  let curvature: Float64Array = new Float64Array(size * size);
  let measured = curvature;
  for (let step = 0; step < MOST_STEPS; step++) {
    stop.check();
    const local = derivatives(f, place, width);
    value = local.value;
    measured = local.curvature;
    curvature = definite(measured, size);
    for (let i = 0; i < size; i++) {
      // Differences are best over a part of the function's own width.
      const own = 0.2 / Math.sqrt(curvature[i * size + i]);
      width[i] = Math.min(4 * width[i], Math.max(width[i] / 10, own));
    }
    const direction = solved(curvature, local.gradient);
    const gain = direction.reduce((sum, each, i) => sum + each * local.gradient[i], 0) / 2;
    if (settled || !(gain > SETTLED)) {
      // The last derivatives may have been taken over a poor width.
      if (settled || step > 1) return { place, value, curvature, measured, settled: true };
      settled = true;
      continue;
    }
    const better = LENGTHS.reduce(
      (found: ReturnType<typeof along>, lengths) => found ?? along(f, { place, value, direction }, lengths),
      undefined,
    );
    // The first derivatives may have been taken over a poor width.
    if (!better && !step) continue;
    if (!better) return { place, value, curvature, measured, settled: gain < 1e-3 };
    if (better.value - value < SETTLED) settled = true;
    place = better.place;
  }
  return { place, value, curvature, measured, settled };
}

/** Parts of a step, the likely ones first: a place may take long to evaluate. */
const LENGTHS = [
  Array.from({ length: 6 }, (_, i) => 2 ** (1 - i)),
  Array.from({ length: 18 }, (_, i) => 2 ** (-5 - i)),
];

/** The highest of the places on the way that lie above the start. */
function along(
  f: BatchFunction,
  { place, value, direction }: { place: Float64Array; value: number; direction: Float64Array },
  lengths: number[],
) {
  const tried = Array.from(place, (from, i) =>
    Float64Array.from(lengths, (length) => from + length * direction[i]),
  );
  const values = f(tried, lengths.length);
  let best = -1;
  values.forEach((each, i) => {
    if (each > (best < 0 ? value : values[best])) best = i;
  });
  if (best < 0) return undefined;
  return { value: values[best], place: Float64Array.from(tried, (column) => column[best]) };
}

function derivatives(f: BatchFunction, place: Float64Array, width: Float64Array) {
  const size = place.length;
  const pairs: [number, number][] = [];
  for (let i = 0; i < size; i++) for (let j = 0; j < i; j++) pairs.push([i, j]);
  const count = 1 + 2 * size + 2 * pairs.length;
  const places = Array.from(place, (each) => new Float64Array(count).fill(each));
  for (let i = 0; i < size; i++) {
    places[i][1 + 2 * i] += width[i];
    places[i][2 + 2 * i] -= width[i];
  }
  pairs.forEach(([i, j], k) => {
    const at = 1 + 2 * size + 2 * k;
    places[i][at] += width[i];
    places[j][at] += width[j];
    places[i][at + 1] -= width[i];
    places[j][at + 1] -= width[j];
  });
  const values = f(places, count);
  const value = values[0];
  // What is impossible counts as far down, so that steps lead away from it.
  const at = (i: number) => (Number.isFinite(values[i]) ? values[i] : value - 1e3);
  const gradient = new Float64Array(size);
  const curvature = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    const [above, below] = [at(1 + 2 * i), at(2 + 2 * i)];
    gradient[i] = (above - below) / (2 * width[i]);
    curvature[i * size + i] = (2 * value - above - below) / width[i] ** 2;
  }
  pairs.forEach(([i, j], k) => {
    const both = at(1 + 2 * size + 2 * k) + at(2 + 2 * size + 2 * k);
    const single = at(1 + 2 * i) + at(2 + 2 * i) + at(1 + 2 * j) + at(2 + 2 * j);
    const mixed = (both - single + 2 * value) / (2 * width[i] * width[j]);
    curvature[i * size + j] = curvature[j * size + i] = -mixed;
  });
  return { value, gradient, curvature };
}

/** The matrix, with as much added to its diagonal as makes it positive definite, as Marquardt does. */
function definite(matrix: Float64Array, size: number): Float64Array {
  const diagonal = Array.from({ length: size }, (_, i) => Math.max(Math.abs(matrix[i * size + i]), 1e-6));
  for (let added = 0; ; added = Math.max(1e-4, 4 * added)) {
    const tried = matrix.slice();
    for (let i = 0; i < size; i++) tried[i * size + i] += added * diagonal[i];
    if (tried.every(Number.isFinite) && isPositive(tried, size)) return tried;
    if (added > 1e12) {
      return Float64Array.from(matrix, (_, i) => (i % (size + 1) === 0 ? diagonal[i / (size + 1)] : 0));
    }
  }
}

export function isPositive(matrix: Float64Array, size: number) {
  for (let i = 0; i < size; i++) if (!(matrix[i * size + i] > 0)) return false;
  return factorise(matrix.slice(), size, 1e-10).length === 0;
}

/** Solves matrix · x = values. */
export function solved(matrix: Float64Array, values: Float64Array): Float64Array {
  const lower = matrix.slice();
  const size = values.length;
  factorise(lower, size);
  const x = values.slice();
  solveLower(lower, size, x);
  solveUpper(lower, size, x);
  return x;
}

/** The inverse of a positive definite matrix. */
export function inverse(matrix: Float64Array, size: number): Float64Array {
  const lower = matrix.slice();
  factorise(lower, size);
  const result = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    const column = new Float64Array(size);
    column[i] = 1;
    solveLower(lower, size, column);
    solveUpper(lower, size, column);
    for (let j = 0; j < size; j++) result[j * size + i] = column[j];
  }
  return result;
}
