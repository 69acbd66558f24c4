// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out what is not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { KeyboardEvent, ReactNode } from 'react';
import type { GridWindow } from '../../kit/blocks/gridWindow';

const HAIRLINE = '1px solid var(--colorNeutralStroke3)';
const STRONG_LINE = '1px solid var(--colorNeutralStroke1)';

/**
 * The layers matter: the head lies above the first column, and that above the cells, so what
 * scrolls passes beneath both. Their solid backgrounds hide it.
 */
export const useGridStyles = makeStyles({
  frame: {
    position: 'relative',
    flex: 1,
    minHeight: 0,
    overflow: 'auto',
    fontSize: '12px',
    lineHeight: '16px',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  head: { position: 'sticky', top: 0, zIndex: 3, background: 'var(--colorNeutralBackground2)' },
  headCell: {
    position: 'absolute',
    top: 0,
    boxSizing: 'border-box',
    color: 'var(--colorNeutralForeground2)',
    borderBottom: STRONG_LINE,
    borderRight: HAIRLINE,
  },
  side: {
    position: 'sticky',
    left: 0,
    zIndex: 2,
    height: '100%',
    boxSizing: 'border-box',
    background: 'var(--colorNeutralBackground2)',
    borderRight: STRONG_LINE,
    borderBottom: HAIRLINE,
  },
  corner: {
    display: 'flex',
    alignItems: 'center',
    padding: '0 8px',
    borderBottom: STRONG_LINE,
    color: 'var(--colorNeutralForeground2)',
  },
  line: { position: 'absolute', left: 0, width: '100%' },
  across: {
    position: 'sticky',
    left: 0,
    width: 'max-content',
    maxWidth: '100%',
    height: '100%',
  },
  band: { borderBottom: HAIRLINE, background: 'var(--colorNeutralBackground2)' },
});

interface GridFrameProps {
  /** Keys that belong to no field. */
  onKeyDown(event: KeyboardEvent<HTMLElement>, reveal: (row: number, shownCase: number) => void): void;
  /**
   * Says which lines are in view and where each line and column starts, and takes the scrolling.
   */
  view: GridWindow;
  /** Of the column at the left. */
  width: number;
  headHeight: number;
  corner: ReactNode;
  head: ReactNode;
  /**
   * Should stay with a line's content, because React uses it to tell which lines remain while
   * others come and go on scrolling.
   */
  lineKey(line: number): string;
  /**
   * Called just for the lines in view, not for the whole grid.
   */
  drawLine(line: number): ReactNode;
  /** Where a cell stands: its row and its case. */
  lineOfRow(row: number, shownCase: number): number;
  /**
   * Takes the case first and the row second, the other way round than lineOfRow. Both are numbers,
   * so the compiler won't notice a swap.
   */
  columnOfCase(shownCase: number, row: number): number;
}

/** The part of a grid that scrolls, with its head and its first column always in view. */
export function GridFrame(props: GridFrameProps) {
  const { view, width, headHeight, corner, head, drawLine } = props;
  const styles = useGridStyles();
  // Each list has one entry more than there are lines or columns, and the last is the end of them
  // all. Heights of 20 and 34 give 0, 20, 54: the second line starts at 20, is 54 − 20 = 34 high,
  // and the body is 54 high.
  const { lineStarts, columnStarts } = view;
  const total = width + columnStarts[columnStarts.length - 1];
  // Turns a row and a shown case, by which selection and keys count, into the line and column that
  // the window counts by.
  const place = (row: number, shownCase: number) =>
    [props.lineOfRow(row, shownCase), props.columnOfCase(shownCase, row)] as const;
  return (
    <div
      ref={view.frame}
      role="grid"
      aria-label="Cases"
      aria-multiselectable
      tabIndex={0}
      data-tabster={OWN_TAB_KEY}
      className={styles.frame}
      onScroll={view.update}
      onKeyDown={(event) =>
        props.onKeyDown(event, (row, shownCase) => {
          const [line, column] = place(row, shownCase);
          // A negative line means that the row has no place in the grid, so there is nothing to
          // scroll to.
          if (line >= 0) view.reveal(line, column);
        })
      }
      onFocus={({ target }) => {
        // A cell marked "3,1" gives row 3 and case 1. Outside of cells the empty text gives a
        // single 0 and no second number, which is why the case is tested below and not the row.
        const [row, shownCase] = (target.closest<HTMLElement>('[data-cell]')?.dataset.cell ?? '')
          .split(',')
          .map(Number);
        if (shownCase !== undefined) view.hold(...place(row, shownCase));
      }}
    >
      <div role="row" className={styles.head} style={{ width: total, height: headHeight }}>
        <div className={mergeClasses(styles.side, styles.corner)} style={{ width }}>
          {corner}
        </div>
        {head}
      </div>
      <div style={{ position: 'relative', width: total, height: lineStarts[lineStarts.length - 1] }}>
        {view.lines.map((line) => (
          <div
            key={props.lineKey(line)}
            role="row"
            className={styles.line}
            style={{ top: lineStarts[line], height: lineStarts[line + 1] - lineStarts[line] }}
          >
            {drawLine(line)}
          </div>
        ))}
      </div>
    </div>
  );
}

/** Else the control kit takes the key from the fields in the grid. */
const OWN_TAB_KEY = JSON.stringify({ focusable: { ignoreKeydown: { Tab: true } } });
