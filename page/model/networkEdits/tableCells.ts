import type { Node } from '../../../common/document/documentTypes';
import type { CellRefs } from '../../../common/document/tableTypes';
import type { StoreUpdate } from '../store/guardedUpdate';
import type { StoreTools } from '../store/storeActions';
import { clearCompiledTable } from '../tables/compiledTables';
import { normalisedColumn } from '../tables/normalisedShares';
import { isRankedWithParents } from '../tables/rankedTables';
import { isTypedGrid, withAuthored } from '../tables/tableStash';
import { networkOrActive, nodeOf, withMembers, withNode, withTable } from './editedNodes';

/** Edits of a probability grid by hand. Ranked nodes with parents refuse them: their grid is computed. */
export interface TableCellActions {
  /** Quick edits of one node are one undo step. The number that stands there counts as typed from then on. */
  setNptProbability(nodeId: string, row: number, column: number, value: number, networkId?: string): void;
  /** Makes the column, or each of several, add up to 1 around its constants. */
  normalizeNptColumn(nodeId: string, column: number | number[], networkId?: string): void;
  /** Writes the rows of numbers from a cell on; what lies outside the grid is ignored. */
  pasteNpt(
    nodeId: string,
    firstRow: number,
    firstColumn: number,
    block: number[][],
    networkId?: string,
  ): void;
  /** The cell shows the constant, and follows it. */
  setNptCellConstant(
    nodeId: string,
    row: number,
    column: number,
    constantName: string,
    networkId?: string,
  ): void;
}

/** A copy of a node's grid, to be written to. */
interface Cells {
  rows: number[][];
  cellRefs: CellRefs;
  /** The columns that were written to. */
  written: Set<number>;
}

export function tableCellActions({ get, guardedUpdate, mergingUpdate }: StoreTools): TableCellActions {
  function edit(
    nodeId: string,
    networkId: string | undefined,
    what: string,
    change: (cells: Cells) => void,
    merges = false,
  ) {
    const state = get();
    const network = networkOrActive(state, networkId);
    const node = nodeOf(network, nodeId);
    if (!network || !node || isRankedWithParents(network, node)) return;
    const model = withNode(state.model, network.id, nodeId, () => withEditedCells(node, change));
    const patch: StoreUpdate = { model, why: [[network.id, `${what}: ${node.name || nodeId}`]] };
    if (merges) mergingUpdate(`npt:${network.id}:${nodeId}`, patch);
    else guardedUpdate(patch);
  }

  return {
    setNptProbability(nodeId, row, column, value, networkId) {
      const { table = {} } = nodeOf(networkOrActive(get(), networkId), nodeId)?.configuration ?? {};
      const isSaid =
        table.probabilities?.[row]?.[column] === value &&
        isTypedGrid(table) &&
        !table.cellRefs?.[`${row},${column}`] &&
        !table.unfilled?.includes(column);
      if (isSaid) return;
      edit(nodeId, networkId, 'NPT edited', (cells) => writeCell(cells, row, column, value), true);
    },
    normalizeNptColumn(nodeId, column, networkId) {
      edit(nodeId, networkId, 'NPT normalized', ({ rows, cellRefs, written }) => {
        for (const each of [column].flat()) {
          const shares = normalisedColumn(
            rows.map((row) => row[each] ?? 0),
            rows.map((_, i) => cellRefs[`${i},${each}`]),
          );
          if (shares) written.add(each);
          shares?.forEach((share, i) => {
            rows[i][each] = share;
          });
        }
      });
    },
    pasteNpt(nodeId, firstRow, firstColumn, block, networkId) {
      edit(nodeId, networkId, 'NPT pasted', (cells) => {
        block.forEach((values, i) => {
          values.forEach((value, j) => {
            if (Number.isFinite(value)) writeCell(cells, firstRow + i, firstColumn + j, value);
          });
        });
      });
    },
    setNptCellConstant(nodeId, row, column, constantName, networkId) {
      const node = nodeOf(networkOrActive(get(), networkId), nodeId);
      const constant = node?.configuration.variables?.find(({ name }) => name === constantName);
      const value = Number(constant?.value ?? Number.NaN);
      if (!Number.isFinite(value)) return;
      const bind = (cells: Cells) => {
        if (writeCell(cells, row, column, value)) cells.cellRefs[`${row},${column}`] = constantName;
      };
      edit(nodeId, networkId, `NPT cell = ${constantName}`, bind, true);
    },
  };
}

function withEditedCells(node: Node, change: (cells: Cells) => void): Node {
  const { table = {} } = node.configuration;
  const rows = (table.probabilities ?? []).map((row) => [...row]);
  const cells: Cells = { rows, cellRefs: { ...table.cellRefs }, written: new Set() };
  change(cells);
  const { cellRefs, written } = cells;
  // In a column that is written the other numbers count as typed beside the constants as they are.
  const typed = table.typed?.map((row, i) =>
    row.map((value, column) => (written.has(column) ? rows[i][column] : value)),
  );
  const unfilled = table.unfilled?.filter((column) => !written.has(column));
  const edited = withMembers(table, {
    probabilities: rows,
    cellRefs: Object.keys(cellRefs).length ? cellRefs : undefined,
    typed,
    unfilled: unfilled?.length ? unfilled : undefined,
    exprGenerated: false,
    manualEdited: true,
    authored: withAuthored(table, 'manual'),
  });
  return clearCompiledTable(withTable(node, edited));
}

/** A cell that is written no longer shows a constant. False for a cell that the grid doesn't have. */
function writeCell({ rows, cellRefs, written }: Cells, row: number, column: number, value: number) {
  if (!(column in (rows[row] ?? []))) return false;
  rows[row][column] = value;
  delete cellRefs[`${row},${column}`];
  written.add(column);
  return true;
}
