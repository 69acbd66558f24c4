// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out the columns that are not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the buttons of the sum row take the focus
// biome-ignore-all lint/a11y/useKeyWithClickEvents: the buttons of the sum row open a column by keyboard
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  type CSSProperties,
  memo,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react';
import { sumsToOne } from '../../../common/document/columnSums';
import type { Network, Node } from '../../../common/document/documentTypes';
import { useGridWindow } from '../../kit/blocks/gridWindow';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import type { TableHeaderCell } from '../../model/tables/tableShapes';
import { columnSums } from '../../tables/grid/ProbabilityGrid';
import { useInk } from '../../widgets/charts/useInk';
import { outOf100Text } from '../record/outOf100';
import {
  type ColumnProvenance,
  columnProvenance,
  type GivenColumns,
  type PartitionColumnLayout,
  tableGridWith,
} from './elicitedColumns';
import { PROVENANCE_STYLES } from './provenanceStyles';

/**
 * In pixels, as the places of cells, the sticky names and the scrolling are all reckoned from it.
 */
const LABEL_WIDTH = 170;
/**
 * The widest a column gets, and its width when the table has to scroll.
 */
const COLUMN_WIDTH = 92;
/** Has room for four decimals. */
const LEAST_COLUMN_WIDTH = 66;
/**
 * The cells are placed absolutely and give their row no height, so the row needs it set.
 */
const ROW_HEIGHT = 26;
/**
 * One array for all renders, so that the grid window isn't handed a new one each time.
 */
const NO_LINES: number[] = [];

const HAIRLINE = '1px solid var(--colorNeutralStroke3)';
const STRONG = '1px solid var(--colorNeutralStroke1)';

/**
 * Cells are placed by their left edge within a row, which lets columns out of view be left out
 * without moving the others. A label is given "cell" and then "label"; the later class wins in
 * mergeClasses, so it is sticky instead of absolute. Its zIndex of 2 keeps it above the outline of
 * the current column, which has 1.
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
    fontSize: '13px',
  },
  row: { position: 'relative', height: `${ROW_HEIGHT}px` },
  body: { position: 'relative' },
  cell: {
    position: 'absolute',
    top: 0,
    display: 'flex',
    alignItems: 'center',
    boxSizing: 'border-box',
    height: `${ROW_HEIGHT}px`,
    padding: '0 8px',
    borderRight: HAIRLINE,
    borderBottom: HAIRLINE,
    whiteSpace: 'nowrap',
  },
  label: {
    position: 'sticky',
    left: 0,
    zIndex: 2,
    width: `${LABEL_WIDTH}px`,
    borderRight: STRONG,
    background: 'var(--colorNeutralBackground2)',
  },
  header: { background: 'var(--colorNeutralBackground2)', color: 'var(--colorNeutralForeground2)' },
  name: { fontWeight: 600 },
  text: { overflow: 'hidden', textOverflow: 'ellipsis' },
  /** The name of a wide block stays in sight while a part of it is. */
  following: { position: 'sticky', left: `${LABEL_WIDTH + 8}px` },
  part: { background: 'var(--colorBrandBackground2)' },
  otherPart: { background: 'var(--colorBrandBackground2Hover)' },
  fixed: { background: 'var(--colorNeutralBackground5)' },
  stripe: { background: 'var(--zmStripe)' },
  boundary: { borderLeft: '3px solid var(--colorNeutralForeground1)' },
  number: {
    justifyContent: 'flex-end',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontVariantNumeric: 'tabular-nums',
  },
  answered: { fontWeight: 600 },
  inferred: { color: 'var(--colorNeutralForeground3)' },
  clickable: { cursor: 'pointer' },
  track: { position: 'relative', width: '100%', height: '14px' },
  bar: { height: '14px', borderRadius: '2px' },
  said: {
    position: 'absolute',
    top: '-2px',
    bottom: '-2px',
    width: '2px',
    marginLeft: '-1px',
    background: 'var(--colorNeutralForeground1)',
  },
  sums: { borderTop: STRONG, fontWeight: 600 },
  right: { color: 'var(--colorStatusSuccessForeground1)' },
  wrong: { color: 'var(--colorStatusDangerForeground1)' },
  open: {
    width: '100%',
    height: '100%',
    padding: 0,
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'right',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)' },
  },
  current: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    zIndex: 1,
    boxSizing: 'border-box',
    border: '2px solid var(--colorBrandStroke1)',
    pointerEvents: 'none',
  },
});

