import { planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';

/** What the user has chosen to calculate: a group or single networks, else the active network. */
export interface TargetRequest {
  groupId?: string | null;
  networkIds?: readonly string[];
  activeNetworkId?: string | null;
}

/** The networks that can be calculated for the request. */
export function calculationTargetNetworks(
  model: Model,
  { groupId, networkIds = [], activeNetworkId }: TargetRequest,
): string[] {
  const chosen = new Set([...(groupOf(model, groupId)?.members ?? []), ...networkIds]);
  if (!chosen.size && activeNetworkId) chosen.add(activeNetworkId);
  return model.networks.filter(({ id, nodes }) => nodes.length && chosen.has(id)).map(({ id }) => id);
}

/** Names what is calculated. */
export function networkScopeLabel(
  model: Model,
  { groupId }: TargetRequest,
  networkIds: readonly string[],
): string {
  const group = groupOf(model, groupId);
  if (group) return `group “${group.label}”`;
  if (networkIds.length !== 1) return `${networkIds.length} networks`;
  return networkById(model, networkIds[0])?.name || networkIds[0];
}

function groupOf({ groups }: Model, groupId: string | null | undefined) {
  return groupId ? groups?.find(({ id }) => id === groupId) : undefined;
}

const BLOCK_HUES = [210, 150, 30, 280, 0, 90, 330, 180];

/** Network id → tint, for the model last asked about: the map asks once for each of its cards. */
let tints = new Map<string, string>();
let tintsOf: { model?: Model; particle?: boolean } = {};

/** The colour that marks a network as part of a combined block; nothing for one that is calculated alone. */
export function joinedGroupTint(model: Model, particle: boolean, networkId: string): string | undefined {
  if (tintsOf.model !== model || tintsOf.particle !== particle) {
    tintsOf = { model, particle };
    const blocks = planCrossNetworkCalculation(model, particle).groups.filter(({ joined }) => joined);
    tints = new Map(
      blocks.flatMap(({ networkIds }, i) =>
        networkIds.map((id) => [id, `hsl(${BLOCK_HUES[i % BLOCK_HUES.length]} 70% 50% / 0.16)`] as const),
      ),
    );
  }
  return tints.get(networkId);
}
