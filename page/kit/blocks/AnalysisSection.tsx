import { makeStyles } from '@fluentui/react-components';
import { type ReactNode, useState } from 'react';
import { CopyTsvButton } from '../controls/CopyTsvButton';

const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '6px', marginTop: '18px', minWidth: 0 },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 6px', minHeight: '24px' },
  actions: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 10px', marginLeft: 'auto' },
  title: { margin: 0, fontSize: '14px', lineHeight: '20px', fontWeight: 600 },
  note: {
    maxWidth: '100%',
    overflowWrap: 'anywhere',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
  },
  more: {
    padding: 0,
    border: 'none',
    background: 'none',
    color: 'var(--colorBrandForeground1)',
    font: 'inherit',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

interface AnalysisSectionProps {
  title: string;
  note?: ReactNode;
  /** The section's table as tab-separated text, and what the button calls it. */
  copy?: { what: string; tsv(): string | null | undefined };
  /** Controls at the right end of the title's line. */
  actions?: ReactNode;
  children?: ReactNode;
}

/** A titled part of a result. */
export function AnalysisSection({ title, note, copy, actions, children }: AnalysisSectionProps) {
  const styles = useStyles();
  return (
    <section className={styles.section}>
      <div className={styles.head}>
        <h3 className={styles.title}>{title}</h3>
        {copy && <CopyTsvButton {...copy} />}
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {note && (
        <div className={styles.note}>{typeof note === 'string' ? <LongNote text={note} /> : note}</div>
      )}
      {children}
    </section>
  );
}

/** About two lines of a page. */
const SHORT_NOTE = 250;

/** A note that would fill more than two lines shows its first sentence until the reader wants the rest. */
function LongNote({ text }: { text: string }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const [first] = text.split(/(?<=\.)\s(?=[A-Z])/);
  if (open || text.length <= SHORT_NOTE || first === text) return text;
  return (
    <>
      {first}{' '}
      <button type="button" className={styles.more} onClick={() => setOpen(true)}>
        More
      </button>
    </>
  );
}
