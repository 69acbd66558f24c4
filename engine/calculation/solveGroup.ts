import type { EngineName } from '../../common/document/documentTypes';
import { passedJointly, staysEven } from '../document/drawSources';
import type { GroupAnswer, GroupSolver, GroupTask, SolverContext } from '../document/groupAnswer';
import { constructsOf, isLearning } from '../document/learningGroups';
import { densityInStates } from '../document/numberSetting';
import { solveDiscreteGroup } from '../exact/discreteGroup';
import { knowledgeOf } from '../particles/knowledge';
import { drawWithRareStates } from '../particles/rareStates';
import { drawInOneRun, sizesOf } from '../particles/replicates';
import { effectiveSize } from '../results/errors';
import { Refusal } from '../work/refusal';

/** Solvers of groups that are not all discrete, by engine; loaded when first needed. */
const SOLVERS: Record<EngineName, () => Promise<GroupSolver>> = {
  dd: async () => (await import('../discretise/solveDiscretised')).solveDiscretised,
  particle: async () => (await import('../particles/solveParticles')).solveParticles,
};

/** Draws of which at least this share counts are enough to stand beside their sources. */
const LEAST_WORTH = 0.1;

/** An exact answer whose draws suit those that other groups take. */
function withDrawsForOthers(task: GroupTask, answer: GroupAnswer, context: SolverContext): GroupAnswer {
  if (!answer.variables.length) return answer;
  // Others may read the sources too: these draws follow from theirs.
  if ([...task.feeds.values()].some(({ draws }) => draws)) {
    const given = { variables: new Set<number>(), columns: [] };
    const drawWith = (even: boolean) => (count: number) => {
      const draws = drawInOneRun(task, count, given, { stop: context.stop, even });
      return effectiveSize(draws) < LEAST_WORTH * count ? answer.drawJointly!(count) : draws;
    };
    return { ...answer, drawJointly: drawWith(true), drawWeighed: drawWith(false) };
  }
  if (staysEven(task.group.model, task.address.place, task.setting)) return answer;
  return {
    ...answer,
    drawWeighed(count) {
      const sizes = sizesOf(count);
      const drawn = drawWithRareStates({ task }, answer, [...passedJointly(task.group)], sizes, context);
      return { ...drawn, count: sizes.replicates * sizes.size, replicates: 1 };
    },
  };
}

/** Solves a group on the shortest exact way there is, else with its engine. */
export async function solveGroup(task: GroupTask, context: SolverContext): Promise<GroupAnswer> {
  const answer = await solveByEngine(task, context);
  return { ...answer, logEvidence: answer.logEvidence + densityInStates(task.group, task.setting) };
}

async function solveByEngine(task: GroupTask, context: SolverContext): Promise<GroupAnswer> {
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
      if (answer) return dd ? { ...answer, mode: 'dd' } : withDrawsForOthers(task, answer, context);
    } catch (error) {
      // Sampling needs no large tables, and dynamic discretisation cuts expressions into steps with small ones.
      const tooLarge = error instanceof Refusal && error.members.tooLarge;
      if (!tooLarge || (dd ? tooLarge !== 'table' : mode === 'exact')) throw error;
    }
  }
  const solver = await SOLVERS[group.engine]();
  return solver(task, context);
}
