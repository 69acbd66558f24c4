import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from 'react';
import { pulledWidth, type SidePane, usePaneLayout, widthsOf } from './paneLayout';

const useStyles = makeStyles({
  row: { display: 'flex', flex: 1, minWidth: 0, minHeight: 0, overflow: 'hidden' },
  pane: { display: 'flex', flexDirection: 'column', minWidth: 0, minHeight: 0, overflow: 'hidden' },
  // Where the side panes are too wide together, they give way.
  centre: { flex: 1, minWidth: '15%' },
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

/** How far an arrow key moves a handle, in percent of the row. */
const KEY_STEP = 2;

export interface SidePaneContent {
  side: SidePane;
  name: string;
  children: ReactNode;
}

interface PaneRowProps {
  layoutKey: string;
  /** From the outside to the centre they stand in this order: the left one before it, the others after it. */
  sides: SidePaneContent[];
  children: ReactNode;
}

/** The panes side by side. The user pulls at the lines between them; pulled shut, a side pane closes. */
export function PaneRow({ layoutKey, sides, children }: PaneRowProps) {
  const styles = useStyles();
  const row = useRef<HTMLDivElement>(null);
  const open = usePaneLayout((layout) => layout.open);
  const widths = usePaneLayout((layout) => widthsOf(layout, layoutKey));
  const isOpen = (side: SidePane) => side === 'about' || open[side];
  const shown = sides.filter(({ side }) => isOpen(side));

  const pull = (side: SidePane, wanted: number) => {
    const others = shown.reduce((sum, each) => sum + (each.side === side ? 0 : widths[each.side]), 0);
    const width = pulledWidth(side, wanted, others);
    const { setOpen, setWidths } = usePaneLayout.getState();
    if (side !== 'about') setOpen(side, width !== null);
    if (width !== null) setWidths(layoutKey, { ...widths, [side]: width });
  };
  const pane = ({ side, name, children: content }: SidePaneContent) => (
    <section
      key={side}
      aria-label={name}
      className={styles.pane}
      style={isOpen(side) ? { width: `${widths[side]}%` } : { display: 'none' }}
    >
      {content}
    </section>
  );
  const handle = ({ side, name }: SidePaneContent) => (
    <PaneHandle
      key={`${side} handle`}
      label={`Width of ${name}`}
      isOpen={isOpen(side)}
      width={widths[side]}
      pull={(wanted) => pull(side, wanted)}
      widthAt={(x) => {
        const { left, right, width } = row.current!.getBoundingClientRect();
        // A docked pane further out keeps its width.
        const outside = side === 'about' && isOpen('right') ? widths.right : 0;
        return ((side === 'left' ? x - left : right - x) / width) * 100 - outside;
      }}
      grows={side === 'left' ? 1 : -1}
    />
  );
  const [before, after] = [
    sides.filter(({ side }) => side === 'left'),
    sides.filter(({ side }) => side !== 'left'),
  ];
  return (
    <div ref={row} className={styles.row}>
      {before.flatMap((each) => [pane(each), handle(each)])}
      <div className={mergeClasses(styles.pane, styles.centre)}>{children}</div>
      {after.flatMap((each) => [handle(each), pane(each)])}
    </div>
  );
}

interface PaneHandleProps {
  label: string;
  isOpen: boolean;
  width: number;
  /** 1 when the pane grows as the handle moves to the right. */
  grows: 1 | -1;
  widthAt(x: number): number;
  pull(width: number): void;
}

function PaneHandle({ label, isOpen, width, grows, widthAt, pull }: PaneHandleProps) {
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
