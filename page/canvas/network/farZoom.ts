import { useViewportStore } from '@xyflow/react';

/** Below this zoom nothing inside a card can be told apart. */
const FAR_ZOOM = 0.25;

/** From far away the network is one drawing: thousands of single cards and links would hold up the view. */
export function isFarView({ transform }: { transform: readonly number[] }): boolean {
  return transform[2] < FAR_ZOOM;
}

export function useIsFar(): boolean {
  return useViewportStore(isFarView);
}
