// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out the columns that are not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus, and names its active cell
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { sumsToOne } from '../../../common/document/columnSums';
import { textWidthAt } from '../../kit/charts/textMeasure';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import type { TableHeaderCell, TableHeaderLayout } from '../../model/tables/tableShapes';
import type { GridSelectionHandle } from './useGridSelection';

/**
 * In pixels. Cell positions, the scrolling in reveal and the sticky label's style all count on
 * this one value.
 */
const LABEL_WIDTH = 140;
/** At least, and at most where the names of states need it and there is room. */
const COLUMN_WIDTH = 66;
/**
 * A name that needs more is cut with an ellipsis, and its tooltip has it whole.
 */
const WIDEST_COLUMN = 150;
/** A table of more columns has no room to spare. */
const MOST_WIDE_COLUMNS = 20;
/** So many columns are added to those in view at a time, so that most steps of scrolling draw nothing. */
const DRAWN_AHEAD = 8;

/**
 * The drawn columns run from first up to, but not including, end. The component that draws the
 * table must put its scrolling element in frame, or nothing is measured.
 */
interface ColumnsInView {
  frame: RefObject<HTMLDivElement | null>;
  first: number;
  /** One past the last. */
  end: number;
  /** Of each column. */
  width: number;
  /**
   * To be called on scrolling; changes of size are observed by the hook itself.
   */
  update(): void;
  /** Scrolls until the cell is seen. */
  reveal(row: number, column: number): void;
}

