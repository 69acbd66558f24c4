/** All floating windows of the page share one order. It only grows. */
let top = 200;

/** The place above all windows so far. */
export function nextWindowZ(): number {
  return ++top;
}

export function isTopWindow(z: number): boolean {
  return z === top;
}

/** So much of a window's width always stays on the screen, this far from the edges. */
const VISIBLE = 220;
const MARGIN = 8;
const LEAST_HEIGHT = 200;

interface Size {
  width: number;
  height: number;
}

/** A window's place moved so that it can still be taken by its title bar; `height` is that bar's. */
export function keptOnScreen(
  { x, y }: { x: number; y: number },
  { width, height }: Size,
  view: Size,
): { x: number; y: number } {
  const visible = Math.min(width, VISIBLE);
  const leftmost = Math.min(MARGIN, MARGIN - (width - visible));
  const rightmost = Math.max(MARGIN, view.width - visible - MARGIN);
  const lowest = Math.max(MARGIN, view.height - height - MARGIN);
  return {
    x: Math.min(Math.max(x, leftmost), rightmost),
    y: Math.min(Math.max(y, MARGIN), lowest),
  };
}

/** How high a window may be that opens there, so that its lower end is in view too. */
export function roomBelow(y: number, viewHeight: number): number {
  return Math.max(LEAST_HEIGHT, viewHeight - Math.max(y, MARGIN) - MARGIN);
}
