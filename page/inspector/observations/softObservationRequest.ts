import { useEffect } from 'react';
import { create } from 'zustand';
import { useModelStore } from '../../model/store/modelStore';

/** The network and the node whose card is to show its weights. */
const useRequest = create<{ place: string | null }>()(() => ({ place: null }));

const placeOf = (networkId: string, nodeId: string) => `${networkId} ${nodeId}`;

/** Opens the node's observation in a window of its own, where its states are weighted. */
export function openSoftObservation(networkId: string, nodeId: string): void {
  useRequest.setState({ place: placeOf(networkId, nodeId) });
  useModelStore.getState().pinSection('evidence', nodeId, networkId);
}

/** Calls back once for each such request, also for one from before the card was drawn. */
export function useSoftObservationRequest(networkId: string, nodeId: string, onRequest: () => void): void {
  const isAsked = useRequest(({ place }) => place === placeOf(networkId, nodeId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each request
  useEffect(() => {
    if (!isAsked) return;
    onRequest();
    useRequest.setState({ place: null });
  }, [isAsked]);
}
