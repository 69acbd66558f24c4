import type { KeyboardEvent } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { UNDO_MERGE_WINDOW_MS } from '../../model/store/guardedUpdate';
import { useModelStore } from '../../model/store/modelStore';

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

/** Whether the focus is in a field, a table or a window: what the user deletes or copies there is not the chosen cards. */
export function isAwayFromCards(target: EventTarget | null): boolean {
  return (
    isEditableTarget(target) ||
    (target instanceof Element && !!target.closest('[role="dialog"], [data-cell-clipboard]'))
  );
}

/** The canvas library moves the selected cards with the arrow keys; once the key is released they have their place. */
export function isMoveDone({ key, target }: KeyboardEvent): boolean {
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
