/*
 * Lays out one part of an analysis result: a heading row, an optional muted note and the content
 * below. The copy button stands beside the title only when `copy` is given, and gets that object's
 * fields as its props.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';

/**
 * `minWidth: 0` lets the section shrink below the width of its content inside a flex parent, and
 * `overflowWrap` breaks long unspaced names in the note.
 */
const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '6px', marginTop: '18px', minWidth: 0 },
  head: { display: 'flex', alignItems: 'center', gap: '6px', minHeight: '24px' },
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
   * A falsy note, such as an empty text, leaves out its whole box, so no gap remains.
   */
  note?: ReactNode;
  /** The section's table as tab-separated text, and what the button calls it. */
  copy?: { what: string; tsv(): string | null | undefined };
  children: ReactNode;
}

/** A titled part of a result. */
export function AnalysisSection({ title, note, copy, children }: AnalysisSectionProps) {
  const styles = useStyles();
  return (
    <section className={styles.section}>
      <div className={styles.head}>
        <h3 className={styles.title}>{title}</h3>
        {copy && <CopyTsvButton {...copy} />}
      </div>
      {note && <div className={styles.note}>{note}</div>}
      {children}
    </section>
  );
}
