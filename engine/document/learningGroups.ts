import type { GroupTask } from './groupAnswer';
import type { Variable } from './networkModel';

/** Constructs by which the group learns from data. */
export function constructsOf({ group: { group, model } }: Pick<GroupTask, 'group'>) {
  const names = new Set(group.networks.map((network) => model.networks[network].id));
  return (model.constructs ?? []).filter(({ network }) => network && names.has(network));
}

/** Whether the group learns from data, which takes long. */
export function isLearning(task: Pick<GroupTask, 'group'>): boolean {
  const { group, variables } = task.group;
  const isGenerated = ({ node: { table } }: Variable) =>
    table.kind === 'expressions' && table.expressions[0]?.kind === 'generated';
  return group.engine !== 'dd' && (constructsOf(task).length > 0 || variables.some(isGenerated));
}
