import { useReactFlowStoreApi } from '@xyflow/react';
import { useEffect, useState } from 'react';
import { isFarView } from '../network/farZoom';

/** So many cards get their contents in one frame; more would hold up the view. */
const CARDS_A_FRAME = 16;

const waiting = new Set<() => void>();
let turnsLeft = CARDS_A_FRAME;
let frame = 0;

function takeTurn() {
  nextFrame();
  return turnsLeft-- > 0;
}

function nextFrame() {
  if (frame) return;
  frame = requestAnimationFrame(() => {
    frame = 0;
    turnsLeft = CARDS_A_FRAME;
    for (const start of [...waiting].slice(0, CARDS_A_FRAME)) {
      waiting.delete(start);
      turnsLeft--;
      start();
    }
    if (waiting.size) nextFrame();
  });
}

/**
 * Whether the card draws its contents yet. Where many cards come into view at once they take turns, so that the
 * view goes on moving; a card that has not been measured draws them at once.
 */
export function useContentTurn(isMeasured: boolean): boolean {
  const { viewportStore } = useReactFlowStoreApi();
  const isNear = () => !isFarView(viewportStore.getState());
  const [ready, setReady] = useState(() => !isMeasured || (isNear() && takeTurn()));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the zoom is read when it changes
  useEffect(() => {
    if (ready) return;
    const start = () => setReady(true);
    const queue = () => {
      if (!isNear()) waiting.delete(start);
      else if (!waiting.has(start)) {
        waiting.add(start);
        nextFrame();
      }
    };
    queue();
    const unsubscribe = viewportStore.subscribe(queue);
    return () => {
      unsubscribe();
      waiting.delete(start);
    };
  }, [ready, viewportStore]);
  return ready;
}
