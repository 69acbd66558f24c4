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
  const [open, setOpen] = useState(false);
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  return (
    <div className={styles.part}>
      <button type="button" className={styles.head} aria-expanded={open} onClick={() => setOpen(!open)}>
        <Chevron fontSize={14} className={styles.chevron} />
        <span>{title}</span>
      </button>
      {open && children}
    </div>
  );
}
