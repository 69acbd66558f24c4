import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import type { RandomKey } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import type { RouteContext } from '../work/routeContext';
import type { Run, TaskContext } from '../work/taskContext';
import type { StepClass } from './classify';
import { discreteSolver } from './discreteSteps';
import { linearSteps } from './linearSteps';
import type { Points } from './parameters';
import { filterParticles, picked } from './particleSteps';
import { type StepModel, stepModel } from './stepModel';

/** How probable the time table is at some values of what is fixed for the run. */
interface LikelihoodTask {
  plan: DbnStepPlan;
  route: StepClass['route'];
  points: Points;
  count: number;
  key: RandomKey;
}

/** What a calculation works with. */
export interface Calculation {
  run: Run;
  /** Other workers, where there are any. */
  workers?: Pick<RouteContext, 'start' | 'threads'>;
  /** What the run before this one has learned of nodes fixed for the run, by the seed of the part. */
  learned?: Map<number, LearnedPoints>;
  /** The run is only to tell how far the figures of that one move. */
  isMoved?: boolean;
}

export interface LearnedPoints {
  /** Standard normal coordinates, a column each, of points that weigh alike. */
  normal: Float64Array[];
  /** The likelihood at each by the plan as it is, once it has been asked for again. */
  logs?: Float64Array;
}

export type LikelihoodOf = (points: Points, count: number) => Promise<Float64Array>;

/** Particles at each point, where no exact filter takes the step. */
export const POINT_PARTICLES = 128;
/** Pieces of the points. Their number is always the same, so that the random numbers are, on any number of threads. */
const PIECES = 8;
/** From so many milliseconds on other workers help. */
const LONG_MS = 40;

/** The logarithm of the likelihood at each point, also on other workers once it takes a while. */
export function likelihoodsOf(
  model: StepModel,
  route: StepClass['route'],
  key: RandomKey,
  { run, workers }: Calculation,
): LikelihoodOf {
  let evaluations = 0;
  let long = false;
  return async (points, count) => {
    run.report({ phase: count > 1 ? 'learning the fixed nodes' : 'filtering', evaluations });
    run.expect(count);
    const size = Math.ceil(count / PIECES);
    const tasks = Array.from({ length: Math.ceil(count / size) }, (_, piece): LikelihoodTask => {
      const own = Int32Array.from(
        { length: Math.min(size, count - piece * size) },
        (__, i) => piece * size + i,
      );
      const replicate = ++evaluations;
      return {
        plan: model.plan,
        route,
        points: pointsAt(points, own),
        count: own.length,
        key: { ...key, replicate },
      };
    });
    const started = performance.now();
    const work = async (task: LikelihoodTask) => {
      const logs =
        long && workers
          ? ((await workers.start('pointLikelihoods', task)) as Float64Array)
          : likelihoodsAt(model, task, run);
      run.done(task.count);
      return logs;
    };
    const logs = await Promise.all(tasks.map(work));
    long ||= (workers?.threads ?? 1) > 1 && performance.now() - started > LONG_MS;
    const all = new Float64Array(count);
    logs.forEach((own, piece) => {
      all.set(own, piece * size);
    });
    return all;
  };
}

/** A piece of the points in another worker. */
export function pointLikelihoods(task: LikelihoodTask, { run }: TaskContext): Float64Array {
  const text = JSON.stringify(task.plan);
  if (last?.text !== text) last = { text, model: stepModel(task.plan) };
  return likelihoodsAt(last.model, task, run);
}

/** The tasks of one calculation come one after another. */
let last: { text: string; model: StepModel } | undefined;

function likelihoodsAt(
  model: StepModel,
  { route, points, count, key }: LikelihoodTask,
  run: Run,
): Float64Array {
  const each = (log: (i: number) => number) => Float64Array.from({ length: count }, (_, i) => log(i));
  switch (route) {
    case 'forward-backward': {
      const ids = [...points.keys()];
      const solver = discreteSolver(model, new Set(ids));
      return each((i) => solver.evidence(new Map(ids.map((id) => [id, valuesOf(points.get(id)!)[i]])), run));
    }
    case 'sequential': {
      const quiet = { stop: run.stop, done: () => {}, report() {} };
      const particles = count * POINT_PARTICLES;
      return filterParticles(model, blocksOf(points, count), particles, key, quiet, {
        blocks: count,
        evidenceOnly: true,
      }).logEvidence;
    }
    default: {
      const filter = linearSteps(model, points, count);
      return each((i) => filter.evidence(i, run.stop));
    }
  }
}

/** Each point for a block of particles. */
export function blocksOf(points: Points, count: number): Points {
  return pointsAt(
    points,
    Int32Array.from({ length: count * POINT_PARTICLES }, (_, i) => Math.floor(i / POINT_PARTICLES)),
  );
}

export function pointsAt(points: Points, places: Int32Array): Points {
  return new Map([...points].map(([id, columns]) => [id, picked(columns, places)]));
}
