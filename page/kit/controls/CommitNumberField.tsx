import { Input } from '@fluentui/react-components';
import { type CSSProperties, useState } from 'react';
import { typedNumber } from '../text/typedNumber';

interface CommitNumberFieldProps {
  value: number;
  /** Called with every complete number as it is typed. */
  onCommit(value: number): void;
  style?: CSSProperties;
  ariaLabel?: string;
}

export function CommitNumberField({ value, onCommit, style, ariaLabel }: CommitNumberFieldProps) {
  /** What the user types; nothing while the field has no focus. */
  const [typed, setTyped] = useState<string>();
  return (
    <Input
      size="small"
      inputMode="decimal"
      aria-label={ariaLabel}
      style={{ width: 64, minWidth: 0, ...style }}
      value={typed ?? String(value)}
      onFocus={(event) => {
        setTyped(String(value));
        event.target.select();
      }}
      onBlur={() => setTyped(undefined)}
      onChange={(_, { value: text }) => {
        setTyped(text);
        // The field's unit stands beside it: "95%" of a percentile is 95.
        const number = typedNumber(text.replace('%', ''));
        if (number !== undefined) onCommit(number);
      }}
    />
  );
}
