import { Input, makeStyles } from '@fluentui/react-components';
import { type ReactNode, useRef } from 'react';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { typedNumber } from '../../kit/text/typedNumber';
import { tellOfNoNumber } from '../../tables/tellOfNoNumber';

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
  // A range that is no state goes with its weight.
  const first = useRef<HTMLInputElement>(null);
  const list = useFocusOnwards(first);
  const sum = texts.reduce((total, text) => total + weightIn(text), 0);
  return (
    <div ref={list} className={styles.rows}>
      {rows.map(({ label, name, note }, i) => (
        <div key={i} className={styles.row}>
          <div className={styles.words}>
            <TruncationTooltip content={label}>
              <div className={styles.label}>{label}</div>
            </TruncationTooltip>
            {note && <div className={styles.note}>{note}</div>}
          </div>
          <Input
            ref={i ? undefined : first}
            size="small"
            inputMode="decimal"
            className={styles.field}
            aria-label={name}
            placeholder="0"
            value={texts[i] ?? ''}
            onChange={(_, { value }) => onType(i, value)}
            onBlur={() => onLeave(i)}
            onKeyDown={commitOnEnter}
          />
        </div>
      ))}
      <div className={styles.note}>
        Σ {sum.toFixed(3)} — {footer}
      </div>
    </div>
  );
}

/** An unreadable text counts 0 in the sum; none is stored. */
export function weightIn(text: string): number {
  return typedNumber(text) ?? 0;
}

/** Whether all texts are weights; says so of the first that is none. */
export function areWeights(texts: readonly string[]): boolean {
  const unread = texts.find((text) => text.trim() && typedNumber(text) === undefined);
  if (unread !== undefined) tellOfNoNumber(unread);
  return unread === undefined;
}
