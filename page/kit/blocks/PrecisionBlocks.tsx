/*
 * Lays out titles and their content: a title line with an optional pill at its right end, and a
 * block under a small caption. The pieces share one set of styles, keep no state and draw what
 * they are handed.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';

/** The tip of every button that takes an offered route. */
export const TAKE_FOR_EVERY_CASE_TIP =
  'A calculation covers every case of the model, so this takes it for every case.';

/**
 * The pill sets weight, letter spacing and case itself, as it would otherwise inherit them from a
 * heading around it.
 */
const useStyles = makeStyles({
  pill: {
    flexShrink: 0,
    padding: '0 8px',
    borderRadius: '9px',
    background: 'var(--colorNeutralBackground4)',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '18px',
    fontWeight: 400,
    letterSpacing: 'normal',
    textTransform: 'none',
    whiteSpace: 'nowrap',
  },
  head: { display: 'flex', alignItems: 'center', gap: '8px' },
  title: { flex: 1, minWidth: 0 },
  block: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  caption: {
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
});

/** What a figure covers: "Per case". */
function ScopePill({ scope }: { scope: ReactNode }) {
  return <span className={useStyles().pill}>{scope}</span>;
}

/**
 * The title takes the free width and may shrink, while the pill keeps its size, so a long title
 * gives way first.
 */
export function TitleWithScope({ title, scope }: { title: ReactNode; scope?: ReactNode }) {
  const styles = useStyles();
  return (
    <span className={styles.head}>
      <span className={styles.title}>{title}</span>
      {scope && <ScopePill scope={scope} />}
    </span>
  );
}

/** Content under a small heading in capitals, as in lists and forms. */
export function TitledBlock({ title, children }: { title: ReactNode; children: ReactNode }) {
  // The capitals come from the style alone; the title stays in the page as it was passed.
  const styles = useStyles();
  return (
    <div className={styles.block}>
      <div className={styles.caption}>{title}</div>
      {children}
    </div>
  );
}
