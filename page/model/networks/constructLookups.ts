import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';

type Found = LearningConstruct | undefined;

/** The construct that owns the network. */
export function constructOfNetwork(model: Model, networkId: string | null | undefined): Found {
  return networkId ? model.constructs?.find(({ network }) => network === networkId) : undefined;
}

export function constructOfGroup(model: Model, groupId: string | null | undefined): Found {
  return groupId ? model.constructs?.find(({ group }) => group === groupId) : undefined;
}

/** The constructs whose nodes are a group of the network. */
export function constructsOfNetwork(model: Model, networkId: string | null | undefined): LearningConstruct[] {
  const groups = new Set(
    model.nodeGroups?.filter(({ network }) => networkId && network === networkId).map(({ id }) => id),
  );
  return (model.constructs ?? []).filter(({ group }) => groups.has(group));
}

/** The construct of the first node group that holds the node and has one. */
export function constructOfNode(model: Model, nodeId: string): Found {
  for (const { id, members } of model.nodeGroups ?? []) {
    const construct = members.some((key) => memberNodeId(key) === nodeId) && constructOfGroup(model, id);
    if (construct) return construct;
  }
  return undefined;
}

/** The node of a node group's member, which may be "<node id> <constant name>". */
export function memberNodeId(key: string): string {
  return key.split(' ', 1)[0];
}
