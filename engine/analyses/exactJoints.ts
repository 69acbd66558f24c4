import { activeTrails } from '../../common/document/activeTrails';
import type { CalculatedCase } from '../calculation/caseForAnalyses';
import type { GroupAddress, GroupTask } from '../document/groupAnswer';
import { groupTaskAt } from '../document/groupTask';
import { type ModelNode, nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { discreteSolver } from '../exact/discreteGroup';
import { solvedCovariance } from '../exact/gaussian';
import { jointTableOfAll, jointTables } from '../exact/pairs';
import { type DiscretePart, discretePart } from '../particles/discretePart';
import { exactVariables } from '../particles/islands';
import type { LinearPart } from '../particles/linearParts';
import { closedLaws, foundLaws } from '../particles/ownLaws';
import { constantValue, isConstant, isFound, type Sampling, samplingOf } from '../particles/sampling';
import { ancestorsOf } from '../particles/solving';
import { unlessRefused } from '../work/refusal';
import type { TaskContext } from '../work/taskContext';

/** A node as far as exact laws need it. */
interface Placed {
  model: ModelNode;
}

/** What is known exactly of how the nodes of a calculation go together in a case. */
export interface ExactJoints {
  /** No path connects the two, given the findings. */
  independent(a: Placed, b: Placed): boolean;
  /**
   * For a node with states its joint table with each of the others, its own states changing slowest; nothing where a
   * table can't be had, or doesn't tell all that one of them changes in the other.
   */
  tables(node: Placed, others: readonly Placed[]): (Float64Array | undefined)[];
  /** The joint table of the states of all nodes, the last one's changing fastest; nothing where it can't be had. */
  joint(nodes: readonly Placed[]): Float64Array | undefined;
  /** To know the first changes more in the second than the table of their states says. */
  moves(found: Placed, node: Placed): boolean;
  /** The state of the first tells as much of the second as its number does. */
  byState(found: Placed, node: Placed): boolean;
  linear(nodes: readonly Placed[]): LinearLaw | undefined;
  /** Computed figures are wanted where there are any, not those of the draws. */
  wanted: boolean;
}

/** The joint moments of nodes that are linear in one another. */
export interface LinearLaw {
  means: number[];
  covariance: number[][];
  /** They are jointly normal: not a mixture over the states of other nodes. */
  normal: boolean;
}

/** Every combination of states is a calculation of its own. */
const MOST_JOINT_CELLS = 1024;

const NOTHING: ExactJoints = {
  independent: () => false,
  tables: (_, others) => others.map(() => undefined),
  joint: () => undefined,
  moves: () => false,
  byState: () => false,
  linear: () => undefined,
  wanted: false,
};

export async function exactJoints(
  { sample }: Pick<CalculatedCase, 'sample'>,
  address: GroupAddress | undefined,
  context: TaskContext,
): Promise<ExactJoints> {
  const task = await calculatedTask(address, context);
  // Where its tables are too large, the draws are still there.
  return (task && (await unlessRefused(() => jointsOf(task, sample, context)))) ?? NOTHING;
}

/** What the draws of a case were calculated from; nothing when they were loaded, or when its document is gone. */
export function calculatedTask(
  address: GroupAddress | undefined,
  { documents }: Pick<TaskContext, 'documents'>,
): Promise<GroupTask | undefined> {
  return unlessRefused(async () => address && groupTaskAt(address, documents));
}

function jointsOf(task: GroupTask, sample: boolean, context: TaskContext): ExactJoints {
  const sampling = samplingOf(task);
  const { positions, model } = task.group;
  const placeOf = ({ model: node }: Placed) => positions.get(nodeKey(node)) ?? -1;
  const trails = new Map<number, ReadonlySet<string>>();
  const graph = graphOf(sampling);
  const independent: ExactJoints['independent'] = (a, b) => {
    const [from, to] = [placeOf(a), placeOf(b)];
    if (from < 0 || to < 0 || from === to) return false;
    if (!trails.has(from)) trails.set(from, graph(from));
    return !trails.get(from)!.has(String(to));
  };
  const mover = figureMover(task);
  const moves: ExactJoints['moves'] = (found, node) => mover(placeOf(found), placeOf(node));
  const teller = stateTeller(sampling);
  const byState: ExactJoints['byState'] = (found, node) => teller(placeOf(found), placeOf(node));
  if (sample || model.settings.particle.calculationMode === 'sampled')
    return { ...NOTHING, independent, moves, byState };

  const { discrete, linear, sharesOf } = exactParts(task, sampling, context);
  const partOf = new Map(linear.flatMap((part) => part.members.map((index) => [index, part] as const)));
  const laws = new Map<LinearPart, ReturnType<typeof linearLaw>>();
  return {
    independent,
    moves,
    byState,
    wanted: true,
    tables(node, others) {
      const own = discrete?.places.get(placeOf(node));
      const places = others.map((other) =>
        moves(other, node) ? undefined : discrete?.places.get(placeOf(other)),
      );
      if (own === undefined || !discrete) return others.map(() => undefined);
      const known = places.filter((place) => place !== undefined && place !== own) as number[];
      const { solver, findings } = discrete;
      const tables = jointTables(solver, findings, own, known, context.stop);
      const byPlace = new Map(known.map((place, i) => [place, tables[i]]));
      return places.map((place) => (place === undefined ? undefined : byPlace.get(place)));
    },
    joint(nodes) {
      const places = nodes.flatMap((node) => discrete?.places.get(placeOf(node)) ?? []);
      if (!discrete || places.length < nodes.length) return undefined;
      if (nodes.some((node) => nodes.some((other) => other !== node && moves(node, other)))) return undefined;
      const { solver, findings } = discrete;
      const cells = places.reduce((count, place) => count * solver.network.sizes[place], 1);
      return cells > MOST_JOINT_CELLS ? undefined : jointTableOfAll(solver, findings, places, context.stop);
    },
    linear(nodes) {
      if (nodes.some((node) => nodes.some((other) => other !== node && moves(node, other)))) return undefined;
      const places = nodes.map(placeOf);
      const parts = places.map((place) => partOf.get(place));
      if (!parts.every((part) => part !== undefined)) return undefined;
      for (const part of parts) if (!laws.has(part)) laws.set(part, linearLaw(part, sharesOf(part)));
      const own = parts.map((part) => laws.get(part)!);
      const normal = own.every((law) => law.normal);
      // Parts of their own are independent, but for states that both may depend on.
      if (!normal && parts.some((part) => part !== parts[0])) return undefined;
      const at = places.map((place, i) => parts[i].members.indexOf(place));
      return {
        means: at.map((place, i) => own[i].means[place]),
        covariance: at.map((row, i) =>
          at.map((column, j) =>
            parts[i] === parts[j] ? own[i].covariance[row * parts[i].members.length + column] : 0,
          ),
        ),
        normal,
      };
    },
  };
}

/** Positions of variables that read a figure of another one in the group. */
export function figureReaders({ group, address }: GroupTask): number[] {
  return preparedGroup(group.model, address.place).numbers.flatMap(({ variable, target }) =>
    variable === undefined ? [] : (group.positions.get(nodeKey(target)) ?? []),
  );
}

/**
 * Tells whether a finding on one variable changes the law of another in ways that the joint table of their states doesn't
 * show: because a formula reads a figure, such as a mean, that is another one then.
 */
export function figureMover(task: GroupTask): (found: number, other: number) => boolean {
  const { variables } = task.group;
  const figures = figureReaders(task);
  if (!figures.length) return () => false;
  const known = variables.filter(({ as }) => as.some((node) => task.setting.findings.has(nodeKey(node))));
  const aboveKnown = ancestorsOf(
    variables,
    known.map(({ index }) => index),
  );
  return (found, other) => {
    const above = ancestorsOf(variables, [found, other]);
    return figures.some((index) => aboveKnown.has(index) || above.has(index));
  };
}

/** Tells whether the state of a variable says as much of another one as its number: where only tables that go by it lead there. */
export function stateTeller(sampling: Sampling): (found: number, other: number) => boolean {
  const graph = graphOf(sampling);
  return (found, other) => {
    const { node, state } = sampling.group.variables[found] ?? {};
    if (!node || node.states) return !!node;
    return state !== undefined && found !== other && !graph(found, state).has(String(other));
  };
}

/** Which variables are connected with one, given the findings, and another one if it is `known`. */
function graphOf(sampling: Sampling) {
  const { group, known, feeds } = sampling;
  const links = group.variables.flatMap(({ index, parents }) =>
    known[index].set !== undefined
      ? []
      : parents.map((parent) => ({ parent: String(parent), child: String(index) })),
  );
  // What earlier calculations pass on together may have a common source there.
  for (const [index, { draws, joint }] of feeds)
    if (draws || joint) links.push({ parent: 'earlier', child: String(index) });
  const named = (test: (index: number) => boolean) =>
    new Set(group.variables.filter(({ index }) => test(index)).map(({ index }) => String(index)));
  const blocked = named((index) => isConstant(sampling, group.variables[index]));
  const evidence = named((index) => isFound(known[index]));
  return (from: number, known?: number) => {
    const others = known === undefined ? [] : [String(known)];
    const [closed, seen] = [blocked, evidence].map((each) => new Set([...each, ...others]));
    return new Set(activeTrails({ links }, String(from), closed, seen).nodes);
  };
}

interface ExactParts {
  discrete?: NonNullable<ReturnType<typeof discreteSolver>> & Pick<DiscretePart, 'places'>;
  linear: LinearPart[];
  /** The probability of each combination of states that a part depends on. */
  sharesOf(part: LinearPart): ArrayLike<number>;
}

function exactParts(task: GroupTask, sampling: Sampling, context: TaskContext): ExactParts {
  const whole = discreteSolver(task, context);
  const places = new Map(task.group.variables.map(({ index }) => [index, index]));
  if (whole) return { discrete: { ...whole, places }, linear: [], sharesOf: () => [] };
  const { clean, linear } = exactVariables(sampling, context);
  const dependents = [...linear, ...foundLaws(sampling, clean), ...closedLaws(sampling, clean)];
  const part = discretePart(task, sampling, clean, dependents);
  const solver = part && discreteSolver(part.task, context);
  const discrete = solver && { ...solver, places: withoutConstants(part.places, sampling, clean) };
  return {
    discrete,
    linear,
    sharesOf({ upon, choice }) {
      if (!upon.length) return [1];
      const place = part!.places.get(choice ?? upon[0])!;
      return solver!.solver.solve(solver!.findings, { wanted: [place], stop: context.stop }).marginals[place];
    },
  };
}

/** Only variables whose whole law is there: others stand in for their effect on these. */
function withoutConstants(places: DiscretePart['places'], sampling: Sampling, clean: boolean[]) {
  const { variables } = sampling.group;
  return new Map(
    [...places].filter(
      ([index]) =>
        index < variables.length && clean[index] && constantValue(sampling, variables[index]) === undefined,
    ),
  );
}

/** Means and covariances of a part, over all combinations of states that it depends on. */
function linearLaw({ nodes, solution }: LinearPart, shares: ArrayLike<number>) {
  const size = nodes.length;
  const weighty = Array.from(shares).flatMap((share, at) => (share > 0 ? [{ share, at }] : []));
  const means = solution.means.map((mean) =>
    weighty.reduce((sum, { share, at }) => sum + share * mean[at], 0),
  );
  const covariance = new Float64Array(size * size);
  for (const { share, at } of weighty) {
    const own = solvedCovariance(nodes, solution, at);
    const shifts = means.map((mean, i) => solution.means[i][at] - mean);
    for (let cell = 0; cell < own.length; cell++)
      covariance[cell] += share * (own[cell] + shifts[Math.floor(cell / size)] * shifts[cell % size]);
  }
  return { means, covariance, normal: weighty.length === 1 };
}
