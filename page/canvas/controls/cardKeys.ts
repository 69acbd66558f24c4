import type { KeyboardEvent } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { UNDO_MERGE_WINDOW_MS } from '../../model/store/guardedUpdate';
import { useModelStore } from '../../model/store/modelStore';

/** Enter on a card or link does what a click does. */
export function pressFocused({ key, target }: KeyboardEvent) {
  if (key === 'Enter' && (target as Element).matches('.react-flow__node, .react-flow__edge'))
    target.dispatchEvent(new window.MouseEvent('click', { bubbles: true }));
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
