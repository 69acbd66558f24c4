import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import { moverOf } from './moves';
import { fillNoise } from './noise';
import {
  calculate,
  emptyPopulation,
  isLoose,
  type Population,
  renewNoise,
  resample,
  type Surroundings,
} from './population';
import type { Draws } from './sampling';
import type { Step } from './steps';

/** Draws of equal weight from what findings leave, with what it took. */
interface Tempered {
  population: Population;
  /** The logarithm of the findings' probability or density; -Infinity when no draw agrees with them. */
  logEvidence: number;
  ladderSteps: number;
  /** Draws replaced by copies of others. */
  refilled: number;
  /** Share of the draws that moved in the last round. */
  moved: number;
}

/** First draws are tried so many times over when findings rule nearly all of them out, and at least so many in all. */
const MOST_BATCHES = 20;
const LEAST_TRIED = 200_000;
/** The purpose of the random numbers of the ladder, apart from those of the draws. */
const LADDER = -1;
/** The purpose, as of a batch, of numbers that are drawn when all is done. */
const LAST = -2;
/** So many draws find the way for all. */
export const MOST_LEADING = 2000;
/** Far-off findings take a few hundred steps; after these there is no end in sight. */
const MOST_STEPS = 1000;

/**
 * Leads draws step by step from what a block is without findings to what it is with them: weighs each with a part of
 * its likelihood, copies the likely ones over the others, and moves all of them. Where many draws are asked for, a
 * part of them finds the way, and the others set out from there. In the books: tempered sequential Monte Carlo (Del Moral,
 * Doucet and Jasra, 2006), each step as long as half of the effective sample is left.
 */
export function temper(steps: Step[], count: number, around: Surroundings): Tempered {
  const random = randomStream({ ...around.key, node: steps[0].variable.index, purpose: LADDER });
  const leading = Math.min(count, MOST_LEADING);
  const { population, tried, agreeing } = firstDraws(steps, leading, around);
  const nowhere = {
    population: emptyPopulation(steps, count, around),
    logEvidence: -Infinity,
    ladderSteps: 0,
    refilled: 0,
    moved: 0,
  };
  if (!agreeing) return nowhere;
  const { draws } = population;
  const move = moverOf(steps, population, around, random);
  let logEvidence = Math.log(agreeing / tried);
  let ladderSteps = 0;
  let refilled = 0;
  for (let reached = 0; reached < 1; ladderSteps++) {
    draws.stop.check();
    if (ladderSteps === MOST_STEPS) throw new Refusal(tooFarOff(steps, around));
    const likelihoods = softened(draws);
    const step = nextStep(likelihoods, 1 - reached);
    logEvidence += logMean(likelihoods, step);
    refilled += resample(population, weightsAt(likelihoods, step), random.uniform());
    reached = step === 1 - reached ? 1 : reached + step;
    const temperature = reached;
    if (reached < 1) move((from) => softened(from).map((each) => temperature * each));
  }
  if (draws.outside.some((distance) => distance > 0)) {
    // Ranges were only leant on so far: now nothing outside of them is left.
    move(softened);
    const inside = draws.outside.map((distance) => Number(distance === 0));
    const share = inside.reduce((sum, each) => sum + each, 0) / leading;
    if (!share) return nowhere;
    logEvidence += Math.log(share);
    refilled += resample(population, inside, random.uniform());
    ladderSteps++;
  }
  const all = count === leading ? population : repeated(population, steps, count, around);
  const moveAll = count === leading ? move : moverOf(steps, all, around, random);
  const moved = moveAll(logLikelihoods, true);
  // What the moves had no need of is drawn now, for each draw anew.
  all.draws.weighing = false;
  steps.forEach((step, i) => {
    if (!isLoose(steps, i)) return;
    fillNoise(all.noise[i], step, around.key, LAST);
    step.run(all.draws, all.noise[i]);
  });
  return { population: all, logEvidence, ladderSteps, refilled, moved };
}

