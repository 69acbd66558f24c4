import { type BatchFunction, newtonMaximum } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { gridProposal, MOST_ON_GRID } from './gridDraws';
import { modeProposal, worthOf } from './modeDraws';
import type { Proposal } from './proposal';

/** Draws must be worth at least this part of their number. */
const LEAST_WORTH = 0.08;
/** Or so many draws of a first few must count. */
const FEWEST = 20;
/** Terms of sums that a search, and the draws of a run, may take. */
const [SEARCH_WORK, DRAWS_WORK] = [3e8, 6e8];

/** How often a search begins anew. */
const SIDES = 8;

/** A likelihood of places with standard normal priors, and draws that lie where it leaves them. */
export interface Sought {
  likelihood: BatchFunction;
  proposal: Proposal;
  /** The part of draws that those of equal weight would have to be. */
  worth: number;
  /** Terms that the likelihood of one place sums. */
  terms: number;
}

/** Nothing where draws around the highest place don't do the posterior justice. */
export function seek(
  likelihood: BatchFunction,
  start: Float64Array,
  random: RandomStream,
  stop: Stop,
  { terms = 1, proposal: given, saddled }: { terms?: number; proposal?: Proposal; saddled?: boolean } = {},
): Sought | undefined {
  const dimensions = start.length;
  const pilot = Math.round(Math.min(3000, Math.max(60 * dimensions, 500, SEARCH_WORK / terms / 6)));
  const proposal =
    given ??
    (dimensions <= MOST_ON_GRID
      ? gridProposal(likelihood, dimensions, stop)
      : modeProposal(
          likelihood,
          saddled
            ? highestPlace(likelihood, start.length, random, stop)
            : possiblePlace(likelihood, start, random),
          pilot,
          random,
          stop,
        ));
  if (!proposal) return undefined;
  const worth = proposal.worth ?? worthIn(likelihood, proposal, columnsOf(dimensions, pilot), random);
  // Of some models no better proposal is found: where draws are cheap, more of them make up for it.
  const least =
    given || saddled ? Math.min(LEAST_WORTH, FEWEST / Math.min(pilot, DRAWS_WORK / terms / 10)) : LEAST_WORTH;
  return worth > least ? { likelihood, proposal, worth, terms } : undefined;
}

/** The start, or the best of some places that the priors find likely where the start is impossible. */
function possiblePlace(likelihood: BatchFunction, start: Float64Array, random: RandomStream): Float64Array {
  const [value] = likelihood(
    Array.from(start, (each) => Float64Array.of(each)),
    1,
  );
  return value > -Infinity ? start : likelyPlace(likelihood, start.length, random);
}

function likelyPlace(likelihood: BatchFunction, dimensions: number, random: RandomStream): Float64Array {
  const places = columnsOf(dimensions, 200);
  for (const column of places) random.fillNormal(column);
  const values = likelihood(places, 200);
  const best = values.reduce((at, value, i) => (value > values[at] ? i : at), 0);
  return Float64Array.from(places, (column) => column[best]);
}

/** Where steps upwards lead to different places: the highest of those reached from several sides. */
function highestPlace(
  likelihood: BatchFunction,
  dimensions: number,
  random: RandomStream,
  stop: Stop,
): Float64Array {
  const posterior: BatchFunction = (places, count) => {
    const values = likelihood(places, count);
    for (const column of places) for (let i = 0; i < count; i++) values[i] -= 0.5 * column[i] ** 2;
    return values;
  };
  const widths = new Float64Array(dimensions).fill(0.05);
  const found = Array.from({ length: SIDES }, () =>
    newtonMaximum(posterior, likelyPlace(likelihood, dimensions, random), widths, stop),
  );
  return found.reduce((best, each) => (each.value > best.value ? each : best)).place;
}

function worthIn(
  likelihood: BatchFunction,
  proposal: Proposal,
  places: Float64Array[],
  random: RandomStream,
) {
  const densities = proposal.draw(places, random);
  return worthOf(likelihood(places, densities.length).map((each, i) => each - densities[i]));
}

/** Places of equal weight, with the evidence that they show and how many independent ones they are worth. */
export function posteriorPlaces(
  { likelihood, proposal, worth, terms }: Sought,
  dimensions: number,
  count: number,
  random: RandomStream,
) {
  // More draws than are worth the number asked for, so that few of those chosen are alike.
  const enough = Math.ceil((1.6 * count) / worth);
  const tried = Math.max(500, Math.min(enough, Math.floor(DRAWS_WORK / terms)));
  const places = columnsOf(dimensions, tried);
  const densities = proposal.draw(places, random);
  const weights = likelihood(places, tried);
  for (let i = 0; i < tried; i++) weights[i] -= densities[i];
  const highest = weights.reduce((a, b) => Math.max(a, b), -Infinity);
  const relative = weights.map((each) => Math.exp(each - highest));
  const logEvidence = highest + Math.log(relative.reduce((a, b) => a + b, 0) / tried);
  const chosen = chosenDraws(relative, count, random);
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
