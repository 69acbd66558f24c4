import type { GlmSpec } from '../../../common/document/learningTypes';
import { logGamma } from '../../../common/laws/specialFunctions';
import { factorise, solveLower, solveUpper } from '../../numeric/linear';
import type { RandomStream } from '../../numeric/random';
import { neverStop, type Stop } from '../../work/stop';
import type { Proposal } from '../proposal';
import type { Design } from './design';
import { rowLikelihood, rowsOf, type SparseRow } from './likelihoods';
import { coefficientLines, spreadLines } from './regressionModel';

/** Cells over one spread, or along each of two. */
const CELLS = [1, 48, 14];
const EDGE = 6;
/** The part of the draws that go by the spreads' priors alone. */
const PRIOR_PART = 0.03;
const FREEDOM = 8;
const MOST_STEPS = 60;
const NO_CUTS = new Float64Array(0);

/** The coefficients around their most likely values, once the spreads are those of a cell. */
interface Cell {
  centre: Float64Array;
  /** L with L·Lᵀ = the precision. */
  lower: Float64Array;
  logDeterminant: number;
  logWeight: number;
}

/**
 * Draws the spreads of populations first, where there are any, and all coefficients around the mode that they have then.
 * Places are those of a centred model.
 */
export function nestedProposal(spec: GlmSpec, design: Design, stop: Stop): Proposal | undefined {
  const lines = spreadLines(design);
  const priors = coefficientLines(spec, design, lines);
  const single = ['bernoulli', 'binomial', 'poisson'].includes(design.family);
  const cells = CELLS[lines.length];
  if (!single || !cells || priors.some(({ quantile }) => quantile)) return undefined;
  const rows = rowsOf(design);
  const units = priors.map(({ sd, spread }) => (spread < 0 ? sd : 1));
  const offsets = rows.map((row) =>
    row.terms.reduce((sum, term, k) => sum + row.values[k] * priors[term].mean, 0),
  );
  const mode = modeFinder(design, rows, offsets, units, stop);

  const width = (2 * EDGE) / cells;
  const total = cells ** lines.length;
  const placeOf = (cell: number, k: number) =>
    -EDGE + width * ((Math.floor(cell / cells ** k) % cells) + 0.5);
  let start: Float64Array = new Float64Array(priors.length);
  const found = Array.from({ length: total }, (_, cell): Cell => {
    stop.check();
    const spreads = lines.map(({ valueAt }, k) => valueAt(placeOf(cell, k)));
    const precision = priors.map(({ spread }) => (spread < 0 ? 1 : 1 / Math.max(1e-6, spreads[spread]) ** 2));
    const own = mode(start, precision);
    start = own.centre;
    const prior = lines.reduce((sum, _line, k) => sum - 0.5 * placeOf(cell, k) ** 2, 0);
    return { ...own, logWeight: own.logWeight + prior };
  });
  const highest = found.reduce((max, { logWeight }) => Math.max(max, logWeight), -Infinity);
  const plain = found.map((_, cell) =>
    Math.exp(lines.reduce((sum, _line, k) => sum - 0.5 * placeOf(cell, k) ** 2, 0)),
  );
  const weights = found.map(({ logWeight }) => Math.exp(logWeight - highest));
  const [sum, plainSum] = [weights, plain].map((list) => list.reduce((a, b) => a + b, 0));
  const shares = weights.map(
    (weight, i) => ((1 - PRIOR_PART) * weight) / sum + (PRIOR_PART * plain[i]) / plainSum,
  );
  return {
    draw: (places, random) =>
      draw({ found, shares, width, cells, spreads: lines.length, placeOf }, places, random),
  };
}

/**
 * Newton's steps to the most likely coefficients of an outcome with one equation, with the curvature there. `precision`:
 * of their priors around 0.
 */
