import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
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

/** Who answers for the node. */
export function expertOf({ elicitationPlan }: Network, { id }: Node): string | undefined {
  return entryOf(elicitationPlan?.experts, id);
}

export function withExpert(plan: ElicitationPlan = {}, nodeId: string, name: string): ElicitationPlan {
  const { [nodeId]: _, ...others } = plan.experts ?? {};
  return { ...plan, experts: { ...others, [nodeId]: name } };
}
