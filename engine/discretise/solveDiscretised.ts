import type { GroupAnswer, GroupSolver, GroupTask, SolverContext } from '../document/groupAnswer';
import { TreeTooLarge } from '../exact/factors';
import { jointTables } from '../exact/pairs';
import { drawStates } from '../exact/treeDraws';
import { treeSolver } from '../exact/treeSolver';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { answerOf, ROUTE, type Solved } from './answer';
import { EXPECTED_BINS } from './chains';
import { planThatFits } from './planThatFits';
import { halveAll, refine } from './refine';
import { StepTables } from './stepTables';
import { weighed, weightsOf } from './weights';

/** Rounds in which all bins are halved, and more added, when no possible value is in sight: then findings are impossible. */
const SEARCHES = 4;

/**
 * Solves a network with nodes on the number line: their ranges are cut into bins, which are halved where the density
 * bends most, until it is as good as even in all of them. After Kozlov and Koller (1997), who cut up whole cliques; here
 * each variable has bins of its own.
 */
export const solveDiscretised: GroupSolver = (task, context) => {
  const { settings } = task.group.model.networks[task.group.group.networks[0]];
  const plan = planThatFits(task, context.stop);
  if (plan.impossible) return impossible();
  const tables = new StepTables(task, plan, context);
  let searches = SEARCHES;
  let solved: Solved | undefined;
  for (let round = 1; ; round++) {
    context.stop.check();
    tables.update();
    const found = solve(tables, task, context, solved !== undefined);
    // Finer bins that don't fit into memory: the last ones that did have to do, and say how good they are.
    if (!found) break;
    if (found.logEvidence === -Infinity) {
      if (!searches--) return impossible();
      for (const [index, axis] of plan.axes.entries()) {
        if (!axis.free || !axis.lower?.length) continue;
        if (axis.size < 2 * EXPECTED_BINS) halveAll(axis);
        tables.reachOut(index);
      }
      continue;
    }
    solved = found;
    if (round >= settings.iterations) break;
    let refined = false;
    plan.axes.forEach((axis, index) => {
      if (!axis.free || !axis.lower || !found.marginals[index]?.length) return;
      if (tables.reachOut(index, found.marginals)) {
        refined = true;
        return;
      }
      const target = targetOf(task, index);
      const options = {
        target,
        metric: settings.splitMetric,
        most: tables.mostBins(index),
        ...tables.hiddenIn(index, found),
      };
      if (refine(axis, found.marginals[index], options)) refined = true;
    });
    if (!refined) break;
  }
  return answerOf(task, tables, solved!);
};

function targetOf({ group }: GroupTask, index: number) {
  const network = group.model.networks[group.group.networks[0]];
  return group.variables[index]?.node.convergence ?? network.settings.convergence;
}

function impossible(): GroupAnswer {
  return { variables: [], logEvidence: -Infinity, exactEvidence: false, mode: 'dd', route: ROUTE };
}

/** Nothing when a further round needs more memory than there is. */
function solve(
  tables: StepTables,
  task: GroupTask,
  context: SolverContext,
  further: boolean,
): Solved | undefined {
  const { plan, factors, findings } = tables;
  const { axes, observed, fixed } = plan;
  const likelihoods = new Map<number, Float64Array>();
  for (const [axis, weights] of plan.likelihoods) {
    const all = new Float64Array(axes[axis].size);
    all.set(weights);
    likelihoods.set(axis, all);
  }
  for (const [axis, ranges] of plan.ranges) {
    if (!plan.values.has(axis)) likelihoods.set(axis, weightsOf(axes[axis], ranges));
  }
  const { logEvidence, weights } = weighed(findings);
  if (!(logEvidence > -Infinity)) return { logEvidence: -Infinity, marginals: [], axes: [] };
  const tablesOfAll = [...factors.filter((factor) => factor !== undefined), ...weights];
  const { stop, memoryLimit } = context;
  try {
    const network = { sizes: axes.map(({ size }) => size), factors: tablesOfAll };
    const solver = treeSolver(network, { memoryLimit });
    const known = { observed, fixed, likelihoods };
    const solution = solver.solve(known, { stop });
    return {
      logEvidence: logEvidence + solution.logEvidence,
      marginals: solution.marginals,
      axes: axes.map((axis) => ({ ...axis })),
      joints: (variable, others, again) =>
        jointTables({ network, solve: solver.solve }, known, variable, others, again),
      drawBins: (count, uniforms) => {
        const states = network.sizes.map((size) => Array.from({ length: size }, (_, state) => state));
        const hold = (again?: Stop) => ({ ...solution.hold(again), states });
        return drawStates({ ...solution, hold }, count, uniforms);
      },
    };
  } catch (error) {
    if (!(error instanceof TreeTooLarge)) throw error;
    if (further) return undefined;
    const { model, group } = task.group;
    const names = group.networks.map((network) => `“${model.networks[network].name}”`).join(', ');
    throw new Refusal(error.message.replace('junction-tree size', `junction-tree size of ${names}`), {
      reason: 'out_of_memory',
      tooLarge: true,
    });
  }
}
