import { makeStyles } from '@fluentui/react-components';
import { useId } from 'react';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';

const useStyles = makeStyles({
  field: { display: 'inline-flex', flexDirection: 'column', minWidth: 0 },
  label: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground2)' },
  caption: {
    minHeight: '14px',
    fontSize: '10px',
    lineHeight: '14px',
    color: 'var(--colorNeutralForeground3)',
    whiteSpace: 'nowrap',
    paddingBottom: '2px',
  },
});

interface DecimalFieldProps {
  label: string;
  caption?: string;
  value: string;
  /** What a blank field means. */
  placeholder?: string;
  onChange(text: string): void;
  width?: number;
}

/** A box for a number, named and explained above. The line of the caption is kept, so that fields side by side line up. */
export function DecimalField({
  label,
  caption,
  value,
  placeholder,
  onChange,
  width = 120,
}: DecimalFieldProps) {
  const styles = useStyles();
  const id = useId();
  return (
    <span className={styles.field}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <span className={styles.caption}>{caption || ' '}</span>
      <NumberTextInput
        id={id}
        style={{ width, minWidth: 0 }}
        value={value}
        placeholder={placeholder}
        onText={onChange}
      />
    </span>
  );
}
