import { flushSync } from 'react-dom';
import { isTextTarget } from '../blocks/editableTarget';

let entersAgain = false;

/** Whether the field that is being left is entered again at once: an editor that closes when it is left stays open. */
export const isEnteredAgain = () => entersAgain;

/** The field with the keyboard hands over what was typed, as when it is left, and keeps keyboard and caret. */
export function leaveField(field: EventTarget | null = globalThis.document?.activeElement): void {
  if (!isTextTarget(field)) return;
  const element = field as HTMLInputElement;
  const caret = caretOf(element);
  // It is entered again with what it shows then.
  entersAgain = true;
  try {
    flushSync(() => element.blur());
  } finally {
    entersAgain = false;
  }
  // A question about what was typed has taken the keyboard.
  if (!element.isConnected || document.activeElement !== document.body) return;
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
