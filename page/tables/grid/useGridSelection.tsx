/*
 * Gives a grid of numbers its selection, editing in place, keyboard, mouse dragging and clipboard.
 * Events arrive through the container's key handler, the cell handlers and clipboard listeners on
 * the document; they read the latest options, selection and edit from one shared ref, which lets
 * the handlers be built once. Typed text goes through writeTyped and pasted text through place,
 * and both end in callbacks, because the caller keeps the numbers. A selection has an anchor and a
 * moving corner, and is sorted into a block before it is drawn, copied, filled or cleared.
 */
import {
  type CSSProperties,
  type HTMLAttributes,
  type KeyboardEvent,
  type ReactElement,
  type RefObject,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { NodeConstant } from '../../../common/document/documentTypes';
import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { typedNumber } from '../../kit/text/typedNumber';
import { GRID_TIP_DELAY_MS } from '../tableVocabularies';
import { tellOfMisfit, tellOfNoNumber } from '../tellOfNoNumber';
import { GridCell, type GridCellHandlers } from './GridCell';
import { parsePastedNumbers } from './pastedNumbers';

/** From the anchor cell to the corner that the arrow keys move. */
interface GridSelection {
  /**
   * The anchor r0, c0 stays while Shift or dragging moves r1, c1. Either corner may have the
   * larger index, so sort them with normaliseSelection before looping. The corner r1, c1 is also
   * the active cell, where typing starts.
   */
  r0: number;
  c0: number;
  r1: number;
  c1: number;
}

/** Else the control kit takes Tab first and leaves a grid that ends the page. */
const OWN_TAB_KEY = JSON.stringify({ focusable: { ignoreKeydown: { Tab: true } } });

/**
 * The cell being edited. When a typed character opened the edit, initial holds that character so
 * that it isn't lost; Enter and F2 leave it undefined.
 */
interface Edit {
  row: number;
  column: number;
  initial?: string;
}

interface GridOptions {
  rows: number;
  columns: number;
  getCell(row: number, column: number): number;
  /** Writes rows of numbers from a cell on. */
  writeBlock(row: number, column: number, block: number[][]): void;
  /**
   * If present, it takes each typed number, even one equal to what the cell shows. Without it,
   * typed numbers go through writeBlock and unchanged ones are dropped.
   */
  setCell?(row: number, column: number, value: number): void;
  /** Gives the cell that is no number where the text can't be pasted. */
  parse?(text: string): number[][] | string;
  /** When it changes, another grid is shown: selection and edit go. */
  resetKey: string;
  constants?: readonly NodeConstant[];
  /** The constant that a cell shows. */
  cellRef?(row: number, column: number): string | null;
  /**
   * Without this callback the name of a constant is treated like other text, and so has to read as
   * a number.
   */
  bindCell?(row: number, column: number, constantName: string): void;
  /** Brings a cell into view. */
  reveal?(row: number, column: number): void;
}

export interface GridSelectionHandle {
  selection: GridSelection | null;
  gridRef: RefObject<HTMLDivElement | null>;
  /** For the element that takes the keys. */
  containerProps: HTMLAttributes<HTMLDivElement> & { 'data-tabster': string };
  selectRow(row: number): void;
  selectColumns(first: number, last: number): void;
  selectAll(): void;
  pasteText(text: string): void;
  cell(row: number, column: number, style?: CSSProperties): ReactElement;
}

/** Makes a grid of numbers behave like a spreadsheet: selecting, typing, and copying from and to others. */
export function useGridSelection(options: GridOptions): GridSelectionHandle {
  const gridRef = useRef<HTMLDivElement>(null);
  const gridId = useId();
  const [selection, setSelection] = useState<GridSelection | null>(null);
  const [edit, setEdit] = useState<Edit | null>(null);
  const [tip, setTip] = useState('');
  const [shownKey, setShownKey] = useState(options.resetKey);
  // Setting state during rendering makes React run the hook again before it draws the cells, so
  // the old selection doesn't show up on the new grid. Storing the new key is what ends the
  // repetition.
  if (shownKey !== options.resetKey) {
    setShownKey(options.resetKey);
    setSelection(null);
    setEdit(null);
  }
  // The handlers stay the same and read here what is now.
  const now = useRef({ options, selection, edit });
  now.current = { options, selection, edit };

  // Built once, with no dependencies: the timer and the dragging flag live in this closure and
  // would be lost if it were rebuilt. Nothing in here may read options, selection or edit from the
  // enclosing render, as those would stay the ones of the first render.
  const grid = useMemo(() => {
    let tipTimer: ReturnType<typeof setTimeout>;
    let dragging = false;
    const closeTip = () => {
      clearTimeout(tipTimer);
      setTip('');
    };
    const focus = () => gridRef.current?.focus({ preventScroll: true });
    // The ref is written along with the state, so that a second event before the next render
    // already starts from the new selection. A setEdit, by contrast, reaches the ref only with the
    // next render.
    const select = (next: GridSelection | null) => {
      now.current.selection = next;
      setSelection(next);
      if (next) now.current.options.reveal?.(next.r1, next.c1);
    };
    const startEdit = (row: number, column: number, initial?: string) => {
      closeTip();
      setEdit({ row, column, initial });
    };
    // Moves the active cell down or back up and shrinks the selection to that one cell. Without a
    // selection it counts from the first cell.
    const moveOn = (back: boolean) => {
      const { selection, options } = now.current;
      select(oneCell(...nextDown(selection?.r1 ?? 0, selection?.c1 ?? 0, back ? -1 : 1, options)));
    };
    // Parses first, then checks the size, then writes, so a refused paste leaves the numbers and
    // the selection as they were.
    const place = (text: string, target: Block) => {
      const { parse, rows, columns, writeBlock } = now.current.options;
      const { rmin, cmin } = target;
      const pasted = parse ? parse(text) : parsePastedNumbers(text);
      // Covers both an empty list of rows and an empty text, which is how the parser answers when
      // there is nothing to name.
      if (!pasted.length) return;
      if (typeof pasted === 'string') return tellOfNoNumber(pasted);
      const block = filled(pasted, target);
      // Rows may differ in length, so the longest one decides whether the block fits. In a grid of
      // 4 columns, a paste from column 2 on has room for 2; a row of 3 is refused.
      const width = Math.max(...block.map((row) => row.length));
      const room = { rows: rows - rmin, columns: columns - cmin };
      if (block.length > room.rows || width > room.columns)
        return tellOfMisfit({ rows: block.length, columns: width }, room);
      writeBlock(rmin, cmin, block);
      // What was pasted is selected; the keys go on from its first cell.
      select({
        r0: rmin + block.length - 1,
        c0: cmin + width - 1,
        r1: rmin,
        c1: cmin,
      });
    };
    // Writes 0 into each selected cell. It needs a selection, which the key handler and the
    // clipboard listener check before they call it.
    const clear = () => {
      const { selection, options } = now.current;
      const { rmin, cmin, ...to } = normaliseSelection(selection!);
      options.writeBlock(rmin, cmin, filled([[0]], { rmin, cmin, ...to }));
    };

    const cellHandlers: GridCellHandlers = {
      press(row, column, event) {
        if (event.button !== 0) return;
        closeTip();
        // The grid keeps the focus; this also ends an edit in another cell.
        event.preventDefault();
        focus();
        const { selection } = now.current;
        // With Shift the anchor stays and only the moving corner goes to the pressed cell;
        // otherwise that cell becomes a new selection of its own.
        select(event.shiftKey && selection ? { ...selection, r1: row, c1: column } : oneCell(row, column));
        dragging = true;
        // Listens on the window because the button may be released outside the grid. The listener
        // removes itself after one call.
        window.addEventListener('mouseup', () => (dragging = false), { once: true });
      },
      enter(row, column) {
        const { selection } = now.current;
        // While dragging, each cell entered becomes the moving corner, and no tip is scheduled.
        if (dragging && selection) return select({ ...selection, r1: row, c1: column });
        clearTimeout(tipTimer);
        tipTimer = setTimeout(() => setTip(`${row},${column}`), GRID_TIP_DELAY_MS);
      },
      leave: closeTip,
      startEdit,
      // Ends the edit and stores its text. An empty text leaves the cell as it was. Without a
      // move, focus isn't taken back, so it can stay wherever the user put it.
      commit(text, move) {
        const { edit, options } = now.current;
        setEdit(null);
        if (edit && text) writeTyped(text.trim(), edit, options);
        if (!move) return;
        focus();
        moveOn(move === 'previous');
      },
      // Stores the text while the edit stays open.
      store(text) {
        const { edit, options } = now.current;
        if (edit && text) writeTyped(text.trim(), edit, options);
      },
      cancel() {
        setEdit(null);
        focus();
      },
      pasteBlock(text) {
        const { edit } = now.current;
        setEdit(null);
        focus();
        // A block pasted during an edit starts at the edited cell. The target is that single cell,
        // so a lone number isn't spread over a larger selection.
        if (edit) place(text, normaliseSelection(oneCell(edit.row, edit.column)));
      },
    };

    /** Without a selection they are the page's: Tab then leaves the grid. */
    const selectionKeys: Record<string, (selection: GridSelection, shift: boolean) => void> = {
      Tab: (_, shift) => moveOn(shift),
      Escape: () => select(null),
      Enter: ({ r1, c1 }) => startEdit(r1, c1),
      F2: ({ r1, c1 }) => startEdit(r1, c1),
      Delete: clear,
      Backspace: clear,
    };
    function onKeyDown(event: KeyboardEvent) {
      // Keys typed into a cell's input belong to that input and would otherwise move the selection
      // or clear cells.
      if (now.current.edit || isEditableTarget(event.target)) return;
      const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
      const { selection, options } = now.current;
      const command = ctrlKey || metaKey;
      // The order of these branches matters. Select all is tested before other shortcuts are left
      // to the browser, and named keys come before the test for a single character, which starts
      // an edit with that character. Keys that no branch takes return early and keep their default
      // effect.
      if (command && key.toLowerCase() === 'a') selectAll();
      else if (command || altKey) return;
      else if (ARROWS[key]) select(movedByArrow(selection, ARROWS[key], shiftKey, options));
      else if (selection && selectionKeys[key]) selectionKeys[key](selection, shiftKey);
      else if (selection && key.length === 1) startEdit(selection.r1, selection.c1, key);
      else return;
      event.preventDefault();
      event.stopPropagation();
    }
    const choose = (next: GridSelection) => {
      focus();
      select(next);
    };
    function selectAll() {
      const { rows, columns } = now.current.options;
      // A grid without cells has nothing to select; its far corner would be at -1.
      if (rows && columns) choose({ r0: 0, c0: 0, r1: rows - 1, c1: columns - 1 });
    }
    return {
      cellHandlers,
      onKeyDown,
      selectAll,
      selectRow: (row: number) => choose({ r0: row, c0: 0, r1: row, c1: now.current.options.columns - 1 }),
      selectColumns: (first: number, last: number) =>
        choose({ r0: 0, c0: first, r1: now.current.options.rows - 1, c1: last }),
      // Without a selection the paste starts at the first cell.
      pasteText: (text: string) => place(text, normaliseSelection(now.current.selection ?? oneCell(0, 0))),
      selectedText() {
        const { selection, options } = now.current;
        return selection && blockText(normaliseSelection(selection), options.getCell);
      },
      clear,
      closeTip,
    };
  }, []);

  // Stops a waiting tip timer when the component goes away.
  useEffect(() => grid.closeTip, [grid]);
  useEffect(() => {
    // These events go to where the text cursor was last, not to the element with the focus.
    const onClipboard = (event: ClipboardEvent) => {
      // The listeners sit on the document, so each grid on the page hears each event. Only the one
      // that has the focus and a selection may act; an open edit keeps the focus in its input and
      // thus its own clipboard.
      if (document.activeElement !== gridRef.current || !now.current.selection) return;
      event.preventDefault();
      if (event.type === 'paste') return grid.pasteText(event.clipboardData?.getData('text/plain') ?? '');
      event.clipboardData?.setData('text/plain', grid.selectedText() ?? '');
      // Clearing has to come after the text was taken, or the clipboard would get zeros.
      if (event.type === 'cut') grid.clear();
    };
    const types = ['copy', 'cut', 'paste'] as const;
    for (const type of types) document.addEventListener(type, onClipboard);
    return () => {
      for (const type of types) document.removeEventListener(type, onClipboard);
    };
  }, [grid]);

  // Sorted once for each render and shared by the cells, which compare their position with it.
  const chosen = selection && normaliseSelection(selection);
  const { getCell, cellRef } = options;
  return {
    selection,
    gridRef,
    containerProps: {
      tabIndex: 0,
      'data-tabster': OWN_TAB_KEY,
      'aria-activedescendant': selection ? `${gridId}${selection.r1},${selection.c1}` : undefined,
      onKeyDown: grid.onKeyDown,
    },
    selectRow: grid.selectRow,
    selectColumns: grid.selectColumns,
    selectAll: grid.selectAll,
    pasteText: grid.pasteText,
    cell: (row, column, style) => (
      <GridCell
        key={column}
        id={`${gridId}${row},${column}`}
        value={getCell(row, column)}
        row={row}
        column={column}
        refName={cellRef?.(row, column)}
        selected={!!chosen && contains(chosen, row, column)}
        edges={chosen && contains(chosen, row, column) ? edgesOf(chosen, row, column) : ''}
        editing={edit?.row === row && edit.column === column}
        initial={edit?.row === row && edit.column === column ? edit.initial : undefined}
        tipped={tip === `${row},${column}`}
        handlers={grid.cellHandlers}
        style={style}
      />
    ),
  };
}

interface Block {
  rmin: number;
  rmax: number;
  cmin: number;
  cmax: number;
}

function normaliseSelection({ r0, r1, c0, c1 }: GridSelection): Block {
  return {
    rmin: Math.min(r0, r1),
    rmax: Math.max(r0, r1),
    cmin: Math.min(c0, c1),
    cmax: Math.max(c0, c1),
  };
}

function oneCell(row: number, column: number): GridSelection {
  return { r0: row, c0: column, r1: row, c1: column };
}

function contains({ rmin, rmax, cmin, cmax }: Block, row: number, column: number) {
  return row >= rmin && row <= rmax && column >= cmin && column <= cmax;
}

/**
 * Letters for the sides of the block that this cell lies on. In a block of one row and three
 * columns, the first cell gets "tbl", the middle one "tb" and the last one "trb".
 */
function edgesOf({ rmin, rmax, cmin, cmax }: Block, row: number, column: number) {
  return [row === rmin && 't', column === cmax && 'r', row === rmax && 'b', column === cmin && 'l']
    .filter(Boolean)
    .join('');
}

const ARROWS: Record<string, readonly [rows: number, columns: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

type Size = Pick<GridOptions, 'rows' | 'columns'>;

function movedByArrow(
  selection: GridSelection | null,
  [down, right]: readonly [number, number],
  extends_: boolean,
  { rows, columns }: Size,
): GridSelection {
  // Without a selection the first arrow counts from the top left cell, so ArrowDown selects row 1
  // and ArrowUp row 0.
  const from = selection ?? oneCell(0, 0);
  // Keeps an index between 0 and the last one. For a count of 0 it gives 0 rather than -1.
  const within = (value: number, count: number) => Math.min(Math.max(value, 0), Math.max(0, count - 1));
  const [row, column] = [within(from.r1 + down, rows), within(from.c1 + right, columns)];
  return extends_ ? { ...from, r1: row, c1: column } : oneCell(row, column);
}

/** The cell below, or at the end of a column the first of the next one. */
function nextDown(row: number, column: number, step: 1 | -1, { rows, columns }: Size): [number, number] {
  // Numbers the cells column by column and wraps at both ends. With 3 rows and 2 columns, a step
  // on from row 2, column 0 gives (0 + 2 + 1 + 6) % 6 = 3, which is row 0, column 1. Adding the
  // number of cells keeps a step back from the first cell positive: 5, the last cell.
  const cells = rows * columns;
  const at = (column * rows + row + step + cells) % cells;
  return [at % rows, Math.floor(at / rows)];
}

/** One value fills the whole target. */
function filled(block: number[][], { rmin, rmax, cmin, cmax }: Block): number[][] {
  // A larger block is returned as it is, whatever the size of the target. A single 0.5 over 2 rows
  // and 3 columns becomes two rows of three. The block needs at least one row.
  if (block.length > 1 || block[0].length > 1) return block;
  return Array.from({ length: rmax - rmin + 1 }, () => new Array<number>(cmax - cmin + 1).fill(block[0][0]));
}

/**
 * Tabs between cells and line feeds between rows, the form that spreadsheets exchange. Numbers are
 * written in full, not as rounded for display.
 */
function blockText({ rmin, rmax, cmin, cmax }: Block, getCell: GridOptions['getCell']) {
  const line = (row: number) =>
    Array.from({ length: cmax - cmin + 1 }, (_, i) => String(getCell(row, cmin + i))).join('\t');
  return Array.from({ length: rmax - rmin + 1 }, (_, i) => line(rmin + i)).join('\n');
}

/**
 * Names of constants are tried before numbers, so a match binds the cell to the constant instead
 * of storing a value.
 */
function writeTyped(text: string, { row, column }: Edit, options: GridOptions) {
  const { constants = [], bindCell, setCell, writeBlock, getCell, cellRef } = options;
  if (bindCell && constants.some(({ name }) => name === text)) {
    // Binding again to the same constant would be a change without effect.
    if (cellRef?.(row, column) !== text) bindCell(row, column, text);
    return;
  }
  const value = typedNumber(text);
  if (value === undefined) return text ? tellOfNoNumber(text) : undefined;
  // What nobody had typed may be right all the same.
  if (setCell) return setCell(row, column, value);
  // A cell that shows a constant is written even if the number is equal, since typing a number
  // there is meant to replace the constant.
  if (value !== getCell(row, column) || cellRef?.(row, column)) writeBlock(row, column, [[value]]);
}
