import { dot, factorise } from '../numeric/linear';
import type { BatchFunction } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { drawFromGrid, gridAround, MOST_ON_GRID } from './gridDraws';
import { drawFromPieces, joined, type Peak, peakFrom, piecesAround, worthOf } from './modeDraws';
import type { Proposal, ProposalData } from './proposal';

/** Draws must be worth at least this part of their number. */
const LEAST_WORTH = 0.08;
/** Or so many draws of a first few must count. */
const FEWEST = 20;
/** Terms of sums that a search, and the draws of a run, may take. */
const [SEARCH_WORK, DRAWS_WORK] = [3e8, 6e8];
/** Terms that are soon summed. */
const PLENTY_WORK = 1e7;

/** From how many sides peaks are sought, and where that takes long; how many count, and from which distance on they are two. */
const [SIDES, FEW_SIDES, MOST_PEAKS, NEAR] = [8, 4, 3, 1];
/** Terms of a likelihood that takes long. */
const MANY_TERMS = 5e5;
/** Peaks that are so much smaller, in logarithms, hold next to nothing. */
const NEGLIGIBLE = 6;

/** A likelihood of places with standard normal priors, and draws that lie where it leaves them. */
export interface Sought {
  likelihood: BatchFunction;
  proposal: Proposal;
  /** The part of draws that those of equal weight would have to be. */
  worth: number;
  /** Terms that the likelihood of one place sums. */
  terms: number;
}

/** Nothing where draws around the place that steps from the start lead to don't do the posterior justice. */
export function seek(
  likelihood: BatchFunction,
  start: Float64Array,
  random: RandomStream,
  stop: Stop,
  { terms = 1, proposal }: { terms?: number; proposal?: Proposal } = {},
): Sought | undefined {
  const dimensions = start.length;
  const pilot = pilotOf(dimensions, terms);
  if (proposal) {
    const worth = proposal.worth ?? worthIn(likelihood, proposal, columnsOf(dimensions, pilot), random);
    return worth > fewestOf(pilot, terms) ? { likelihood, proposal, worth, terms } : undefined;
  }
  const peak = () => peakFrom(likelihood, possiblePlace(likelihood, start, random), stop);
  const found =
    dimensions <= MOST_ON_GRID
      ? wholeGrid(likelihood, dimensions, pilot, random, stop)
      : piecesAround(likelihood, peak(), pilot, random, stop);
  return found && found.worth > LEAST_WORTH ? soughtIn(likelihood, found, terms) : undefined;
}

function wholeGrid(
  likelihood: BatchFunction,
  dimensions: number,
  pilot: number,
  random: RandomStream,
  stop: Stop,
): ProposalData | undefined {
  const grid = gridAround(likelihood, dimensions, stop);
  if (!grid) return undefined;
  const places = columnsOf(dimensions, pilot);
  return { grid, worth: worthIn(likelihood, proposalFrom({ grid }), places, random) };
}

/** Draws from where the posterior is known to lie. */
export function soughtIn(likelihood: BatchFunction, found: ProposalData, terms: number): Sought {
  return { likelihood, proposal: proposalFrom(found), worth: found.worth, terms };
}

function proposalFrom({ grid, pieces = [] }: Omit<ProposalData, 'worth'>): Proposal {
  return {
    draw: (places, random) =>
      grid ? drawFromGrid(grid, places, random.uniform) : drawFromPieces(pieces, places, random),
  };
}

/**
 * For posteriors with several peaks, of which the nearest need not be the best: where those lie that hold something of
 * it. `saddled`: the middle of the priors is no place to begin. `start`: a better one. `rough`: draws that are worth
 * little will do.
 */
export function peaksOf(
  likelihood: BatchFunction,
  dimensions: number,
  random: RandomStream,
  stop: Stop,
  {
    terms,
    saddled,
    start,
    rough,
  }: { terms: number; saddled?: boolean; start?: Float64Array; rough?: boolean },
): ProposalData | undefined {
  const pilot = pilotOf(dimensions, terms);
  if (dimensions <= MOST_ON_GRID && terms < MANY_TERMS)
    return wholeGrid(likelihood, dimensions, pilot, random, stop);
  const tried = Math.round(Math.min(200, Math.max(30, SEARCH_WORK / terms / 6 / SIDES)));
  const sides = terms > MANY_TERMS ? FEW_SIDES : SIDES;
  const starts = Array.from({ length: sides }, () => likelyPlace(likelihood, dimensions, tried, random));
  if (!saddled) starts.unshift(possiblePlace(likelihood, start ?? new Float64Array(dimensions), random));
  const peaks = distinctPeaks(starts.map((start) => peakFrom(likelihood, start, stop)));
  const found = peaks.flatMap((peak) => piecesAround(likelihood, peak, pilot, random, stop) ?? []);
  const all = found.length ? joined(found) : undefined;
  // No better ones are found: where draws are cheap, more of them make up for it.
  return all && (rough || all.worth > fewestOf(pilot, terms)) ? all : undefined;
}

/** How many draws show the shape of a posterior. */
function pilotOf(dimensions: number, terms: number): number {
  return Math.round(Math.min(3000, Math.max(60 * dimensions, 500, SEARCH_WORK / terms / 6)));
}

