import type { Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { isPartFixed, partitionFactors } from '../../model/elicitation/partitionFactors';
import { withTable } from '../../model/networkEdits/editedNodes';
import { type TableHeaderLayout, tableHeaders } from '../../model/tables/tableShapes';
import { elicitationParts, partLabel } from '../record/elicitationParts';

/** The layout of the node's table as if it held these probabilities. */
export function tableGridWith(network: Network, node: Node, probabilities: number[][]): TableHeaderLayout {
  return tableHeaders(network, withTable(node, { ...node.configuration.table, probabilities }));
}

/** Where a column of the elicited table comes from. */
export type ColumnProvenance = 'given' | 'adjusted' | 'inferred';

/** The answers by the column that they fill. */
export type GivenColumns = ReadonlyMap<number, number[]>;

/** So far a column may be from the answer and still count as given. */
const GIVEN_TOLERANCE = 0.005;

/** A column that is not fitted yet counts as its answer says. */
export function columnProvenance(rows: number[][], column: number, given: GivenColumns): ColumnProvenance {
  const answer = given.get(column);
  if (!answer) return 'inferred';
  const isMoved = rows.some((row, state) => Math.abs(row[column] - (answer[state] ?? 0)) > GIVEN_TOLERANCE);
  return isMoved ? 'adjusted' : 'given';
}

/** A table in parts, each a block of columns. */
export interface PartitionColumnLayout {
  /** Columns in one part. */
  size: number;
  labels: string[];
  /** Whether the part always has one outcome. */
  fixed: boolean[];
}

/** Nothing unless the factors that split the table are its outermost, in the same order. */
export function partitionColumnLayout(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): PartitionColumnLayout | undefined {
  const split = partitionFactors(record);
  const parents = nodeParents(network, node);
  if (!split.length || split.some(({ id }, i) => parents[i]?.id !== id)) return undefined;
  const parts = elicitationParts(network, record);
  return {
    size: parents.slice(split.length).reduce((size, parent) => size * Math.max(1, stateCount(parent)), 1),
    labels: parts.map((part) => partLabel(network, record, part)),
    fixed: parts.map(({ key }) => !!isPartFixed(record, key)),
  };
}

/** The grid with the columns of parts that always have one state. */
export function fillFixedParts(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  grid: number[][],
  layout: PartitionColumnLayout | undefined,
): number[][] {
  if (!layout?.fixed.some(Boolean)) return grid;
  const { states = [] } = node.configuration;
  const fixed = elicitationParts(network, record).map(({ key }) => isPartFixed(record, key));
  return grid.map((cells, row) =>
    cells.map((cell, column) => {
      const outcome = fixed[Math.floor(column / layout.size)];
      return outcome && 'state' in outcome ? Number(states[row] === outcome.state) : cell;
    }),
  );
}

/** Whether two grids hold the same numbers; open cells are alike. */
export function sameGrid(one: number[][], other: number[][]): boolean {
  const sameCell = (a: number, b: number) => a === b || (Number.isNaN(a) && Number.isNaN(b));
  const sameRow = (cells: number[], others: number[]) =>
    cells.length === others.length && cells.every((cell, column) => sameCell(cell, others[column]));
  return (
    one === other || (one.length === other.length && one.every((cells, row) => sameRow(cells, other[row])))
  );
}
