import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { KeyboardEvent, PointerEvent } from 'react';

const useStyles = makeStyles({
  // It lies over the hairline between the panes and takes no room.
  handle: {
    position: 'relative',
    zIndex: 5,
    flexShrink: 0,
    width: '6px',
    margin: '0 -3px',
    cursor: 'col-resize',
    touchAction: 'none',
    '::before': {
      content: '""',
      position: 'absolute',
      inset: '0 2px 0 3px',
      background: 'var(--colorNeutralStroke2)',
    },
    ':hover::before, :active::before, :focus-visible::before': {
      inset: '0 2px',
      background: 'var(--colorBrandStroke1)',
    },
    ':focus-visible': { outline: 'none' },
  },
  // At the edge of the row, where it can still be pulled.
  closed: { ':not(:hover, :active, :focus-visible)::before': { display: 'none' } },
  atStart: { margin: '0 -6px 0 0' },
  atEnd: { margin: '0 0 0 -6px' },
});

/** How far an arrow key moves the handle, in percent of the row. */
const KEY_STEP = 2;

interface PaneHandleProps {
  label: string;
  /** What pulling it does, for the pointer that rests on it. */
  tip?: string;
  /** A closed pane is pulled open from the edge of the row. */
  isOpen?: boolean;
  /** Of the pane, in percent of the row. */
  width: number;
  /** 1 when the pane grows as the handle moves to the right. */
  grows?: 1 | -1;
  /** The width that the pane has with the handle at this place of the view. */
  widthAt(x: number): number;
  pull(width: number): void;
}

/** The line between two panes, by which one is made wider, also with the arrow keys. */
export function PaneHandle({ label, tip, isOpen = true, width, grows = 1, widthAt, pull }: PaneHandleProps) {
  const styles = useStyles();
  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button === 0) event.currentTarget.setPointerCapture(event.pointerId);
  };
  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (event.currentTarget.hasPointerCapture(event.pointerId)) pull(widthAt(event.clientX));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = { ArrowRight: grows, ArrowLeft: -grows }[event.key];
    if (!direction) return;
    event.preventDefault();
    // A closed pane opens with one press.
    pull(isOpen ? width + direction * KEY_STEP : direction * width);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
    <div
      role="separator"
      tabIndex={0}
      title={tip}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={isOpen ? Math.round(width) : 0}
      className={mergeClasses(
        styles.handle,
        !isOpen && styles.closed,
        !isOpen && (grows === 1 ? styles.atStart : styles.atEnd),
      )}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onKeyDown={onKeyDown}
    />
  );
}
