/*
 * Draws the table of cases and nodes in one of two directions, as the layout in the model store
 * says. Each direction works out the heights of its lines and the widths of its columns, lets
 * `useGridWindow` find what is in view, and gives `GridFrame` the functions that draw it. Cells,
 * case headers, selection and keys come from `useCaseCells` in both, and a cell is always asked
 * for by the place of its row in `rows` and then the index of its case, whichever way the table
 * lies. The starts of columns don't include the names at the side, so `width` is added to each.
 */
import { makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import { useGridWindow } from '../../kit/blocks/gridWindow';
import { useModelStore } from '../../model/store/modelStore';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { networkColor } from '../../widgets/pickers/NetworkPicker';
import { GridFrame, useGridStyles } from './CaseGridFrame';
import { ColumnHeader, RowHeader } from './CaseGridHeaders';
import { AcrossLine, DataSetLine } from './CaseGridLines';
import { type GridLine, lineKey, type PlacedRow } from './caseGridRows';
import {
  caseHeights,
  caseNamesWidth,
  caseWidth,
  HEAD_HEIGHT,
  LEAST_CASE_WIDTH,
  LEAST_NODE_WIDTH,
  lineHeight,
  nodeWidth,
  resultWidth,
} from './caseGridSizes';
import { constructTable } from './constructTable';
import { type CaseGridTableProps, useCaseCells } from './useCaseCells';
import { useNameWidth } from './useNameWidth';

/**
 * Without `touchAction` set to none, a drag by touch would be taken by the browser for scrolling.
 */
const useHandleStyles = makeStyles({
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
});

/** Cases against nodes, in either direction. Only what is in view is drawn. */
export function CaseGridTable(props: CaseGridTableProps) {
  // Two components and not one with branches, so each can call its own hooks. Changing the layout
  // unmounts one and mounts the other, and any state kept in their hooks starts anew.
  const layout = useModelStore((state) => state.caseTableLayout);
  return layout === 'nodesAsRows' ? <NodesDown {...props} /> : <CasesDown {...props} />;
}

function NodesDown(props: CaseGridTableProps) {
  const { lines, rows, cases, isUse, scope } = props;
  const styles = useGridStyles();
  const grid = useCaseCells(props);
  const resize = useHandleStyles();
  const { width, handle } = useNameWidth();
  const { isResults } = grid;
  // One height for every line, headings included, so that an index into `lines` fits here too.
  const heights = useMemo(
    () => lines.map((line) => lineHeight(line, cases, isResults)),
    [lines, cases, isResults],
  );
  // With results, all columns share one least width, taken from all rows and cases, because every
  // column crosses every row.
  const widths = useMemo(() => {
    const least = isResults ? resultWidth(rows, cases) : LEAST_CASE_WIDTH;
    return cases.map((each) => caseWidth(each, least));
  }, [rows, cases, isResults]);
  const view = useGridWindow({ lines: heights, head: HEAD_HEIGHT, columns: widths, side: width });
  // The name at the side is always drawn, but cells only for the columns in view. Rows of a group
  // of networks can't be hidden from here, and nothing can be selected while the model is only
  // used.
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
      onKeyDown={grid.onKeyDown}
      view={view}
      width={width}
      headHeight={HEAD_HEIGHT}
      lineOfRow={(place) => lines.findIndex((line) => line.kind === 'row' && line.place === place)}
      columnOfCase={(place) => place}
      corner={
        <>
          Network / Node
          {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged */}
          <div
            role="separator"
            aria-label="Resize node column"
            title="Drag to resize the Node column"
            className={resize.handle}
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

/**
 * The same table turned round: a line is a case and a column is a row of `rows`, so both mappings
 * for the frame just pass on the index they need. `lines` is not used. The networks stand in a
 * head row of their own instead, and the notes on data sets above the grid.
 */
function CasesDown(props: CaseGridTableProps) {
  const { rows, cases, isUse, scope } = props;
  const styles = useGridStyles();
  const grid = useCaseCells(props);
  const model = useModelStore((state) => state.model);
  // The handle is not taken, so the width can't be dragged in this layout, yet the width set in
  // the other one is still the upper limit. At 240 there, case names that need 120 get 120, and
  // those that need 300 get 240.
  const { width: nameWidth } = useNameWidth();
  // The names of cases are mostly shorter than those of nodes.
  const width = useMemo(() => Math.min(nameWidth, caseNamesWidth(cases)), [nameWidth, cases]);
  const { isResults } = grid;
  const heights = useMemo(() => caseHeights(rows, cases, isResults), [rows, cases, isResults]);
  // Here each column belongs to one row, so with results its least width comes from that row alone
  // and a wide one does not stretch the others.
  const widths = useMemo(
    () => rows.map((row) => nodeWidth(row, isResults ? resultWidth([row], cases) : LEAST_NODE_WIDTH)),
    [rows, cases, isResults],
  );
  // One row for the networks and one for the nodes below them. `useGridWindow` and the frame must
  // be given the same height.
  const headHeight = 2 * HEAD_HEIGHT;
  const view = useGridWindow({ lines: heights, head: headHeight, columns: widths, side: width });
  // Networks without a data table drop out, since an empty array adds nothing to the result.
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
        onKeyDown={grid.onKeyDown}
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
                  borderBottom: '1px solid var(--colorNeutralStroke3)',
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
  // `end` is the place after the last row of a run. For the networks A, A, B, A the runs are 0 to
  // 2, 2 to 3 and 3 to 4. A network can thus have several runs, which is why the head uses `first`
  // as the key. The width of a run is `columnStarts[end]` less `columnStarts[first]`, so the
  // starts must hold one entry more than there are columns: for widths 80, 100 and 60 they are 0,
  // 80, 180 and 240, and the run from 1 to 3 is 160 wide.
  const runs: { network: PlacedRow['network']; first: number; end: number }[] = [];
  rows.forEach(({ network }, place) => {
    const last = runs.at(-1);
    // Compared by identity, so the rows of a network must hold the same object to be joined.
    if (last?.network === network) last.end = place + 1;
    else runs.push({ network, first: place, end: place + 1 });
  });
  return runs;
}
