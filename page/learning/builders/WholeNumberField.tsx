import { Input } from '@fluentui/react-components';
import { useState } from 'react';
import { LabelledField } from './LabelledField';

interface WholeNumberFieldProps {
  label: string;
  tip?: string;
  value: number;
  least?: number;
  most?: number;
  onChange(value: number): void;
}

/** A whole number within its limits. Once the field is left it shows the number that counts. */
export function WholeNumberField({
  label,
  tip,
  value,
  least = 0,
  most = Number.MAX_SAFE_INTEGER,
  onChange,
}: WholeNumberFieldProps) {
  const [typed, setTyped] = useState<string>();
  const take = (text: string) => {
    const number = Math.round(Number(text));
    if (text.trim() && Number.isFinite(number)) onChange(Math.min(most, Math.max(least, number)));
  };
  return (
    <LabelledField label={label} tip={tip}>
      {(id) => (
        <Input
          id={id}
          size="small"
          inputMode="numeric"
          style={{ width: 72, minWidth: 0 }}
          value={typed ?? String(value)}
          onChange={(_, { value: text }) => {
            setTyped(text);
            take(text);
          }}
          onBlur={() => setTyped(undefined)}
        />
      )}
    </LabelledField>
  );
}
