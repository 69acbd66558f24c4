import type { GroupTask } from '../document/groupAnswer';
import { nodeKey, type Variable } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { coversLine } from '../expressions/outsideStates';
import { ancestorsOf } from '../particles/solving';
import { lawfulVariables, numberedVariables } from './stateContents';

/**
 * Tells whether a finding on one variable changes the law of another in ways that the joint table of their states doesn't
 * show: because other numbers lie in the same states then, or because a formula reads a figure, such as a mean, that is
 * another one then.
 */
export function contentsMover(task: GroupTask): (found: number, other: number) => boolean {
  const { group, setting } = task;
  const { variables } = group;
  const moving = movingVariables(task);
  const known = variables.filter(({ as }) => as.some((node) => setting.findings.has(nodeKey(node))));
  const aboveKnown = ancestorsOf(
    variables,
    known.map(({ index }) => index),
  );
  // A typed table goes by the states.
  const readers = new Map(
    moving.map(({ index, children }) => [
      index,
      children.filter((child) => variables[child].copies || variables[child].node.table.kind !== 'grid'),
    ]),
  );
  const figures = figureReaders(task);
  const above = new Map<number, ReadonlySet<number>>();
  const aboveOf = (index: number) => {
    const all = above.get(index) ?? ancestorsOf(variables, [index]);
    above.set(index, all);
    return all;
  };
  return (found, other) => {
    if (!moving.length && !figures.length) return false;
    const sets = [aboveKnown, aboveOf(found), aboveOf(other)];
    const matters = (index: number) => sets.some((set) => set.has(index));
    return (
      figures.some(matters) ||
      moving.some(({ index }) => matters(index) && (index === other || readers.get(index)!.some(matters)))
    );
  };
}

/** Variables of which others decide what numbers lie in a state. */
export function movingVariables(task: GroupTask): Variable[] {
  return lawfulVariables(task).filter(({ index, parents }) => parents.length > 0 && !task.feeds.has(index));
}

/** Positions of variables that read a figure of another one in the group. */
export function figureReaders({ group, address }: GroupTask): number[] {
  return preparedGroup(group.model, address.place).numbers.flatMap(({ variable, target }) =>
    variable === undefined ? [] : (group.positions.get(nodeKey(target)) ?? []),
  );
}

/** Variables whose contents others decide, by position, as far as the case and what reads them allow to do without their states. */
export function variablesForLine(task: GroupTask): number[] {
  return movingVariables(task).flatMap((variable) =>
    isNumberKnown(task, variable) || areStatesRead(task, variable) ? [] : variable.index,
  );
}

/**
 * Variables whose states tell too little of their numbers, by position, where the group can do without these states: none as
 * long as a table goes by some whose contents others decide.
 */
export function variablesWithoutStates(task: GroupTask): number[] {
  const { group, setting, feeds } = task;
  const isFree = (variable: Variable) => !feeds.has(variable.index) && !isNumberKnown(task, variable);
  const needsStates = (variable: Variable) => areStatesRead(task, variable) || !holdsAll(variable);
  const lawful = lawfulVariables(task).filter(isFree);
  // What depends on nothing has the same numbers in a state whatever is found.
  if (lawful.some((variable) => variable.parents.length && needsStates(variable))) return [];
  // A number found says more of those above it than which state they are in.
  const found = group.variables.filter(
    ({ node, as }) => !node.states && as.some((each) => setting.findings.has(nodeKey(each))),
  );
  const above = ancestorsOf(
    group.variables,
    found.map(({ index }) => index),
  );
  const onLine = new Set<number>();
  for (const variable of numberedVariables(task)) {
    const { index, parents } = variable;
    // What reads such a number is drawn anyway, so its own number may as well be told.
    const isWanted =
      lawful.includes(variable) || above.has(index) || parents.some((each) => onLine.has(each));
    if (isWanted && isFree(variable) && !needsStates(variable)) onLine.add(index);
  }
  return [...onLine];
}

/** Whether some state holds each number that the variable can have on the number line. */
function holdsAll({ node: { states, table, type } }: Variable): boolean {
  const { lower, upper } = states!;
  const next = type === 'IntegerInterval' ? 1 : 0;
  if (lower!.some((from, state) => state > 0 && from > upper![state - 1] + next)) return false;
  if (coversLine(states!)) return true;
  return (
    table.kind === 'expressions' &&
    table.expressions.every(
      (each) => each.kind === 'value' || (each.kind === 'law' && !each.window && each.law.truncatable),
    )
  );
}

/** The case names the number itself. */
function isNumberKnown({ setting: { findings, interventions } }: GroupTask, { as }: Variable): boolean {
  return as.some((node) => {
    const found = findings.get(nodeKey(node));
    return interventions.has(nodeKey(node)) || (found?.kind === 'state' && found.value !== undefined);
  });
}

/** A typed table goes by its states, or the choice of an expression does. */
function areStatesRead({ group: { variables } }: GroupTask, { index, children }: Variable): boolean {
  return children.some((child) => {
    const { copies, parents, node } = variables[child];
    if (copies) return false;
    return node.table.kind !== 'expressions' || node.table.partitions.includes(parents.indexOf(index));
  });
}
