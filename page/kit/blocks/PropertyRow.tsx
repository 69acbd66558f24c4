/*
 * Draws a label with its value at the right end of the line, and a note with an icon, both without
 * state. A separate check tells whether a number lies outside 0 to 1.
 */
import { makeStyles } from '@fluentui/react-components';
import { InfoRegular } from '@fluentui/react-icons';
import { TipOnDemand } from '../controls/Tooltips';

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'baseline', gap: '12px', minHeight: '22px' },
  label: { flexShrink: 0, fontSize: '12px', lineHeight: '18px', color: 'var(--colorNeutralForeground3)' },
  value: {
    flex: 1,
    minWidth: 0,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    textAlign: 'right',
    fontSize: '13px',
    lineHeight: '18px',
    fontVariantNumeric: 'tabular-nums',
  },
  note: {
    display: 'flex',
    gap: '6px',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground2)',
  },
  noteIcon: { flexShrink: 0, fontSize: '16px' },
});

interface PropertyRowProps {
  label: string;
  value: string;
  /**
   * The tip; without it, or when it is empty, the tip repeats the value, which may be cut on the
   * line.
   */
  title?: string;
  /**
   * Left out, no inline colour is set and the value keeps the inherited one.
   */
  valueColor?: string;
}

/** A property's name and value on one line. */
export function PropertyRow({ label, value, title, valueColor }: PropertyRowProps) {
  const styles = useStyles();
  return (
    <TipOnDemand content={title || value} positioning="before">
      <div className={styles.row}>
        <span className={styles.label}>{label}</span>
        <span className={styles.value} style={{ color: valueColor }}>
          {value}
        </span>
      </div>
    </TipOnDemand>
  );
}

/** Says where a generated network comes from. */
export function DerivedNote({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <div className={styles.note}>
      <InfoRegular className={styles.noteIcon} aria-hidden />
      <span>{text}</span>
    </div>
  );
}

/** Whether a value can't be a probability. */
export function isOutsideProbabilityRange(value: number): boolean {
  // Negating the test makes NaN count as outside, since it fails both comparisons; value < 0 ||
  // value > 1 would let it through. The ends 0 and 1 are inside, and 1.0000001 is not.
  return !(value >= 0 && value <= 1);
}
