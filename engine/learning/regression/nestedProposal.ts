import type { GlmSpec } from '../../../common/document/learningTypes';
import { logGamma } from '../../../common/laws/specialFunctions';
import { solveUpper } from '../../numeric/linear';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import type { Proposal } from '../proposal';
import type { Design } from './design';
import { suffixesOf } from './equations';
import { rowsOf } from './likelihoods';
import { modeFinder, type Peak } from './modeFinder';
import { coefficientLines, spreadLines } from './regressionModel';

/** Cells over one spread, or along each of two. */
const CELLS = [1, 48, 14];
const EDGE = 6;
/** The part of the draws that go by the spreads' priors alone. */
const PRIOR_PART = 0.03;
const FREEDOM = 30;

/**
 * Draws the spreads of populations first, where there are any, and all else around the mode that it has then.
 * Places are those of a centred model.
 */
export function nestedProposal(spec: GlmSpec, design: Design, stop: Stop): Proposal | undefined {
  const lines = spreadLines(design);
  const suffixes = suffixesOf(design);
  const priors = suffixes.flatMap((suffix) => coefficientLines(spec, design, lines, suffix));
  const cells = CELLS[lines.length];
  if (design.family === 'gaussian' || !cells || priors.some(({ quantile }) => quantile)) return undefined;
  const rows = rowsOf(design);
  const units = priors.map(({ sd, spread }) => (spread < 0 ? sd : 1));
  const { length: size } = design.terms;
  const offsets = rows.flatMap((row) =>
    suffixes.map((_, i) =>
      row.terms.reduce((sum, term, k) => sum + row.values[k] * priors[i * size + term].mean, 0),
    ),
  );
  const mode = modeFinder(design, rows, offsets, units, stop);

  const width = (2 * EDGE) / cells;
  const total = cells ** lines.length;
  const placeOf = (cell: number, k: number) =>
    -EDGE + width * ((Math.floor(cell / cells ** k) % cells) + 0.5);
  const cuts = design.family === 'ordinal' ? design.categories.length - 1 : 0;
  let start: Float64Array = new Float64Array(priors.length + cuts);
  const found = Array.from({ length: total }, (_, cell): Peak => {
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

interface Cells {
  found: Peak[];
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
