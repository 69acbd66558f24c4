import { useContext, useEffect, useState } from 'react';
import { DetailContext, isZooming } from '../network/drawingDetail';

/** What may be drawn anew in one frame, in links; a card counts as several. More would hold up the view. */
const LINKS_A_FRAME = 60;
const LINKS_A_CARD = 5;

const waiting = new Map<() => void, number>();
let left = LINKS_A_FRAME;
let frame = 0;

function takeTurn(cost: number) {
  nextFrame();
  if (isZooming() || left < cost) return false;
  left -= cost;
  return true;
}

function nextFrame() {
  if (frame) return;
  frame = requestAnimationFrame(() => {
    frame = 0;
    left = LINKS_A_FRAME;
    for (const [start, cost] of waiting) {
      if (!takeTurn(cost)) break;
      waiting.delete(start);
      start();
    }
    if (waiting.size) nextFrame();
  });
}

/** Whether a link is drawn yet. Where many come into view at once they take turns, so that the view goes on moving. */
export function useLinkTurn(): boolean {
  return useTurn(1, false);
}

/** Likewise for the contents of a card; one that has not been measured draws them at once. */
export function useContentTurn(isMeasured: boolean): boolean {
  return useTurn(LINKS_A_CARD, !isMeasured);
}

function useTurn(cost: number, atOnce: boolean): boolean {
  const detail = useContext(DetailContext);
  const [ready, setReady] = useState(() => atOnce || (detail === 'near' && takeTurn(cost)));
  const waits = !ready && detail === 'near';
  useEffect(() => {
    if (!waits) return;
    const start = () => setReady(true);
    waiting.set(start, cost);
    nextFrame();
    return () => void waiting.delete(start);
  }, [waits, cost]);
  return ready || detail === 'whole';
}
