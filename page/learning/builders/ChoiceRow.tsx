/*
 * Provides the label-and-content line that builder forms are made of, and a variant whose content
 * is a segmented choice with an optional note. The variant is built on the plain row, so both
 * share the label width and alignment. The selected value stays with the caller.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'flex-start', fontSize: '12px', lineHeight: '16px' },
  // As high as a control.
  label: { width: '108px', flexShrink: 0, lineHeight: '24px', color: 'var(--colorNeutralForeground2)' },
  content: {
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'center',
    gap: '4px',
    minWidth: 0,
    minHeight: '24px',
    // Boxes and rings stand under the other controls.
    '& .fui-RadioGroup, & .fui-Checkbox:first-child': { marginLeft: '-8px' },
  },
});

/** A line of the form: what it is about, and what can be set. */
export function FormRowOf({ label, tip, children }: { label: string; tip?: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <div className={styles.row}>
      <AppTooltip content={tip} relationship="description">
        <span className={styles.label}>{label}</span>
      </AppTooltip>
      <div className={styles.content}>{children}</div>
    </div>
  );
}

/**
 * `Value` ties the current value, the options and the callback together, so a caller with a union
 * of strings gets that union back in `onChange`.
 */
interface ChoiceRowProps<Value extends string> {
  label: string;
  tip?: string;
  value: Value;
  options: readonly (readonly [value: Value, label: string, more?: { tip: string }])[];
  onChange(value: Value): void;
  /** What the choice means. */
  note?: string;
}

/**
 * `choice` gathers what is left, namely `value`, `options` and `onChange`, and goes to the control
 * unchanged. The label is used twice: as visible text and as the control's accessible name.
 */
export function ChoiceRow<Value extends string>({ label, tip, note, ...choice }: ChoiceRowProps<Value>) {
  return (
    <FormRowOf label={label} tip={tip}>
      <SegmentedChoice ariaLabel={label} {...choice} />
      {note && <MutedText>{note}</MutedText>}
    </FormRowOf>
  );
}
