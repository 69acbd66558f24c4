import { createRef } from 'react';

/** The field in which the user writes. */
export const messageField = createRef<HTMLTextAreaElement>();

/**
 * Gives the keyboard to the message field once what had it goes away. The field gets it anew, also after a message was
 * sent: nothing is being typed then, and Ctrl+Z undoes in the model.
 */
export function returnToMessage(): void {
  messageField.current?.blur();
  messageField.current?.focus();
}
