import type { KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';

/** For a field that hands its text over when it is left: Enter does so too, and the keyboard stays in the field. */
export function commitOnEnter({ key, currentTarget }: KeyboardEvent<HTMLInputElement>) {
  if (key !== 'Enter') return;
  flushSync(() => currentTarget.blur());
  // A question about what was typed has taken the keyboard.
  if (document.activeElement !== document.body) return;
  // It is entered again with what it shows then.
  currentTarget.focus();
  // Whoever types on means another number: 12 and then 13 are not 1213.
  if (currentTarget.inputMode) currentTarget.select();
}
