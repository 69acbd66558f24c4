import type { InputProps } from '@fluentui/react-components';
import { useState } from 'react';
import { typedNumber } from '../text/typedNumber';
import { useRefusedNumber } from './RefusedNumber';

interface NumberInput<Value extends number | undefined> {
  value: Value;
  /** The value as the field shows it. */
  shown: string;
  /** Nothing for a text that the field can't take. */
  read(text: string): number | undefined;
  onCommit(value: number): void;
}

/**
 * A field whose number is taken with each key, so that a picture can follow. What it can't take in the end leaves the
 * value as it was before: "0,3" is a 0 on the way, and an emptied "24" a 2.
 */
export function useNumberInput<Value extends number | undefined>(input: NumberInput<Value>) {
  const { value, shown, read, onCommit } = input;
  /** Nothing before the first letter. */
  const [edit, setEdit] = useState<{ text: string; before: Value }>();
  const [refused, refuse] = useRefusedNumber();
  return {
    refused,
    typed: edit?.text,
    field: {
      value: edit?.text ?? shown,
      onChange(_, { value: text }) {
        refuse(undefined);
        setEdit({ text, before: edit ? edit.before : value });
        const number = read(text);
        if (number !== undefined) onCommit(number);
      },
      onBlur() {
        setEdit(undefined);
        if (!edit || read(edit.text) !== undefined) return;
        if (edit.before !== undefined && edit.before !== value) onCommit(edit.before);
        const text = edit.text.trim();
        if (text && typedNumber(text) === undefined) refuse(text);
      },
    } satisfies Pick<InputProps, 'value' | 'onChange' | 'onBlur'>,
  };
}
