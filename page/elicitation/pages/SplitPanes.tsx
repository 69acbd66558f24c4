import { makeStyles } from '@fluentui/react-components';
import { type ReactNode, useRef, useState } from 'react';
import { PaneHandle } from '../../kit/controls/PaneHandle';

const useStyles = makeStyles({
  row: { display: 'flex', width: '100%', height: '100%', minHeight: 0, overflow: 'hidden' },
  pane: { minWidth: 0, overflow: 'auto' },
  rest: { flex: 1 },
});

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
  const widthAt = (x: number) => {
    const place = row.current!.getBoundingClientRect();
    return ((x - place.left) / place.width) * 100;
  };
  return (
    <div ref={row} className={styles.row}>
      <div className={styles.pane} style={{ width: `${width}%` }}>
        {first}
      </div>
      <PaneHandle label={handleLabel} tip={handleLabel} width={width} widthAt={widthAt} pull={resize} />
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
