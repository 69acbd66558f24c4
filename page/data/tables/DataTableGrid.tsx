/*
 * Draws a data table as a grid of text inputs, of which only the rows and columns of the current
 * window exist, placed by offsets from fixed sizes. No input keeps text of its own: an edit goes
 * to the draft as a whole new table, which comes back as a prop and redraws the cells. Keyboard
 * moves pass through focusCell, which may aim at a cell not drawn yet; an effect after a later
 * render then finishes the move. The frame element belongs to the window object and is shared with
 * the second scroll bar above the grid, with the width check and with the line that tells the rows
 * in view.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { countOf, grouped } from '../../../common/text/countTexts';
import { useGridWindow } from '../../kit/blocks/gridWindow';
import { IconButton } from '../../kit/controls/IconButton';
import { cellTypeProblem, DATA_COLUMN_TYPE_OPTIONS } from '../../model/dataTables/columnTypes';
import { ColumnSummarySpark, ColumnTypePicker } from './ColumnHead';
import {
  withCell,
  withColumnName,
  withColumnType,
  withDecimalMark,
  withMovedLevel,
  withNewRow,
  withoutColumn,
  withoutRow,
} from './dataTableDraft';
import type { TableDraft } from './useTableDraft';

/**
 * The window, the offset of a row, its style and the row numbers below the grid all reckon with
 * this one height. A row that grew with its content would overlap the next: row 10 starts at 250px
 * whatever the rows before it hold.
 */
const ROW_HEIGHT = 25;
/**
 * The column heads are placed absolutely and so give the head no height of their own; what they
 * contain has to fit into this one.
 */
const HEAD_HEIGHT = 108;
/** Ordered levels take a line of their own. */
const LEVELS_HEIGHT = 24;
/**
 * This width is also where column 0 begins. The sticky numbers cover the same strip while the
 * cells scroll sideways beneath them.
 */
const NUMBER_WIDTH = 76;
const COLUMN_WIDTH = 136;

/**
 * The head lies above the row numbers (zIndex 2 over 1), as both stick while the cells move under
 * them. Cells and column heads have to stay border-box, or padding and borders would add to the
 * widths that the offsets count on.
 */
const useStyles = makeStyles({
  scroller: { overflowX: 'auto', overflowY: 'hidden', height: '10px' },
  frame: {
    position: 'relative',
    width: 'fit-content',
    maxWidth: '100%',
    maxHeight: '60vh',
    boxSizing: 'border-box',
    overflow: 'auto',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
  head: { position: 'sticky', top: 0, zIndex: 2, background: 'var(--colorNeutralBackground2)' },
  columnHead: {
    position: 'absolute',
    top: 0,
    width: `${COLUMN_WIDTH}px`,
    height: '100%',
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    gap: '3px',
    padding: '3px 4px',
    borderRight: '1px solid var(--colorNeutralStroke3)',
    borderBottom: '1px solid var(--colorNeutralStroke1)',
  },
  name: { display: 'flex', alignItems: 'center' },
  nameField: {
    flex: 1,
    minWidth: 0,
    height: '24px',
    boxSizing: 'border-box',
    padding: '0 4px',
    border: '1px solid transparent',
    borderRadius: '4px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    fontWeight: 600,
    ':hover:not(:read-only)': { border: '1px solid var(--colorNeutralStroke1)' },
    ':focus': { outline: 'none', border: '1px solid var(--colorBrandStroke1)' },
  },
  side: {
    position: 'sticky',
    left: 0,
    zIndex: 1,
    width: `${NUMBER_WIDTH}px`,
    height: '100%',
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: '2px',
    paddingRight: '8px',
    borderRight: '1px solid var(--colorNeutralStroke1)',
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    background: 'var(--colorNeutralBackground2)',
    color: 'var(--colorNeutralForeground3)',
    fontVariantNumeric: 'tabular-nums',
  },
  row: {
    position: 'absolute',
    left: 0,
    width: '100%',
    height: `${ROW_HEIGHT}px`,
    '& [data-delete]': { opacity: 0 },
    '&:hover [data-delete], & [data-delete]:focus-visible': { opacity: 1 },
  },
  delete: {
    marginRight: 'auto',
    width: '20px',
    height: '20px',
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '14px',
    lineHeight: '20px',
    cursor: 'pointer',
    ':hover': {
      background: 'var(--colorSubtleBackgroundHover)',
      color: 'var(--colorStatusDangerForeground1)',
    },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)' },
  },
  cell: {
    position: 'absolute',
    top: 0,
    width: `${COLUMN_WIDTH}px`,
    height: '100%',
    boxSizing: 'border-box',
    padding: '0 8px',
    border: 'none',
    borderRight: '1px solid var(--colorNeutralStroke3)',
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    borderRadius: 0,
    background: 'var(--colorNeutralBackground1)',
    color: 'inherit',
    font: 'inherit',
    fontVariantNumeric: 'tabular-nums',
    ':focus': { outline: '2px solid var(--colorBrandStroke1)', outlineOffset: '-2px' },
  },
  number: { textAlign: 'right' },
  blank: { background: 'var(--colorNeutralBackground3)' },
  wrong: { background: 'var(--colorStatusDangerBackground1)', color: 'var(--colorStatusDangerForeground1)' },
  muted: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
});

