import { Input, makeStyles } from '@fluentui/react-components';
import { useId } from 'react';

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
  onChange(text: string): void;
  width?: number;
}

/** A box for a number, named and explained above. The line of the caption is kept, so that fields side by side line up. */
export function DecimalField({ label, caption, value, onChange, width = 120 }: DecimalFieldProps) {
  const styles = useStyles();
  const id = useId();
  return (
    <span className={styles.field}>
      <label htmlFor={id} className={styles.label}>
        {label}
      </label>
      <span className={styles.caption}>{caption || ' '}</span>
      <Input
        id={id}
        size="small"
        inputMode="decimal"
        style={{ width, minWidth: 0 }}
        value={value}
        onChange={(_, data) => onChange(data.value)}
      />
    </span>
  );
}
