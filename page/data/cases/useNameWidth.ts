import { type PointerEvent, useState } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { caseGridNameWidth } from './caseGridRows';

const KEY = 'zorvik.dataRowHeadW';
const LEAST = 120;
const MOST = 640;

/** The width of the first column, which the user drags and which is kept for the next time. */
export function useNameWidth() {
  const [width, setWidth] = useState(() => keptWidth() ?? caseGridNameWidth(useModelStore.getState().model));
  const handle = (start: PointerEvent<HTMLElement>) => {
    start.preventDefault();
    const element = start.currentTarget;
    element.setPointerCapture(start.pointerId);
    const move = ({ clientX }: globalThis.PointerEvent) => {
      const next = Math.min(MOST, Math.max(LEAST, Math.round(width + clientX - start.clientX)));
      setWidth(next);
      keep(next);
    };
    element.addEventListener('pointermove', move);
    element.addEventListener('lostpointercapture', () => element.removeEventListener('pointermove', move), {
      once: true,
    });
  };
  return { width, handle };
}

function keptWidth(): number | undefined {
  try {
    const width = Number(localStorage.getItem(KEY));
    return width >= LEAST && width <= MOST ? width : undefined;
  } catch {
    return undefined;
  }
}

function keep(width: number) {
  try {
    localStorage.setItem(KEY, String(width));
  } catch {
    // The width then holds until the grid is closed.
  }
}
