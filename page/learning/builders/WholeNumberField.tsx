/*
 * Passes a typed number to its owner only once it has been rounded and brought within the limits;
 * `useNumberInput` runs the field and `RefusedNumber` gets the text it refused.
 */
import { Input } from '@fluentui/react-components';
import { RefusedNumber } from '../../kit/controls/RefusedNumber';
import { useNumberInput } from '../../kit/controls/useNumberInput';
import { typedNumber } from '../../kit/text/typedNumber';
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
  const { refused, field } = useNumberInput({
    value,
    shown: String(value),
    read: typedNumber,
    // Rounding comes before the limits: with 0 and 10, 10.6 becomes 11 and then 10, and -3 becomes
    // 0. If the limits ever cross, `most` wins.
    onCommit: (number) => onChange(Math.min(most, Math.max(least, Math.round(number)))),
  });
  return (
    <LabelledField label={label} tip={tip}>
      {(id) => (
        <RefusedNumber text={refused}>
          <Input id={id} size="small" inputMode="numeric" style={{ width: 72, minWidth: 0 }} {...field} />
        </RefusedNumber>
      )}
    </LabelledField>
  );
}
