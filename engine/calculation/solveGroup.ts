import type { EngineName } from '../../common/document/documentTypes';
import type { GroupAnswer, GroupSolver, GroupTask, SolverContext } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { solveDiscreteGroup } from '../exact/discreteGroup';
import { knowledgeOf } from '../particles/knowledge';
import { Refusal } from '../work/refusal';

/** Solvers of groups that are not all discrete, by engine; loaded when first needed. */
const SOLVERS: Record<EngineName, () => Promise<GroupSolver>> = {
  dd: async () => (await import('../discretise/calculate')).solveDiscretised,
  particle: async () => (await import('../particles/calculate')).solveParticles,
};

/** Constructs by which the group learns from data. */
function constructsOf({ group: { group, model } }: GroupTask) {
  const names = new Set(group.networks.map((network) => model.networks[network].id));
  return (model.constructs ?? []).filter(({ network }) => network && names.has(network));
}

/** Whether the group learns from data, which takes long. */
export function isLearning(task: GroupTask): boolean {
  const { group, variables } = task.group;
  const isGenerated = ({ node: { table } }: Variable) =>
    table.kind === 'expressions' && table.expressions[0]?.kind === 'generated';
  return group.engine !== 'dd' && (constructsOf(task).length > 0 || variables.some(isGenerated));
}

/** Solves a group on the shortest exact way there is, else with its engine. */
export async function solveGroup(task: GroupTask, context: SolverContext): Promise<GroupAnswer> {
  const { group, model } = task.group;
  const dd = group.engine === 'dd';
  const mode = model.settings.particle.calculationMode;
  if (isLearning(task)) {
    const { solveLearning } = await import('../learning/solve');
    return solveLearning(task, constructsOf(task), context);
  }
  // Discretisation sets a number that a link passes, whatever else is known of it.
  if (dd && task.group.variables.some((variable) => knowledgeOf(task, variable).impossible))
    return { variables: [], logEvidence: -Infinity, exactEvidence: true, mode: 'dd', route: 'findings' };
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
