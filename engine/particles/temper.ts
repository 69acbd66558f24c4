import { type RandomStream, randomStream } from '../numeric/random';
import { fillByWeight } from '../results/equalWeights';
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
import { columnsInShape } from './proposals';
import type { Draws } from './sampling';
import { columnsMoved, columnsOf } from './siteMoves';
import type { Step } from './steps';

/** Draws of equal weight from what findings leave, with what it took. */
interface Tempered {
  population: Population;
  /** The logarithm of the findings' probability or density; -Infinity when no draw agrees with them. */
  logEvidence: number;
  ladderSteps: number;
  /** Draws replaced by copies of others. */
  refilled: number;
  /** Share of the draws that moved in the last round, if any had to. */
  moved?: number;
}

/** Moves of fewer variables are quick. */
const MANY = 50;
/** First draws worth so many times the number wanted need no moves. */
const ENOUGH = 12;
/** So many others tell beforehand how many that takes. */
const ASKED = 8000;
/** Moves take at least about so many sweeps. */
const FEW_SWEEPS = 10;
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

/** Draws of equal weight from what findings leave of a block, made in the way that costs less in this network. */
export function temper(steps: Step[], count: number, around: Surroundings): Tempered {
  const random = randomStream({ ...around.key, node: steps[0].variable.index, purpose: LADDER });
  const times = timesNeeded(steps, count, around);
  const cost = costOf(steps);
  // Nobody knows before how long moves take. When they have cost as much as first draws, these are made after all.
  const most = (times * cost.draw) / cost.sweep;
  const moved = most > FEW_SWEEPS ? movedDraws(steps, count, around, { random, most }) : undefined;
  return moved ?? likelyDraws(steps, count, around, { random, times });
}

/**
 * Leads draws step by step from what a block is without findings to what it is with them: weighs each with a part of
 * its likelihood, copies the likely ones over the others, and moves all of them. Where many draws are asked for, a
 * part of them finds the way, and the others set out from there. In the books: tempered sequential Monte Carlo (Del Moral,
 * Doucet and Jasra, 2006), each step as long as half of the effective sample is left. Nothing when that takes more sweeps.
 */
function movedDraws(
  steps: Step[],
  count: number,
  around: Surroundings,
  { random, most }: { random: RandomStream; most: number },
): Tempered | undefined {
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
  let left = (most * count) / leading;
  for (let reached = 0; reached < 1; ladderSteps++) {
    draws.stop.check();
    if (ladderSteps === MOST_STEPS) throw new Refusal(tooFarOff(steps, around));
    const likelihoods = softened(draws);
    const step = nextStep(likelihoods, 1 - reached);
    logEvidence += logMean(likelihoods, step);
    refilled += resample(population, weightsAt(likelihoods, step), random.uniform());
    reached = step === 1 - reached ? 1 : reached + step;
    const temperature = reached;
    if (reached < 1)
      left -= move((from) => softened(from).map((each) => temperature * each), { most: left }).sweeps;
    if (left <= 0) return undefined;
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
  const { moved, sweeps } = moveAll(logLikelihoods, { atEnd: true, most: (left * leading) / count });
  if (sweeps * count >= left * leading) return undefined;
  // What the moves had no need of is drawn now.
  all.draws.weighing = false;
  drawLoose(all, steps, around);
  return { population: all, logEvidence, ladderSteps, refilled, moved };
}

/** How much a sweep of moves costs, and a first draw: about so many columns are gone through. */
function costOf(steps: Step[]) {
  const noises = steps.reduce((sum, step) => sum + step.noises, 0);
  const calculated = steps.reduce((sum, step) => sum + columnsOf(step), 0);
  return {
    draw: calculated + NOISE_COLUMNS * noises,
    sweep: calculated + columnsInShape(noises) + columnsMoved(steps),
  };
}

/** What it takes to fill a column with noise. */
const NOISE_COLUMNS = 10;

/**
 * So many times as many first draws as are wanted make enough likely ones. This is settled before, by others: to stop once
 * they look good would leave out rare ones that weigh a lot.
 */
function timesNeeded(steps: Step[], count: number, around: Surroundings): number {
  const batch = emptyPopulation(steps, count, around);
  // Events take long to draw.
  if (batch.coordinates.length < MANY || steps.some(({ apart }) => apart)) return Infinity;
  const asked = askedTimes(count);
  const likelihoods = new Float64Array(asked * count);
  for (let i = 0; i < asked; i++) likelihoods.set(drawnAnew(batch, steps, i), i * count);
  return Math.ceil(ENOUGH / worthOf(likelihoods, 1)) || Infinity;
}

function askedTimes(count: number) {
  return Math.ceil(ASKED / count);
}

function drawnAnew(batch: Population, steps: Step[], place: number): Float64Array {
  renewNoise(batch, steps, place);
  calculate(batch, steps);
  return logLikelihoods(batch.draws);
}

/** First draws, each as often as it is likely. */
function likelyDraws(
  steps: Step[],
  count: number,
  around: Surroundings,
  { random, times }: { random: RandomStream; times: number },
): Tempered {
  const population = emptyPopulation(steps, count, around);
  const batch = emptyPopulation(steps, count, around);
  const asked = askedTimes(count);
  const from = new Int32Array(count);
  const chances = new Float64Array(count);
  const origins = new Float64Array(count);
  let logSum = -Infinity;
  for (let i = asked; i < asked + times; i++) {
    const own = drawnAnew(batch, steps, i);
    const log = logMean(own, 1);
    if (!(log > -Infinity)) continue;
    logSum = Math.max(log, logSum) + Math.log1p(Math.exp(-Math.abs(log - logSum)));
    // Of each batch so many take the place of earlier ones as it weighs among all so far.
    const share = Math.exp(log - logSum);
    fillByWeight(from, weightsAt(own, 1), random.uniform());
    random.fillUniform(chances);
    for (let to = 0; to < count; to++) {
      if (chances[to] >= share) continue;
      population.cells.forEach((column, k) => {
        column[to] = batch.cells[k][from[to]];
      });
      origins[to] = i * count + from[to];
    }
  }
  drawLoose(population, steps, around);
  const refilled = count - new Set(origins).size;
  return { population, logEvidence: logSum - Math.log(times), ladderSteps: 0, refilled };
}

/** Draws what no weight depends on, for each draw anew. */
function drawLoose({ draws, noise }: Population, steps: Step[], { key }: Surroundings) {
  steps.forEach((step, i) => {
    if (!isLoose(steps, i)) return;
    fillNoise(noise[i], step, key, LAST);
    step.run(draws, noise[i]);
  });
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
  if (worthOf(likelihoods, left) >= 0.5) return left;
  // Likelihoods may differ by any order of size, so the search halves the logarithm.
  let low = Math.log(left) - 60;
  let high = Math.log(left);
  for (let i = 0; i < 40; i++) {
    const middle = (low + high) / 2;
    if (worthOf(likelihoods, Math.exp(middle)) >= 0.5) low = middle;
    else high = middle;
  }
  return Math.exp(low);
}

/** The effective share of draws when a part of their likelihood counts. */
function worthOf(likelihoods: Float64Array, step: number): number {
  let sum = 0;
  let squares = 0;
  for (const weight of weightsAt(likelihoods, step)) {
    sum += weight;
    squares += weight * weight;
  }
  return (sum * sum) / squares / likelihoods.length;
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
