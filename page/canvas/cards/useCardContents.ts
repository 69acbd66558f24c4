import { useCallback, useSyncExternalStore } from 'react';
import type { CanvasNodeData } from '../network/canvasProjection';
import { useIsFar } from '../network/drawingDetail';
import type { CardContents } from '../network/flowElements';

/** What is in a card now. From far away it is hidden, and follows when the view comes near. */
export function useCardContents(contents: CardContents): CanvasNodeData {
  const isFar = useIsFar();
  const subscribe = useCallback(
    (draw: () => void) => {
      contents.readers.add(draw);
      return () => contents.readers.delete(draw);
    },
    [contents],
  );
  useSyncExternalStore(subscribe, () => (isFar ? null : contents.now));
  return contents.now;
}
