import { type KeyboardEvent, type RefObject, useEffect } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { takeLostFocus, useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { UNDO_MERGE_WINDOW_MS } from '../../model/store/guardedUpdate';
import { useModelStore } from '../../model/store/modelStore';

/** With one of them held, a click adds a card to those chosen or takes it away. */
export const ADDING_KEYS = ['Control', 'Meta', 'Shift'];

/** Enter on a card or link does what a click does. After Escape it is selected no longer, but keeps the focus. */
export function onFocusedKey({ key, target }: KeyboardEvent) {
  const element = target as HTMLElement;
  if (!element.matches('.react-flow__node, .react-flow__edge')) return;
  if (key === 'Enter') element.dispatchEvent(new window.MouseEvent('click', { bubbles: true }));
  // The canvas library takes the focus away, from a card with the next drawing.
  if (key === 'Escape')
    requestAnimationFrame(() => {
      if (document.activeElement === document.body) element.focus({ preventScroll: true });
    });
}

const CARDS = '.react-flow__node, .react-flow__edge, .react-flow__nodesselection-rect, .zm-canvas-tools *';

/**
 * Whether what the user deletes or copies is the chosen cards: the keyboard is on one, on the canvas itself or on its
 * tools. Fields, panels and the controls in a card have keys of their own.
 */
export function isOnCards(canvas: Element | null, target: EventTarget | null): boolean {
  if (!(target instanceof Element) || !canvas?.contains(target)) return false;
  return target === canvas || target.matches(CARDS);
}

/** The canvas gets the keyboard from a card or link that goes, and from the view in whose place it has come. */
export function useCanvasFocus(canvas: RefObject<HTMLElement | null>) {
  const watch = useFocusOnwards(canvas, CARDS);
  useEffect(() => {
    takeLostFocus(canvas.current);
    return watch(canvas.current) as () => void;
  }, [canvas, watch]);
}

/** Whoever opens a network goes on working on its canvas, or in a part of it. */
export function focusCanvas(part = '') {
  // It may only come with the next drawing, and a menu gives the focus back first.
  requestAnimationFrame(() =>
    document.querySelector<HTMLElement>(`.react-flow[tabindex] ${part}`)?.focus({ preventScroll: true }),
  );
}

/** The canvas library moves the selected cards with the arrow keys; once the key is released they have their place. */
export function isMoveKey({ key, target }: KeyboardEvent): boolean {
  return (
    key.startsWith('Arrow') &&
    (target as Element).matches('.react-flow__node, .react-flow__nodesselection-rect')
  );
}

let lastMove: { before: Model; after: Model; at: number } | undefined;

/** Stores a move by key; those that follow one another quickly are one step to undo. */
export function storeKeyMove(store: () => void) {
  const { model } = useModelStore.getState();
  const goesOn = lastMove?.after === model && Date.now() - lastMove.at < UNDO_MERGE_WINDOW_MS;
  const before = goesOn ? lastMove!.before : model;
  store();
  const { model: after, squashUndoSince } = useModelStore.getState();
  if (after === model) return;
  squashUndoSince(before);
  lastMove = { before, after, at: Date.now() };
}
