import type { GroupAddress, GroupAnswer, GroupTask, SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { CalculationGroup, CaseSetting, EngineModel, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup, type ReadNumber } from '../document/preparedGroup';
import { Refusal } from '../work/refusal';
import { readableVariable, withNumber } from './readNumbers';
import { isLearning, solveGroup } from './solveGroup';
import { contentsAfter, contentsOfSources, stateContents } from './stateContents';

export interface Solved {
  task: GroupTask;
  answer: GroupAnswer;
  /** Variables that rest on numbers taken from draws, whatever their own laws are. */
  drawn?: ReadonlySet<number>;
}

/**
 * Solves a group. Nodes that read a figure of another node of the group, such as mean(X), wait: the group is solved
 * without them and all below them, the figures are read and become constants, and it is solved again with the readers.
 */
export async function solveInStages(
  model: EngineModel,
  address: GroupAddress,
  context: SolverContext,
): Promise<Solved> {
  const { group, numbers } = preparedGroup(model, address.place);
  let waiting = numbers.filter(({ variable }) => variable !== undefined);
  let { setting } = address;
  for (const number of waiting) refuseFlowBack(group, setting, number);
  while (waiting.length) {
    const without = [...new Set(waiting.map(({ target }) => group.positions.get(nodeKey(target))!))].sort(
      (a, b) => a - b,
    );
    const { task, answer } = await solveWithContents(model, { ...address, setting, without }, context);
    // Nodes whose states got contents are new objects.
    const places = new Map(task.group.variables.map((variable) => [nodeKey(variable.node), variable]));
    const known = waiting.filter(({ variable }) => places.has(nodeKey(group.variables[variable!].node)));
    if (!known.length) throw circle(waiting);
    if (answer.logEvidence === -Infinity) return { task, answer };
    for (const number of known) {
      setting = withNumber(
        setting,
        number,
        readableVariable(places.get(nodeKey(group.variables[number.variable!].node))!, answer),
      );
    }
    waiting = waiting.filter((number) => !known.includes(number));
  }
  return solveWithContents(model, { ...address, setting }, context);
}

/** How often a group is solved to learn what its findings say of the states' contents. */
const MOST_SOLUTIONS = 3;
/** Where it takes draws, or dynamic discretisation. */
const MOST_LONG_SOLUTIONS = 2;

/** Solves a group, again where nodes have read numbers in states whose contents hang on what is found. */
async function solveWithContents(
  model: EngineModel,
  asked: GroupAddress,
  context: SolverContext,
): Promise<Solved> {
  const known = contentsOfSources(model, asked);
  const { isOpen, setting, ...first } = stateContents(groupTask(model, { ...asked, contents: known }));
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

function circle([{ source, target }]: ReadNumber[]) {
  return new Refusal(
    `“${target.name}” reads a figure of “${source.name}”, which itself depends on “${target.name}”.`,
  );
}

/** A finding below a reader must not tell anything about the node read, whose figure was taken without it. */
function refuseFlowBack(group: CalculationGroup, setting: CaseSetting, { variable, target }: ReadNumber) {
  const reader = group.positions.get(nodeKey(target))!;
  const found = (each: Variable) => each.as.some((node) => setting.findings.has(nodeKey(node)));
  const below = descendants(group, reader).filter(
    (index) => index !== reader && found(group.variables[index]),
  );
  if (!below.length) return;
  const reached = connected(group, variable!, reader, found);
  const finding = below.find((index) => reached.has(index));
  if (finding === undefined) return;
  const [read, observed] = [group.variables[variable!].node.name, group.variables[finding].node.name];
  throw new Refusal(
    `“${target.name}” reads a figure of “${read}”, and the finding on “${observed}” below it would change that figure. Remove the finding, or link “${read}” by its value.`,
  );
}

function descendants({ variables }: CalculationGroup, start: number): number[] {
  const found = new Set([start]);
  for (const index of found) for (const child of variables[index].children) found.add(child);
  return [...found];
}

/** What a variable is connected with given the findings, the reader's own link to it cut. */
function connected(
  group: CalculationGroup,
  start: number,
  reader: number,
  found: (variable: Variable) => boolean,
) {
  const { variables } = group;
  const parentsOf = (index: number) =>
    index === reader
      ? variables[index].parents.filter((parent) => parent !== start)
      : variables[index].parents;
  const opened = new Set<number>();
  for (const variable of variables) {
    if (!found(variable)) continue;
    const above = [variable.index];
    for (let index = above.pop(); index !== undefined; index = above.pop()) {
      if (opened.has(index)) continue;
      opened.add(index);
      above.push(...parentsOf(index));
    }
  }
  const reached = new Set<number>();
  const seen = new Set<string>();
  const open: [index: number, fromChild: boolean][] = [[start, true]];
  for (let next = open.pop(); next; next = open.pop()) {
    const [index, fromChild] = next;
    if (seen.has(next.join())) continue;
    seen.add(next.join());
    reached.add(index);
    const known = found(variables[index]);
    if (!known) {
      for (const child of variables[index].children) {
        if (parentsOf(child).includes(index)) open.push([child, false]);
      }
    }
    if (fromChild ? !known : opened.has(index))
      for (const parent of parentsOf(index)) open.push([parent, true]);
  }
  return reached;
}
