import type { Network, Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import { isDiscreteNode, nodeStateValues } from '../../../common/document/nodeTypeClasses';
import { nodeParents } from '../../../common/document/parentCombinations';
import { isTableTooLarge } from '../../../common/document/tableSize';
import type { ElicitationRecord, FactorValue } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { elicitationKind } from '../../model/elicitation/elicitationTypes';
import { isPartFixed } from '../../model/elicitation/partitionFactors';
import { partKeyOf } from './elicitationParts';

/** One row per state, one column per combination of the parents' states; an open cell is not a number. */
export type AnsweredGrid = number[][];

/** The answers as columns of the node's table; nothing for a table too large to build. */
export function answeredGrid(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): AnsweredGrid | undefined {
  if (isTableTooLarge(network, node)) return undefined;
  const columns = tableColumnCount(network, node);
  const grid = Array.from({ length: stateCount(node) }, () => new Array<number>(columns).fill(NaN));
  for (const [column, probabilities] of answersByColumn(network, node, record))
    for (const [row, probability] of probabilities.entries()) grid[row][column] = probability;
  return grid;
}

/** By the table's column; of two answers for one the later counts, and none where the outcome is always the same. */
export function answersByColumn(
  network: Network,
  node: Node,
  record: ElicitationRecord,
): Map<number, number[]> {
  const columns = new Map<number, number[]>();
  for (const { config, probabilities } of record.answers) {
    if (isPartFixed(record, partKeyOf(record, config))) continue;
    const column = columnIndexOf(network, node, config);
    if (column !== undefined && probabilities?.length === stateCount(node))
      columns.set(column, probabilities);
  }
  return columns;
}

/** A grid with its open cells taken from the answers. */
export function answeredGridWithFallback(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  grid: (number | null)[][] | undefined,
): AnsweredGrid | undefined {
  const answered = answeredGrid(network, node, record);
  if (!grid) return answered;
  return answered?.map((cells, row) =>
    cells.map((cell, column) => {
      const given = grid[row]?.[column];
      return typeof given === 'number' && Number.isFinite(given) ? given : cell;
    }),
  );
}

/** The grid with one column as it is being answered. */
export function replaceGridColumn(
  grid: AnsweredGrid,
  column: number | undefined,
  values: number[] | undefined,
): AnsweredGrid {
  if (column === undefined || !values) return grid;
  return grid.map((cells, row) => cells.with(column, values[row] ?? NaN));
}

export function columnIndexOf(network: Network, node: Node, config: ElicitationCase): number | undefined {
  let column = 0;
  for (const parent of nodeParents(network, node)) {
    const values = discreteValues(parent);
    const position = values?.indexOf(config[parent.id]) ?? -1;
    if (position < 0) return undefined;
    column = column * values!.length + position;
  }
  return column;
}

export function configOfColumn(network: Network, node: Node, column: number): ElicitationCase | undefined {
  const config: ElicitationCase = {};
  let rest = column;
  for (const parent of nodeParents(network, node).reverse()) {
    const values = discreteValues(parent);
    if (!values?.length) return undefined;
    config[parent.id] = values[rest % values.length];
    rest = Math.floor(rest / values.length);
  }
  return config;
}

export function tableColumnCount(network: Network, node: Node): number {
  return nodeParents(network, node).reduce((count, parent) => count * Math.max(1, stateCount(parent)), 1);
}

/** The expert's one answer is the whole table. */
export function isRootDiscrete(network: Network, node: Node): boolean {
  return hasOnlyDiscreteParents(network, node) && !nodeParents(network, node).length;
}

/** Every case is one column of the table. */
export function hasOnlyDiscreteParents(network: Network, node: Node): boolean {
  const kind = elicitationKind(node);
  return (
    (kind === 'binary' || kind === 'discrete' || kind === 'ranked') &&
    nodeParents(network, node).every(isDiscreteNode)
  );
}

function discreteValues(parent: Node): FactorValue[] | undefined {
  return isDiscreteNode(parent) ? nodeStateValues(parent) : undefined;
}
