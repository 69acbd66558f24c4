import type { Task } from '../work/taskContext';

/**
 * Pieces of work that a route can spread over the workers: one row each, loaded when first started.
 *
 *     caseMarginals: async () => (await import('../exact/caseMarginals')).caseMarginals,
 *
 * where `caseMarginals(input: CaseInput, context: TaskContext): CaseOutput`. Input and output types of `spread`
 * come from the function, so it must name what it returns.
 */
export const TASKS = {
  calculateCase: async () => (await import('../routes/calculateCase')).calculateCase,
  particleReplicate: async () => (await import('../particles/replicates')).particleReplicate,
  sweepInputs: async () => (await import('../analyses/sweep')).sweepInputs,
  targetsGiven: async () => (await import('../analyses/ownStates')).targetsGiven,
  dependencyColumns: async () => (await import('../analyses/dependencyPairs')).dependencyColumns,
  dependencyPairs: async () => (await import('../analyses/dependencyPairs')).dependencyPairs,
  learnedDraws: async () => (await import('../learning/solveFromSpec')).learnedDraws,
  seriesClassical: async () => (await import('../analyses/seriesClassical')).seriesClassical,
  variableFigures: async () => (await import('../results/nodeResult')).variableFigures,
  dynamicCase: async () => (await import('../dynamic/dynamicCase')).dynamicCase,
  dynamicReplicate: async () => (await import('../dynamic/particleReplicates')).dynamicReplicate,
  pointLikelihoods: async () => (await import('../dynamic/pointLikelihoods')).pointLikelihoods,
  /** Loads all that a calculation needs, then has the runtime compile its innermost loops. */
  warmUp: async () => {
    await Promise.all([import('../routes/calculation'), import('../routes/calculateCase')]);
    return (await import('../exact/warmUp')).warmUp;
  },
  collectGarbage: async () => (await import('../work/collectGarbage')).collectGarbage,
  readHead: async () => (await import('../work/readHead')).readHead,
} satisfies TaskTable;

export type TaskTable = Record<string, () => Promise<Task<never, unknown>>>;
type TaskFunction<Name extends TaskName> = Awaited<ReturnType<(typeof TASKS)[Name]>>;

export type TaskName = keyof typeof TASKS;
export type TaskInput<Name extends TaskName> = Parameters<TaskFunction<Name>>[0];
export type TaskOutput<Name extends TaskName> = Awaited<ReturnType<TaskFunction<Name>>>;
