import type { Distribution } from '../../common/results/distribution';
import type { GroupAddress, GroupTask, JointDraws, SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { EngineModel, NodeStates } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { stateHolding } from '../document/states';
import { distributionOf } from '../results/nodeResult';
import { unlessRefused } from '../work/refusal';
import { variablesWithoutStates } from './movingContents';
import { statesHolding } from './populations';
import { isLearning, solveGroup } from './solveGroup';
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
  const onLine = isLearning(stated) ? [] : variablesWithoutStates(stated);
  if (onLine.length) {
    const { contents, setting } = stateContents(stated, new Set(onLine));
    const { positions } = preparedGroup(model, asked.place).group;
    const places = onLine.map((index) => positions.get(nodeKey(stated.group.variables[index].node))!);
    const lined = groupTask(model, { ...asked, setting, contents, onLine: places });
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
function sharesIn(states: NodeStates, whole: boolean, { cdf, mass }: Distribution): Float64Array {
  const { lower, upper } = states;
  return Float64Array.from(lower!, (from, state) => {
    const to = upper![state];
    if (whole || from === to) return Math.max(0, cdf(to) - cdf(from) + mass(from));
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
  const cut = task.group.variables.filter(
    ({ node, index }) => node.states && !lined.group.variables[index].node.states,
  );
  const withStates = (draws: JointDraws): JointDraws => {
    const columns = [...draws.columns];
    const numbers: Float64Array[] = [];
    for (const { index, node } of cut) {
      numbers[index] = columns[index];
      columns[index] = statesHolding(node.states!, columns[index]);
    }
    return { ...draws, columns, numbers };
  };
  const { draws, drawJointly, drawRoughly } = answer;
  const variables = [...answer.variables];
  const contents = new Map(task.address.contents);
  for (const { index, node } of cut) {
    const { marginal } = variables[index];
    const law = distributionOf(lined.group.variables[index], answer)!;
    const shares =
      marginal.kind === 'draws' ? undefined : sharesIn(node.states!, node.type === 'IntegerInterval', law);
    variables[index] = {
      ...variables[index],
      marginal: shares ? { kind: 'states', shares } : marginal,
      line: marginal,
    };
    const numbers = Float64Array.from({ length: QUANTILES }, (_, i) => law.quantile((i + 0.5) / QUANTILES));
    contents.set(nodeKey(node), insideOf(node, numbers));
  }
  return {
    task: groupTask(task.group.model, { ...task.address, contents }),
    answer: {
      ...answer,
      variables,
      ...(draws && { draws: withStates(draws) }),
      ...(drawJointly && { drawJointly: (count: number) => withStates(drawJointly(count)) }),
      ...(drawRoughly && { drawRoughly: (count: number) => withStates(drawRoughly(count)) }),
    },
  };
}
