import { useState } from 'react';

/**
 * What is typed into a field, or into a list of them, that keeps it when the user leaves. It begins anew with another
 * stored text, and at another place (a node, a case, a model), and does not come back with the old one, as after Undo.
 * The old text never stays for a moment: a dialog that opens just then takes the focus from the field, which would
 * store the text at the new place.
 */
export function useTypedText<Text = string>(
  stored: Text,
  place?: readonly unknown[],
): readonly [text: Text, setText: (text: Text) => void] {
  const key = JSON.stringify([stored, place]);
  const [typed, setTyped] = useState({ key, text: stored });
  const isCurrent = typed.key === key;
  if (!isCurrent) setTyped({ key, text: stored });
  return [isCurrent ? typed.text : stored, (text) => setTyped({ key, text })];
}
