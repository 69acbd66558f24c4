import type { CalculationGroup, ModelNode } from './networkModel';

interface GroupAsked {
  group: Pick<CalculationGroup, 'group' | 'model'>;
}

/** Constructs by which the group learns from data. */
export function constructsOf({ group: { group, model } }: GroupAsked) {
  const names = new Set(group.networks.map((network) => model.networks[network].id));
  return (model.constructs ?? []).filter(({ network }) => network && names.has(network));
}

/** Whether the group learns from data, which takes long. What it reads of others that do is no matter. */
export function isLearning(task: GroupAsked): boolean {
  const { group, model } = task.group;
  const isGenerated = ({ table }: ModelNode) =>
    table.kind === 'expressions' && table.expressions[0]?.kind === 'generated';
  const isBuilt = () => group.networks.some((network) => model.networks[network].nodes.some(isGenerated));
  return group.engine !== 'dd' && (constructsOf(task).length > 0 || isBuilt());
}
