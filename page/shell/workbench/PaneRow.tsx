import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { type ReactNode, useRef } from 'react';
import { PaneHandle } from '../../kit/controls/PaneHandle';
import { pulledWidth, type SidePane, usePaneLayout, widthsOf } from './paneLayout';

const useStyles = makeStyles({
  row: { display: 'flex', flex: 1, minWidth: 0, minHeight: 0, overflow: 'hidden' },
  pane: { display: 'flex', flexDirection: 'column', minWidth: 0, minHeight: 0, overflow: 'hidden' },
  // Where the side panes are too wide together, they give way.
  centre: { flex: 1, minWidth: '15%' },
});

/** Beside the assistant in a narrow window their share would cut off what they hold. */
const LEGIBLE_WIDTHS: Record<SidePane, string> = {
  left: 'min(162px, 27%)',
  about: 'min(170px, 22%)',
  right: 'min(200px, 36%)',
};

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
      style={
        isOpen(side) ? { width: `${widths[side]}%`, minWidth: LEGIBLE_WIDTHS[side] } : { display: 'none' }
      }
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
        const outside = side === 'about' && shown.some((each) => each.side === 'right') ? widths.right : 0;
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
