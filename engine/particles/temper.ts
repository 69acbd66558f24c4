import { type RandomStream, randomStream } from '../numeric/random';
import {
  calculate,
  emptyPopulation,
  type Population,
  renewNoise,
  resample,
  type Surroundings,
} from './population';
import { heights, shapeOf } from './proposals';
import type { Draws } from './sampling';
import type { Step } from './steps';

/** Draws of equal weight from what findings leave, with what it took. */
export interface Tempered {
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
const LADDER = 104;
const MOST_SWEEPS = 40;
/** Sweeps go on until the draws have moved so far on average. */
const FAR_ENOUGH = 1.5;
/** The same in the last round, whose draws are the answer. */
const FAR_AT_END = 5;

/**
 * Leads draws step by step from what a block is without findings to what it is with them: weighs each with a part of
 * its likelihood, copies the likely ones over the others, and moves all of them.
 */
export function temper(steps: Step[], count: number, around: Surroundings): Tempered {
  const random = randomStream({ ...around.key, node: steps[0].variable.index, purpose: LADDER });
  const { population, tried, agreeing } = firstDraws(steps, count, around);
  const tempered: Tempered = {
    population,
    logEvidence: Math.log(agreeing / tried),
    ladderSteps: 0,
    refilled: 0,
    moved: 1,
  };
  if (!agreeing) return tempered;
  const { draws } = population;
  const mover = moverOf(steps, population, around, random);

  let reached = 0;
  while (reached < 1) {
    draws.stop.check();
    const likelihoods = softened(draws);
    const step = nextStep(likelihoods, 1 - reached);
    tempered.logEvidence += logMean(likelihoods, step);
    tempered.refilled += resample(
      population,
      likelihoods.map((each) => Math.exp(step * each)),
      random.uniform(),
    );
    reached = step === 1 - reached ? 1 : reached + step;
    tempered.ladderSteps++;
    const temperature = reached;
    tempered.moved = mover((from) => softenedBy(from, temperature), reached === 1 ? FAR_AT_END : FAR_ENOUGH);
  }
  if (draws.outside.some((distance) => distance > 0)) {
    // Ranges were only leant on so far: now nothing outside of them is left.
    const inside = draws.outside.map((distance) => Number(distance === 0));
    tempered.logEvidence += Math.log(inside.reduce((sum, each) => sum + each, 0) / count);
    if (tempered.logEvidence === -Infinity) return tempered;
    tempered.refilled += resample(population, inside, random.uniform());
    tempered.ladderSteps++;
    tempered.moved = mover((from) => logLikelihoods(from), FAR_AT_END);
  }
  return tempered;
}

/** The log-likelihood of each draw, ranges taken as they are. */
export function logLikelihoods({ weight, outside }: Draws): Float64Array {
  return weight.map((each, i) => (outside[i] > 0 || Number.isNaN(each) ? -Infinity : each));
}

function softened({ weight, outside }: Draws): Float64Array {
  return weight.map((each, i) => {
    const likelihood = each - 0.5 * outside[i];
    return Number.isNaN(likelihood) ? -Infinity : likelihood;
  });
}

function softenedBy(draws: Draws, temperature: number): Float64Array {
  return softened(draws).map((each) => temperature * each);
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
    const highest = likelihoods.reduce((a, b) => Math.max(a, b), -Infinity);
    let sum = 0;
    let squares = 0;
    for (const each of likelihoods) {
      const weight = Math.exp(step * (each - highest));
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

function logMean(likelihoods: Float64Array, step: number) {
  const highest = likelihoods.reduce((a, b) => Math.max(a, b), -Infinity);
  const sum = likelihoods.reduce((total, each) => total + Math.exp(step * (each - highest)), 0);
  return step * highest + Math.log(sum / likelihoods.length);
}

type Target = (draws: Draws) => Float64Array;

/** Moves all draws about, so that what they follow stays the same; gives the share that left its place. */
function moverOf(
  steps: Step[],
  population: Population,
  around: Surroundings,
  random: RandomStream,
): (target: Target, enough?: number) => number {
  const { draws, coordinates, cells } = population;
  const { count } = draws;
  const size = coordinates.length;
  const proposed = emptyPopulation(steps, count, around);
  const chances = new Float64Array(count);
  const noise = new Float64Array(count);
  const apart = steps.some((step) => step.apart);
  const fed = steps.find((step) => step.apart === 'fed');
  let stride = 0.9;
  let sweep = 0;

  /** Keeps what was proposed where it is likely enough; `bonus`: what its way there adds to the logarithm. */
  const decide = (target: Target, current: Float64Array, bonus: (i: number) => number) => {
    const likelihoods = target(proposed.draws);
    const accepted = new Uint8Array(count);
    random.fillUniform(chances);
    for (let i = 0; i < count; i++) {
      if (!(Math.log(chances[i]) < likelihoods[i] - current[i] + bonus(i))) continue;
      accepted[i] = 1;
      current[i] = likelihoods[i];
    }
    cells.forEach((column, k) => {
      const other = proposed.cells[k];
      for (let i = 0; i < count; i++) if (accepted[i]) column[i] = other[i];
    });
    return accepted;
  };
  const propose = () => {
    // Builders draw numbers of their own, other ones each time.
    proposed.draws.key = { ...around.key, replicate: (around.key.replicate ?? 0) + 1000 * ++sweep };
    calculate(proposed, steps);
  };

  return (target, enough = FAR_ENOUGH) => {
    const current = target(draws);
    const moved = new Uint8Array(count);
    const note = (accepted: Uint8Array) => {
      let sum = 0;
      for (let i = 0; i < count; i++) {
        moved[i] |= accepted[i];
        sum += accepted[i];
      }
      return sum / count;
    };
    const shape = size ? shapeOf(coordinates) : undefined;
    let far = 0;
    for (let i = 0; i < MOST_SWEEPS && far < enough; i++) {
      draws.stop.check();
      if (shape) {
        const { whitened } = shape;
        const [kept, added] = [Math.sqrt(1 - stride * stride), stride];
        const next = whitened.map((column) => {
          random.fillNormal(noise);
          return column.map((each, draw) => kept * each + added * noise[draw]);
        });
        shape.unwhiten(next, proposed.coordinates);
        proposed.draws.rows.set(draws.rows);
        propose();
        const [before, after] = [heights(coordinates, whitened), heights(proposed.coordinates, next)];
        const accepted = decide(target, current, (draw) => after[draw] - before[draw]);
        whitened.forEach((column, k) => {
          for (let draw = 0; draw < count; draw++) if (accepted[draw]) column[draw] = next[k][draw];
        });
        const rate = note(accepted);
        far += stride * stride * rate;
        stride = Math.min(1, Math.max(0.02, stride * Math.exp((rate - 0.3) / 2)));
      }
      if (apart) {
        proposed.coordinates.forEach((column, k) => {
          column.set(coordinates[k]);
        });
        proposed.draws.rows.set(draws.rows);
        if (fed) {
          // Any draw of the earlier groups is as likely as another.
          random.fillUniform(noise);
          const among = around.sampling.feeds.get(fed.variable.index)!.draws!.length;
          for (let draw = 0; draw < count; draw++)
            proposed.draws.rows[draw] = Math.floor(noise[draw] * among);
        }
        propose();
        const rate = note(decide(target, current, () => 0));
        if (!shape) far += rate;
      }
      if (!shape && !apart) break;
    }
    return moved.reduce((sum, each) => sum + each, 0) / count;
  };
}