interface ElicitedColumnsGridProps {
  network: Network;
  node: Node;
  /**
   * By row first, then by column.
   */
  probabilities: number[][];
  /**
   * The expert's answers by column number, each with one share per row. Columns that weren't
   * answered have no entry.
   */
  given: GivenColumns;
  /** The column to outline. */
  current?: number;
  /**
   * Without it the cells don't react to clicks and the sums are plain text instead of buttons.
   */
  onColumnClick?(column: number): void;
  /** Draws the probabilities as bars. */
  bars: boolean;
  /**
   * Splits the columns into blocks of equal size, with a label and a fixed mark for each.
   */
  parts?: PartitionColumnLayout;
}

/** An elicited table whose columns show where they come from. Only those in view are drawn. */
export const ElicitedColumnsGrid = memo(function ElicitedColumnsGrid({
  network,
  node,
  probabilities,
  given,
  current,
  onColumnClick,
  bars,
  parts,
}: ElicitedColumnsGridProps) {
  const styles = useStyles();
  // Worked out again only for a new network, node or table, not when scrolling draws other
  // columns.
  const layout = useMemo(() => tableGridWith(network, node, probabilities), [network, node, probabilities]);
  const sums = useMemo(() => columnSums(layout), [layout]);
  const { columnHeaders, rowHeaders, rows, columns } = layout;
  // Infinity until the surroundings are measured. columnWidth then gives the full 92 pixels, and
  // the layout effect corrects it before the browser paints.
  const [room, setRoom] = useState(Infinity);
  const width = columnWidth(columns, room);
  // Kept between renders while number and width of the columns stay the same, so the window gets
  // an unchanged array.
  const widths = useMemo(() => new Array<number>(columns).fill(width), [columns, width]);
  // Only columns are windowed. No row lines are passed, and all rows are drawn.
  const view = useGridWindow({ lines: NO_LINES, head: 0, columns: widths, side: LABEL_WIDTH });
  const { frame } = view;
  useLayoutEffect(() => {
    // The parent is measured, not the frame: the frame is as wide as its content, so its own width
    // would depend on the column width being sought.
    const around = frame.current?.parentElement;
    if (!around) return;
    const measure = () => setRoom(around.clientWidth);
    // Measured once at once, then again whenever the parent changes its size.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(around);
    return () => observer.disconnect();
  }, [frame]);
  // Runs for a new width too, since a change of width moves the current column.
  useEffect(() => {
    if (current !== undefined && frame.current) bringIntoSight(frame.current, current, width);
  }, [current, frame, width]);

  // The first header row holds the node's name, so there must be at least one. Each further row
  // belongs to a parent: its first cell is the parent's name, the rest its states.
  const [[{ label: name }], ...parentRows] = columnHeaders;
  // What the cells of a column have in common is worked out once here and used by every row and by
  // the sums.
  const drawn = view.columns.map((column) => {
    // With parts of 3 columns, column 7 is in part 2, counted from 0.
    const part = parts && Math.floor(column / parts.size);
    const provenance = columnProvenance(rows, column, given);
    // The part is undefined exactly when there are no parts; the compiler can't follow that, hence
    // the assertion.
    const isFixed = part !== undefined && parts!.fixed[part];
    // A ground is set inline and would cover the background of the "fixed" class, so fixed columns
    // get none. For the same reason a ground hides the stripe of odd columns.
    const ground = isFixed ? undefined : PROVENANCE_STYLES[provenance].ground;
    return {
      column,
      provenance,
      isFixed,
      style: { left: LABEL_WIDTH + column * width, width, ...(ground && { background: ground }) },
      className: mergeClasses(
        styles.cell,
        column % 2 === 1 && styles.stripe,
        isFixed && styles.fixed,
        startsPart(column, parts) && styles.boundary,
        onColumnClick && styles.clickable,
        provenance === 'inferred' ? styles.inferred : styles.answered,
      ),
    };
  });
  return (
    <div
      ref={frame}
      role="grid"
      aria-readonly
      aria-label={`Probabilities of ${name}`}
      aria-colcount={columns + 1}
      className={styles.frame}
      onScroll={view.update}
    >
      <div style={{ width: LABEL_WIDTH + columns * width }}>
        {parts && (
          <HeaderRow
            label="Part"
            cells={parts.labels.map((label, i) => ({
              label: parts.fixed[i] ? `${label} · fixed` : label,
              colSpan: parts.size,
            }))}
            view={view.columns}
            width={width}
            parts={parts}
            classOf={(i) => (parts.fixed[i] ? styles.fixed : i % 2 ? styles.otherPart : styles.part)}
          />
        )}
        <div role="row" className={mergeClasses(styles.row, styles.header)}>
          <Label className={mergeClasses(styles.header, styles.name)}>{name}</Label>
        </div>
        {parentRows.map(([parent, ...states], i) => (
          <HeaderRow
            key={i}
            label={parent.label}
            cells={states}
            view={view.columns}
            width={width}
            parts={parts}
            classOf={() => styles.header}
          />
        ))}
        <div className={styles.body}>
          {rowHeaders.map((label, row) => (
            <div key={row} role="row" className={styles.row}>
              <Label>{label}</Label>
              {drawn.map(({ column, provenance, isFixed, style, className }) => {
                const value = rows[row]?.[column];
                // Undefined for a column without an answer; the bar then has no mark.
                const said = given.get(column)?.[row];
                return (
                  <DelayedTooltip
                    key={column}
                    content={
                      isFixed
                        ? 'Always the same, so not asked'
                        : cellTip(rows, row, column, provenance, given.get(column), bars)
                    }
                  >
                    <div
                      role="gridcell"
                      className={mergeClasses(className, !bars && styles.number)}
                      style={style}
                      onClick={onColumnClick && (() => onColumnClick(column))}
                    >
                      {bars ? (
                        <CellBar value={value} said={said} provenance={provenance} />
                      ) : (
                        Number.isFinite(value) && value.toFixed(4)
                      )}
                    </div>
                  </DelayedTooltip>
                );
              })}
            </div>
          ))}
          <div role="row" className={styles.row}>
            <Label className={styles.sums}>Σ</Label>
            {drawn.map(({ column, style, className }) => {
              // The text is rounded to three decimals, but the colour is decided on the unrounded
              // sum, so a sum shown as 1.000 is still tested exactly as it is. A sum that is no
              // finite number is left blank.
              const text = Number.isFinite(sums[column]) ? sums[column].toFixed(3) : '';
              // This row has the buttons that open a column by keyboard. The cell around a button
              // has no click handler of its own, so a press reports the column once. The spoken
              // number counts from 1, the reported one from 0.
              return (
                <div
                  key={column}
                  role="gridcell"
                  className={mergeClasses(
                    className,
                    styles.number,
                    styles.sums,
                    sumsToOne(sums[column]) ? styles.right : styles.wrong,
                  )}
                  style={style}
                >
                  {onColumnClick ? (
                    <button
                      type="button"
                      className={styles.open}
                      aria-label={`Go to column ${column + 1}`}
                      onClick={() => onColumnClick(column)}
                    >
                      {text}
                    </button>
                  ) : (
                    text
                  )}
                </div>
              );
            })}
          </div>
          {current !== undefined && (
            <div className={styles.current} style={{ left: LABEL_WIDTH + current * width, width }} />
          )}
        </div>
      </div>
    </div>
  );
});

