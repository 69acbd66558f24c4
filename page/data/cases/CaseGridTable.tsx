// biome-ignore-all lint/a11y/useSemanticElements: a table element can't leave out what is not in view
// biome-ignore-all lint/a11y/useFocusableInteractive: the grid has the focus
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useMemo,
  useRef,
} from 'react';
import { networkColor } from '../../analyses/pickers/NetworkPicker';
import { ColorSwatch } from '../../calculation/widgets/ColorSwatch';
import { paletteColor } from '../../calculation/widgets/seriesPalette';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { useModelStore } from '../../model/store/modelStore';
import { textWidthAt } from '../../shell/charts/textMeasure';
import { tintColor } from '../../shell/display/displayColours';
import { useInk } from '../../shell/display/useInk';
import { CaseCellContent, useCaseCellFacts } from './CaseCellContent';
import { editCell } from './CaseEntryCell';
import { CASE_CELL_CHART_WIDTH, resultHeight } from './CaseGridCells';
import { CaseHeader, ColumnHeader, DataSetLine, NetworkLine, RowHeader } from './CaseGridHeaders';
import { copyCases, type GridContent, pasteCells, type Said } from './caseGridActions';
import { type GridLine, lineKey, type networksInScope, type PlacedRow, type ShownCase } from './caseGridRows';
import {
  type CaseSelection,
  extendedSpan,
  hasSelection,
  isInSpan,
  movedSelection,
  selectionEdges,
} from './caseGridSelection';
import { constructTable } from './constructTable';
import { type GridWindow, useGridWindow } from './gridWindow';
import { NodeGroupHeader } from './NodeGroupControls';
import { useNameWidth } from './useNameWidth';

const ROW_HEIGHT = 30;
const CONSTANT_HEIGHT = 38;
const RESULT_PADDING = 10;
const HEAD_HEIGHT = 28;
const LEAST_CASE_WIDTH = 150;
const LEAST_NODE_WIDTH = 130;
const MOST_NODE_WIDTH = 236;
const MOST_CASE_WIDTH = 260;

const HAIRLINE = '1px solid var(--colorNeutralStroke3)';
const HAIRLINES = 'inset -1px 0 0 var(--colorNeutralStroke3), inset 0 -1px 0 var(--colorNeutralStroke3)';
const STRONG_LINE = '1px solid var(--colorNeutralStroke1)';

