import type { GlmSpec } from '../../../common/document/learningTypes';
import { gammaQuantile } from '../../../common/laws/inverseFunctions';
import { logGamma } from '../../../common/laws/specialFunctions';
import type { RandomStream } from '../../numeric/random';
import { guessedWork } from '../../work/guessedWork';
import type { Stop } from '../../work/stop';
import type { PosteriorRequest } from '../kinds/kindRules';
import type { Proposal } from '../proposal';
import { suffixesOf } from './equations';
import { levelDraws, levelsApart } from './levelDraws';
import { modeFinder, type Peak } from './modeFinder';
import type { Design } from './regressionDesign';
import { rowsOf } from './regressionLikelihoods';
import { coefficientLines, spreadLines } from './regressionModel';

/** Cells over one spread, or along each of several. */
const CELLS = [1, 48, 14, 8];
/** Beyond lies next to nothing of the priors. */
const EDGE = 6;
/** Cells with less than this part of the highest one's posterior are left out, until the others fill so much of the grid. */
const [NEGLIGIBLE, FILLED, ROUNDS] = [1e-5, 0.6, 5];
/** Cells along each spread while the posterior is sought. */
const LARGE = 7;
/** The part of the draws that go by the spreads' priors alone. */
const PRIOR_PART = 0.01;
/** Degrees of freedom, beside those for each dimension. */
const FREEDOM = 30;
/** Places in the levels' laws that stand for them all. */
const SHARES = 8;
/** What a search for the mode counts in a run, for each cell of the data. */
const WORK_OF_MODE = 0.02;
/** Multiplications that drawing the levels takes for each row, about. */
const WORK_OF_LEVELS = 50;
const LOG_ROOT = 0.5 * Math.log(2 * Math.PI);

interface ModeProposal extends Proposal {
  /** Multiplications that a draw takes, about. */
  work: number;
  /** The highest place, where no spread moves it. */
  centre?: Float64Array;
}

/**
 * Draws the spreads of populations first, where there are any, then all else around the mode that it has with them, and
 * last the levels of the largest factor, each by its own law given the rest. Places are those of a centred model. In the
 * books: nested Laplace approximations (Rue, Martino and Chopin, 2009), here to propose draws that are weighed afterwards.
 */
export function nestedProposal(
  spec: GlmSpec,
  design: Design,
  stop: Stop,
  run?: PosteriorRequest['run'],
): ModeProposal | undefined {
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
  const levels = levelsApart(design).filter((level) => priors[level].spread >= 0);
  const finder = modeFinder(design, rows, offsets, units, { stop, first: new Set(levels) });
  const valuesAt = (places: number[]) => lines.map(({ valueAt }, k) => valueAt(places[k]));
  const cuts = design.family === 'ordinal' ? design.categories.length - 1 : 0;
  let start: Float64Array = new Float64Array(priors.length + cuts);
  const precisionAt = (places: number[]) => {
    const spreads = valuesAt(places);
    return priors.map(({ spread }) => (spread < 0 ? 1 : 1 / Math.max(1e-6, spreads[spread]) ** 2));
  };
  const work = WORK_OF_MODE * rows.length * size;
  const guessed = guessedWork(run, 2 * cells ** lines.length * work);
  const grid = gridOver(lines.length, cells, (places) => {
    const own = finder.mode(start, precisionAt(places));
    start = own.centre;
    guessed.done(work);
    return own;
  });
  guessed.end();
  const drawLevels = levelDraws(design, rows, levels, finder);
  const { spread } = priors[levels[0]] ?? {};
  /** How far the centre moves when the levels are summed out, as their laws are skewed. */
  const shifts = new Map<Peak, Float64Array>();
  const recentre = (peak: Peak, places: number[]) => {
    const precision = precisionAt(places);
    const slopes = peak.centre.map((place, i) => -(precision[i] ?? 1) * place);
    for (let k = 0; k < SHARES; k++) {
      const place = peak.centre.slice();
      drawLevels(place, peak, valuesAt(places)[spread!], () => (k + 0.5) / SHARES);
      for (const [i, slope] of finder.slopesAt(place).entries()) slopes[i] += slope / SHARES;
    }
    for (const level of levels) slopes[level] = 0;
    shifts.set(peak, peak.factor.upper(peak.factor.lower(slopes)));
  };
  if (levels.length)
    for (const [cell, peak] of grid.found.entries())
      if (grid.weights[cell] > NEGLIGIBLE) recentre(peak, grid.placesOf(cell));
  const drawn = drawnCells(grid);
  return {
    ...(!lines.length && { centre: start }),
    work: (lines.length > 1 ? finder.pattern.work : 0) + (levels.length ? WORK_OF_LEVELS * rows.length : 0),
    draw(places, random) {
      const densities = new Float64Array(places[0].length);
      const order = drawn(densities.length, random);
      for (let i = 0; i < densities.length; i++) {
        stop.check();
        const { peak, at, density } = order(i);
        // One spread has cells so narrow that their own modes do.
        const here = at.length > 1 ? finder.near(peak, precisionAt(at)) : { ...peak };
        const shift = shifts.get(peak);
        if (shift) here.centre = here.centre.map((each, k) => each + shift[k]);
        const own = drawAround(here, levels.length, random);
        const ofLevels =
          spread === undefined ? 0 : drawLevels(own.place, here, valuesAt(at)[spread], random.uniform);
        const all = [...at, ...own.place];
        densities[i] = density + own.density + ofLevels;
        for (const [k, place] of all.entries()) {
          places[k][i] = place;
          densities[i] += 0.5 * place ** 2;
        }
      }
      return densities;
    },
  };
}

