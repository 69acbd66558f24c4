/*
 * A small text field for a decimal number that the caller can restrict. Typed text goes through
 * read, which useNumberInput uses for committing and this component uses again to mark the field
 * as invalid.
 */
import { Input } from '@fluentui/react-components';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { RefusedNumber } from '../../kit/controls/RefusedNumber';
import { useNumberInput } from '../../kit/controls/useNumberInput';
import { typedNumber } from '../../kit/text/typedNumber';

interface DecimalInputProps {
  value?: number;
  /**
   * Says whether a parsed number is acceptable; a refused one is treated like text that is no
   * number.
   */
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
  // A missing, NaN or infinite value shows as an empty field. The text has six significant digits,
  // so it can be less precise than the value itself.
  const shown = value !== undefined && Number.isFinite(value) ? formatSignificant(value, 6) : '';
  const read = (from: string) => {
    const number = typedNumber(from);
    return number !== undefined && ok(number) ? number : undefined;
  };
  const { refused, typed, field } = useNumberInput({ value, shown, read, onCommit });
  // Blank text is not an error, so a user can empty the field before typing. If ok demands
  // positive numbers, "-3" gets the red border.
  const invalid = typed !== undefined && !!typed.trim() && read(typed) === undefined;
  return (
    <RefusedNumber text={refused}>
      <Input
        size="small"
        inputMode="decimal"
        style={{
          width,
          minWidth: 0,
          ...(invalid && { borderColor: 'var(--colorStatusDangerBorderActive)' }),
        }}
        input={{ style: { textAlign: 'right', fontVariantNumeric: 'tabular-nums' } }}
        disabled={disabled}
        placeholder={placeholder}
        aria-label={ariaLabel}
        aria-invalid={invalid || undefined}
        {...field}
      />
    </RefusedNumber>
  );
}