function tooFarOff(steps: Step[], { sampling }: Surroundings) {
  const names = steps.flatMap(({ variable: { index, node } }) => {
    const { value, weights, ranges } = sampling.known[index];
    return value === undefined && !weights && !ranges ? [] : [`“${node.name}”`];
  });
  return `No particles could be led to what is observed of ${names.join(', ')}: it lies too far from what the model expects.`;
}

/** More draws, each a copy. */
function repeated({ cells }: Population, steps: Step[], count: number, around: Surroundings): Population {
  const more = emptyPopulation(steps, count, around);
  more.cells.forEach((column, k) => {
    const from = cells[k];
    for (let i = 0; i < count; i++) column[i] = from[i % from.length];
  });
  return more;
}

type Likelihoods = Pick<Draws, 'weight' | 'outside'>;

/** The log-likelihood of each draw, ranges taken as they are. */
export function logLikelihoods({ weight, outside }: Likelihoods): Float64Array {
  return weight.map((each, i) => (outside[i] > 0 || Number.isNaN(each) ? -Infinity : each));
}

/** The same where ranges are only leant on: what lies outside becomes unlikely by and by. */
function softened({ weight, outside }: Likelihoods): Float64Array {
  return weight.map((each, i) => {
    const likelihood = each - 0.5 * outside[i];
    return Number.isNaN(likelihood) ? -Infinity : likelihood;
  });
}

/** Draws that the findings don't rule out; copies fill the rest when they are too few. */
function firstDraws(steps: Step[], count: number, around: Surroundings) {
  const population = emptyPopulation(steps, count, around);
  const batch = emptyPopulation(steps, count, around);
  const most = Math.max(MOST_BATCHES, Math.ceil(LEAST_TRIED / count));
  let filled = 0;
  let tried = 0;
  let agreeing = 0;
  for (let i = 0; i < most && filled < count / 2; i++) {
    renewNoise(batch, steps, i);
    calculate(batch, steps);
    const likelihoods = softened(batch.draws);
    tried += count;
    for (let draw = 0; draw < count; draw++) {
      if (likelihoods[draw] === -Infinity) continue;
      agreeing++;
      if (filled === count) continue;
      population.cells.forEach((column, k) => {
        column[filled] = batch.cells[k][draw];
      });
      filled++;
    }
  }
  for (let i = filled; filled && i < count; i++) {
    for (const column of population.cells) column[i] = column[i % filled];
  }
  return { population, tried, agreeing };
}

/** The largest step after which the draws are still worth half their number. */
function nextStep(likelihoods: Float64Array, left: number): number {
  const worth = (step: number) => {
    let sum = 0;
    let squares = 0;
    for (const weight of weightsAt(likelihoods, step)) {
      sum += weight;
      squares += weight * weight;
    }
    return (sum * sum) / squares / likelihoods.length;
  };
  if (worth(left) >= 0.5) return left;
  // Likelihoods may differ by any order of size, so the search halves the logarithm.
  let low = Math.log(left) - 60;
  let high = Math.log(left);
  for (let i = 0; i < 40; i++) {
    const middle = (low + high) / 2;
    if (worth(Math.exp(middle)) >= 0.5) low = middle;
    else high = middle;
  }
  return Math.exp(low);
}

/** The logarithm of the mean likelihood, of which only this part counts. */
function logMean(likelihoods: Float64Array, step: number) {
  const sum = weightsAt(likelihoods, step).reduce((total, each) => total + each, 0);
  return step * highestOf(likelihoods) + Math.log(sum / likelihoods.length);
}

/** What a part of the likelihoods weighs, the highest being 1. */
function weightsAt(likelihoods: Float64Array, step: number): Float64Array {
  const highest = highestOf(likelihoods);
  return likelihoods.map((each) => Math.exp(step * (each - highest)));
}

function highestOf(likelihoods: Float64Array) {
  return likelihoods.reduce((a, b) => Math.max(a, b), -Infinity);
}