interface DataTableGridProps {
  /**
   * The table shown and the way to change it. The grid holds no copy, so undoing or discarding in
   * the draft shows here without further work.
   */
  draft: TableDraft;
  /** Answers whether it took the text, which the cell gets otherwise. */
  onPaste(row: number, column: number, text: string): boolean;
}

/** The cells of a data table, of which only those in view are drawn. */
export function DataTableGrid({ draft, onPaste }: DataTableGridProps) {
  const styles = useStyles();
  // Two ways lead back to the draft: typeInto for each keystroke in a name or cell, followed by
  // leaveField on blur, and change for steps that are complete at once, such as deleting a row.
  const { table, facts, change, type: typeInto, leaveField } = draft;
  const { columns, rows, link } = table;
  // A linked table can still be walked through and copied from, so its inputs are read-only rather
  // than disabled and keep taking the focus.
  const readOnly = !!link;
  // Keyed by the count alone: typing makes a new table with each letter, yet the window gets the
  // same array until a row is added or removed.
  const heights = useMemo(() => new Array<number>(rows.length).fill(ROW_HEIGHT), [rows.length]);
  const widths = useMemo(() => new Array<number>(columns.length).fill(COLUMN_WIDTH), [columns.length]);
  // One ranked column raises the head for all columns, from 108 to 132px, since they share one
  // head and the rows start below it.
  const headHeight = HEAD_HEIGHT + (facts.some(({ type }) => type === 'ranked') ? LEVELS_HEIGHT : 0);
  const view = useGridWindow({ lines: heights, head: headHeight, columns: widths, side: NUMBER_WIDTH });
  // The full width of the content, drawn or not: five columns make 76 + 5 × 136 = 756px. Head,
  // body and the upper scroll bar all take it, which keeps their scroll ranges equal.
  const width = NUMBER_WIDTH + columns.length * COLUMN_WIDTH;
  const scroller = useRef<HTMLDivElement>(null);
  const isWide = useIsWider(view.frame, width);
  // The "row,column" of a cell that should get the focus but is not in the page yet. A ref, as
  // setting it must not cause a render by itself.
  const wanted = useRef<string>(undefined);
  // The input on which a mouse press began while it did not have the focus; empty between clicks.
  const clicked = useRef<HTMLInputElement>(null);

  // Moves the focus to a cell, in view or not. A cell already drawn is focused and selected at
  // once. Otherwise its place is noted in wanted, and the effect below takes over when the cell
  // has appeared.
  const focusCell = (row: number, column: number) => {
    view.hold(row, column);
    const cell = view.frame.current?.querySelector<HTMLInputElement>(`[data-cell="${row},${column}"]`);
    wanted.current = cell ? undefined : `${row},${column}`;
    view.reveal(row, column);
    // Scrolling is left to view.reveal; the browser's own scrolling on focus would compete with
    // it.
    cell?.focus({ preventScroll: true });
    cell?.select();
  };
  // Without a dependency list this runs after every render of the grid, because the cell may
  // appear in any of them. The wish stays until its cell is found and is then cleared, so later
  // renders do not pull the focus back.
  useEffect(() => {
    // A cell that had to be drawn first.
    const cell =
      wanted.current &&
      view.frame.current?.querySelector<HTMLInputElement>(`[data-cell="${wanted.current}"]`);
    if (!cell) return;
    wanted.current = undefined;
    cell.focus();
    cell.select();
  });
  // Enter and the vertical arrows go from row to row in the same column. Left, right and other
  // keys fall through to the input, where they move the caret or type.
  const onKeyDown = (event: KeyboardEvent, row: number, column: number) => {
    // Who types row after row would otherwise land on the button that deletes the next one.
    if (event.key === 'Tab' && !event.shiftKey && column === columns.length - 1 && row + 1 < rows.length) {
      event.preventDefault();
      focusCell(row + 1, 0);
      return;
    }
    // A key that is not listed gives undefined and ends the handler in the next line. Shift+Enter
    // gives -1 and goes up like ArrowUp.
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: event.shiftKey ? -1 : 1 }[event.key];
    // While an input method composes a character, Enter and the arrows belong to its list of
    // candidates and must not leave the cell.
    if (!step || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const next = row + step;
    if (next < 0) return;
    // Below the last row Enter alone adds a row, and not in a linked table. With 3 rows, Enter in
    // row index 2 makes next 3: the row is added, focusCell finds no cell "3,…" yet and leaves the
    // focus to the effect.
    if (next >= rows.length) {
      if (event.key !== 'Enter' || readOnly) return;
      change(withNewRow(table));
    }
    focusCell(next, column);
  };

  return (
    <>
      <div
        ref={scroller}
        className={styles.scroller}
        style={{ display: isWide ? undefined : 'none' }}
        aria-hidden
        onScroll={({ currentTarget }) => {
          // The two scroll bars set each other. This does not go round in circles, as setting
          // scrollLeft to the value it already has fires no scroll event.
          if (view.frame.current) view.frame.current.scrollLeft = currentTarget.scrollLeft;
        }}
      >
        <div style={{ width, height: 1 }} />
      </div>
      <div
        ref={view.frame}
        className={styles.frame}
        onScroll={({ currentTarget }) => {
          if (scroller.current) scroller.current.scrollLeft = currentTarget.scrollLeft;
          // Scrolling moves the window as well; without this call the cells that come into view
          // would not be drawn.
          view.update();
        }}
      >
        <div className={styles.head} style={{ width, height: headHeight }}>
          <div className={styles.side} />
          {view.columns.map((column) => (
            <div
              key={column}
              className={styles.columnHead}
              style={{ left: NUMBER_WIDTH + column * COLUMN_WIDTH }}
            >
              <div className={styles.name}>
                <input
                  className={styles.nameField}
                  aria-label={`Column ${column + 1} name`}
                  readOnly={readOnly}
                  value={columns[column]}
                  onChange={(event) => typeInto(withColumnName(table, column, event.target.value), column)}
                  onBlur={leaveField}
                />
                {!readOnly && (
                  <IconButton
                    icon={<DismissRegular />}
                    name={`Delete column ${columns[column]}`}
                    tip="Delete this column."
                    onClick={() => change(withoutColumn(table, column))}
                  />
                )}
              </div>
              <ColumnTypePicker
                table={table}
                column={columns[column]}
                type={facts[column].type}
                levels={facts[column].levels}
                readOnly={readOnly}
                onType={(type) => change(withColumnType(table, columns[column], type), column)}
                onMoveLevel={(level, step) =>
                  change(withMovedLevel(table, columns[column], level, step), column)
                }
                onDecimalMark={(mark) => change(withDecimalMark(table, column, mark))}
              />
              {facts[column].summary ? (
                <ColumnSummarySpark summary={facts[column].summary!} />
              ) : (
                <span className={styles.muted}>summarising…</span>
              )}
            </div>
          ))}
        </div>
        <div style={{ position: 'relative', width, height: rows.length * ROW_HEIGHT }}>
          {view.lines.map((row) => (
            <div key={row} className={styles.row} style={{ top: row * ROW_HEIGHT }}>
              <div className={styles.side}>
                {!readOnly && (
                  <button
                    type="button"
                    data-delete=""
                    className={styles.delete}
                    title="Delete this row."
                    aria-label={`Delete row ${row + 1}`}
                    onClick={() => change(withoutRow(table, row))}
                  >
                    ×
                  </button>
                )}
                {row + 1}
              </div>
              {view.columns.map((column) => {
                // A row may be shorter than the list of columns; the absent cell shows as empty,
                // and the input stays controlled instead of getting undefined.
                const text = rows[row][column] ?? '';
                const { type } = facts[column];
                const problem = cellTypeProblem(type, text);
                // Of two classes that set the same property mergeClasses lets the later one win,
                // so the colours of a wrong cell stand over those of a blank one.
                return (
                  <input
                    key={column}
                    data-cell={`${row},${column}`}
                    className={mergeClasses(
                      styles.cell,
                      (type === 'continuous' || type === 'integer') && styles.number,
                      !text.trim() && styles.blank,
                      !!problem && styles.wrong,
                    )}
                    style={{ left: NUMBER_WIDTH + column * COLUMN_WIDTH }}
                    aria-label={`Row ${row + 1}, ${columns[column]}`}
                    aria-invalid={!!problem}
                    title={problem && `${columns[column]}: ${problem} (the column is ${typeLabel(type)})`}
                    readOnly={readOnly}
                    value={text}
                    // A click lets the next letter replace the cell, as in a spreadsheet; another one sets the caret.
                    onMouseDown={({ currentTarget }) => {
                      // The press comes before the focus moves, so activeElement still tells
                      // whether the cell was being edited already.
                      if (currentTarget !== document.activeElement) clicked.current = currentTarget;
                    }}
                    onMouseUp={({ currentTarget }) => {
                      // Selecting waits for the release, because the press itself places the caret
                      // and would undo an earlier selection.
                      if (clicked.current === currentTarget && isBareCaret(currentTarget))
                        currentTarget.select();
                      clicked.current = null;
                    }}
                    onFocus={() => view.hold(row, column)}
                    onBlur={leaveField}
                    onChange={(event) => typeInto(withCell(table, row, column, event.target.value), column)}
                    onPaste={(event) => {
                      const text = event.clipboardData.getData('text/plain');
                      // When the text is refused, the browser's own paste goes on and puts it into
                      // this one cell.
                      if (!readOnly && onPaste(row, column, text)) event.preventDefault();
                    }}
                    onKeyDown={(event) => onKeyDown(event, row, column)}
                  />
                );
              })}
            </div>
          ))}
        </div>
      </div>
      <ShownRows frame={view.frame} total={rows.length} headHeight={headHeight} />
    </>
  );
}

