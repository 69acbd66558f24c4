import { useSyncExternalStore } from 'react';

interface Insets {
  left: number;
  right: number;
}

/** A browser that lets the page draw beside the window's own buttons. */
interface WindowControlsOverlay extends EventTarget {
  visible: boolean;
  getTitlebarAreaRect(): DOMRect;
}

const NONE: Insets = { left: 0, right: 0 };
let last = NONE;

/** What the window's own buttons take from the two ends of the title row: nothing under a frame of the system. */
export function titlebarInsets(): Insets {
  const area = window.desktop?.isDesktop ? overlayArea() : undefined;
  const left = area ? Math.max(0, area.left) : 0;
  const right = area ? Math.max(0, window.innerWidth - area.right) : 0;
  if (left !== last.left || right !== last.right) last = { left, right };
  return last;
}

export function useTitlebarInsets(): Insets {
  return useSyncExternalStore(subscribe, titlebarInsets);
}

function overlayArea(): DOMRect | undefined {
  try {
    const controls = overlay();
    const area = controls?.visible ? controls.getTitlebarAreaRect() : undefined;
    return area?.width ? area : undefined;
  } catch {
    return undefined;
  }
}

function subscribe(changed: () => void) {
  const controls = overlay();
  window.addEventListener('resize', changed);
  controls?.addEventListener('geometrychange', changed);
  return () => {
    window.removeEventListener('resize', changed);
    controls?.removeEventListener('geometrychange', changed);
  };
}

const overlay = () =>
  (navigator as Navigator & { windowControlsOverlay?: WindowControlsOverlay }).windowControlsOverlay;
