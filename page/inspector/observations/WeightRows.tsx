import { Input, makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { TruncationTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  rows: { display: 'flex', flexDirection: 'column', gap: '4px' },
  row: { display: 'flex', alignItems: 'center', gap: '8px' },
  words: { flex: 1, minWidth: 0 },
  label: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  field: { width: '70px', flexShrink: 0, '& input': { minWidth: 0, textAlign: 'right' } },
});

interface WeightRowsProps {
  rows: { label: string; name: string; note?: ReactNode }[];
  texts: string[];
  onType(row: number, text: string): void;
  /** The user has left a row's field. */
  onLeave(row: number): void;
  /** What the sum stands for. */
  footer: string;
}

/** A relative weight for each of several states or ranges. */
export function WeightRows({ rows, texts, onType, onLeave, footer }: WeightRowsProps) {
  const styles = useStyles();
  const sum = texts.reduce((total, text) => total + weightIn(text), 0);
  return (
    <div className={styles.rows}>
      {rows.map(({ label, name, note }, i) => (
        <div key={i} className={styles.row}>
          <div className={styles.words}>
            <TruncationTooltip content={label}>
              <div className={styles.label}>{label}</div>
            </TruncationTooltip>
            {note && <div className={styles.note}>{note}</div>}
          </div>
          <Input
            size="small"
            inputMode="decimal"
            className={styles.field}
            aria-label={name}
            placeholder="0"
            value={texts[i] ?? ''}
            onChange={(_, { value }) => onType(i, value)}
            onBlur={() => onLeave(i)}
            onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
          />
        </div>
      ))}
      <div className={styles.note}>
        Σ {sum.toFixed(3)} — {footer}
      </div>
    </div>
  );
}

/** The number that the text begins with; an unreadable one counts 0. */
export function weightIn(text: string): number {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : 0;
}