/** Columns that nearly fit are made to. */
function columnWidth(columns: number, room: number) {
  // The 2 are the frame's left and right borders. In a room of 800, 8 columns get floor(628 / 8) =
  // 78 pixels each. With 12 columns only 52 would be left, less than the least, so they take 92
  // and the table scrolls. With 3 it would be 209, which is cut to 92.
  const fitting = Math.floor((room - LABEL_WIDTH - 2) / columns);
  return fitting < LEAST_COLUMN_WIDTH ? COLUMN_WIDTH : Math.min(fitting, COLUMN_WIDTH);
}

function startsPart(column: number, parts: PartitionColumnLayout | undefined) {
  // Column 0 gets no boundary, as the label's border is already there.
  return !!parts && column > 0 && column % parts.size === 0;
}

/** A column that can't be seen whole is moved to the middle. */
function bringIntoSight(frame: HTMLElement, column: number, width: number) {
  const { scrollLeft, clientWidth } = frame;
  // Counted without the label column. The sticky label covers as much of the view as it takes up
  // in the content, so the two cancel out and this can be compared with scrollLeft directly.
  const from = column * width;
  const room = clientWidth - LABEL_WIDTH;
  // Leaves the scroll position alone if the whole column is in sight, so clicking a visible column
  // doesn't make the table jump.
  if (from >= scrollLeft && from + width <= scrollLeft + room) return;
  // In a frame of 900, column 20 of width 92 starts at 1840 and the room is 730, so it scrolls to
  // 1840 - 319 = 1521. The lower bound of 0 serves the first columns.
  frame.scrollTo({ left: Math.max(0, from - (room - width) / 2), behavior: 'smooth' });
}

