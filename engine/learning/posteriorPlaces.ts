import type { BatchFunction } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { gridProposal, MOST_ON_GRID } from './gridDraws';
import { modeProposal, worthOf } from './modeDraws';
import type { Proposal } from './proposal';

/** Draws must be worth at least this part of their number. */
const LEAST_WORTH = 0.08;
/** Terms of sums that a search, and the draws of a run, may take. */
const [SEARCH_WORK, DRAWS_WORK] = [3e8, 6e8];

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
  { terms = 1, proposal: given }: { terms?: number; proposal?: Proposal } = {},
): Sought | undefined {
  const dimensions = start.length;
  const pilot = Math.round(Math.min(3000, Math.max(60 * dimensions, 500, SEARCH_WORK / terms / 6)));
  const proposal =
    given ??
    (dimensions <= MOST_ON_GRID
      ? gridProposal(likelihood, dimensions, stop)
      : modeProposal(likelihood, start, pilot, random, stop));
  if (!proposal) return undefined;
  const worth = proposal.worth ?? worthIn(likelihood, proposal, columnsOf(dimensions, pilot), random);
  return worth > LEAST_WORTH ? { likelihood, proposal, worth, terms } : undefined;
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

/** Places of equal weight, with the logarithm of the evidence that they show. */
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
  return { places: places.map((column) => Float64Array.from(chosen, (i) => column[i])), logEvidence };
}

/** Positions of draws, each about as often as it weighs, evenly taken and then in random order. */
function chosenDraws(weights: Float64Array, count: number, { uniform }: RandomStream): Int32Array {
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
