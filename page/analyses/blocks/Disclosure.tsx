import { makeStyles } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';

const useStyles = makeStyles({
  part: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0 },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    alignSelf: 'flex-start',
    minHeight: '24px',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  aside: { color: 'var(--colorNeutralForeground3)' },
  chevron: { flexShrink: 0, fontSize: '14px' },
});

interface DisclosureProps {
  /** The line while the part is closed. */
  closed: ReactNode;
  /** The line while it is open, where that differs. */
  open?: ReactNode;
  /** Follows the closed line in a lighter colour. */
  aside?: ReactNode;
  startsOpen?: boolean;
  /** Held by the caller, who may close it too. */
  isOpen?: boolean;
  onToggle?(open: boolean): void;
  children: ReactNode;
}

/** A part of a page behind a line that opens it. */
export function Disclosure({
  closed,
  open = closed,
  aside,
  startsOpen = false,
  isOpen,
  onToggle,
  children,
}: DisclosureProps) {
  const styles = useStyles();
  const [ownOpen, setOwnOpen] = useState(startsOpen);
  const shown = isOpen ?? ownOpen;
  const Chevron = shown ? ChevronDownRegular : ChevronRightRegular;
  return (
    <div className={styles.part}>
      <button
        type="button"
        className={styles.head}
        aria-expanded={shown}
        onClick={() => (onToggle ?? setOwnOpen)(!shown)}
      >
        <Chevron className={styles.chevron} />
        <span>{shown ? open : closed}</span>
        {aside && !shown && <span className={styles.aside}>{aside}</span>}
      </button>
      {shown && children}
    </div>
  );
}
