import { Field, Input, type InputProps } from '@fluentui/react-components';
import { useState } from 'react';
import { FoldedNote } from '../blocks/FoldedNote';
import { noNumberText, typedNumber } from '../text/typedNumber';
import { useTypedText } from './useTypedText';

interface NumberSettingFieldProps {
  label: string;
  /** The label is not drawn: something above the field says it already. */
  unlabelled?: boolean;
  hint?: string;
  placeholder?: string;
  /** In a field in per cent "5%" means 5. */
  read?(text: string): number | undefined;
  /** Absent: the setting is not set. */
  value?: number;
  /** Anything smaller is dropped. */
  least?: number;
  onCommit(value: number | undefined): void;
  size?: InputProps['size'];
}

/** A number setting, taken when the user leaves the field or presses Enter; an empty field removes the setting. */
export function NumberSettingField({
  label,
  unlabelled,
  hint,
  placeholder,
  read = typedNumber,
  value,
  least = -Infinity,
  onCommit,
  size = 'small',
}: NumberSettingFieldProps) {
  const stored = value === undefined ? '' : String(value);
  const [text, setText] = useTypedText(stored);
  const [refused, setRefused] = useState<string>();
  const commit = () => {
    const typed = text.trim();
    const number = read(typed);
    const isRead = !typed || number !== undefined;
    const isValid = isRead && (number ?? least) >= least;
    setRefused(isRead ? undefined : noNumberText(typed).title);
    if (isValid && number !== value) onCommit(number);
    // What was not taken gives way to the stored value.
    setText(stored);
  };
  return (
    <Field
      label={unlabelled ? undefined : label}
      hint={hint && <FoldedNote>{hint}</FoldedNote>}
      validationMessage={refused}
    >
      <Input
        aria-label={unlabelled ? label : undefined}
        size={size}
        inputMode="decimal"
        style={{ width: 96, minWidth: 0 }}
        placeholder={placeholder}
        value={text}
        onChange={(_, data) => {
          setText(data.value);
          setRefused(undefined);
        }}
        onBlur={commit}
        onKeyDown={(event) => event.key === 'Enter' && commit()}
      />
    </Field>
  );
}
