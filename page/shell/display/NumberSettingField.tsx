import { Field, Input, type InputProps } from '@fluentui/react-components';
import { useEffect, useState } from 'react';

interface NumberSettingFieldProps {
  label: string;
  hint?: string;
  placeholder?: string;
  /** Absent: the setting is not set. */
  value?: number;
  onCommit(value: number | undefined): void;
  size?: InputProps['size'];
}

/** A number setting, taken when the user leaves the field or presses Enter; an empty field removes the setting. */
export function NumberSettingField({
  label,
  hint,
  placeholder,
  value,
  onCommit,
  size = 'small',
}: NumberSettingFieldProps) {
  const stored = value === undefined ? '' : String(value);
  const [text, setText] = useState(stored);
  useEffect(() => setText(stored), [stored]);
  const commit = () => {
    const typed = text.trim();
    const number = typed ? Number(typed) : undefined;
    if (number !== undefined && !Number.isFinite(number)) setText(stored);
    else if (typed !== stored) onCommit(number);
  };
  return (
    <Field label={label} hint={hint}>
      <Input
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
