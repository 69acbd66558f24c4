import type { GroupTask } from '../document/groupAnswer';
import { nodeKey, type Variable } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { ancestorsOf } from '../particles/solving';
import { lawfulVariables } from './stateContents';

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
  const { group, setting } = task;
  const { variables } = group;
  return movingVariables(task).flatMap(({ index, as, children }) => {
    const isNumber = as.some((node) => {
      const found = setting.findings.get(nodeKey(node));
      return (
        setting.interventions.has(nodeKey(node)) || (found?.kind === 'state' && found.value !== undefined)
      );
    });
    const readsStates = children.some((child) => {
      const { copies, parents, node } = variables[child];
      if (copies) return false;
      return node.table.kind !== 'expressions' || node.table.partitions.includes(parents.indexOf(index));
    });
    return isNumber || readsStates ? [] : index;
  });
}
