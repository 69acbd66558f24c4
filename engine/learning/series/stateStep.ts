import type { LinearSeries } from './kalman';

/** The normal law of a state whose parts lie in any order: part i at `place[i]`. */
interface PlacedLaw {
  mean: Float64Array;
  /** Only its lower triangle counts. */
  covariance: Float64Array;
  place: Int32Array;
}

/**
 * A step of the state. What stays as it is costs nothing. What only moves on to the next place, as the effects of a season
 * do, stays too: its places are counted anew.
 */
interface Step {
  /** First and last parts of what moves on by one; the first is new, or was the last. */
  passed: [first: number, last: number][];
  changed: number[];
  /** Where each of the changed begins among `columns`. */
  starts: Int32Array;
  columns: number[];
  factors: number[];
  /** Triples of row, column and variance, of the lower triangle. */
  noise: number[];
}

export function stepOf({ size, transition, noise }: LinearSeries): Step {
  const step: Step = {
    passed: [],
    changed: [],
    starts: new Int32Array(size + 1),
    columns: [],
    factors: [],
    noise: [],
  };
  const comesFrom = (i: number, column: number) => {
    const { columns, factors } = transition[i];
    return columns.length === 1 && columns[0] === column && factors[0] === 1;
  };
  for (let i = 0; i < size; i++) {
    let last = i;
    while (last + 1 < size && comesFrom(last + 1, last)) last++;
    if (last > i) step.passed.push([i, last]);
    if (!comesFrom(i, last)) {
      step.changed.push(i);
      step.columns.push(...transition[i].columns);
      step.factors.push(...transition[i].factors);
      step.starts[step.changed.length] = step.columns.length;
    }
    i = last;
  }
  for (let i = 0; i < size; i++)
    for (let j = 0; j <= i; j++) if (noise[i * size + j]) step.noise.push(i, j, noise[i * size + j]);
  return step;
}

let rows = new Float64Array(0);
let crossed = new Float64Array(0);

/** Moves the law on by a step. */
export function take({ passed, changed, starts, columns, factors, noise }: Step, law: PlacedLaw) {
  const { mean, covariance, place } = law;
  const size = mean.length;
  const count = changed.length;
  if (rows.length < count * size) rows = new Float64Array(count * size);
  if (crossed.length < count * (count + 1)) crossed = new Float64Array(count * (count + 1));
  // How what changes goes along with all that was before, and then with what else changes.
  for (let a = 0; a < count; a++) {
    const to = a * size;
    let sum = 0;
    for (let j = 0; j < size; j++) rows[to + j] = 0;
    for (let k = starts[a]; k < starts[a + 1]; k++) {
      const own = place[columns[k]];
      sum += factors[k] * mean[own];
      addRow(rows, to, factors[k], covariance, own, size);
    }
    crossed[count * count + a] = sum;
  }
  for (let a = 0; a < count; a++)
    for (let b = 0; b <= a; b++) {
      let sum = 0;
      for (let k = starts[b]; k < starts[b + 1]; k++) sum += factors[k] * rows[a * size + place[columns[k]]];
      crossed[a * count + b] = sum;
    }
  for (const [first, last] of passed) {
    const free = place[last];
    for (let i = last; i > first; i--) place[i] = place[i - 1];
    place[first] = free;
  }
  for (let a = 0; a < count; a++) {
    const own = place[changed[a]];
    for (let j = 0; j < own; j++) covariance[own * size + j] = rows[a * size + j];
    for (let j = own; j < size; j++) covariance[j * size + own] = rows[a * size + j];
    mean[own] = crossed[count * count + a];
  }
  for (let a = 0; a < count; a++)
    for (let b = 0; b <= a; b++)
      covariance[cellOf(place[changed[a]], place[changed[b]], size)] = crossed[a * count + b];
  for (let k = 0; k < noise.length; k += 3)
    covariance[cellOf(place[noise[k]], place[noise[k + 1]], size)] += noise[k + 2];
}

function cellOf(i: number, j: number, size: number): number {
  return i > j ? i * size + j : j * size + i;
}

/** Adds a row of a symmetric matrix, of which only the lower triangle counts, so many times. */
export function addRow(
  sums: Float64Array,
  from: number,
  factor: number,
  matrix: Float64Array,
  row: number,
  size: number,
) {
  for (let j = 0; j < row; j++) sums[from + j] += factor * matrix[row * size + j];
  for (let j = row; j < size; j++) sums[from + j] += factor * matrix[j * size + row];
}

export function placedLaw(mean: Float64Array, covariance: Float64Array): PlacedLaw {
  return { mean, covariance, place: Int32Array.from(mean, (_, i) => i) };
}

/** The parts in their order, and the whole matrix. */
export function putInOrder({ mean, covariance, place }: PlacedLaw) {
  const size = mean.length;
  const before = { mean: mean.slice(), covariance: covariance.slice() };
  for (let i = 0; i < size; i++) {
    mean[i] = before.mean[place[i]];
    for (let j = 0; j < size; j++)
      covariance[i * size + j] = before.covariance[cellOf(place[i], place[j], size)];
  }
  for (let i = 0; i < size; i++) place[i] = i;
}