/**
 * The tooltip repeats the content because a long name is cut off with an ellipsis.
 */
function Label({ className, children }: { className?: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={children}>
      <div role="rowheader" className={mergeClasses(styles.cell, styles.label, className)}>
        <span className={styles.text}>{children}</span>
      </div>
    </DelayedTooltip>
  );
}

interface HeaderRowProps {
  label: string;
  /**
   * One cell for each block of columns, from the left, all with the same colSpan.
   */
  cells: TableHeaderCell[];
  /** The columns in view. */
  view: number[];
  /** Of one column. */
  width: number;
  parts?: PartitionColumnLayout;
  /**
   * Gets the position of a block in the row, not a column number.
   */
  classOf(position: number): string;
}

function HeaderRow({ label, cells, view, width, parts, classOf }: HeaderRowProps) {
  const styles = useStyles();
  // The span of the first cell is taken for the whole row, so blocks of differing widths would be
  // misplaced.
  const span = cells[0]?.colSpan ?? 1;
  // Neighbouring columns share a block, which must be drawn once. With a span of 3, columns 4 to 7
  // give the blocks 1, 1, 2, 2, and the set keeps 1 and 2.
  const positions = [...new Set(view.map((column) => Math.floor(column / span)))];
  return (
    <div role="row" className={styles.row}>
      <Label className={styles.header}>{label}</Label>
      {positions.map((position) => {
        // A block starts at its own first column, even when that is out of view. It keeps its full
        // width, within which the sticky name can follow the scrolling.
        const from = position * span;
        const text = cells[position]?.label;
        const place: CSSProperties = { left: LABEL_WIDTH + from * width, width: span * width };
        return (
          <DelayedTooltip key={position} content={text}>
            <div
              role="columnheader"
              className={mergeClasses(
                styles.cell,
                classOf(position),
                startsPart(from, parts) && styles.boundary,
              )}
              style={place}
            >
              <span className={mergeClasses(styles.text, span > 1 && styles.following)}>{text}</span>
            </div>
          </DelayedTooltip>
        );
      })}
    </div>
  );
}

interface CellBarProps {
  value: number | undefined;
  /**
   * The expert's share for this cell, drawn as a thin mark over the bar.
   */
  said: number | undefined;
  provenance: ColumnProvenance;
}

function CellBar({ value, said, provenance }: CellBarProps) {
  const styles = useStyles();
  const ink = useInk();
  const { colour, opacity } = PROVENANCE_STYLES[provenance].bar;
  // Keeps the bar within its track: 1.2 fills it, and a negative, missing or non-finite value
  // draws no bar.
  const share = value !== undefined && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0;
  return (
    <span className={styles.track}>
      {share > 0 && (
        <span
          className={styles.bar}
          style={{
            display: 'block',
            width: `${share * 100}%`,
            minWidth: '1px',
            background: ink(colour),
            opacity,
          }}
        />
      )}
      {said !== undefined && <span className={styles.said} style={{ left: `${said * 100}%` }} />}
    </span>
  );
}

/**
 * Chooses what a cell's tooltip tells. A bar shows no digits, so its tooltip gives the cell's
 * number; a cell with digits gets the meaning of its colour, or the whole column against the
 * answer where the fit moved it.
 */
function cellTip(
  rows: number[][],
  row: number,
  column: number,
  provenance: ColumnProvenance,
  answer: number[] | undefined,
  bars: boolean,
) {
  const value = rows[row]?.[column];
  const { label } = PROVENANCE_STYLES[provenance];
  // A value that isn't finite can't be written out, so such a cell falls through to the texts
  // below.
  if (bars && Number.isFinite(value)) {
    const said = answer?.[row];
    // The answer is added only where there is one, with four decimals like the value, so that
    // small differences can be seen.
    return `${label} This cell: ${value.toFixed(4)}${said === undefined ? '' : `; the expert said ${said.toFixed(4)}`}.`;
  }
  // Without an answer there is nothing to compare, so the label must do.
  if (provenance !== 'adjusted' || !answer) return label;
  const counts = (shares: number[]) => shares.map(outOf100Text).join(' / ');
  // Compares all rows of the column, not just this cell, since the shares of a column belong
  // together.
  return `Adjusted: the expert said ${counts(answer)}; the table has ${counts(rows.map((cells) => cells[column]))} (out of 100), the best fit to all the answers.`;
}
