import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import type { ParentColumns } from '../expressions/variableColumns';
import type { RandomKey } from '../numeric/random';
import { sharedColumn } from '../work/sharedColumns';
import type { Run, TaskContext } from '../work/taskContext';
import { type Parameters, parametersOf, priorPoints } from './parameters';
import { filterParticles, type ParticleRun, type ParticleStep } from './particleSteps';
import type { Calculation } from './pointLikelihoods';
import { type StepModel, stepModel } from './stepModel';
import { drawTrajectories, type Trajectories } from './trajectories';

/** What a filter tells, without that by which it goes on from step to step. */
export interface FilteredRun extends Omit<ParticleRun, 'steps' | 'fixed'> {
  steps: Pick<ParticleStep, 'values' | 'weights'>[];
}

/** A filter of its own random numbers, with whole runs drawn from it. */
interface Replicate {
  filter: FilteredRun;
  trajectories: Trajectories;
}

interface ReplicateTask {
  plan: DbnStepPlan;
  each: number;
  key: RandomKey;
}

/** With fewer steps of particles than this in each, other workers would take longer to begin than to help. */
const MANY_STEPS = 50_000;

/** Replicates of a run, on several workers where they take long. Their figures are the same on any number. */
export function replicatesOf(
  model: StepModel,
  parameters: Parameters,
  { count, each, key }: { count: number; each: number; key: RandomKey },
  { run, workers }: Calculation,
): Promise<Replicate[]> | Replicate[] {
  const keys = Array.from({ length: count }, (_, replicate) => ({ ...key, replicate }));
  if (!workers || workers.threads < 2 || each * model.steps < MANY_STEPS)
    return keys.map((own) => replicateOf(model, parameters, each, own, run));
  const tasks = keys.map((own): ReplicateTask => ({ plan: model.plan, each, key: own }));
  return Promise.all(tasks.map((task) => workers.start('dynamicReplicate', task) as Promise<Replicate>));
}

/** One of them in any worker. */
export function dynamicReplicate({ plan, each, key }: ReplicateTask, { run }: TaskContext): Replicate {
  const model = stepModel(plan);
  // The phases and steps of all at once would tell nothing.
  const own = key.replicate ? { ...run, report() {} } : run;
  const made = replicateOf(model, parametersOf(model), each, key, own);
  // The first ends before others that had to wait for a worker.
  own.report({ phase: 'the other particles', step: 0, steps: 0 });
  return inSharedMemory(made);
}

function replicateOf(
  model: StepModel,
  parameters: Parameters,
  each: number,
  key: RandomKey,
  run: Run,
): Replicate {
  run.report({ phase: 'filtering', steps: model.steps });
  const filter = filterParticles(model, priorPoints(parameters, each, key), each, key, run);
  run.report({ phase: 'smoothing' });
  const trajectories = drawTrajectories(model, filter, each, key, run);
  const { count, size, logEvidence, ess, isLost } = filter;
  const steps = filter.steps.map(({ values, weights }) => ({ values, weights }));
  return { filter: { count, size, logEvidence, ess, isLost, steps }, trajectories };
}

/** The same with all columns in memory that every worker reads: they may be large. */
function inSharedMemory({ filter, trajectories }: Replicate): Replicate {
  const shared = sharedCopies();
  const moved = ({ states, numbers }: ParentColumns): ParentColumns => ({
    ...(states && { states: shared(states) }),
    numbers: shared(numbers),
  });
  const steps = filter.steps.map(({ values, weights }) => ({
    values: values.map(moved),
    weights: shared(weights),
  }));
  const values = trajectories.values.map((nodes) => nodes.map(moved));
  return { filter: { ...filter, steps }, trajectories: { ...trajectories, values } };
}

/** So many numbers are reserved at once: a piece of memory for each short column would cost more than it holds. */
const BLOCK = 2 ** 18;

function sharedCopies(): (column: Float64Array) => Float64Array {
  const copies = new Map<Float64Array, Float64Array>();
  let block = sharedColumn(0);
  let used = 0;
  return (column) => {
    const known = copies.get(column);
    if (known) return known;
    if (used + column.length > block.length) {
      block = sharedColumn(Math.max(BLOCK, column.length));
      used = 0;
    }
    const copy = block.subarray(used, used + column.length);
    used += column.length;
    copy.set(column);
    copies.set(column, copy);
    return copy;
  };
}
