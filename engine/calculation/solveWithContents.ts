import type { Distribution } from '../../common/results/distribution';
import type {
  GroupAddress,
  GroupAnswer,
  GroupTask,
  JointDraws,
  SolverContext,
} from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import { isLearning } from '../document/learningGroups';
import type { EngineModel, NodeStates } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { stateHolding } from '../document/states';
import { distributionOf } from '../results/nodeResult';
import { unlessRefused } from '../work/refusal';
import { variablesWithoutStates } from './movingContents';
import { statesHolding } from './populations';
import { solveGroup } from './solveGroup';
import type { Solved } from './solveInStages';
import { contentsAfter, contentsOfSources, insideOf, stateContents } from './stateContents';

/** How often a group is solved to learn what its findings say of the states' contents. */
const MOST_SOLUTIONS = 3;
/** Where it takes draws, or dynamic discretisation. */
const MOST_LONG_SOLUTIONS = 2;

/**
 * Solves a group. Nodes whose states tell too little of their numbers stand on the number line meanwhile, and the states are
 * cut from what comes out. Where tables go by such states, the group is solved with them, and again where nodes have read
 * numbers in states whose contents hang on what is found.
 */
export async function solveWithContents(
  model: EngineModel,
  asked: GroupAddress,
  context: SolverContext,
): Promise<Solved> {
  const known = contentsOfSources(model, asked);
  const stated = groupTask(model, { ...asked, contents: known });
  const line = isLearning(stated) ? undefined : variablesWithoutStates(stated);
  if (line) {
    const { contents, setting } = stateContents(stated, new Set(line.onLine));
    const { variables } = preparedGroup(model, asked.place).group;
    const positions = new Map(variables.map(({ node, index }) => [nodeKey(node), index]));
    const placesOf = (indices: readonly number[]) =>
      indices.map((index) => positions.get(nodeKey(stated.group.variables[index].node))!);
    const onLine = { onLine: placesOf(line.onLine), stated: placesOf(line.stated) };
    const lined = groupTask(model, { ...asked, setting, contents, onLine });
    const answer = await unlessRefused(() => solveGroup(lined, context));
    // What is next to impossible on the number line may still be known of the states.
    if (answer?.variables.length)
      return cutIntoStates(groupTask(model, { ...asked, setting, contents }), { task: lined, answer });
  }
  const { isOpen, setting, ...first } = stateContents(stated);
  const address = { ...asked, setting };
  let { contents } = first;
  for (let i = 1; ; i++) {
    const task = groupTask(model, { ...address, contents });
    const answer = await solveGroup(task, context);
    if (!isOpen || !answer.variables.length) return { task, answer };
    const after = contentsAfter(task, answer);
    ({ contents } = after);
    const isLast = isLearning(task) || i === (answer.drawJointly ? MOST_SOLUTIONS : MOST_LONG_SOLUTIONS);
    if (!after.isRead || isLast) return { task: groupTask(model, { ...address, contents }), answer };
  }
}

/** How likely each state is by the law of its node's number. */
function sharesIn(states: NodeStates, { cdf, mass }: Distribution): Float64Array {
  const { lower, upper } = states;
  return Float64Array.from(lower!, (from, state) => {
    const to = upper![state];
    if (from === to) return mass(from);
    // A single value at an end belongs to one of the two states there.
    const atEnds = [from, to].reduce(
      (sum, end) => sum + (stateHolding(states, end) === state ? mass(end) : 0),
      0,
    );
    return Math.max(0, cdf(to) - mass(to) - cdf(from) + atEnds);
  });
}

/** So many numbers of a known law tell what lies in its states. */
const QUANTILES = 1000;

/** A solution on the number line as the nodes' states tell it, with what is known of their numbers. */
function cutIntoStates(task: GroupTask, { task: lined, answer }: Solved): Solved {
  if (!answer.variables.length) return { task, answer };
  const [numbers, states] = [false, true].map(
    (isStated) =>
      new Map(
        lined.group.variables.flatMap((variable) =>
          !!variable.node.states === isStated ? [[nodeKey(variable.node), variable] as const] : [],
        ),
      ),
  );
  // A table may give the state of a number.
  const places = task.group.variables.map(({ node, index }) => {
    const key = nodeKey(node);
    const [number, state] = [numbers.get(key), states.get(key)];
    return { index, node, number, state: state?.copies && number ? undefined : state };
  });
  const cut = places.flatMap(({ number, ...place }) =>
    number && place.node.states ? { ...place, number } : [],
  );
  const withStates = (draws: JointDraws): JointDraws => {
    const columns = places.map(({ number, state }) => draws.columns[(state ?? number)!.index]);
    const known: Float64Array[] = [];
    for (const { index, state } of places) {
      const inside = state && draws.numbers?.[state.index];
      if (inside) known[index] = inside;
    }
    for (const { index, node, number, state } of cut) {
      known[index] = draws.columns[number.index];
      if (!state) columns[index] = statesHolding(node.states!, known[index]);
    }
    return { ...draws, columns, numbers: known };
  };
  const variables = places.map(({ number, state }) => answer.variables[(state ?? number)!.index]);
  const contents = new Map(task.address.contents);
  for (const { index, node, number, state } of cut) {
    const line = answer.variables[number.index].marginal;
    const law = distributionOf(number, answer)!;
    const shares = state || line.kind === 'draws' ? undefined : sharesIn(node.states!, law);
    variables[index] = {
      ...variables[index],
      ...(shares && { marginal: { kind: 'states', shares } }),
      line,
    };
    const inside = Float64Array.from({ length: QUANTILES }, (_, i) => law.quantile((i + 0.5) / QUANTILES));
    contents.set(nodeKey(node), insideOf(node, inside));
  }
  return {
    task: groupTask(task.group.model, { ...task.address, contents }),
    answer: { ...withDraws(answer, withStates), variables },
  };
}

/** The answer with all draws changed, also those that it has yet to make. */
export function withDraws(answer: GroupAnswer, changed: (draws: JointDraws) => JointDraws): GroupAnswer {
  const { draws, drawJointly, drawWeighed, drawRoughly } = answer;
  return {
    ...answer,
    ...(draws && { draws: changed(draws) }),
    ...(drawJointly && { drawJointly: (count: number) => changed(drawJointly(count)) }),
    ...(drawWeighed && { drawWeighed: (count: number) => changed(drawWeighed(count)) }),
    ...(drawRoughly && { drawRoughly: (count: number) => changed(drawRoughly(count)) }),
  };
}
