import { type MouseEvent, useRef, useState } from 'react';
import type { MathFunction } from '../../../common/functions/mathFunctions';
import { setApart } from './setApart';

/**
 * A plain text field for an expression. It shows what is typed until it is left, and its owner's value otherwise.
 * `store` gets every text that a menu makes.
 */
export function useExpressionField(value: string, store: (text: string) => void) {
  const input = useRef<HTMLInputElement>(null);
  /** Nothing before the first letter: the value may still change, and must not be stored as it was. */
  const [typed, setTyped] = useState<string>();
  const text = typed ?? value;
  const selection = (): [from: number, to: number] => {
    const from = input.current?.selectionStart ?? text.length;
    return [from, input.current?.selectionEnd ?? from];
  };
  const replace = ([from, to]: [number, number], piece: string, caret?: number) => {
    const next = text.slice(0, from) + piece + text.slice(to);
    store(next);
    setTyped(caret === undefined ? undefined : next);
    if (caret !== undefined) focusAt(from + caret);
  };
  /** A closing menu gives the focus back to its button, so the field takes it afterwards. */
  const focusAt = (caret: number) =>
    requestAnimationFrame(() => {
      input.current?.focus();
      input.current?.setSelectionRange(caret, caret);
    });
  /** An empty field or a "0" gives way; with a caret the field then has the focus there. */
  const insert = (piece: string, caret?: number) => {
    const [from, to] = isUnset(text) ? [0, text.length] : selection();
    const apart = setApart(text.slice(0, from), piece, text.slice(to));
    replace([from, to], apart, caret === undefined ? undefined : caret + apart.indexOf(piece));
  };
  return {
    input,
    text,
    typed,
    setTyped,
    isUnset: isUnset(text),
    insert,
    /** Its call, with the caret where the arguments belong; constants such as pi take none. */
    insertFunction({ name, snippet }: MathFunction) {
      const isCall = snippet.includes('(');
      insert(isCall ? `${name}()` : name, name.length + (isCall ? 1 : 0));
    },
    edited: {
      selected: () => text.slice(...selection()),
      replaceSelection: (piece: string) => replace(selection(), piece, piece.length),
      selectAll: () => input.current?.select(),
      focus: () => input.current?.focus(),
    },
  };
}

function isUnset(text: string) {
  return ['', '0'].includes(text.trim());
}

/** Nothing that a browser would do to prose. */
export const PLAIN_TYPING = { spellCheck: false, autoCapitalize: 'off', autoCorrect: 'off' } as const;

/**
 * For the buttons beside a field. A field that is left stores its text, and what then appears above would move the
 * button away before the mouse is up. What a button opens still takes the focus.
 */
export function keepFocus(event: MouseEvent): void {
  if (event.currentTarget.contains(event.target as Element)) event.preventDefault();
}
