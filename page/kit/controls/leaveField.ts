import { flushSync } from 'react-dom';
import { isTextTarget } from '../blocks/editableTarget';

/** The field with the keyboard hands over what was typed, as when it is left, and keeps keyboard and caret. */
export function leaveField(field: EventTarget | null = document.activeElement): void {
  if (!isTextTarget(field)) return;
  const element = field as HTMLInputElement;
  const caret = caretOf(element);
  // It is entered again with what it shows then.
  flushSync(() => element.blur());
  if (!element.isConnected) return;
  element.focus({ preventScroll: true });
  // Some fields choose all their text when they are entered: the next letter would replace it.
  if (caret) element.setSelectionRange(...caret);
}

/** Fields for numbers and dates have none that can be read. */
function caretOf({ selectionStart, selectionEnd }: Partial<HTMLInputElement>): [number, number] | undefined {
  return typeof selectionStart === 'number' && typeof selectionEnd === 'number'
    ? [selectionStart, selectionEnd]
    : undefined;
}