function fewestOf(pilot: number, terms: number): number {
  return Math.min(LEAST_WORTH, FEWEST / Math.min(pilot, DRAWS_WORK / terms / 10));
}

/** Those that may hold a part of the posterior, as a normal law around each tells it, the largest first. */
function distinctPeaks(peaks: Peak[]): Peak[] {
  const all = peaks.map((peak) => ({
    ...peak,
    size: peak.value - logRoot(peak.curvature, peak.place.length),
  }));
  all.sort((a, b) => b.size - a.size);
  const kept: typeof all = [];
  for (const peak of all) {
    const isKnown = kept.some((other) => distance(other, peak) < NEAR);
    if (!isKnown && kept.length < MOST_PEAKS && peak.size > all[0].size - NEGLIGIBLE) kept.push(peak);
  }
  return kept;
}

/** Half the logarithm of the determinant. */
function logRoot(matrix: Float64Array, size: number): number {
  const lower = matrix.slice();
  factorise(lower, size);
  let sum = 0;
  for (let i = 0; i < size; i++) sum += Math.log(lower[i * (size + 1)]);
  return sum;
}

/** In standard deviations around the first. */
function distance({ place, curvature }: Peak, other: Peak): number {
  const size = place.length;
  const apart = place.map((each, i) => each - other.place[i]);
  const sum = apart.reduce(
    (all, each, i) => all + each * dot(curvature.subarray(i * size, (i + 1) * size), apart),
    0,
  );
  return Math.sqrt(sum);
}

/** The start, or the best of some places that the priors find likely where the start is impossible. */
function possiblePlace(likelihood: BatchFunction, start: Float64Array, random: RandomStream): Float64Array {
  const [value] = likelihood(
    Array.from(start, (each) => Float64Array.of(each)),
    1,
  );
  return value > -Infinity ? start : likelyPlace(likelihood, start.length, 200, random);
}

function likelyPlace(
  likelihood: BatchFunction,
  dimensions: number,
  tried: number,
  random: RandomStream,
): Float64Array {
  const places = columnsOf(dimensions, tried);
  for (const column of places) random.fillNormal(column);
  const values = likelihood(places, tried);
  const best = values.reduce((at, value, i) => (value > values[at] ? i : at), 0);
  return Float64Array.from(places, (column) => column[best]);
}

export function worthIn(
  likelihood: BatchFunction,
  proposal: Proposal,
  places: Float64Array[],
  random: RandomStream,
) {
  const densities = proposal.draw(places, random);
  return worthOf(likelihood(places, densities.length).map((each, i) => each - densities[i]));
}

/**
 * Places of equal weight, with the evidence that they show and how many independent ones they are worth.
 * By importance sampling, the weights cut off at the top (Ionides, 2008), and resampling.
 */
export function posteriorPlaces(
  { likelihood, proposal, worth, terms }: Sought,
  dimensions: number,
  count: number,
  random: RandomStream,
) {
  // More draws than are worth the number asked for, so that few of those chosen are alike; many more where they are cheap.
  const enough = Math.ceil((1.6 * count) / worth);
  const plenty = Math.min(5 * enough, Math.floor(PLENTY_WORK / terms));
  const tried = Math.max(500, Math.min(Math.max(enough, plenty), Math.floor(DRAWS_WORK / terms)));
  const places = columnsOf(dimensions, tried);
  const densities = proposal.draw(places, random);
  const weights = likelihood(places, tried);
  for (let i = 0; i < tried; i++) weights[i] -= densities[i];
  const highest = weights.reduce((a, b) => Math.max(a, b), -Infinity);
  const relative = weights.map((each) => Math.exp(each - highest));
  const logEvidence = highest + Math.log(relative.reduce((a, b) => a + b, 0) / tried);
  // A single draw far out must not stand for all that lies there.
  const ceiling = relative.reduce((a, b) => a + b, 0) / Math.sqrt(tried);
  const chosen = chosenDraws(
    relative.map((each) => Math.min(each, ceiling)),
    count,
    random,
  );
  return {
    places: places.map((column) => Float64Array.from(chosen, (i) => column[i])),
    /** Which draw each place is: where draws are few, many places are the same one. */
    chosen,
    logEvidence,
    effective: Math.min(count, tried * worthOf(weights)),
  };
}

/** Positions of draws, each about as often as it weighs, evenly taken and then in random order. */
export function chosenDraws(weights: Float64Array, count: number, { uniform }: RandomStream): Int32Array {
  const sum = weights.reduce((a, b) => a + b, 0);
  const chosen = new Int32Array(count);
  const start = uniform();
  let reached = weights[0];
  let i = 0;
  for (let j = 0; j < count; j++) {
    while (i < weights.length - 1 && reached < ((j + start) / count) * sum) reached += weights[++i];
    chosen[j] = i;
  }
  for (let j = count - 1; j > 0; j--) {
    const other = Math.floor(uniform() * (j + 1));
    [chosen[j], chosen[other]] = [chosen[other], chosen[j]];
  }
  return chosen;
}

export function columnsOf(dimensions: number, count: number): Float64Array[] {
  return Array.from({ length: dimensions }, () => new Float64Array(count));
}
