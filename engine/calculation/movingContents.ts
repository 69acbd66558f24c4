import { isPaired } from '../document/drawSources';
import type { GroupTask } from '../document/groupAnswer';
import { nodeKey, type Variable } from '../document/networkModel';
import type { LinePositions } from '../document/numberLine';
import { preparedGroup } from '../document/preparedGroup';
import { coversLine, hasRanges } from '../expressions/outsideStates';
import { ancestorsOf } from '../particles/solving';
import { numbersRead, sharedNumbers } from './sharedNumbers';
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
  const moving = movingVariables(task);
  const fed = moving.length ? task.group.variables.filter((variable) => passesNumber(task, variable)) : [];
  return [...fed, ...moving].flatMap((variable) =>
    isNumberKnown(task, variable) || areStatesRead(task, variable) ? [] : variable.index,
  );
}

/**
 * Variables whose states tell too little of their numbers, by position; `stated`: those among them of which tables go by the
 * state, and others whose own table gives no more than that. Nothing where all figures hang on states alone, or where a number
 * may lie outside of them.
 */
export function variablesWithoutStates(task: GroupTask): Required<LinePositions> | undefined {
  const { group, setting, feeds, address } = task;
  const { variables } = group;
  const isFed = ({ index }: Variable) => feeds.has(index);
  const isFree = (variable: Variable) =>
    !isNumberKnown(task, variable) && (!isFed(variable) || passesNumber(task, variable));
  const fed = variables.filter((variable) => isFed(variable) && isFree(variable));
  const lawful = [
    ...fed.filter(({ index, node }) => !feeds.get(index)!.numbers && node.states!.inside?.some(Boolean)),
    ...lawfulVariables(task).filter((variable) => !isFed(variable) && isFree(variable)),
  ];
  // A number found says more of those above it than which state they are in.
  const isKnown = ({ as }: Variable) => as.some((node) => setting.findings.has(nodeKey(node)));
  const found = variables.filter((variable) => !variable.node.states && isKnown(variable));
  const above = ancestorsOf(
    variables,
    found.map(({ index }) => index),
  );
  const read = numbersRead(group);
  const isStated = (variable: Variable) => areStatesRead(task, variable);
  const matters = ({ index }: Variable) => above.has(index) || read.has(index);
  // What depends on nothing has the same numbers in a state whatever is found.
  const moving = lawful.filter(({ parents }) => parents.length > 0);
  if (moving.some((variable) => !holdsAll(variable))) return undefined;
  const shared = sharedNumbers(group);
  // Draws of an earlier group go together, down to the numbers; by themselves, their states say the same with less noise.
  const isAnyKnown = variables.some(isKnown);
  const isDrawnBeside =
    [...feeds.values()].filter(({ draws }) => draws).length > 1 || isPaired(group.model, address.place);
  const goesWithOthers = ({ index }: Variable) =>
    shared.has(index) || (!!feeds.get(index)?.numbers && (isAnyKnown || (isDrawnBeside && read.has(index))));
  const isBound = (variable: Variable) => above.has(variable.index) || goesWithOthers(variable);
  const areStatesEnough =
    !lawful.some((variable) => isStated(variable) && matters(variable)) && !variables.some(goesWithOthers);
  if (moving.some(isStated) && areStatesEnough) return undefined;
  const typed = variables.filter(
    (variable) =>
      !isFed(variable) &&
      isFree(variable) &&
      isBound(variable) &&
      read.has(variable.index) &&
      isTyped(task, variable),
  );
  const onLine = new Set<number>();
  const hasNumber = new Set(typed.map(({ index }) => index));
  const numbered = new Set([...fed, ...numberedVariables(task).filter((variable) => !isFed(variable))]);
  for (const variable of variables.filter((each) => numbered.has(each))) {
    const { index, parents } = variable;
    // What reads such a number is drawn anyway, so its own number may as well be told.
    const isWanted =
      lawful.includes(variable) || isBound(variable) || parents.some((each) => hasNumber.has(each));
    const canLeave = isFree(variable) && (isFed(variable) || holdsAll(variable));
    if (!isWanted || !canLeave || (isStated(variable) && !parents.length && !matters(variable))) continue;
    onLine.add(index);
    hasNumber.add(index);
  }
  if (!hasNumber.size) return undefined;
  return {
    onLine: [...onLine],
    stated: [
      ...[...onLine].filter((index) => isStated(variables[index])),
      ...typed.map(({ index }) => index),
    ],
  };
}

/** Whether an earlier group tells the number that lies in the variable's state. */
function passesNumber({ feeds }: GroupTask, { index, node }: Variable): boolean {
  const { line, numbers } = feeds.get(index) ?? {};
  return hasRanges(node) && !!(line || numbers);
}

/** A table gives its state, which is a range of numbers, and nothing more is found of these. */
function isTyped({ setting }: GroupTask, { as, copies, node: { states, table, type } }: Variable): boolean {
  const isRange = type === 'ContinuousInterval' || type === 'IntegerInterval';
  if (copies || table.kind !== 'grid' || !isRange || !states?.lower) return false;
  const isPart = as.some((node) => {
    const finding = setting.findings.get(nodeKey(node));
    return finding?.kind === 'likelihood' && !!finding.range;
  });
  return !isPart && [...states.lower, ...states.upper!].every(Number.isFinite);
}

/** Whether some state holds each number that the variable can have on the number line. */
function holdsAll({ copies, node: { states, table, type } }: Variable): boolean {
  const { lower, upper } = states!;
  const next = type === 'IntegerInterval' ? 1 : 0;
  if (lower!.some((from, state) => state > 0 && from > upper![state - 1] + next)) return false;
  if (copies || coversLine(states!)) return true;
  return (
    table.kind === 'expressions' &&
    table.expressions.every(
      (each) => each.kind === 'value' || (each.kind === 'law' && !each.window && each.law.truncatable),
    )
  );
}

/** The case names the number itself. */
export function isNumberKnown(
  { setting: { findings, interventions } }: Pick<GroupTask, 'setting'>,
  { as }: Variable,
): boolean {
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
