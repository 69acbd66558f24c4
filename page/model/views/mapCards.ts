import { groupOfNetwork } from '../networks/groups';
import type { StoreState } from '../store/storeState';

const GROUP_REF_PREFIX = 'group:';

/** The id of the card that stands for a collapsed group on the model map. */
export function groupRef(groupId: string): string {
  return GROUP_REF_PREFIX + groupId;
}

export function isGroupRef(id: string): boolean {
  return id.startsWith(GROUP_REF_PREFIX);
}

export function groupIdOf(ref: string): string {
  return ref.slice(GROUP_REF_PREFIX.length);
}

type Selection = Pick<
  StoreState,
  'model' | 'activeNetworkId' | 'selectedGroupId' | 'selectedCards' | 'modelSelected'
>;

/** The cards of the map that have the ring, whether the user has chosen them there, in the tree or by a command. */
export function chosenCards({ model, selectedCards, modelSelected, ...state }: Selection): string[] {
  if (modelSelected) return [];
  const selected = model.groups?.find(({ id }) => id === state.selectedGroupId);
  const around = selected ?? groupOfNetwork(model.groups, state.activeNetworkId);
  const own = around?.collapsed ? [groupRef(around.id)] : (selected?.members ?? [state.activeNetworkId]);
  // Several were chosen on the map, and nothing elsewhere since then.
  return own.some((id) => selectedCards.includes(id)) ? selectedCards : own;
}

/** The networks that commands act on: the active one, or all that are chosen on the map while it shows. */
export function chosenNetworks(state: Selection & Pick<StoreState, 'workspace'>): string[] {
  if (state.workspace !== 'model') return [state.activeNetworkId];
  if (state.modelSelected) return [];
  const networks = chosenCards(state).filter((id) => !isGroupRef(id));
  return networks.length > 1 ? networks : [state.activeNetworkId];
}
