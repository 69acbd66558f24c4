import type { MouseEvent } from 'react';
import { isEditableTarget } from '../../kit/blocks/editableTarget';

/** Drawing a box around cards would select all text up to there, and Ctrl+C would copy that. */
export function keepTextUnselected(event: MouseEvent<HTMLElement>) {
  if (!event.shiftKey || isEditableTarget(event.target)) return;
  event.preventDefault();
  window.getSelection()?.removeAllRanges();
  event.currentTarget.focus({ preventScroll: true });
}
