import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import { tolerance } from '../particles/steps';
import type { Run } from '../work/taskContext';
import type { Points } from './parameters';
import { copyAt, isSameInBlocks, type ParticleRun, picked, resampled, setKnown } from './particleSteps';
import type { StepModel } from './stepModel';

/** Whole runs that agree with all findings. */
export interface Trajectories {
  count: number;
  /** By step, then changing node. */
  values: ParentColumns[][];
  fixed: Points;
  /** Different particles of the first step among them. */
  distinct: number;
  /** By step: as many independent draws would tell as much. They are few where many trajectories come from one particle. */
  worth: Float64Array;
}

const TRAJECTORIES = 1003;
/** How often a trajectory may move to another particle at each step. */
const MOVES = 8;
/** So much of the largest value, a calculated one may differ from the same one. */
const SAME = 1e-6;

/**
 * Draws runs backwards, `each` from every block. Each starts with a particle of the last step and goes back to the one that it came from, then
 * moves to others of that step as far as these could have led to the same future. Where the future follows from one
 * particle alone, as when nodes are fixed for the run, it keeps to its own past. In the books: backward simulation by
 * Metropolis steps (Bunch and Godsill, 2013).
 */
export function drawTrajectories(
  model: StepModel,
  filter: ParticleRun,
  each: number,
  key: RandomKey,
  run: Pick<Run, 'stop' | 'done' | 'report'>,
): Trajectories {
  const last = model.steps - 1;
  const source = randomStream({ ...key, purpose: TRAJECTORIES });
  const { size } = filter;
  const blocks = filter.count / size;
  const count = each * blocks;
  const movable = [...filter.fixed.values()].every((columns) => isSameInBlocks(valuesOf(columns), size));
  const furthest = Math.max(0, ...model.changing.map(({ lag }) => lag));
  let chosen: Int32Array = new Int32Array(count);
  for (let block = 0; block < blocks; block++) {
    const weights = filter.steps[last].weights.subarray(block * size, (block + 1) * size);
    resampled(weights, source.uniform(), each).forEach((particle, i) => {
      chosen[block * each + i] = block * size + particle;
    });
  }
  const fixed = new Map([...filter.fixed].map(([id, columns]) => [id, picked(columns, chosen)]));
  const values: ParentColumns[][] = new Array(model.steps);
  const worth = new Float64Array(model.steps);
  const take = (step: number) => {
    worth[step] = count ** 2 / sumOfSquares(timesChosen(chosen, filter.count));
    values[step] = filter.steps[step].values.map((columns) => picked(columns, chosen));
  };
  take(last);
  for (let step = last - 1; step >= 0; step--) {
    run.stop.check();
    const { weights } = filter.steps[step];
    const { from } = filter.steps[step + 1];
    chosen = chosen.map((particle) => from[particle]);
    if (movable) {
      const reached = weights.slice();
      for (let i = 1; i < reached.length; i++) if (i % size) reached[i] += reached[i - 1];
      const likely = (particles: Int32Array) =>
        futureLikelihood(model, filter, values, fixed, step, furthest, particles);
      const own = likely(chosen);
      for (let move = 0; move < MOVES; move++) {
        const others = chosen.map((_, i) =>
          drawnPlace(reached, size, Math.floor(i / each), source.uniform()),
        );
        const their = likely(others);
        for (let i = 0; i < count; i++) {
          const better = their[i] - own[i];
          if (!(better >= 0 || Math.log(source.uniform()) < better)) continue;
          chosen[i] = others[i];
          own[i] = their[i];
        }
      }
    }
    take(step);
    run.report({ step: model.steps - step });
    run.done(1);
  }
  return { count, values, fixed, distinct: new Set(chosen).size, worth };
}

function timesChosen(chosen: Int32Array, particles: number) {
  const times = new Int32Array(particles);
  for (const particle of chosen) times[particle]++;
  return times;
}

function sumOfSquares(values: Int32Array) {
  return values.reduce((sum, value) => sum + value ** 2, 0);
}

/** How likely the steps after this one are for each trajectory if it had gone through that particle. */
function futureLikelihood(
  model: StepModel,
  filter: ParticleRun,
  future: ParentColumns[][],
  fixed: Points,
  step: number,
  furthest: number,
  particles: Int32Array,
): Float64Array {
  const count = particles.length;
  const sum = new Float64Array(count);
  for (let later = step + 1; later <= Math.min(step + furthest, model.steps - 1); later++) {
    const slice = model.sliceAt(later);
    const columns: ParentColumns[] = [];
    setKnown({ columns, count }, slice, fixed, later);
    const past = new Set<number>();
    for (const { variable, node, lag } of slice.earlier) {
      const at = later - lag;
      if (at > step) columns[variable.index] = future[at][node];
      else {
        const { values, earlier } = filter.steps[step];
        columns[variable.index] = picked(
          at === step ? values[node] : earlier[copyAt(model, step, node, step - at)],
          particles,
        );
        past.add(variable.index);
      }
    }
    for (const { variable, node } of slice.changing) columns[variable.index] = future[later][node];
    for (const { variable, node } of slice.changing) {
      if (!variable.parents.some((parent) => past.has(parent))) continue;
      const parents = variable.parents.map((parent) => columns[parent]);
      const law = slice.sampling.law(variable);
      const values = valuesOf(columns[variable.index]);
      const found = model.changing[node].observed[later];
      const spread = filter.steps[later].spreads[node];
      if (spread > 0 || !law.partlyDetermined || variable.node.states) {
        // What was found, particles could miss by the same window.
        const width = spread > 0 && tolerance(slice.sampling, variable, { value: found }, spread);
        const near = width ? { width, farthest: Infinity, outside: new Float64Array(count) } : undefined;
        law.addLogLikelihood(sum, values, parents, count, near);
        continue;
      }
      // A value that some particles give for certain has a probability there, and next to none where it has a density.
      const width = SAME * (values.reduce((most, value) => Math.max(most, Math.abs(value)), 0) || 1);
      const outside = new Float64Array(count);
      law.addLogLikelihood(sum, values, parents, count, { width, farthest: 1, outside });
      for (let i = 0; i < count; i++) if (outside[i] > 0) sum[i] = -Infinity;
    }
  }
  return sum;
}

/** A particle of a block, by how likely each is. */
function drawnPlace(reached: Float64Array, size: number, block: number, share: number): number {
  let low = block * size;
  let high = low + size - 1;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (reached[middle] > share) high = middle;
    else low = middle + 1;
  }
  return low;
}
