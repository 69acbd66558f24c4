import { makeStyles } from '@fluentui/react-components';
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react';

const useStyles = makeStyles({
  row: { display: 'flex', width: '100%', height: '100%', minHeight: 0, overflow: 'hidden' },
  pane: { minWidth: 0, overflow: 'auto' },
  rest: { flex: 1 },
  // It lies over the hairline between the panes and takes no room.
  handle: {
    position: 'relative',
    zIndex: 1,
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
});

/** How far an arrow key moves the handle, in percent. */
const KEY_STEP = 2;

interface SplitPanesProps {
  /** The width is kept under this key. */
  storageKey: string;
  handleLabel: string;
  /** Of the first pane, in percent. */
  widths: { usual: number; least: number; most: number };
  first: ReactNode;
  children: ReactNode;
}

/** Two panes side by side that scroll on their own, with a handle between them. */
export function SplitPanes({ storageKey, handleLabel, widths, first, children }: SplitPanesProps) {
  const styles = useStyles();
  const row = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(() => storedWidth(storageKey, widths));
  const resize = (wanted: number) => {
    const next = Math.min(widths.most, Math.max(widths.least, wanted));
    setWidth(next);
    try {
      localStorage.setItem(storageKey, String(next));
    } catch {
      // The width then holds until the page closes.
    }
  };
  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button === 0) event.currentTarget.setPointerCapture(event.pointerId);
  };
  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const place = row.current!.getBoundingClientRect();
    resize(((event.clientX - place.left) / place.width) * 100);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    resize(width + direction * KEY_STEP);
  };
  return (
    <div ref={row} className={styles.row}>
      <div className={styles.pane} style={{ width: `${width}%` }}>
        {first}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved */}
      <div
        role="separator"
        tabIndex={0}
        title={handleLabel}
        aria-label={handleLabel}
        aria-orientation="vertical"
        aria-valuenow={Math.round(width)}
        className={styles.handle}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onKeyDown={onKeyDown}
      />
      <div className={`${styles.pane} ${styles.rest}`}>{children}</div>
    </div>
  );
}

function storedWidth(key: string, { usual, least, most }: SplitPanesProps['widths']) {
  try {
    const width = Number(localStorage.getItem(key) ?? usual);
    return width >= least && width <= most ? width : usual;
  } catch {
    return usual;
  }
}
