import type { Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { networkById } from '../document/modelLookUps';
import { constructOfNetwork } from '../networks/constructLookups';

/** More hidden nodes than this are too many to show at once. */
export const MANY_HIDDEN_NODES = 60;
/** So many of them are shown first. */
export const FIRST_HIDDEN_NODES = 40;

type MaybeConstruct = Pick<LearningConstruct, 'roles'> | null | undefined;

/** The nodes that only serve the construct's calculation. */
export function workingNodeIds(construct: MaybeConstruct): string[] {
  return Object.entries(construct?.roles ?? {}).flatMap(([id, { working }]) => (working ? [id] : []));
}

/** The nodes that hold the construct's data as observations. */
export function workingLikelihoodNodes(construct: MaybeConstruct): Set<string> {
  return new Set(workingNodeIds(construct).filter((id) => construct!.roles![id].role === 'likelihood'));
}

export function hiddenNodeIds(network: Network | null | undefined, among?: string[]): string[] {
  const listed = among && new Set(among);
  return (network?.nodes ?? [])
    .filter(({ id, graphics }) => graphics?.visible === false && (!listed || listed.has(id)))
    .map(({ id }) => id);
}

export function hasVisibleWorkingNodes(model: Model, networkId: string): boolean {
  const working = new Set(workingNodeIds(constructOfNetwork(model, networkId)));
  const network = networkById(model, networkId);
  return !!network?.nodes.some(({ id, graphics }) => working.has(id) && graphics?.visible !== false);
}
