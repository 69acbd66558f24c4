import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: '12px',
    minWidth: 0,
    fontSize: '12px',
    lineHeight: '16px',
  },
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    gap: '10px 14px',
    paddingBottom: '12px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
    '& > :last-child': { marginLeft: 'auto' },
  },
  chooser: { display: 'flex', flexDirection: 'column', gap: '4px', minWidth: 0 },
  label: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground2)' },
  controls: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: '8px',
    minHeight: '24px',
    // Its box stands under the name of the chooser.
    '& > .fui-Checkbox': { marginLeft: '-8px' },
    // They are higher than the other controls of the row.
    '& .fui-Switch, & .fui-RadioGroup': { marginTop: '-6px', marginBottom: '-6px' },
    '& .fui-Switch__label, & .fui-Radio__label': { fontSize: '12px', lineHeight: '16px' },
  },
});

/** Everything on an analysis's page, from top to bottom. */
export function PageColumn({ children }: { children: ReactNode }) {
  return <div className={useStyles().page}>{children}</div>;
}

/** What an analysis reads, in one row; the run bar stands at its right end. */
export function ChooserRow({ children }: { children: ReactNode }) {
  return <div className={useStyles().row}>{children}</div>;
}

/** One or more controls under their name. */
export function Chooser({ label, children }: { label: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label={label} className={styles.chooser}>
      <span aria-hidden className={styles.label}>
        {label}
      </span>
      <div className={styles.controls}>{children}</div>
    </div>
  );
}

const useLineStyles = makeStyles({
  // Below the choosers, however long it is: so the run bar keeps its place.
  line: {
    order: 1,
    flex: '1 1 100%',
    minWidth: 0,
    color: 'var(--colorNeutralForeground3)',
    '::first-letter': { textTransform: 'uppercase' },
  },
  warn: { color: 'var(--colorStatusWarningForeground1)' },
});

/** Says under the choosers how it stands with the result. */
export function StatusLine({ tone, children }: { tone: 'warn' | 'neutral'; children: ReactNode }) {
  const styles = useLineStyles();
  return <span className={mergeClasses(styles.line, tone === 'warn' && styles.warn)}>{children}</span>;
}
