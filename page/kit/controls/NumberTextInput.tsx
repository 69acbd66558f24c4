import { Input, type InputProps } from '@fluentui/react-components';
import { typedNumber } from '../text/typedNumber';
import { RefusedNumber, useRefusedNumber } from './RefusedNumber';

export interface NumberTextInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string;
  onText(text: string): void;
  read?(text: string): number | undefined;
}

/**
 * A number in a form that keeps its fields as texts. Once the field is left, "5%" stands there as 0.05, and a text that
 * is no number is told.
 */
export function NumberTextInput({
  value,
  onText,
  read = typedNumber,
  onBlur,
  ...props
}: NumberTextInputProps) {
  const [refused, refuse] = useRefusedNumber();
  const leave = () => {
    const number = read(value);
    if (number === undefined) refuse(value.trim() ? value : undefined);
    else if (Number(value) !== number) onText(String(number));
  };
  return (
    <RefusedNumber text={refused}>
      <Input
        size="small"
        inputMode="decimal"
        {...props}
        value={value}
        onChange={(_, { value: text }) => {
          refuse(undefined);
          onText(text);
        }}
        onBlur={(event) => {
          leave();
          onBlur?.(event);
        }}
      />
    </RefusedNumber>
  );
}
