import { useNodesStore, useReactFlowStoreApi } from '@xyflow/react';
import { createContext, startTransition, useContext, useEffect, useState } from 'react';

/**
 * How much of the network is drawn. Far: one drawing of all, since thousands of single cards and links would hold
 * up the view. Near: the cards and links in view. Whole: all of them, for a picture.
 */
type DrawingDetail = 'far' | 'near' | 'whole';

export const DetailContext = createContext<DrawingDetail>('near');

/** Below this zoom hardly anything inside a card can be told apart. */
const FAR_ZOOM = 0.35;
/** So many cards can always be drawn one by one. */
const FEW_NODES = 150;
/** The zoom counts as done when it has not changed for so long. */
const ZOOM_REST = 120;

let zoomedAt = Number.NEGATIVE_INFINITY;

/** What comes into view while the canvas zooms waits with its details. */
export function isZooming(): boolean {
  return performance.now() - zoomedAt < ZOOM_REST;
}

export function useDrawingDetail(isWhole: boolean): DrawingDetail {
  const { viewportStore } = useReactFlowStoreApi();
  const isLarge = useNodesStore(({ nodes }) => nodes.length > FEW_NODES);
  const [isFar, setFar] = useState(() => viewportStore.getState().transform[2] < FAR_ZOOM);
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout>;
    const follow = (zoom: number) => {
      clearTimeout(rest);
      if (zoom < FAR_ZOOM) setFar(true);
      else rest = setTimeout(() => startTransition(() => setFar(false)), ZOOM_REST);
    };
    follow(viewportStore.getState().transform[2]);
    const unsubscribe = viewportStore.subscribe(({ transform }, before) => {
      if (transform[2] === before.transform[2]) return;
      zoomedAt = performance.now();
      follow(transform[2]);
    });
    return () => {
      clearTimeout(rest);
      unsubscribe();
    };
  }, [viewportStore]);
  if (isWhole) return 'whole';
  return isFar && isLarge ? 'far' : 'near';
}

export function useIsFar(): boolean {
  return useContext(DetailContext) === 'far';
}
