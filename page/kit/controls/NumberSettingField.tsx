import { Field, Input, type InputProps } from '@fluentui/react-components';
import { useEffect, useState } from 'react';

interface NumberSettingFieldProps {
  label: string;
  /** The label is not drawn: something above the field says it already. */
  unlabelled?: boolean;
  hint?: string;
  placeholder?: string;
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
  value,
  least = -Infinity,
  onCommit,
  size = 'small',
}: NumberSettingFieldProps) {
  const stored = value === undefined ? '' : String(value);
  const [text, setText] = useState(stored);
  useEffect(() => setText(stored), [stored]);
  const commit = () => {
    const typed = text.trim();
    const number = typed ? Number(typed) : undefined;
    const isValid = number === undefined || (Number.isFinite(number) && number >= least);
    if (isValid && number !== value) onCommit(number);
    else setText(stored);
  };
  return (
    <Field label={unlabelled ? undefined : label} hint={hint}>
      <Input
        aria-label={unlabelled ? label : undefined}
        size={size}
        inputMode="decimal"
        style={{ width: 96, minWidth: 0 }}
        placeholder={placeholder}
        value={text}
        onChange={(_, data) => setText(data.value)}
        onBlur={commit}
        onKeyDown={(event) => event.key === 'Enter' && commit()}
      />
    </Field>
  );
}
