import { influenceUnavailableNote } from '../../calculation/problems/influenceNote';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';

/** Why the links of the active network can't show their influence; null when they can. */
export function influenceNote({ model, activeNetworkId }: StoreState): string | null {
  return influenceUnavailableNote(model, activeNetworkId);
}

/** Links are drawn by influence. Only a calculation with particles has the figures. */
export function isInfluenceShown(state: StoreState): boolean {
  return state.showArcStrength && state.particle && influenceNote(state) === null;
}

export function toggleInfluence(): void {
  const { showArcStrength, setShowArcStrength } = useModelStore.getState();
  setShowArcStrength(!showArcStrength);
}