/** Who drags over a part of the text wants that part. */
const isBareCaret = ({ selectionStart, selectionEnd }: HTMLInputElement) => selectionStart === selectionEnd;

/** Whether the content is wider than the place that its frame has. */
function useIsWider(frame: RefObject<HTMLElement | null>, width: number) {
  // Starts as true and is measured in a layout effect, thus corrected before the first paint.
  const [isWider, setWider] = useState(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with more columns it may be wider
  useLayoutEffect(() => {
    const element = frame.current!;
    // Both sizes are rounded to whole pixels, so a difference of one does not count: 501 in 500 is
    // not wider, 502 is.
    const update = () => setWider(element.scrollWidth > element.clientWidth + 1);
    update();
    // Catches a frame that changes its size, as with the browser window. A change of the content
    // alone comes through width in the dependencies.
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [frame, width]);
  return isWider;
}

/**
 * Expects a type that is among the options; the cells ask for a label just when they have a
 * problem to tell.
 */
const typeLabel = (type: string) => DATA_COLUMN_TYPE_OPTIONS.find(({ value }) => value === type)!.label;

interface ShownRowsProps {
  frame: RefObject<HTMLElement | null>;
  total: number;
  headHeight: number;
}

/** Which rows are in view. It follows the scrolling by itself, so that the grid is not drawn for it. */
function ShownRows({ frame, total, headHeight }: ShownRowsProps) {
  const styles = useStyles();
  const [range, setRange] = useState({ top: 0, height: 600 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a table with more rows may be higher
  useEffect(() => {
    const element = frame.current!;
    // The sticky head covers the top of the frame, so its height is taken off: a frame of 508px
    // with a head of 108 shows 400px of rows.
    const update = () => setRange({ top: element.scrollTop, height: element.clientHeight - headHeight });
    update();
    element.addEventListener('scroll', update, { passive: true });
    return () => element.removeEventListener('scroll', update);
  }, [frame, total, headHeight]);
  // Rows seen in part count. Scrolled to 260 with 400px of rows, the first is floor(10.4) + 1 = 11
  // and the last ceil(26.4) = 27. With 5 rows, unscrolled, the last would be 16 and is cut to 5.
  const first = Math.min(total, Math.floor(range.top / ROW_HEIGHT) + 1);
  const last = Math.min(total, Math.ceil((range.top + range.height) / ROW_HEIGHT));
  const text = `Rows ${grouped(first)}–${grouped(last)} of ${countOf(total, 'row')}`;
  return <div className={styles.muted}>{total ? text : 'No rows'}</div>;
}
