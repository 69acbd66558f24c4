/*
 * Lays out one titled block of a result: a heading line with an optional copy button and controls,
 * then an optional note, then the content. It holds no state; each optional part is rendered only
 * when its prop is given.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { CopyTsvButton } from '../controls/CopyTsvButton';
import { FoldedNote } from './FoldedNote';

/**
 * The automatic left margin pushes the controls to the right end, also when they wrap onto a line
 * of their own. The zero minimum width lets the section shrink below its content's width inside a
 * flex parent.
 */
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
});

interface AnalysisSectionProps {
  title: string;
  /**
   * A plain string is folded to its first lines with a button for the rest; any other node is
   * shown whole.
   */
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
        <div className={styles.note}>{typeof note === 'string' ? <FoldedNote>{note}</FoldedNote> : note}</div>
      )}
      {children}
    </section>
  );
}
