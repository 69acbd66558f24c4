import { drawsAlike } from '../expressions/lawSource';
import type { ParentColumns } from '../expressions/variableColumns';
import type { RandomKey } from '../numeric/random';
import { fillByWeight } from '../results/equalWeights';
import { fillNoise } from './noise';
import { emptyDraws } from './particlePlan';
import { columnsFor, type Draws, type Sampling } from './sampling';
import type { Step } from './steps';

/** Draws of one block with the noise that they follow from. */
export interface Population {
  draws: Draws;
  /** The noise of each step. */
  noise: Float64Array[][];
  /** All noise that the weights depend on. */
  coordinates: Float64Array[];
  /** Of which builders draw their numbers; none without any. */
  seeds: Float64Array[];
  /** Every column of which each draw has a cell of its own. */
  cells: Float64Array[];
}

export interface Surroundings {
  sampling: Sampling;
  /** Columns that are the same for all blocks, by variable. */
  shared: ParentColumns[];
  key: RandomKey;
  stop: Draws['stop'];
  /** The position of the first draw among those of all replicates. */
  first: number;
  /** How many runs divide the draws of earlier groups among them; absent for a single one. */
  replicates?: number;
}

/** Events take these in turn, so that some can change while the others stay. */
const SEEDS = 8;

/** Room for draws of a block; its noise is still 0. */
export function emptyPopulation(
  steps: Step[],
  count: number,
  { sampling, shared, key, stop, first }: Surroundings,
): Population {
  const draws = emptyDraws(count, key, stop, first);
  draws.columns = shared.slice();
  const own = steps.map(({ variable }) => columnsFor(sampling.group, variable, new Float64Array(count)));
  steps.forEach(({ variable }, i) => {
    draws.columns[variable.index] = own[i];
  });
  const built = steps.filter(({ apart }) => apart === 'built');
  const seeds = Array.from({ length: built.length && SEEDS }, () => new Float64Array(count));
  draws.seeds = new Map(built.map(({ variable }) => [drawsAlike(sampling.group, variable), seeds]));
  const noise = steps.map(({ noises }) => Array.from({ length: noises }, () => new Float64Array(count)));
  const coordinates = noise.filter((_, i) => !isLoose(steps, i)).flat();
  const columns = own.flatMap(({ states, numbers }) =>
    states && states !== numbers ? [states, numbers] : [numbers],
  );
  return {
    draws,
    noise,
    coordinates,
    seeds,
    cells: [...columns, ...noise.flat(), ...seeds, draws.weight, draws.outside, draws.rows],
  };
}

/** Nothing depends on the step's own noise but the values that it draws. */
export function isLoose(steps: Step[], position: number): boolean {
  const { variable, weighsNoise, apart } = steps[position];
  return !weighsNoise && !apart && !steps.some(({ reads }) => reads.includes(variable.index));
}

/** Fills the noise anew; `batch` tells one filling from another. */
export function renewNoise({ noise, seeds, draws }: Population, steps: Step[], batch: number): void {
  for (const column of seeds) for (let i = 0; i < draws.count; i++) column[i] = batch * draws.count + i;
  steps.forEach((step, i) => {
    fillNoise(noise[i], step, draws.key, batch);
  });
}

/** Calculates every variable from the noise, and the weights. */
export function calculate({ draws, noise }: Population, steps: Step[]): void {
  draws.weight.fill(0);
  draws.outside.fill(0);
  steps.forEach((step, i) => {
    draws.stop.check();
    step.run(draws, noise[i]);
  });
}

/** Copies draws over others in proportion to their weights; gives how many were replaced. */
export function resample({ cells }: Population, weights: Float64Array, start: number): number {
  const from = new Int32Array(weights.length);
  const replaced = fillByWeight(from, weights, start);
  const before = new Float64Array(from.length);
  for (const column of cells) {
    before.set(column);
    for (let i = 0; i < from.length; i++) column[i] = before[from[i]];
  }
  return replaced;
}
