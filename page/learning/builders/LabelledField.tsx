/*
 * Puts a label above a control and links the two through a generated id, which the control
 * receives by way of a render function.
 */
import { makeStyles } from '@fluentui/react-components';
import { type ReactNode, useId } from 'react';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  field: { display: 'flex', flexDirection: 'column', gap: '4px', color: 'var(--colorNeutralForeground2)' },
});

interface LabelledFieldProps {
  label: string;
  tip?: string;
  /** The control; it takes the id. */
  children(id: string): ReactNode;
}

/** A control with its name above. */
export function LabelledField({ label, tip, children }: LabelledFieldProps) {
  const styles = useStyles();
  // Unique per instance, so fields with equal labels don't clash. The link works only if the child
  // puts this id on its control.
  const id = useId();
  return (
    <div className={styles.field}>
      <AppTooltip content={tip} relationship="description">
        <label htmlFor={id}>{label}</label>
      </AppTooltip>
      {children(id)}
    </div>
  );
}
