import type { BatchFunction } from '../numeric/optimise';
import type { Stop } from '../work/stop';
import type { Proposal } from './proposal';

/** A box cut into cells, with the share of the posterior in each. */
interface PosteriorGrid {
  lower: number[];
  width: number[];
  /** Cells along each dimension. */
  cells: number;
  /** Cumulative. */
  shares: Float64Array;
}

/** Cells along each dimension, by how many there are. */
const CELLS = [1, 400, 64];
export const MOST_ON_GRID = CELLS.length - 1;
/** Beyond lies a share of 1e-15 of the prior. */
const EDGE = 8;
const NEGLIGIBLE = 1e-9;
const MOST_ROUNDS = 24;

/** Finds where the posterior lies: a grid over all the prior, and finer ones over what counts in it. */
export function gridProposal(
  likelihood: BatchFunction,
  dimensions: number,
  stop: Stop,
): Proposal | undefined {
  const cells = CELLS[dimensions];
  const total = cells ** dimensions;
  const places = Array.from({ length: dimensions }, () => new Float64Array(total));
  let lower = new Array<number>(dimensions).fill(-EDGE);
  let width = new Array<number>(dimensions).fill((2 * EDGE) / cells);
  for (let round = 0; ; round++) {
    stop.check();
    places.forEach((column, k) => {
      const step = cells ** k;
      for (let i = 0; i < total; i++)
        column[i] = lower[k] + width[k] * ((Math.floor(i / step) % cells) + 0.5);
    });
    const logarithms = likelihood(places, total);
    let highest = -Infinity;
    for (let i = 0; i < total; i++) {
      for (const column of places) logarithms[i] -= 0.5 * column[i] ** 2;
      if (logarithms[i] > highest) highest = logarithms[i];
    }
    if (highest === -Infinity) return undefined;
    const weights = logarithms.map((each) => Math.exp(each - highest));
    const spans = places.map((_, k) => span(weights, cells, cells ** k));
    const small = spans.some(([from, to]) => to - from < 0.6 * cells);
    if (!small || round === MOST_ROUNDS) {
      const grid = { lower, width, cells, shares: cumulative(smoothed(weights, cells, dimensions)) };
      return { draw: (places, { uniform }) => drawFromGrid(grid, places, uniform) };
    }
    const before = { lower, width };
    lower = spans.map(([from], k) => before.lower[k] + before.width[k] * from);
    width = spans.map(([from, to], k) => (before.width[k] * (to - from)) / cells);
  }
}

/** The cells along a dimension in which more than next to nothing lies, and one more on each side. */
function span(weights: Float64Array, cells: number, step: number): [from: number, to: number] {
  const sums = new Float64Array(cells);
  for (let i = 0; i < weights.length; i++) sums[Math.floor(i / step) % cells] += weights[i];
  const least = NEGLIGIBLE * sums.reduce((a, b) => Math.max(a, b), 0);
  let from = 0;
  let to = cells;
  while (sums[from] <= least) from++;
  while (sums[to - 1] <= least) to--;
  return [Math.max(0, from - 1), Math.min(cells, to + 1)];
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
function drawFromGrid(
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
