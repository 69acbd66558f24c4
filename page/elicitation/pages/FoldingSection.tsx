/*
 * Draws a section that folds under its heading, and the list of buttons that leads to such
 * sections. Neither keeps any state: the parent holds what is open and does the scrolling. The
 * list turns from a column into a row by a container query, so this happens only inside an element
 * that is a query container.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';

/** Where the list of sections stands above them, it is a row. */
export const ABOVE_THE_SECTIONS = '@container (width < 676px)';

/**
 * The section's scroll margin leaves 8px above it when it is scrolled to the top of the view.
 */
const useStyles = makeStyles({
  section: {
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    minWidth: 0,
    scrollMarginTop: '8px',
  },
  head: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px', padding: '6px 10px' },
  title: { margin: 0, fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  body: { display: 'flex', flexDirection: 'column', gap: '10px', padding: '4px 10px 10px' },
  nav: {
    display: 'flex',
    flexDirection: 'column',
    gap: '2px',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    [ABOVE_THE_SECTIONS]: { flexDirection: 'row', flexWrap: 'wrap', padding: '4px' },
  },
  navTitle: { fontWeight: 600, marginBottom: '4px', [ABOVE_THE_SECTIONS]: { display: 'none' } },
  item: {
    display: 'flex',
    justifyContent: 'space-between',
    gap: '8px',
    minHeight: '26px',
    alignItems: 'center',
    padding: '0 8px',
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  meta: { color: 'var(--colorNeutralForeground3)', textAlign: 'right' },
  alert: { color: 'var(--colorStatusDangerForeground1)', fontWeight: 600 },
});

interface FoldingSectionProps {
  /** The element's id, to scroll to. */
  anchor: string;
  /**
   * Serves three times: as the heading, as the section's accessible name and in the button's tip,
   * as in "Hide Record".
   */
  title: string;
  /**
   * Owned by the parent; the section only asks for a change through onToggle.
   */
  open: boolean;
  onToggle(): void;
  /** Beside the title. */
  extra?: string;
  children: ReactNode;
}

/**
 * Folding takes the children out of the tree and doesn't just hide them, so state kept inside them
 * is lost. The outer element with its id stays, and a jump can find a section that is still
 * folded.
 */
export function FoldingSection({ anchor, title, open, onToggle, extra, children }: FoldingSectionProps) {
  const styles = useStyles();
  return (
    <section id={anchor} aria-label={title} className={styles.section}>
      <div className={styles.head}>
        <IconButton
          icon={open ? <ChevronDownRegular /> : <ChevronRightRegular />}
          tip={`${open ? 'Hide' : 'Show'} ${title}`}
          aria-expanded={open}
          onClick={onToggle}
        />
        <h2 className={styles.title}>{title}</h2>
        {extra && <MutedText>{extra}</MutedText>}
      </div>
      {open && <div className={styles.body}>{children}</div>}
    </section>
  );
}

/**
 * Generic over the names, so that onJump hands back the parent's own union of names and not just
 * any string.
 */
export interface SectionNavItem<Name extends string> {
  /**
   * Also the React key, so it has to be unique within the list.
   */
  name: Name;
  title: string;
  /**
   * A short state such as "3 of 8". Without it the span beside the title stays, but is empty.
   */
  meta?: string;
  /** Something in the section needs attention. */
  alert?: boolean;
}

interface SectionNavProps<Name extends string> {
  items: SectionNavItem<Name>[];
  onJump(name: Name): void;
}

/**
 * The alert class is merged after the meta class, because for the same property the later one wins
 * in mergeClasses. It colours the meta text only, so an alert without meta text has nothing to
 * show.
 */
export function SectionNav<Name extends string>({ items, onJump }: SectionNavProps<Name>) {
  const styles = useStyles();
  return (
    <nav aria-label="Sections" className={styles.nav}>
      <span className={styles.navTitle}>Sections</span>
      {items.map(({ name, title, meta, alert }) => (
        <button key={name} type="button" className={styles.item} onClick={() => onJump(name)}>
          {title}
          <span className={mergeClasses(styles.meta, alert && styles.alert)}>{meta}</span>
        </button>
      ))}
    </nav>
  );
}
