import type { EngineName } from '../../common/document/documentTypes';
import type { GroupAnswer, GroupSolver, GroupTask, SolverContext } from '../document/groupAnswer';
import { solveDiscreteGroup } from '../exact/discreteGroup';
import { Refusal } from '../work/refusal';

/** Solvers of groups that are not all discrete, by engine; loaded when first needed. */
const SOLVERS: Record<EngineName, () => Promise<GroupSolver>> = {
  dd: async () => (await import('../discretise/calculate')).solveDiscretised,
  particle: async () => (await import('../particles/calculate')).solveParticles,
};

/** Solves a group on the shortest exact way there is, else with its engine. */
export async function solveGroup(task: GroupTask, context: SolverContext): Promise<GroupAnswer> {
  const { group, model } = task.group;
  const dd = group.engine === 'dd';
  const mode = model.settings.particle.calculationMode;
  const names = new Set(group.networks.map((network) => model.networks[network].id));
  const constructs = (model.constructs ?? []).filter(({ network }) => network && names.has(network));
  const generated = task.group.variables.some(
    ({ node: { table } }) => table.kind === 'expressions' && table.expressions[0]?.kind === 'generated',
  );
  if ((constructs.length || generated) && !dd) {
    const { solveLearning } = await import('../learning/solve');
    return solveLearning(task, constructs, context);
  }
  if (dd || mode !== 'sampled') {
    try {
      const answer = solveDiscreteGroup(task, context);
      if (answer) return dd ? { ...answer, mode: 'dd' } : answer;
    } catch (error) {
      // Sampling needs no large tables, and dynamic discretisation cuts expressions into steps with small ones.
      const tooLarge = error instanceof Refusal && error.members.tooLarge;
      if (!tooLarge || (dd ? tooLarge !== 'table' : mode === 'exact')) throw error;
    }
  }
  const solver = await SOLVERS[group.engine]();
  return solver(task, context);
}
