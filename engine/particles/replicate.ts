import { staysEven } from '../document/drawSources';
import type { RandomKey } from '../numeric/random';
import { randomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { fillNoise } from './noise';
import { emptyDraws, type Plan } from './particlePlan';
import {
  calculate,
  emptyPopulation,
  type Population,
  renewNoise,
  resample,
  type Surroundings,
} from './population';
import { withRareStatesRaised, withRareStatesShown } from './raisedStates';
import { columnsFor, type Draws, type Sampling, valuesOf } from './sampling';
import type { Step } from './steps';
import { logLikelihoods, MOST_LEADING, temper } from './temper';

/**
 * How the findings of a block reach its draws: as weights of first draws, as copies of them in proportion to their
 * weights, or step by step. In the books: likelihood weighting, sampling–importance–resampling, and tempering.
 */
export type Handling = 'weigh' | 'resample' | 'temper';

interface ReplicateRequest {
  /** With the replicate's number. */
  key: RandomKey;
  size: number;
  /** For each block of the plan. */
  handling: readonly Handling[];
  /** Columns of all replicates, by variable; this one writes its own part. */
  columns: readonly Float64Array[];
  /** Logarithms of the draws' weights, in the same way. */
  weights: Float64Array;
  given: ReadonlySet<number>;
  /** Nobody asks for the weights: all draws weigh alike. */
  even?: boolean;
  stop: Stop;
}

/** What a replicate found about a block. */
export interface BlockReport {
  logEvidence: number;
  /** Sums of the weights and of their squares, the highest being 1. */
  sum: number;
  squares: number;
  highest: number;
  ladderSteps: number;
  refilled: number;
  moved?: number;
}

/** What a run of draws tells beside the draws. */
export interface ReplicateReport {
  blocks: BlockReport[];
  built: Draws['built'];
  /** Of the draws of earlier groups, the one that each takes; absent where no finding chose among them. */
  rows?: Float64Array;
}

export function runReplicate(sampling: Sampling, plan: Plan, request: ReplicateRequest): ReplicateReport {
  const { key, size, columns, given, stop } = request;
  const { group } = sampling;
  const first = (key.replicate ?? 0) * size;
  const slice = (index: number) => columns[index].subarray(first, first + size);
  const shared: Surroundings['shared'] = [];
  for (const { variable, value } of plan.constants) {
    shared[variable.index] = columnsFor(group, variable, slice(variable.index).fill(value));
  }
  for (const index of given) shared[index] = columnsFor(group, group.variables[index], slice(index));

  const draws = emptyDraws(size, key, stop, first);
  const around: Surroundings = {
    sampling,
    shared,
    key,
    stop,
    first,
    replicates: Math.round(request.weights.length / size),
  };
  const weights = request.weights.subarray(first, first + size).fill(0);
  const populations: Population[] = [];
  let rows: Float64Array | undefined;
  const blocks = plan.blocks.map((plain, i) => {
    const steps = request.even ? plain : withRareStatesRaised(sampling, plain, Math.min(size, MOST_LEADING));
    const { population, ...report } = HANDLERS[request.handling[i]](steps, size, around, weights);
    populations.push(population);
    if (steps.some(({ apart }) => apart === 'fed')) rows = draws.rows = population.draws.rows;
    for (const { variable } of steps)
      slice(variable.index).set(valuesOf(population.draws.columns[variable.index]));
    return report;
  });
  // What was found of events also tells of totals that follow.
  draws.seeds = new Map(populations.flatMap((population) => [...population.draws.seeds]));
  draws.columns = shared.slice();
  plan.blocks.forEach((steps, i) => {
    for (const { variable } of steps)
      draws.columns[variable.index] = populations[i].draws.columns[variable.index];
  });

  // What is drawn from here on adds to what findings weigh.
  draws.weight = weights;
  const noise = [new Float64Array(size), new Float64Array(size)];
  const rest =
    request.even || staysEven(group.model, key.group ?? 0, sampling.setting)
      ? plan.rest
      : withRareStatesShown(sampling, plan.rest, request.weights.length);
  for (const step of rest) {
    stop.check();
    const { variable } = step;
    draws.columns[variable.index] ??= columnsFor(group, variable, slice(variable.index));
    fillNoise(noise, step, key);
    step.run(draws, noise);
  }
  for (const population of populations) for (const each of population.draws.built) draws.built.set(...each);
  return { blocks, built: draws.built, rows };
}

type Handler = (
  steps: Step[],
  size: number,
  around: Surroundings,
  weights: Float64Array,
) => BlockReport & { population: Population };

const HANDLERS: Record<Handling, Handler> = {
  weigh(steps, size, around, weights) {
    const population = emptyPopulation(steps, size, around);
    renewNoise(population, steps, 0);
    calculate(population, steps);
    const likelihoods = logLikelihoods(population.draws);
    for (let i = 0; i < size; i++) weights[i] += likelihoods[i];
    return { population, ...summed(likelihoods), ladderSteps: 0, refilled: 0 };
  },
  resample(steps, size, around) {
    const { population, ...report } = HANDLERS.weigh(steps, size, around, new Float64Array(size));
    if (report.logEvidence === -Infinity) return { population, ...report };
    const weights = logLikelihoods(population.draws).map((each) => Math.exp(each - report.highest));
    const { key } = around;
    const start = randomStream({ ...key, node: steps[0].variable.index, purpose: RESAMPLING }).uniform();
    return { population, ...report, refilled: resample(population, weights, start) };
  },
  temper(steps, size, around, weights) {
    const { population, logEvidence, ladderSteps, refilled, moved } = temper(steps, size, around);
    if (logEvidence === -Infinity) weights.fill(-Infinity);
    const all = logEvidence === -Infinity ? 0 : size;
    return { population, logEvidence, sum: all, squares: all, highest: 0, ladderSteps, refilled, moved };
  },
};

const RESAMPLING = -2;

function summed(likelihoods: Float64Array) {
  const highest = likelihoods.reduce((a, b) => Math.max(a, b), -Infinity);
  if (highest === -Infinity) return { logEvidence: -Infinity, sum: 0, squares: 0, highest };
  let sum = 0;
  let squares = 0;
  for (const each of likelihoods) {
    const weight = Math.exp(each - highest);
    sum += weight;
    squares += weight * weight;
  }
  return { logEvidence: highest + Math.log(sum / likelihoods.length), sum, squares, highest };
}
