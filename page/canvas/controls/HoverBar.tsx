import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, type SyntheticEvent, useEffect, useLayoutEffect, useRef } from 'react';

const useStyles = makeStyles({
  bar: {
    position: 'absolute',
    top: '-2px',
    zIndex: 3,
    display: 'flex',
    flexDirection: 'column',
    padding: '2px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
    cursor: 'default',
    // Carries the pointer over the gap to the card.
    '::before': { content: '""', position: 'absolute', top: 0, bottom: 0, width: '8px' },
  },
  right: { left: 'calc(100% + 6px)', '::before': { right: '100%' } },
  left: { right: 'calc(100% + 6px)', '::before': { left: '100%' } },
});

interface HoverBarProps {
  side: 'left' | 'right';
  /** The pointer is elsewhere. A card whose button went below the pointer is not told when it leaves. */
  onLeave?(): void;
  children: ReactNode;
}

const stop = (event: SyntheticEvent) => event.stopPropagation();

/** Buttons beside a card while the pointer is over it. What is pressed there does not concern the canvas. */
export function HoverBar({ side, onLeave, children }: HoverBarProps) {
  const styles = useStyles();
  const bar = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => raiseIntoView(bar.current!), []);
  useEffect(() => {
    if (!onLeave) return;
    const card = bar.current!.closest('.react-flow__node');
    const look = ({ target }: MouseEvent) => !card?.contains(target as Element) && onLeave();
    document.addEventListener('mouseover', look);
    return () => document.removeEventListener('mouseover', look);
  }, [onLeave]);
  return (
    // biome-ignore lint/a11y: it only keeps presses from the canvas
    <div
      ref={bar}
      className={mergeClasses('zm-hover-bar nodrag nopan nokey', styles.bar, styles[side])}
      onPointerDown={stop}
      onClick={stop}
      onDoubleClick={stop}
    >
      {children}
    </div>
  );
}

/** Beside a low card its last buttons would lie below the canvas. */
function raiseIntoView(bar: HTMLElement) {
  const canvas = bar.closest('.react-flow');
  if (!canvas) return;
  const { bottom, height } = bar.getBoundingClientRect();
  const hidden = bottom + 2 - canvas.getBoundingClientRect().bottom;
  if (hidden > 0) bar.style.top = `${-2 - (hidden * bar.offsetHeight) / height}px`;
}