const useStyles = makeStyles({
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
  handle: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: '8px',
    height: '100%',
    cursor: 'col-resize',
    touchAction: 'none',
    ':hover': { background: 'var(--colorBrandStroke1)' },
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
  label: {
    display: 'flex',
    alignItems: 'center',
    height: '100%',
    padding: '0 8px',
    fontSize: '10.5px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  empty: {
    display: 'flex',
    alignItems: 'center',
    height: '100%',
    padding: '0 12px',
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
  cell: {
    position: 'absolute',
    top: 0,
    height: '100%',
    boxSizing: 'border-box',
    // A pixel for the lines, which are shadows: as borders they would leave gaps in the selection's.
    padding: '0 1px 1px 0',
    boxShadow: HAIRLINES,
    background: 'var(--colorNeutralBackground1)',
  },
  result: { display: 'flex', alignItems: 'center', padding: '0 7px' },
  selected: { background: 'var(--colorBrandBackground2)' },
});

interface CaseGridTableProps {
  scope: ReturnType<typeof networksInScope>;
  lines: GridLine[];
  rows: PlacedRow[];
  cases: ShownCase[];
  selection: CaseSelection;
  isUse: boolean;
  say(said: Said | Promise<Said>): void;
  read(): GridContent;
  onSelect(selection: CaseSelection): void;
}

/** Cases against nodes, in either direction. Only what is in view is drawn. */
export function CaseGridTable(props: CaseGridTableProps) {
  const layout = useModelStore((state) => state.caseTableLayout);
  return layout === 'nodesAsRows' ? <NodesDown {...props} /> : <CasesDown {...props} />;
}

function NodesDown(props: CaseGridTableProps) {
  const { lines, cases, isUse, scope } = props;
  const styles = useStyles();
  const grid = useCells(props);
  const { width, handle } = useNameWidth();
  const { isResults } = grid;
  const heights = useMemo(
    () => lines.map((line) => lineHeight(line, cases, isResults)),
    [lines, cases, isResults],
  );
  const widths = useMemo(() => cases.map((each) => caseWidth(each, isResults)), [cases, isResults]);
  const view = useGridWindow({ lines: heights, head: HEAD_HEIGHT, columns: widths, side: width });
  const row = ({ placed, place }: Extract<GridLine, { kind: 'row' }>) => (
    <>
      <div className={styles.side} style={{ width }}>
        <RowHeader
          placed={placed}
          selected={grid.isRowSelected(place)}
          isUse={isUse}
          mayHide={!scope.group}
          onSelect={isUse ? undefined : (extend) => grid.selectRow(place, extend)}
        />
      </div>
      {view.columns.map((column) =>
        grid.cell(place, column, {
          left: width + view.columnStarts[column],
          width: widths[column],
        }),
      )}
    </>
  );
  return (
    <GridFrame
      grid={grid}
      view={view}
      width={width}
      headHeight={HEAD_HEIGHT}
      lineOfRow={(place) => lines.findIndex((line) => line.kind === 'row' && line.place === place)}
      columnOfCase={(place) => place}
      corner={
        <>
          Network / Node
          <div
            role="separator"
            aria-label="Resize node column"
            title="Drag to resize the Node column"
            className={styles.handle}
            onPointerDown={handle}
          />
        </>
      }
      head={view.columns.map((column) => (
        <div
          key={cases[column].each.id}
          className={styles.headCell}
          style={{ left: width + view.columnStarts[column], width: widths[column], height: HEAD_HEIGHT }}
        >
          {grid.caseHeader(column, 'columnheader')}
        </div>
      ))}
      lineKey={(line) => lineKey(lines[line])}
      drawLine={(index) => {
        const line = lines[index];
        if (line.kind === 'row') return row(line);
        return <AcrossLine line={line} isUse={isUse} />;
      }}
    />
  );
}

function AcrossLine({ line, isUse }: { line: Exclude<GridLine, { kind: 'row' }>; isUse: boolean }) {
  const styles = useStyles();
  const calculating = useModelStore((state) => state.calculating);
  const collapsed = useModelStore((state) => state.dataGroupsCollapsed);
  if (line.kind === 'group')
    return (
      <NodeGroupHeader
        group={line.group}
        index={line.index}
        first={line.index === 0}
        last={line.index === line.count - 1}
        disabled={calculating || isUse}
        collapsed={collapsed.includes(line.group.id)}
        onToggle={() => useModelStore.getState().toggleDataGroupCollapsed(line.group.id)}
      />
    );
  const content = {
    network: () => line.kind === 'network' && <NetworkLine network={line.network} />,
    dataSet: () => line.kind === 'dataSet' && <DataSetLine table={line.table} />,
    label: () => line.kind === 'label' && <div className={styles.label}>{line.text}</div>,
    empty: () => (
      <div className={styles.empty}>No nodes yet — use the row tag menu to add nodes to this group.</div>
    ),
  }[line.kind]();
  return (
    <div className={styles.band} style={{ height: '100%', boxSizing: 'border-box' }}>
      <div className={styles.across}>{content}</div>
    </div>
  );
}

function CasesDown(props: CaseGridTableProps) {
  const { rows, cases, isUse, scope } = props;
  const styles = useStyles();
  const grid = useCells(props);
  const model = useModelStore((state) => state.model);
  const { width } = useNameWidth();
  const { isResults } = grid;
  const height = useMemo(
    () => Math.max(ROW_HEIGHT, ...rows.map((placed) => rowHeight(placed, cases, isResults))),
    [rows, cases, isResults],
  );
  const heights = useMemo(
    () => cases.map(() => (isResults ? height : ROW_HEIGHT)),
    [cases, height, isResults],
  );
  const widths = useMemo(() => rows.map((placed) => nodeWidth(placed, isResults)), [rows, isResults]);
  const headHeight = 2 * HEAD_HEIGHT;
  const view = useGridWindow({ lines: heights, head: headHeight, columns: widths, side: width });
  const tables = scope.networks.flatMap((network) => {
    const table = constructTable(model, network.id)?.table;
    return table ? { network, table } : [];
  });
  return (
    <>
      {tables.map(({ network, table }) => (
        <div key={network.id} className={styles.band} style={{ height: 30, flexShrink: 0 }}>
          <DataSetLine network={network} table={table} />
        </div>
      ))}
      <GridFrame
        grid={grid}
        view={view}
        width={width}
        headHeight={headHeight}
        lineOfRow={(_, place) => place}
        columnOfCase={(_, place) => place}
        corner="Case"
        head={
          <>
            {networkRuns(rows).map(({ network, first, end }) => (
              <div
                key={first}
                className={styles.headCell}
                style={{
                  left: width + view.columnStarts[first],
                  width: view.columnStarts[end] - view.columnStarts[first],
                  height: HEAD_HEIGHT,
                  borderBottom: HAIRLINE,
                }}
              >
                <div className={styles.across} style={{ left: width }}>
                  <div className={styles.corner} style={{ height: '100%', gap: 6, borderBottom: 'none' }}>
                    <ColorSwatch color={networkColor(model, network.id)} />
                    {network.name || network.id}
                  </div>
                </div>
              </div>
            ))}
            {view.columns.map((place) => (
              <div
                key={lineKey({ kind: 'row', place, placed: rows[place] })}
                className={styles.headCell}
                style={{
                  top: HEAD_HEIGHT,
                  left: width + view.columnStarts[place],
                  width: widths[place],
                  height: HEAD_HEIGHT,
                }}
              >
                <ColumnHeader
                  placed={rows[place]}
                  selected={grid.isRowSelected(place)}
                  onSelect={isUse ? undefined : (extend) => grid.selectRow(place, extend)}
                />
              </div>
            ))}
          </>
        }
        lineKey={(line) => cases[line].each.id}
        drawLine={(line) => (
          <>
            <div className={styles.side} style={{ width }}>
              {grid.caseHeader(line, 'rowheader')}
            </div>
            {view.columns.map((place) =>
              grid.cell(place, line, { left: width + view.columnStarts[place], width: widths[place] }),
            )}
          </>
        )}
      />
    </>
  );
}

/** Neighbouring rows of one network. */
function networkRuns(rows: readonly PlacedRow[]) {
  const runs: { network: PlacedRow['network']; first: number; end: number }[] = [];
  rows.forEach(({ network }, place) => {
    const last = runs.at(-1);
    if (last?.network === network) last.end = place + 1;
    else runs.push({ network, first: place, end: place + 1 });
  });
  return runs;
}

interface GridFrameProps {
  grid: Cells;
  view: GridWindow;
  /** Of the column at the left. */
  width: number;
  headHeight: number;
  corner: ReactNode;
  head: ReactNode;
  lineKey(line: number): string;
  drawLine(line: number): ReactNode;
  /** Where a cell stands: its row and its case. */
  lineOfRow(row: number, shownCase: number): number;
  columnOfCase(shownCase: number, row: number): number;
}

function GridFrame(props: GridFrameProps) {
  const { grid, view, width, headHeight, corner, head, drawLine } = props;
  const styles = useStyles();
  const { lineStarts, columnStarts } = view;
  const total = width + columnStarts[columnStarts.length - 1];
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
        grid.onKeyDown(event, (row, shownCase) => {
          const [line, column] = place(row, shownCase);
          if (line >= 0) view.reveal(line, column);
        })
      }
      onFocus={({ target }) => {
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

const ARROWS: Record<string, readonly [down: number, right: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

type Cells = ReturnType<typeof useCells>;

/** What both layouts share: the cells, how they are selected, and the headers of the cases. */
function useCells({ rows, cases, selection, isUse, say, read, onSelect }: CaseGridTableProps) {
  const styles = useStyles();
  const ink = useInk();
  const facts = useCaseCellFacts();
  const activeId = useModelStore((state) => state.activeDataSetId);
  const isResults = useModelStore((state) => state.dataTableMode === 'results');
  const casesAsRows = useModelStore((state) => state.caseTableLayout === 'casesAsRows');
  const counts = { rows: rows.length, cases: cases.length };
  const { setActiveNetwork, selectNode, setActiveDataSet } = useModelStore.getState();
  /** The cell where the mouse was pressed; while it is down, moving on selects. */
  const pressed = useRef({ row: 0, shownCase: 0, dragging: false });

  const selectBlock = useCallback(
    (row: number, shownCase: number, frame: HTMLElement | null) => {
      const { row: from, shownCase: fromCase } = pressed.current;
      // What is typed in a field is stored when it loses the focus.
      frame?.focus({ preventScroll: true });
      window.getSelection()?.removeAllRanges();
      onSelect({ rows: { from, to: row }, cases: { from: fromCase, to: shownCase } });
    },
    [onSelect],
  );
  const frameOf = (event: MouseEvent) => event.currentTarget.closest<HTMLElement>('[role="grid"]');
  const press = (row: number, shownCase: number, event: MouseEvent) => {
    if (isUse || event.button !== 0) return;
    if (event.shiftKey) {
      event.preventDefault();
      return selectBlock(row, shownCase, frameOf(event));
    }
    pressed.current = { row, shownCase, dragging: true };
    window.addEventListener('mouseup', () => (pressed.current.dragging = false), { once: true });
  };
  const enter = (row: number, shownCase: number, event: MouseEvent) => {
    const { current } = pressed;
    if (!current.dragging || !event.buttons) return;
    if (hasSelection(selection) || row !== current.row || shownCase !== current.shownCase)
      selectBlock(row, shownCase, frameOf(event));
  };

  return {
    isResults,
    isRowSelected: (row: number) => !!selection.rows && isInSpan(selection.rows, row),
    selectRow(place: number, extend: boolean) {
      const { network, row } = rows[place];
      onSelect({ ...selection, rows: extendedSpan(selection.rows, place, extend) });
      setActiveNetwork(network.id);
      selectNode(row.node.id);
    },
    caseHeader(place: number, role: 'rowheader' | 'columnheader') {
      const { id } = cases[place].each;
      const { networks } = read();
      return (
        <CaseHeader
          shown={cases[place]}
          role={role}
          active={id === activeId}
          selected={!!selection.cases && isInSpan(selection.cases, place)}
          isUse={isUse}
          onSelect={(extend) => {
            if (!extend || isUse) setActiveDataSet(id);
            if (!isUse) onSelect({ ...selection, cases: extendedSpan(selection.cases, place, extend) });
          }}
          onCopy={() => say(copyCases(networks, [id]))}
          onPaste={() =>
            say(
              pasteCells(() => ({ ...read(), selection: { rows: null, cases: { from: place, to: place } } })),
            )
          }
        />
      );
    },
    cell(row: number, shownCase: number, style: CSSProperties) {
      const { each, index } = cases[shownCase];
      const edges = selectionEdges(selection, row, shownCase, counts);
      const tint =
        each.id === activeId && tintColor(ink(paletteColor(index)), 'var(--colorNeutralBackground1)', 5);
      return (
        <div
          key={`${rows[row].network.id} ${rows[row].row.key} ${each.id}`}
          role="gridcell"
          aria-selected={edges !== undefined}
          data-cell={`${row},${shownCase}`}
          className={mergeClasses(
            styles.cell,
            isResults && styles.result,
            edges !== undefined && styles.selected,
          )}
          style={{
            ...style,
            ...(edges === undefined && tint && { background: tint }),
            ...(edges && { boxShadow: linesOf(edges, casesAsRows) }),
          }}
          onMouseDown={(event) => press(row, shownCase, event)}
          onMouseEnter={(event) => enter(row, shownCase, event)}
        >
          <CaseCellContent placed={rows[row]} each={each} facts={facts} isResults={isResults} />
        </div>
      );
    },
    /** Keys of the grid itself; those in a cell are the field's. */
    onKeyDown(event: KeyboardEvent<HTMLElement>, reveal: (row: number, shownCase: number) => void) {
      if (isUse || event.target !== event.currentTarget || event.altKey || !rows.length || !cases.length)
        return;
      const { key, shiftKey, ctrlKey, metaKey } = event;
      const arrow = ARROWS[key];
      const at = { row: selection.rows?.to ?? 0, shownCase: selection.cases?.to ?? 0 };
      if (ctrlKey || metaKey) {
        if (key.toLowerCase() !== 'a') return;
        onSelect({ rows: { from: 0, to: rows.length - 1 }, cases: { from: 0, to: cases.length - 1 } });
      } else if (arrow) {
        const [down, right] = casesAsRows ? [arrow[1], arrow[0]] : arrow;
        const step = hasSelection(selection) ? ([down, right] as const) : ([0, 0] as const);
        const next = movedSelection(selection, step, shiftKey, counts);
        onSelect(next);
        reveal(next.rows!.to, next.cases!.to);
      } else if (
        hasSelection(selection) &&
        !isResults &&
        (key === 'Enter' || key === 'F2' || key.length === 1)
      ) {
        reveal(at.row, at.shownCase);
        editCell(event.currentTarget.querySelector(`[data-cell="${at.row},${at.shownCase}"]`), event);
      } else return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

const SIDES: Record<string, string> = { t: '0 1px', r: '-1px 0', b: '0 -1px', l: '1px 0' };
/** The sides when nodes stand across and cases down. */
const TURNED: Record<string, string> = { t: 'l', r: 'b', b: 'r', l: 't' };

function linesOf(edges: string, turned: boolean) {
  const sides = [...edges].map((edge) => SIDES[turned ? TURNED[edge] : edge]);
  return [...sides.map((side) => `inset ${side} 0 var(--colorBrandStroke1)`), HAIRLINES].join(', ');
}

function lineHeight(line: GridLine, cases: readonly ShownCase[], isResults: boolean): number {
  if (line.kind === 'row') return rowHeight(line.placed, cases, isResults);
  return line.kind === 'label' ? 24 : 30;
}

function rowHeight({ network, row }: PlacedRow, cases: readonly ShownCase[], isResults: boolean): number {
  if (row.kind === 'const') return CONSTANT_HEIGHT;
  const hasResult =
    isResults && cases.some(({ each }) => findObservationEntry(each.results, network.id, row.node.id));
  return hasResult ? resultHeight(row.node) + RESULT_PADDING : ROW_HEIGHT;
}

function caseWidth({ each }: ShownCase, isResults: boolean): number {
  const least = isResults ? CASE_CELL_CHART_WIDTH + 16 : LEAST_CASE_WIDTH;
  return Math.min(MOST_CASE_WIDTH, Math.max(least, Math.ceil(textWidthAt(each.id, 12)) + 62));
}

function nodeWidth({ row }: PlacedRow, isResults: boolean): number {
  const least = isResults ? CASE_CELL_CHART_WIDTH + 16 : LEAST_NODE_WIDTH;
  const name = row.kind === 'const' ? row.varName : row.node.name || row.node.id;
  return Math.min(MOST_NODE_WIDTH, Math.max(least, Math.ceil(textWidthAt(name, 12) * 1.05) + 18));
}
