import type { Node } from '../../../common/document/documentTypes';
import type { CellRefs } from '../../../common/document/tableTypes';
import type { StoreUpdate } from '../store/guardedUpdate';
import type { StoreTools } from '../store/storeActions';
import { clearCompiledTable } from '../tables/compiledTables';
import { normalisedColumn } from '../tables/normalisedShares';
import { isRankedWithParents } from '../tables/rankedTables';
import { withAuthored } from '../tables/tableStash';
import { networkOrActive, nodeOf, withMembers, withNode, withTable } from './editedNodes';

/** Edits of a probability grid by hand. Ranked nodes with parents refuse them: their grid is computed. */
export interface TableCellActions {
  /**
   * Quick edits of one node are one undo step. In a column in which nobody has said anything yet, the other states
   * share the rest.
   */
  setNptProbability(nodeId: string, row: number, column: number, value: number, networkId?: string): void;
  /** Makes the column, or each of several, add up to 1 around its constants, unless one state would become certain. */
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
      edit(nodeId, networkId, 'NPT edited', (cells) => writeFirst(cells, row, column, value), true);
    },
    normalizeNptColumn(nodeId, column, networkId) {
      edit(nodeId, networkId, 'NPT normalized', ({ rows, cellRefs }) => {
        for (const each of [column].flat()) {
          const shares = normalisedColumn(
            rows.map((row) => row[each] ?? 0),
            rows.map((_, i) => cellRefs[`${i},${each}`]),
          );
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
        if (writeFirst(cells, row, column, value)) cells.cellRefs[`${row},${column}`] = constantName;
      };
      edit(nodeId, networkId, `NPT cell = ${constantName}`, bind, true);
    },
  };
}

function withEditedCells(node: Node, change: (cells: Cells) => void): Node {
  const { table = {} } = node.configuration;
  const cells: Cells = {
    rows: (table.probabilities ?? []).map((row) => [...row]),
    cellRefs: { ...table.cellRefs },
  };
  change(cells);
  const edited = withMembers(table, {
    probabilities: cells.rows,
    cellRefs: Object.keys(cells.cellRefs).length ? cells.cellRefs : undefined,
    exprGenerated: false,
    manualEdited: true,
    authored: withAuthored(table, 'manual'),
  });
  return clearCompiledTable(withTable(node, edited));
}

/** Writes a cell; the first number in a column tells of the other states too. */
function writeFirst(cells: Cells, row: number, column: number, value: number) {
  const { rows, cellRefs } = cells;
  const isUntouched =
    rows.length > 1 &&
    rows.every((each, i) => each[column] === 1 / rows.length && !cellRefs[`${i},${column}`]);
  if (isUntouched && value >= 0 && value <= 1)
    for (const each of rows) each[column] = Number(((1 - value) / (rows.length - 1)).toPrecision(15));
  return writeCell(cells, row, column, value);
}

/** A cell that is written no longer shows a constant. False for a cell that the grid doesn't have. */
function writeCell({ rows, cellRefs }: Cells, row: number, column: number, value: number) {
  if (!(column in (rows[row] ?? []))) return false;
  rows[row][column] = value;
  delete cellRefs[`${row},${column}`];
  return true;
}
