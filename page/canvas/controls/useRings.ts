import type { Edge, Node, ReactFlowStoreApi } from '@xyflow/react';
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { type ModelStore, useModelStore } from '../../model/store/modelStore';
import { selectOnly } from '../network/flowElements';

/**
 * What the store's selection names has the ring, whoever has chosen it. With a type, other elements keep theirs beside
 * it. `drawn` changes when other elements have come.
 */
export function useRings<NodeType extends Node, EdgeType extends Edge>(
  flow: ReactFlowStoreApi<NodeType, EdgeType>,
  drawn: object,
  read: (state: ModelStore) => readonly string[],
  type?: string,
) {
  const selection = useModelStore(useShallow(read));
  // biome-ignore lint/correctness/useExhaustiveDependencies: both only say when to look again
  useEffect(() => {
    // As it is now: the user may go on selecting while the page is drawn.
    const chosen = new Set(read(useModelStore.getState()));
    const isWrong = ({ id, selected, type: own }: NodeType) =>
      (!type || own === type) && !!selected !== chosen.has(id);
    if (flow.nodesStore.getState().nodes.some(isWrong)) selectOnly(flow, chosen);
  }, [flow, drawn, selection, read, type]);
}
