/*
 * Draws a small labelled switch with optional content indented below it. It keeps no state: the
 * switch shows `checked` as given and reports the wanted value through onChange, so it moves only
 * when the parent passes the new value back.
 */
import { makeStyles, mergeClasses, Switch } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  switch: {
    '& .fui-Switch__indicator': { margin: 0 },
    '& .fui-Switch__label': { padding: '0 0 0 6px', overflowWrap: 'anywhere' },
  },
  strong: { '& .fui-Switch__label': { fontWeight: 600 } },
  below: { paddingLeft: '38px' },
});

interface ConsentToggleRowProps {
  checked: boolean;
  disabled?: boolean;
  label: string;
  strong?: boolean;
  onChange(checked: boolean): void;
  className?: string;
  /** Stands below the label. */
  children?: ReactNode;
}

/** A switch, and what there is to say about it. */
export function ConsentToggleRow(props: ConsentToggleRowProps) {
  // `className` goes to the outer element, so a caller can place the whole row, while `strong`
  // only makes the switch's label bold.
  const { checked, disabled, label, strong, onChange, className, children } = props;
  const styles = useStyles();
  return (
    <div className={className}>
      <Switch
        size="small"
        className={mergeClasses(styles.switch, strong && styles.strong)}
        checked={checked}
        disabled={disabled}
        label={label}
        onChange={(_, data) => onChange(data.checked)}
      />
      {children && <div className={styles.below}>{children}</div>}
    </div>
  );
}
