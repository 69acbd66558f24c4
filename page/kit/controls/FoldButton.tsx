import { makeStyles } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import type { ReactNode, Ref } from 'react';

const useStyles = makeStyles({
  button: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '6px',
    minWidth: 0,
    // High enough to be pressed, and no further from its neighbours.
    minHeight: '24px',
    margin: '-3px 0',
    padding: 0,
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  chevron: { flexShrink: 0 },
});

interface FoldButtonProps {
  open: boolean;
  /** Not needed where all that is around the button takes the press. */
  onToggle?(): void;
  children: ReactNode;
  /** A tip around the button finds it by this. */
  ref?: Ref<HTMLButtonElement>;
}

/** A text that opens and closes what belongs to it. */
export function FoldButton({ open, onToggle, children, ...tip }: FoldButtonProps) {
  const styles = useStyles();
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  return (
    <button {...tip} type="button" className={styles.button} aria-expanded={open} onClick={onToggle}>
      <Chevron className={styles.chevron} />
      {children}
    </button>
  );
}
