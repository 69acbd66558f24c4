import { Input, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { typedNumber } from '../../kit/text/typedNumber';
import { tellOfNoNumber } from '../tellOfNoNumber';
import { useFormStyles } from './useFormStyles';

interface InlineTextFieldProps {
  label: string;
  value: number;
  onCommit(value: number): void;
}

/** A narrow field for a share: any number from 0 up. */
export function InlineTextField({ label, value, onCommit }: InlineTextFieldProps) {
  const styles = useFormStyles();
  /** Nothing before the first letter: the value may still change, and must not be stored as it was. */
  const [typed, setTyped] = useState<string>();
  const share = typed === undefined ? value : typedNumber(typed);
  const isValid = share !== undefined && share >= 0;
  return (
    <Input
      size="small"
      inputMode="decimal"
      spellCheck={false}
      aria-label={label}
      aria-invalid={!isValid}
      className={mergeClasses(styles.field, !isValid && styles.invalid)}
      style={{ width: 64 }}
      value={typed ?? String(value)}
      onFocus={(event) => event.target.select()}
      onChange={(_, data) => setTyped(data.value)}
      onKeyDown={commitOnEnter}
      onBlur={() => {
        setTyped(undefined);
        if (isValid && share !== value) onCommit(share);
        else if (!isValid && typed) tellOfNoNumber(typed);
      }}
    />
  );
}