interface Cells {
  found: Peak[];
  /** Of the posterior, each beside the highest. */
  weights: number[];
  width: number[];
  positionOf(cell: number, dimension: number): number;
  /** The places in a cell, as far along each dimension as `part` says. */
  placesOf(cell: number, part?: () => number): number[];
}

/** Cells over the places of the spreads, after a few large ones have shown where the posterior lies. */
function gridOver(dimensions: number, cells: number, peakAt: (places: number[]) => Peak): Cells {
  let box = Array.from({ length: dimensions }, () => [-EDGE, EDGE]);
  for (let round = 0; dimensions && round < ROUNDS; round++) {
    const { weights, width, positionOf } = cellsIn(box, LARGE, peakAt);
    const spans = box.map((_, k) => {
      const held = weights.flatMap((weight, cell) => (weight > NEGLIGIBLE ? [positionOf(cell, k)] : []));
      return [Math.max(0, Math.min(...held) - 0.5), Math.min(LARGE, Math.max(...held) + 1.5)];
    });
    box = box.map(([from], k) => spans[k].map((position) => from + position * width[k]));
    if (spans.every(([from, to]) => to - from > FILLED * LARGE)) break;
  }
  return cellsIn(box, cells, peakAt);
}

function cellsIn(box: number[][], cells: number, peakAt: (places: number[]) => Peak): Cells {
  const width = box.map(([from, to]) => (to - from) / cells);
  const positionOf = (cell: number, k: number) => Math.floor(cell / cells ** k) % cells;
  const placesOf = (cell: number, part = () => 0.5) =>
    box.map(([from], k) => from + width[k] * (positionOf(cell, k) + part()));
  const found = Array.from({ length: cells ** box.length }, (_, cell) => peakAt(placesOf(cell)));
  const weights = relative(found.map(({ logWeight }, cell) => logWeight + priorOf(placesOf(cell))));
  return { found, weights, width, positionOf, placesOf };
}

const priorOf = (places: number[]) => places.reduce((sum, place) => sum - 0.5 * place ** 2, 0);

function relative(logarithms: number[]): number[] {
  const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
  return logarithms.map((each) => Math.exp(each - highest));
}

/** Gives draws in the order of the cells, each cell as often as its share. */
function drawnCells({ found, weights, width, placesOf }: Cells) {
  const logVolume = width.reduce((sum, each) => sum + Math.log(each), 0);
  const plain = relative(found.map((_, cell) => priorOf(placesOf(cell))));
  const [sum, plainSum] = [weights, plain].map((list) => list.reduce((a, b) => a + b, 0));
  const shares = weights.map(
    (weight, i) => ((1 - PRIOR_PART) * weight) / sum + (PRIOR_PART * plain[i]) / plainSum,
  );
  return (count: number, random: RandomStream) => {
    const start = random.uniform();
    let reached = shares[0];
    let cell = 0;
    return (i: number) => {
      while (cell < shares.length - 1 && reached < (i + start) / count) reached += shares[++cell];
      const density = Math.log(shares[cell]) - logVolume + width.length * LOG_ROOT;
      return { peak: found[cell], at: placesOf(cell, random.uniform), density };
    };
  };
}

/** The first places of the factor stay at their means given the others. */
function drawAround(
  { centre, factor }: Pick<Peak, 'centre' | 'factor'>,
  first: number,
  random: RandomStream,
) {
  const size = centre.length - first;
  const freedom = FREEDOM + size;
  const stretch = 1 / Math.sqrt((2 * gammaQuantile(freedom / 2, random.uniform())) / freedom);
  const standard = new Float64Array(centre.length);
  let distance = 0;
  let density = logGamma((freedom + size) / 2) - logGamma(freedom / 2) - (size / 2) * Math.log(freedom / 2);
  for (let k = first; k < centre.length; k++) {
    standard[k] = random.normal() * stretch;
    distance += standard[k] ** 2;
    density += Math.log(factor.roots[k]);
  }
  const place = factor.upper(standard);
  for (let k = 0; k < place.length; k++) place[k] += centre[k];
  return { place, density: density - ((freedom + size) / 2) * Math.log1p(distance / freedom) };
}
