// A tabulated law is the list [x₀, dx, C₁, …, Cₙ]: the cumulative probability at each point x₀ + k·dx of a
// grid, with 0 at x₀ itself.

/** The share below x, linear between the grid's points; 1 from the last point on. */
export function tabulatedCdf(params: readonly number[], x: number) {
  const [start = 0, step = 0] = params;
  const cells = params.length - 2;
  if (cells < 1 || !(step > 0) || x <= start) return 0;
  const place = (x - start) / step;
  const cell = Math.floor(place);
  if (cell >= cells) return 1;
  const before = shareAt(params, cell);
  return before + (shareAt(params, cell + 1) - before) * (place - cell);
}

/** The density: the slope of the smooth cumulative curve through the grid's points. */
export function tabulatedDensity(params: readonly number[], x: number) {
  const [start = 0, step = 0] = params;
  const cells = params.length - 2;
  if (cells < 1 || !(step > 0) || !(x >= start && x < start + cells * step)) return 0;
  const slopes = tabulatedNodeSlopes(params);
  const cell = Math.min(cells - 1, Math.max(0, Math.floor((x - start) / step)));
  const t = Math.min(1, Math.max(0, (x - start) / step - cell));
  const rise = (shareAt(params, cell + 1) - shareAt(params, cell)) / step;
  const density =
    6 * t * (1 - t) * rise +
    (3 * t * t - 4 * t + 1) * slopes[cell]! +
    (3 * t * t - 2 * t) * slopes[cell + 1]!;
  return Math.max(0, density);
}

const slopesOf = new WeakMap<readonly number[], Float64Array>();

/**
 * The density at each point of the grid, remembered for as long as the list lives: Fritsch and Butland's slopes (1984),
 * with which the cumulative curve never falls.
 */
function tabulatedNodeSlopes(params: readonly number[]): Float64Array {
  const known = slopesOf.get(params);
  if (known) return known;
  const cells = params.length - 2;
  const cellDensity = (k: number) => (shareAt(params, k + 1) - shareAt(params, k)) / params[1]!;
  const slopes = new Float64Array(Math.max(0, cells + 1)).map((_, k) => {
    if (k === 0 || k === cells) return Math.max(0, cellDensity(k === 0 ? 0 : cells - 1));
    const left = cellDensity(k - 1);
    const right = cellDensity(k);
    return left > 0 && right > 0 ? (2 * left * right) / (left + right) : 0;
  });
  slopesOf.set(params, slopes);
  return slopes;
}

/**
 * Sets the step of each untruncated tabulated piece so that it ends exactly where the next one begins,
 * when only rounding keeps them apart. Changes the pieces in place.
 */
export function alignTabulatedGrids(pieces: { family: string; p: number[]; lo: number; hi: number }[]) {
  const grids = pieces
    .filter(
      ({ family, p, lo, hi }) =>
        family === 'Tabulated' && p.length > 2 && p[1]! > 0 && lo === -Infinity && hi === Infinity,
    )
    .sort((one, other) => one.p[0]! - other.p[0]!);
  grids.slice(1).forEach((next, i) => {
    const grid = grids[i]!.p;
    const cells = grid.length - 2;
    const width = cells * grid[1]!;
    const start = next.p[0]!;
    const gap = Math.abs(grid[0]! + width - start);
    if (gap > 0 && gap <= 1e-6 * Math.max(Math.abs(start), width) && start > grid[0]!) {
      grid[1] = (start - grid[0]!) / cells;
      slopesOf.delete(grid);
    }
  });
}

function shareAt(params: readonly number[], k: number) {
  return k === 0 ? 0 : params[k + 1]!;
}
