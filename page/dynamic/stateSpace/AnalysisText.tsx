/*
 * Gives the parts of an analysis page one look: a titled section, and smaller, paler text for
 * explanations inside it. Both hold no state and only wrap the children they get.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  apart: { marginTop: '18px', paddingTop: '18px', borderTop: '1px solid var(--colorNeutralStroke2)' },
  title: {
    margin: '0 0 8px',
    fontSize: '15px',
    lineHeight: '20px',
    fontWeight: 700,
    color: 'var(--colorNeutralForeground1)',
  },
  note: { fontSize: '13px', lineHeight: 1.5, color: 'var(--colorNeutralForeground2)' },
});

interface TitledSectionProps {
  title: string;
  /** Nothing stands above it that it must be kept apart from. */
  first?: boolean;
  children: ReactNode;
}

/**
 * The title serves as the visible heading and as the section's accessible name. Without `first`
 * the section gets a rule above it, with 18px on either side.
 */
export function TitledSection({ title, first, children }: TitledSectionProps) {
  const styles = useStyles();
  return (
    <section className={mergeClasses(!first && styles.apart)} aria-label={title}>
      <h3 className={styles.title}>{title}</h3>
      {children}
    </section>
  );
}

export function NoteText({ children }: { children: ReactNode }) {
  return <div className={useStyles().note}>{children}</div>;
}
