import { type BatchFunction, inverse, newtonMaximum } from '../numeric/optimise';
import type { Stop } from '../work/stop';

/** A box cut into cells, with the share of the posterior in each. */
export interface PosteriorGrid {
  lower: number[];
  width: number[];
  /** Cells along each dimension. */
  cells: number;
  /** Cumulative. */
  shares: Float64Array;
}

/** Cells along each dimension, by how many there are. */
const CELLS = [1, 400, 44];
export const MOST_ON_GRID = CELLS.length - 1;
/** Beyond lies a share of 1e-15 of the prior. */
const EDGE = 8;
const NEGLIGIBLE = 1e-12;
const MOST_ROUNDS = 40;
const MARGIN = 2;
/** How far the first grid goes around the highest place, in standard deviations. */
const REACH = 8;

export function gridAround(
  likelihood: BatchFunction,
  dimensions: number,
  stop: Stop,
): PosteriorGrid | undefined {
  const found = posteriorGrid(likelihood, dimensions, stop);
  if (!found) return undefined;
  const { weights, cells, lower, width } = found;
  return { lower, width, cells, shares: cumulative(smoothed(weights, cells, dimensions)) };
}

/** Between which places nearly all of the posterior of a single parameter lies. */
export function posteriorRange(
  likelihood: BatchFunction,
  stop: Stop,
): [lower: number, upper: number] | undefined {
  const found = posteriorGrid(likelihood, 1, stop);
  return found && [found.lower[0], found.lower[0] + found.cells * found.width[0]];
}

/** A grid over all in which the posterior lies: around its highest place, as far as more than next to nothing is left. */
function posteriorGrid(likelihood: BatchFunction, dimensions: number, stop: Stop) {
  const posterior: BatchFunction = (places, count) => {
    const values = likelihood(places, count);
    for (const column of places) for (let i = 0; i < count; i++) values[i] -= 0.5 * column[i] ** 2;
    return values;
  };
  const cells = CELLS[dimensions];
  const total = cells ** dimensions;
  const places = Array.from({ length: dimensions }, () => new Float64Array(total));
  const fill = (lower: number[], width: number[]) => {
    places.forEach((column, k) => {
      const step = cells ** k;
      for (let i = 0; i < total; i++)
        column[i] = lower[k] + width[k] * ((Math.floor(i / step) % cells) + 0.5);
    });
    return posterior(places, total);
  };
  const whole = (2 * EDGE) / cells;
  const first = fill(new Array<number>(dimensions).fill(-EDGE), new Array<number>(dimensions).fill(whole));
  const best = first.reduce((at, value, i) => (value > first[at] ? i : at), 0);
  if (first[best] === -Infinity) return undefined;
  const start = Float64Array.from(places, (column) => column[best]);
  const { place, curvature } = newtonMaximum(
    posterior,
    start,
    start.map(() => whole / 4),
    stop,
  );
  const spread = inverse(curvature, dimensions);
  let from = Array.from(place, (at, k) => at - REACH * Math.sqrt(spread[k * dimensions + k]));
  let to = Array.from(place, (at, k) => at + REACH * Math.sqrt(spread[k * dimensions + k]));
  for (let round = 0; ; round++) {
    stop.check();
    from = from.map((end) => Math.max(-EDGE, end));
    to = to.map((end) => Math.min(EDGE, end));
    const width = from.map((end, k) => (to[k] - end) / cells);
    const logarithms = fill(from, width);
    const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
    const weights = logarithms.map((each) => Math.exp(each - highest));
    const spans = places.map((_, k) => span(weights, cells, cells ** k));
    const open = spans.map(([low, high], k) => [
      low === 0 && from[k] > -EDGE,
      high === cells && to[k] < EDGE,
    ]);
    const small = spans.some(([low, high]) => high - low < 0.6 * cells);
    if ((!small && !open.flat().some(Boolean)) || round === MOST_ROUNDS)
      return { lower: from, width, cells, weights };
    const before = from;
    const length = width.map((each) => each * cells);
    // Cells are left free on each side, or the next round would find the grid open.
    from = spans.map(([low], k) =>
      open[k][0] ? before[k] - length[k] / 2 : before[k] + width[k] * Math.max(0, low - MARGIN),
    );
    to = spans.map(([, high], k) =>
      open[k][1] ? to[k] + length[k] / 2 : before[k] + width[k] * Math.min(cells, high + MARGIN),
    );
  }
}

/** The cells along a dimension in which more than next to nothing lies. */
function span(weights: Float64Array, cells: number, step: number): [from: number, to: number] {
  const sums = new Float64Array(cells);
  for (let i = 0; i < weights.length; i++) sums[Math.floor(i / step) % cells] += weights[i];
  const least = NEGLIGIBLE * sums.reduce((a, b) => Math.max(a, b), 0);
  let from = 0;
  let to = cells;
  while (sums[from] <= least) from++;
  while (sums[to - 1] <= least) to--;
  return [from, to];
}

/** Each cell takes something of its neighbours, so that no draw weighs much more than the others. */
function smoothed(weights: Float64Array, cells: number, dimensions: number): Float64Array {
  let from = weights;
  for (let k = 0; k < dimensions; k++) {
    const step = cells ** k;
    const to = new Float64Array(from.length);
    for (let i = 0; i < from.length; i++) {
      const at = Math.floor(i / step) % cells;
      const below = at > 0 ? from[i - step] : from[i];
      const above = at < cells - 1 ? from[i + step] : from[i];
      to[i] = 0.7 * from[i] + 0.15 * (below + above);
    }
    from = to;
  }
  return from;
}

function cumulative(weights: Float64Array): Float64Array {
  let sum = 0;
  const shares = weights.map((weight) => (sum += weight));
  return shares.map((share) => share / sum);
}

/**
 * Writes draws from the grid, evenly spread over its cells and in their order, and gives the logarithm of the density
 * of each against the prior: what their likelihood is to be divided by.
 */
export function drawFromGrid(
  { lower, width, cells, shares }: PosteriorGrid,
  places: readonly Float64Array[],
  uniform: () => number,
): Float64Array {
  const count = places[0].length;
  const volume = width.reduce((product, each) => product * each, 1);
  const densities = new Float64Array(count);
  const start = uniform();
  let cell = 0;
  for (let i = 0; i < count; i++) {
    while (cell < shares.length - 1 && shares[cell] < (i + start) / count) cell++;
    const share = shares[cell] - (cell ? shares[cell - 1] : 0);
    densities[i] = Math.log(share / volume) + (places.length / 2) * Math.log(2 * Math.PI);
    places.forEach((column, k) => {
      const at = Math.floor(cell / cells ** k) % cells;
      column[i] = lower[k] + width[k] * (at + uniform());
      densities[i] += 0.5 * column[i] ** 2;
    });
  }
  return densities;
}
