/*
 * Folds a part of a report behind a clickable heading line. FoldedPart owns the open state and
 * hands it down to FoldedHead, which keeps none of its own and only reports a click through
 * onToggle. Another owner can therefore draw the head alone and place the content where it likes.
 */
import { makeStyles } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import { textButton } from './textButton';

const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  head: {
    ...textButton,
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    alignSelf: 'flex-start',
    minHeight: '24px',
    textAlign: 'left',
  },
  chevron: { flexShrink: 0 },
});

/** A part of a report that opens on demand. */
export function FoldedPart({ title, children }: { title: ReactNode; children: ReactNode }) {
  const styles = useStyles();
  // Starts closed. The children are mounted only while this is true, so folding the part drops
  // whatever state they held.
  const [open, setOpen] = useState(false);
  return (
    <div className={styles.part}>
      <FoldedHead title={title} open={open} onToggle={() => setOpen(!open)} />
      {open && children}
    </div>
  );
}

interface FoldedHeadProps {
  title: ReactNode;
  open: boolean;
  onToggle(): void;
}

/** The line by itself, for a part that opens elsewhere. */
export function FoldedHead({ title, open, onToggle }: FoldedHeadProps) {
  const styles = useStyles();
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  return (
    <button type="button" className={styles.head} aria-expanded={open} onClick={onToggle}>
      <Chevron fontSize={14} className={styles.chevron} />
      <span>{title}</span>
    </button>
  );
}
