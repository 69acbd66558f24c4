import { Input } from '@fluentui/react-components';
import { useState } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { typedNumber } from '../../kit/text/typedNumber';

interface DecimalInputProps {
  value?: number;
  ok(value: number): boolean;
  /** Called with each acceptable number while the user types. */
  onCommit(value: number): void;
  width?: number;
  disabled?: boolean;
  ariaLabel?: string;
  placeholder?: string;
}

export function DecimalInput(props: DecimalInputProps) {
  const { value, ok, onCommit, width = 70, disabled, ariaLabel, placeholder } = props;
  /** What the user types; nothing while the field has no focus. */
  const [typed, setTyped] = useState<string>();
  const shown = value !== undefined && Number.isFinite(value) ? formatSignificant(value, 6) : '';
  const text = typed ?? shown;
  const read = (from: string) => {
    const number = typedNumber(from);
    return number !== undefined && ok(number) ? number : undefined;
  };
  const invalid = typed !== undefined && !!typed.trim() && read(typed) === undefined;
  return (
    <Input
      size="small"
      inputMode="decimal"
      style={{ width, minWidth: 0, ...(invalid && { borderColor: 'var(--colorStatusDangerBorderActive)' }) }}
      input={{ style: { textAlign: 'right', fontVariantNumeric: 'tabular-nums' } }}
      disabled={disabled}
      placeholder={placeholder}
      aria-label={ariaLabel}
      aria-invalid={invalid || undefined}
      value={text}
      onFocus={() => setTyped(shown)}
      onBlur={() => setTyped(undefined)}
      onChange={(_, data) => {
        setTyped(data.value);
        const number = read(data.value);
        if (number !== undefined) onCommit(number);
      }}
    />
  );
}
