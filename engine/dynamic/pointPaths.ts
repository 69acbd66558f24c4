/*
 * Draws one trajectory of the changing nodes for each point, by the method the route selects. The
 * sequential route runs a particle filter over pieces of the points, while the other two build one
 * solver and then go point by point. They all write through one helper into shared columns, so
 * place i in each column belongs to point i.
 */
import { type RandomKey, randomStream } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import type { Run } from '../work/taskContext';
import type { StepClass } from './classify';
import { discreteSolver } from './discreteSteps';
import { linearSteps } from './linearSteps';
import type { Points } from './parameters';
import { filterParticles } from './particleSteps';
import { blocksOf, POINT_PARTICLES, pointsAt } from './pointLikelihoods';
import type { StepModel } from './stepModel';
import { drawTrajectories } from './trajectories';

/** Points whose particles are kept at a time. */
const PIECE = 32;

/** One whole run at each point that agrees with the time table: by changing node, then step, a value for each point. */
export function pathsAt(
  model: StepModel,
  route: StepClass['route'],
  points: Points,
  count: number,
  key: RandomKey,
  run: Run,
): Float64Array[][] {
  const paths = model.changing.map(() => Array.from({ length: model.steps }, () => new Float64Array(count)));
  const source = randomStream({ ...key, purpose: 3 });
  // Writes a run of neighbouring points at once: the values land from place first on, so a single
  // point passes an array of one.
  const take = (first: number, values: (node: number, step: number) => ArrayLike<number>) => {
    paths.forEach((steps, node) => {
      steps.forEach((column, step) => {
        column.set(values(node, step), first);
      });
    });
  };
  if (route === 'sequential') {
    // With 70 points the pieces start at 0, 32 and 64 and hold 32, 32 and 6 points; the last then
    // runs 6 * 128 = 768 particles.
    for (let first = 0; first < count; first += PIECE) {
      const size = Math.min(PIECE, count - first);
      const own = pointsAt(
        points,
        Int32Array.from({ length: size }, (_, i) => first + i),
      );
      // Stopping still reaches the filter, but its own progress is kept from the caller's run.
      const quiet = { stop: run.stop, done: () => {}, report() {} };
      const particles = size * POINT_PARTICLES;
      // The first place differs from piece to piece, which gives each its own key; with a shared
      // one the pieces would repeat the same random numbers.
      const pieceKey = { ...key, replicate: first };
      const filter = filterParticles(model, blocksOf(own, size), particles, pieceKey, quiet, {
        blocks: size,
      });
      const { values } = drawTrajectories(model, filter, 1, pieceKey, quiet);
      // Here the step comes before the node, the reverse of the order in paths.
      take(first, (node, step) => valuesOf(values[step][node]));
    }
  } else if (route === 'forward-backward') {
    const ids = [...points.keys()];
    const solver = discreteSolver(model, new Set(ids));
    for (let i = 0; i < count; i++) {
      const numbers = new Map(ids.map((id) => [id, valuesOf(points.get(id)!)[i]]));
      // One stream serves the points in turn, so the order of this loop is part of what makes a
      // result repeatable.
      const { paths: drawn } = solver.solve(numbers, run).draw(1, source);
      take(i, (node, step) => drawn[node][step]);
    }
  } else {
    const filter = linearSteps(model, points, count);
    for (let i = 0; i < count; i++) {
      const { draws } = filter.solve(i, 1, source, run.stop);
      take(i, (node, step) => draws[node][step]);
    }
  }
  return paths;
}