export function modeFinder(
  design: Design,
  rows: SparseRow[],
  offsets: number[],
  units: number[],
  stop = neverStop,
) {
  const size = units.length;
  const likelihood = rowLikelihood(design);
  const predictor = new Float64Array(1);
  const at = (row: SparseRow, value: number) => {
    predictor[0] = value;
    return likelihood(predictor, row, NO_CUTS);
  };
  const predicted = (row: SparseRow, i: number, place: Float64Array) => {
    let sum = offsets[i];
    for (let k = 0; k < row.terms.length; k++)
      sum += row.values[k] * units[row.terms[k]] * place[row.terms[k]];
    return sum;
  };
  const height = (place: Float64Array, precision: number[]) => {
    let sum = 0;
    rows.forEach((row, i) => {
      sum += at(row, predicted(row, i, place));
    });
    return precision.reduce((total, each, k) => total - 0.5 * each * place[k] ** 2, sum);
  };
  return (start: Float64Array, precision: number[]): Cell => {
    let centre = start;
    let value = height(centre, precision);
    const lower = new Float64Array(size * size);
    for (let step = 0; ; step++) {
      stop.check();
      const gradient = Float64Array.from(centre, (place, k) => -precision[k] * place);
      lower.fill(0);
      for (let k = 0; k < size; k++) lower[k * size + k] = precision[k];
      rows.forEach((row, i) => {
        const own = predicted(row, i, centre);
        const h = 1e-3;
        const [below, middle, above] = [at(row, own - h), at(row, own), at(row, own + h)];
        const slope = (above - below) / (2 * h);
        const bend = Math.max(0, (2 * middle - above - below) / h ** 2);
        for (let a = 0; a < row.terms.length; a++) {
          const first = row.terms[a];
          const factor = row.values[a] * units[first];
          gradient[first] += slope * factor;
          for (let b = 0; b <= a; b++) {
            const second = row.terms[b];
            lower[first * size + second] += bend * factor * row.values[b] * units[second];
          }
        }
      });
      for (let i = 0; i < size; i++) for (let j = 0; j < i; j++) lower[j * size + i] = lower[i * size + j];
      factorise(lower, size, 0);
      const direction = gradient.slice();
      solveLower(lower, size, direction);
      solveUpper(lower, size, direction);
      const gain = direction.reduce((sum, each, k) => sum + each * gradient[k], 0);
      let length = gain > 1e-6 && step < MOST_STEPS ? 1 : 0;
      for (; length > 1e-6; length /= 2) {
        const next = centre.map((place, k) => place + length * direction[k]);
        const reached = height(next, precision);
        if (!(reached > value)) continue;
        [centre, value] = [next, reached];
        break;
      }
      if (length > 1e-6) continue;
      let logDeterminant = 0;
      for (let k = 0; k < size; k++) logDeterminant += Math.log(lower[k * size + k]);
      const scale = precision.reduce((sum, each) => sum + 0.5 * Math.log(each), 0);
      return { centre, lower, logDeterminant, logWeight: value + scale - logDeterminant };
    }
  };
}

interface Cells {
  found: Cell[];
  shares: number[];
  width: number;
  cells: number;
  spreads: number;
  placeOf(cell: number, dimension: number): number;
}

function draw(
  { found, shares, width, spreads, placeOf }: Cells,
  places: readonly Float64Array[],
  random: RandomStream,
): Float64Array {
  const size = places.length - spreads;
  const count = places[0].length;
  const densities = new Float64Array(count);
  const own = new Float64Array(size);
  const constant =
    logGamma((FREEDOM + size) / 2) - logGamma(FREEDOM / 2) - (size / 2) * Math.log(FREEDOM / 2);
  const start = random.uniform();
  let reached = shares[0];
  let cell = 0;
  for (let i = 0; i < count; i++) {
    while (cell < shares.length - 1 && reached < (i + start) / count) reached += shares[++cell];
    const { centre, lower, logDeterminant } = found[cell];
    let squares = 0;
    for (let k = 0; k < FREEDOM; k++) squares += random.normal() ** 2;
    const stretch = 1 / Math.sqrt(squares / FREEDOM);
    let distance = 0;
    for (let k = 0; k < size; k++) {
      own[k] = random.normal() * stretch;
      distance += own[k] ** 2;
    }
    solveUpper(lower, size, own);
    let prior = 0;
    for (let k = 0; k < size; k++) {
      const place = centre[k] + own[k];
      places[spreads + k][i] = place;
      prior += place ** 2;
    }
    for (let k = 0; k < spreads; k++) {
      const place = placeOf(cell, k) + width * (random.uniform() - 0.5);
      places[k][i] = place;
      prior += place ** 2;
    }
    densities[i] =
      constant +
      logDeterminant -
      ((FREEDOM + size) / 2) * Math.log1p(distance / FREEDOM) +
      Math.log(shares[cell]) +
      spreads * (0.5 * Math.log(2 * Math.PI) - Math.log(width)) +
      0.5 * prior;
  }
  return densities;
}