/** Which columns are drawn: a table may have many thousands. */
export function useColumnsInView(layout: TableHeaderLayout): ColumnsInView {
  const { columns } = layout;
  const frame = useRef<HTMLDivElement>(null);
  // Counted in groups of DRAWN_AHEAD columns. Until the first measurement this stands for columns
  // 0 to 23.
  const [steps, setSteps] = useState({ from: 0, to: 3 });
  // Zero until measured, which makes the share per column negative, so the width starts at
  // COLUMN_WIDTH.
  const [room, setRoom] = useState(0);
  const needed = useMemo(() => neededWidth(layout), [layout]);
  // Four columns that need 110 px get 110 in a room of 900, where each could have 190. In a room
  // of 500 they get floor(360 / 4) = 90. Twelve columns there would have 30 each, so they keep 66
  // and the frame scrolls.
  const width = Math.max(COLUMN_WIDTH, Math.min(needed, Math.floor((room - LABEL_WIDTH) / columns)));
  const update = useCallback(() => {
    if (!frame.current) return;
    const { scrollLeft, clientWidth, parentElement } = frame.current;
    // At a width of 66, scrolled by 2000 in a frame of 800, this gives groups 2 to 7, which is
    // columns 16 to 55. Those in sight are about 30 to 42, so there is at least a whole group to
    // spare on either side, except at the table's start.
    const from = Math.max(0, Math.floor(scrollLeft / width / DRAWN_AHEAD) - 1);
    const to = Math.ceil((scrollLeft + clientWidth) / width / DRAWN_AHEAD) + 1;
    // Returning the old object tells React that nothing changed, which is the outcome of most
    // scroll events.
    setSteps((steps) => (steps.from === from && steps.to === to ? steps : { from, to }));
    // Taken from the parent, because the frame shrinks to fit its content and its own width would
    // depend on the column width being worked out. The 2 is for the frame's left and right
    // borders.
    setRoom(parentElement!.clientWidth - 2);
  }, [width]);
  // Measures before the browser paints, so the first guess isn't seen. It runs again when the
  // column width changes, since the groups in view depend on that width.
  useLayoutEffect(() => {
    update();
    const observer = new ResizeObserver(update);
    // The parent's size sets the room, and the frame's own size sets how many columns are in
    // sight.
    for (const element of [frame.current, frame.current?.parentElement])
      if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [update]);
  const reveal = useCallback(
    (row: number, column: number) => {
      const element = frame.current;
      if (!element) return;
      // Measured from the first column, without the label's width: the sticky label covers just
      // that much of the frame, so the two cancel out. In a frame of 800 with columns of 66, 660
      // px are free, and column 20 ends at 1386, so the frame scrolls to 726.
      const left = column * width;
      const seen = element.clientWidth - LABEL_WIDTH;
      if (left < element.scrollLeft) element.scrollLeft = left;
      else if (left + width > element.scrollLeft + seen) element.scrollLeft = left + width - seen;
      // The frame scrolls only sideways, so rows are brought into sight by whatever scrolls around
      // it. The row's header is used because it is drawn for each row, while the cell itself may
      // not be drawn yet, and because it sticks to the left edge.
      element
        .querySelector(`[data-state-row="${row}"] > [role=rowheader]`)
        ?.scrollIntoView({ block: 'nearest' });
    },
    [width],
  );
  // Groups may reach past the last column: with 5 columns, an end of 24 becomes 5. Both ends are
  // limited, so after a change to a smaller table the range can be empty but not reach beyond it.
  return {
    frame,
    first: Math.min(steps.from * DRAWN_AHEAD, columns),
    end: Math.min(steps.to * DRAWN_AHEAD, columns),
    width,
    update,
    reveal,
  };
}

/** So that the states' names above the columns are read whole. */
function neededWidth({ columns, columnHeaders }: TableHeaderLayout) {
  // Also spares measuring the names of a wide table.
  if (columns > MOST_WIDE_COLUMNS) return COLUMN_WIDTH;
  // Leaves out the node's own header row, and in each parent's row the first cell, which holds the
  // parent's name.
  const heads = columnHeaders.slice(1).flatMap(([, ...states]) => states);
  // A head over several columns asks only its share of each: 100 px of text over 3 columns needs
  // 120 / 3 = 40, less than the minimum. The extra 20 covers the head's padding.
  const widths = heads.map(({ label, colSpan = 1 }) => (textWidthAt(label, HEAD_SIZE) + 20) / colSpan);
  return Math.min(WIDEST_COLUMN, Math.ceil(Math.max(COLUMN_WIDTH, ...widths)));
}

/** Of the heads' text, in pixels. */
const HEAD_SIZE = 12;

const STRONG = '1px solid var(--colorNeutralStroke1)';
const HAIRLINE = '1px solid var(--colorNeutralStroke3)';

/**
 * Rows are positioned and their cells are placed absolutely within them, so columns that aren't
 * drawn leave the others where they belong. This is why heights and the label's width are fixed.
 */
const useStyles = makeStyles({
  frame: {
    width: 'fit-content',
    maxWidth: '100%',
    boxSizing: 'border-box',
    overflowX: 'auto',
    overflowY: 'hidden',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    outline: 'none',
  },
  /** With a selection its line shows where the keys go. */
  focusable: { ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' } },
  row: { position: 'relative', height: '26px', '& > [role=gridcell]': { position: 'absolute', top: 0 } },
  header: {
    display: 'flex',
    alignItems: 'center',
    boxSizing: 'border-box',
    height: '26px',
    padding: '0 8px',
    borderBottom: HAIRLINE,
    background: 'var(--colorNeutralBackground2)',
    color: 'var(--colorNeutralForeground2)',
    cursor: 'pointer',
    userSelect: 'none',
  },
  label: {
    position: 'sticky',
    left: 0,
    zIndex: 1,
    width: `${LABEL_WIDTH}px`,
    borderRight: STRONG,
    color: 'var(--colorNeutralForeground1)',
  },
  name: {
    borderRight: 'none',
    borderBottom: 'none',
    width: 'auto',
    minWidth: 0,
    height: '25px',
    fontWeight: 600,
  },
  states: {
    position: 'absolute',
    top: 0,
    justifyContent: 'center',
    borderRight: HAIRLINE,
  },
  underline: { '& > *': { borderBottom: STRONG } },
  text: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  /** The name of a wide column stays in sight while a part of the column is. */
  following: { position: 'sticky', left: `${LABEL_WIDTH + 8}px`, right: '8px' },
  sums: { '& > *': { borderTop: STRONG, borderBottom: 'none' } },
  sum: {
    justifyContent: 'flex-end',
    cursor: 'default',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontWeight: 700,
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorStatusSuccessForeground1)',
  },
  wrong: { color: 'var(--colorStatusDangerForeground1)' },
  read: {
    boxSizing: 'border-box',
    height: '26px',
    padding: '4px 8px',
    overflow: 'hidden',
    borderRight: HAIRLINE,
    borderBottom: HAIRLINE,
    textAlign: 'right',
    fontFamily: 'var(--fontFamilyMonospace)',
  },
  stripe: { background: 'var(--zmStripe)' },
});

/**
 * Layout, sums and view must belong to the same table: the drawn columns come from the view and
 * index straight into the sums.
 */
interface ProbabilityGridProps {
  layout: TableHeaderLayout;
  /** Of each column. */
  sums: number[];
  /** Without it the table is only read. */
  grid?: GridSelectionHandle;
  view: ColumnsInView;
}

/** A node's states down the side, those of its parents above. */
export function ProbabilityGrid({ layout, sums, grid, view }: ProbabilityGridProps) {
  const styles = useStyles();
  const { columnHeaders, rowHeaders, columns } = layout;
  // The first header row holds the node's name, and each further one a parent's name followed by
  // its states. There must be at least one row.
  const [[{ label: name }], ...parentRows] = columnHeaders;
  const drawn = Array.from({ length: Math.max(0, view.end - view.first) }, (_, i) => view.first + i);
  // Undefined when the table is only read; spreading it then adds nothing, and the heads can't be
  // clicked.
  const corner = grid && { tip: 'Click to select the whole table', onClick: grid.selectAll };
  // One element takes the keys and does the scrolling, so its ref is given to both the selection
  // and the view. What follows containerProps overrides it, so a scroll handler there would be
  // lost. The inner element has the width of all columns, which keeps the scrollbar true though
  // few are drawn, and aria-colcount states the full number, with one for the labels.
  return (
    <div
      tabIndex={0}
      {...grid?.containerProps}
      ref={(element) => {
        if (grid) grid.gridRef.current = element;
        view.frame.current = element;
      }}
      role="grid"
      aria-readonly={!grid}
      aria-label={`Probabilities of ${name}`}
      aria-colcount={columns + 1}
      aria-multiselectable={!!grid}
      className={mergeClasses(styles.frame, !grid?.selection && styles.focusable)}
      onScroll={view.update}
    >
      <div style={{ width: LABEL_WIDTH + columns * view.width }}>
        <div role="row" className={mergeClasses(styles.row, !parentRows.length && styles.underline)}>
          <div className={styles.header} style={{ padding: 0 }}>
            <Header {...corner} className={mergeClasses(styles.label, styles.name)}>
              {name}
            </Header>
          </div>
        </div>
        {parentRows.map(([parent, ...states], i) => (
          <div
            key={i}
            role="row"
            className={mergeClasses(styles.row, i === parentRows.length - 1 && styles.underline)}
          >
            <Header {...corner} className={styles.label}>
              {parent.label}
            </Header>
            {statesInView(states, view).map(({ label, from, span }) => (
              <Header
                key={from}
                tip={grid ? `${label} — click to select this column` : label}
                onClick={grid && (() => grid.selectColumns(from, from + span - 1))}
                className={styles.states}
                style={{ left: LABEL_WIDTH + from * view.width, width: span * view.width }}
                follows={span > 1}
              >
                {label}
              </Header>
            ))}
          </div>
        ))}
        {rowHeaders.map((label, row) => (
          <div key={row} role="row" data-state-row={row} className={styles.row}>
            <Header
              role="rowheader"
              tip={grid ? `${label} — click to select this row` : label}
              onClick={grid && (() => grid.selectRow(row))}
              className={styles.label}
            >
              {label}
            </Header>
            {drawn.map((column) =>
              grid ? (
                grid.cell(row, column, cellPlace(column, view.width))
              ) : (
                <div
                  key={column}
                  role="gridcell"
                  className={mergeClasses(styles.read, column % 2 === 1 && styles.stripe)}
                  style={cellPlace(column, view.width)}
                >
                  {shareText(layout.rows[row]?.[column])}
                </div>
              ),
            )}
          </div>
        ))}
        <div role="row" className={mergeClasses(styles.row, styles.sums)}>
          <div
            role="rowheader"
            className={mergeClasses(styles.header, styles.label)}
            style={{ cursor: 'default' }}
          >
            Σ
          </div>
          {drawn.map((column) => (
            <div
              key={column}
              role="gridcell"
              className={mergeClasses(styles.header, styles.sum, !sumsToOne(sums[column]) && styles.wrong)}
              style={cellPlace(column, view.width)}
            >
              {sums[column].toFixed(3)}
            </div>
          ))}
        </div>
      </div>
    </div>
  );
}

function shareText(value: number | undefined) {
  // A missing or non-finite value is left blank rather than shown as 0; 0.25 becomes "0.2500".
  return Number.isFinite(value) ? value!.toFixed(4) : '';
}

/**
 * One sum per column, 0 where there are no rows. Rounding stays in: 0.7 + 0.2 + 0.1 gives
 * 0.9999999999999999, so compare through sumsToOne and not with ===.
 */
export function columnSums({ rows, columns }: TableHeaderLayout): number[] {
  const sums = new Array<number>(columns).fill(0);
  for (const row of rows) for (let column = 0; column < columns; column++) sums[column] += row[column] ?? 0;
  return sums;
}

/**
 * Shared by all grids on the page, so a stored style must not be changed. Column 3 at a width of
 * 66 is kept as left 338.
 */
const places = new Map<string, CSSProperties>();

/** The same object each time, so that a cell is not drawn anew for it. */
function cellPlace(column: number, width: number): CSSProperties {
  const key = `${column} ${width}`;
  const place = places.get(key) ?? { left: LABEL_WIDTH + column * width, width };
  places.set(key, place);
  return place;
}

/**
 * Takes the span of the first state for the whole row, so all heads in a row must be equally wide.
 * With a span of 3 and columns 8 to 15 in view, it returns the heads that start at 6, 9, 12 and
 * 15; the first begins outside the view but reaches into it.
 */
function statesInView(states: TableHeaderCell[], { first, end }: ColumnsInView) {
  const span = states[0]?.colSpan ?? 1;
  const position = Math.floor(first / span);
  return states
    .slice(position, Math.ceil(end / span))
    .map(({ label }, i) => ({ label, from: (position + i) * span, span }));
}

interface HeaderProps {
  tip?: string;
  onClick?(): void;
  className: string;
  style?: CSSProperties;
  follows?: boolean;
  role?: 'columnheader' | 'rowheader';
  children: ReactNode;
}

/**
 * Preventing the default of mousedown keeps the focus where it is, so keys still reach the grid
 * after a click on a head; the click itself is still delivered. Without onClick the pointer is the
 * default one, unless the given style sets another.
 */
function Header({ tip, onClick, className, style, follows, role = 'columnheader', children }: HeaderProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={tip}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: arrows with Shift select the same by keyboard */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its role is a header's */}
      <div
        role={role}
        className={mergeClasses(styles.header, className)}
        style={onClick ? style : { cursor: 'default', ...style }}
        onMouseDown={(event) => event.preventDefault()}
        onClick={onClick}
      >
        <span className={mergeClasses(styles.text, follows && styles.following)}>{children}</span>
      </div>
    </DelayedTooltip>
  );
}
