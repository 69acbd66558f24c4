import type { NetworkDiagnostics } from '../../common/document/resultTypes';
import type { Feed, GroupAnswer, GroupTask, SolverContext, VariableAnswer } from '../document/groupAnswer';
import type { CalculationGroup, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { readsLaws } from '../document/nodeExpression';
import { randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import type { Stop } from '../work/stop';
import { factorNetwork, findingsOf, type KnownFacts, type Part, partsOf } from './discreteNetwork';
import { TreeTooLarge } from './factors';
import { type ExactSolver, exactSolver, type Solution } from './propagate';
import { drawStates } from './treeDraws';

/** Sets draws from a solved tree apart from all other random numbers of the group. */
const DRAWS = 101;
/** Solvers kept for each group: cases with other constants have other tables. */
const KEPT_SOLVERS = 4;

/**
 * Solves a group whose variables all have states by sums over its cliques. Gives nothing for a group that needs
 * another solver: a variable on the number line, an input that is known from draws alone.
 */
export function solveDiscreteGroup(task: GroupTask, context: SolverContext): GroupAnswer | undefined {
  const { group, feeds } = task;
  if (!group.variables.every((variable) => isDiscrete(variable, feeds.get(variable.index)))) return undefined;
  const parts = partsOf(task);
  const solver = solverOf(parts, context);
  const findings = findingsOf(parts);
  const { stop } = context;
  const solution = withSize(group, () => solver.solve(findings, { stop }));
  // What the earlier groups' own findings weigh has been told with them.
  const before =
    parts.length > 1 ? solver.solve(findingsOf(parts.slice(1)), { wanted: [], stop }).logEvidence : 0;
  const variables = solution.possible
    ? group.variables.map(
        (variable): VariableAnswer => ({
          marginal: { kind: 'states', shares: solution.marginals[variable.index] },
          routing: { kind: routingKind(variable, findings, feeds) },
        }),
      )
    : [];
  return {
    variables,
    logEvidence: solution.logEvidence - before,
    exactEvidence: true,
    mode: 'tree',
    route: 'junction tree',
    ...(solution.possible && { diagnostics: surprises(task, parts, solver, before, stop) }),
    drawJointly: (count) => ({ count, columns: drawSolved(task, solution, count, stop), replicates: 1 }),
  };
}

/** `replicate` tells further draws from the first. */
function drawSolved(
  { group, address }: GroupTask,
  solution: Solution,
  count: number,
  stop: Stop,
  replicate?: number,
): Float64Array[] {
  const { seed } = group.model.settings.particle;
  const uniforms = (node: number) => {
    const numbers = new Float64Array(count);
    randomStream({ seed, group: address.place, replicate, node, purpose: DRAWS }).fillUniform(numbers);
    return numbers;
  };
  const drawn = drawStates(solution, count, uniforms, stop);
  return group.variables.map(({ index }) => {
    const column = sharedColumn(count);
    column.set(drawn[index]);
    return column;
  });
}

/** Joint draws, by variable, in which one variable has a given state. */
export function drawWhere(
  task: GroupTask,
  variable: number,
  state: number,
  count: number,
  context: SolverContext,
): Float64Array[] {
  const { solver, findings } = discreteSolver(task, context)!;
  const observed = new Map(findings.observed).set(variable, state);
  const solution = withSize(task.group, () =>
    solver.solve({ ...findings, observed }, { stop: context.stop }),
  );
  return drawSolved(task, solution, count, context.stop, 1 + variable);
}

/** The solver that answers further questions on a group whose variables all have states, with its case's findings. */
export function discreteSolver(task: GroupTask, context: SolverContext) {
  if (!task.group.variables.every((variable) => isDiscrete(variable, task.feeds.get(variable.index))))
    return undefined;
  const parts = partsOf(task);
  return { solver: solverOf(parts, context), findings: findingsOf(parts) };
}

function isDiscrete(variable: Variable, feed?: Feed): boolean {
  const { states } = variable.node;
  // Only its draws tell how an input goes with others, unless its own group is solved along.
  if (feed) return states !== undefined && feed.marginal.kind === 'states' && (!feed.draws || !!feed.joint);
  return states !== undefined && !readsLaws(variable);
}

/** Findings from which on their order is not worth so many calculations. */
const MOST_SURPRISES = 40;
/** Cells that these calculations may go through. */
const SURPRISE_CELLS = 5_000_000;

/** How probable each finding was in the light of those before it, in the order of the case. */
function surprises(
  task: GroupTask,
  parts: Part[],
  solver: ExactSolver,
  before: number,
  stop: Stop,
): NetworkDiagnostics {
  const { group, setting } = task;
  const own = [...setting.findings].filter(([key]) => group.positions.has(key));
  if (!own.length || own.length > MOST_SURPRISES) return {};
  if (solver.tree(findingsOf(parts)).work * own.length > SURPRISE_CELLS) return {};
  const nodes = new Map(group.variables.flatMap(({ as }) => as.map((node) => [nodeKey(node), node.id])));
  const observationSurprise: Record<string, number> = {};
  let known = before;
  own.forEach(([key], i) => {
    const first = { ...task, setting: { ...setting, findings: new Map(own.slice(0, i + 1)) } };
    const { logEvidence } = solver.solve(findingsOf([{ task: first, from: 0 }, ...parts.slice(1)]), {
      wanted: [],
      stop,
    });
    observationSurprise[nodes.get(key)!] = logEvidence - known;
    known = logEvidence;
  });
  return { observationSurprise };
}

function routingKind({ index, as }: Variable, { observed, fixed }: KnownFacts, feeds: GroupTask['feeds']) {
  if (observed.has(index) || fixed.has(index)) return 'observed';
  return feeds.has(index) && as.length ? 'fed-exact' : 'junction-tree';
}

const solvers = new WeakMap<CalculationGroup, Map<string, ExactSolver>>();

/** The group's solver, with the tables that the case's constants make; kept for cases that change none of them. */
function solverOf(parts: Part[], { memoryLimit, stop }: SolverContext): ExactSolver {
  const { group } = parts[0].task;
  const kept = solvers.get(group) ?? new Map<string, ExactSolver>();
  solvers.set(group, kept);
  const key = parts.map(({ task }) => `${task.address.place} ${constantsKey(task)}`).join();
  let solver = kept.get(key);
  kept.delete(key);
  solver ??= withSize(group, () => exactSolver(factorNetwork(parts, stop), { memoryLimit }));
  kept.set(key, solver);
  if (kept.size > KEPT_SOLVERS) kept.delete(kept.keys().next().value!);
  return solver;
}

function constantsKey({ group: { variables }, setting: { constants } }: GroupTask) {
  if (!constants.size) return '';
  return JSON.stringify(variables.map(({ node }) => [...(constants.get(nodeKey(node)) ?? [])]));
}

/** Says which networks are too large. */
function withSize<T>({ model, group }: CalculationGroup, calculate: () => T): T {
  try {
    return calculate();
  } catch (error) {
    if (!(error instanceof TreeTooLarge)) throw error;
    const names = group.networks.map((network) => `“${model.networks[network].name}”`).join(', ');
    throw new Refusal(error.message.replace('junction-tree size', `junction-tree size of ${names}`), {
      reason: 'out_of_memory',
      tooLarge: 'tree',
    });
  }
}
