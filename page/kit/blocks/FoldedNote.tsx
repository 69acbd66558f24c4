import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { textButton } from './textButton';

const useStyles = makeStyles({
  // Gives the text a height that its own parts can be measured by.
  frame: { display: 'flex' },
  folded: {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    overflow: 'hidden',
    // Pushes the button down to the last line.
    '::before': { content: '""', float: 'right', height: 'calc(100% - 1lh)' },
  },
  more: {
    ...textButton,
    float: 'right',
    clear: 'both',
    marginLeft: '6px',
  },
});

/** A note that shows its first lines until the reader wants the rest. */
export function FoldedNote({ lines = 2, children }: { lines?: number; children: ReactNode }) {
  const styles = useStyles();
  const text = useRef<HTMLSpanElement>(null);
  const [open, setOpen] = useState(false);
  const [isCut, setCut] = useState(false);
  const measure = useCallback(() => {
    const element = text.current;
    // Half a line is no line.
    if (element && !open) setCut(element.scrollHeight > element.clientHeight + 4);
  }, [open]);
  // Another text may take as many lines.
  useEffect(measure);
  useEffect(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(text.current!);
    return () => observer.disconnect();
  }, [measure]);
  const button = isCut && (
    <button type="button" className={styles.more} aria-expanded={open} onClick={() => setOpen(!open)}>
      {open ? 'Less' : 'More'}
    </button>
  );
  return (
    <span className={styles.frame}>
      <span
        ref={text}
        className={mergeClasses(!open && styles.folded)}
        style={open ? undefined : { WebkitLineClamp: lines }}
      >
        {!open && button}
        {children}
        {open && button}
      </span>
    </span>
  );
}
