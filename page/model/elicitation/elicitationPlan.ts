import type { ElicitationPlan } from '../../../common/document/tableTypes';

/** The plan with a node put on the elicitation list by hand, or taken off it. */
export function withNodeListed(
  { include = [], exclude = [], ...plan }: ElicitationPlan = {},
  nodeId: string,
  listed: boolean,
): ElicitationPlan {
  const others = (ids: string[]) => ids.filter((id) => id !== nodeId);
  return listed
    ? { ...plan, include: [...others(include), nodeId], exclude: others(exclude) }
    : { ...plan, include: others(include), exclude: [...others(exclude), nodeId] };
}
