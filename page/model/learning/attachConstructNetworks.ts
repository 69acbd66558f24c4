import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { networkById } from '../document/modelLookUps';
import { memberNodeId } from '../networks/constructLookups';

/** A construct of an older file owns its network when the network holds nothing but the construct's nodes. */
export function attachConstructNetworks(model: Model): Model {
  if (!model.constructs?.some(({ network }) => !network)) return model;
  const owned = new Set(model.constructs.map(({ network }) => network));
  const constructs = model.constructs.map((construct) => {
    const network = construct.network ? undefined : networkOfGroup(model, construct);
    if (network === undefined || owned.has(network)) return construct;
    owned.add(network);
    return { ...construct, network };
  });
  return constructs.some((each, i) => each !== model.constructs![i]) ? { ...model, constructs } : model;
}

/** The network of the construct's node group, when the group holds all its nodes. */
function networkOfGroup(model: Model, construct: LearningConstruct): string | undefined {
  const group = model.nodeGroups?.find(({ id }) => id === construct.group);
  const network = networkById(model, group?.network);
  if (!group || !network?.nodes.length) return undefined;
  const members = new Set(group.members.map(memberNodeId));
  return network.nodes.every(({ id }) => members.has(id)) ? network.id : undefined;
}
