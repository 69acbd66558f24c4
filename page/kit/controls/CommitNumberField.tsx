/*
 * Renders a narrow decimal input and leaves its typing to useNumberInput, which returns the props
 * for the input and the refused text that RefusedNumber shows around it.
 */
import { Input } from '@fluentui/react-components';
import type { CSSProperties } from 'react';
import { typedPercent } from '../text/typedNumber';
import { RefusedNumber } from './RefusedNumber';
import { useNumberInput } from './useNumberInput';

interface CommitNumberFieldProps {
  value: number;
  /** Called with every complete number as it is typed. */
  onCommit(value: number): void;
  /** Most such fields are in per cent. */
  read?(text: string): number | undefined;
  /**
   * Spread after the built-in width of 64, so a width given here replaces it.
   */
  style?: CSSProperties;
  ariaLabel?: string;
}

export function CommitNumberField({
  value,
  onCommit,
  read = typedPercent,
  style,
  ariaLabel,
}: CommitNumberFieldProps) {
  // The stored number is shown bare, so 5 stands as "5".
  const { refused, field } = useNumberInput({ value, shown: String(value), read, onCommit });
  return (
    <RefusedNumber text={refused}>
      <Input
        size="small"
        inputMode="decimal"
        aria-label={ariaLabel}
        style={{ width: 64, minWidth: 0, ...style }}
        {...field}
        onFocus={(event) => event.target.select()}
      />
    </RefusedNumber>
  );
}
