import type { GroupAddress, GroupAnswer, GroupTask, SolverContext } from '../document/groupAnswer';
import type { CalculationGroup, CaseSetting, EngineModel, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup, type ReadNumber } from '../document/preparedGroup';
import { Refusal } from '../work/refusal';
import { type DoubtedAnswers, type Doubts, solveWithDoubts } from './doubts';
import { readingOf, withNumber } from './readNumbers';

export interface Solved {
  task: GroupTask;
  answer: GroupAnswer;
  /** What becomes of it by the errors of what it has read; absent where that has none. */
  doubts?: DoubtedAnswers;
  /** Variables that rest on a guess, whatever their own laws are. */
  guessed?: ReadonlySet<number>;
}

/**
 * Solves a group. Nodes that read a figure of another node of the group, such as mean(X), wait: the group is solved
 * without them and all below them, the figures are read and become constants, and it is solved again with the readers.
 * `doubts`: also by what the errors of such figures make of it.
 */
export async function solveInStages(
  model: EngineModel,
  address: GroupAddress,
  context: SolverContext,
  doubts?: Doubts,
): Promise<Solved> {
  const { group, numbers } = preparedGroup(model, address.place);
  let waiting = numbers.filter(({ variable }) => variable !== undefined);
  let { setting } = address;
  for (const number of waiting) refuseFlowBack(group, setting, number);
  while (waiting.length) {
    const without = [...new Set(waiting.map(({ target }) => group.positions.get(nodeKey(target))!))].sort(
      (a, b) => a - b,
    );
    const part = await solveWithDoubts(model, { ...address, setting, without }, doubts, context);
    const { task, answer } = part;
    const places = new Map(task.group.variables.map((variable) => [nodeKey(variable.node), variable]));
    const known = waiting.filter(({ variable }) => places.has(nodeKey(group.variables[variable!].node)));
    if (!known.length) throw circle(waiting);
    if (answer.logEvidence === -Infinity) return { task, answer };
    for (const number of known) {
      const reading = readingOf(part, places.get(nodeKey(group.variables[number.variable!].node))!);
      ({ setting, doubts } = withNumber(setting, doubts, number, reading));
    }
    waiting = waiting.filter((number) => !known.includes(number));
  }
  return solveWithDoubts(model, { ...address, setting }, doubts, context);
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
