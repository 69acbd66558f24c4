import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { INTERVAL_TYPES } from '../../../common/document/nodeTypeClasses';
import { formatIntervalState } from '../../../common/document/stateIntervals';
import { NPT_CELL_LIMIT, tableCellCount } from '../../../common/document/tableSize';
import type { CellRefs } from '../../../common/document/tableTypes';
import type { Grid } from './gridFrames';

// A grid has a row per state of the node and a column per combination of its parents' states. The parents stand
// in the order of the links, the last one changes fastest, and one that is linked twice counts twice.

export interface TableHeaderCell {
  label: string;
  colSpan?: number;
  /** The position of the state that the cell names. */
  index?: number;
}

export interface TableHeaderLayout {
  /** The node's name over the whole width, then a row per parent: its label and its states. */
  columnHeaders: TableHeaderCell[][];
  rowHeaders: string[];
  rows: number[][];
  columns: number;
  parents: Node[];
}

/** The node's states as table headers show them. */
export function stateLabels({ configuration: { type, states = [] } }: Node): string[] {
  if (!INTERVAL_TYPES.includes(type)) return states;
  return states.map((label) => formatIntervalState(label, type === 'IntegerInterval'));
}

export function tableHeaders(network: Network, node: Node): TableHeaderLayout {
  const linked = network.links
    .filter(({ child }) => child === node.id)
    .flatMap(({ parent, lag = 0 }) => {
      const found = network.nodes.find(({ id }) => id === parent);
      return found ? { parent: found, lag: network.kind === 'dynamic' ? lag : 0 } : [];
    });
  const counts = linked.map(({ parent }) => stateCount(parent));
  const spans = columnSpans(counts);
  const columns = product(counts);
  const parentRows = linked.map(({ parent, lag }, i) => {
    const states = stateLabels(parent).map((label, index) => ({
      label,
      index,
      ...(spans[i] > 1 && { colSpan: spans[i] }),
    }));
    // Nobody draws a table past the limit, and its headers alone would fill the memory.
    const repeats = columns && columns <= NPT_CELL_LIMIT ? columns / (counts[i] * spans[i]) : 1;
    const label = (parent.name || parent.id) + (lag > 0 ? ` (t−${lag})` : '');
    return [{ label }, ...Array.from({ length: repeats }, () => states).flat()];
  });
  return {
    columnHeaders: [[{ label: node.name || node.id, colSpan: columns + 1 }], ...parentRows],
    rowHeaders: stateLabels(node),
    rows: node.configuration.table?.probabilities ?? [],
    columns,
    parents: linked.map(({ parent }) => parent),
  };
}

/** The size of the node's grid; nothing where the node or a parent has no states to span it. */
export function tableShape(network: Network, node: Node): { rows: number; cols: number } | null {
  const parents = network.links
    .filter(({ child }) => child === node.id)
    .map(({ parent }) => network.nodes.find(({ id }) => id === parent));
  const spanned = [node, ...parents].every((each) => each && !isSimulationNode(each) && stateCount(each) > 0);
  if (!spanned) return null;
  return { rows: stateCount(node), cols: product(parents.map((parent) => stateCount(parent!))) };
}

/** The stored grid where it fits the parents, or is too large to be built anew; else all states alike. */
export function tableFittedToParents(node: Node, parents: Node[]): number[][] {
  const stored = node.configuration.table?.probabilities ?? [];
  const rows = stateCount(node);
  if (!rows) return stored.length ? [] : stored;
  const counts = columnCounts(parents);
  if (tableCellCount(rows, counts) > NPT_CELL_LIMIT) return stored;
  const columns = product(counts);
  if (stored.length === rows && hasWidth(stored, columns)) return stored;
  return Array.from({ length: rows }, () => new Array<number>(columns).fill(1 / rows));
}

/**
 * The grid after the links from its parents changed places. `parents` are those before, and `order` names for each
 * new place the old one: parents that are linked twice can't be told apart otherwise.
 */
export function tableColumnsReordered<G extends Grid>(grid: G, parents: Node[], order: number[]): G {
  const counts = columnCounts(parents);
  const spans = columnSpans(counts);
  const newCounts = order.map((place) => counts[place]);
  const newSpans = columnSpans(newCounts);
  const total = product(counts);
  if (!grid.probabilities?.length || !hasWidth(grid.probabilities, total)) return grid;
  const columns = Array.from({ length: total }, (_, column) =>
    order.reduce(
      (old, place, i) => old + (Math.floor(column / newSpans[i]) % newCounts[i]) * spans[place],
      0,
    ),
  );
  const { probabilities, cellRefs, typed, unfilled } = grid;
  const inOrder = (rows: number[][]) => rows.map((row) => columns.map((column) => row[column]));
  const moved = { ...grid, probabilities: inOrder(probabilities) };
  if (cellRefs) moved.cellRefs = cellRefsOfColumns(cellRefs, columns, probabilities.length);
  if (typed) moved.typed = inOrder(typed);
  if (unfilled) moved.unfilled = columns.flatMap((old, column) => (unfilled.includes(old) ? column : []));
  return moved;
}

function cellRefsOfColumns(cellRefs: CellRefs, columns: number[], rows: number): CellRefs {
  const cells = columns.flatMap((old, column) =>
    Array.from({ length: rows }, (_, row) => [`${row},${column}`, cellRefs[`${row},${old}`]] as const),
  );
  return Object.fromEntries(cells.filter(([, name]) => name !== undefined));
}

function hasWidth(rows: number[][], width: number) {
  return rows.every((row) => row.length === width);
}

/** A parent without states spans the columns as one state does. */
function columnCounts(parents: Node[]) {
  return parents.map((parent) => Math.max(1, stateCount(parent)));
}

/** How many neighbouring columns share a state, for each parent. */
function columnSpans(counts: number[]) {
  return counts.map((_, i) => product(counts.slice(i + 1)));
}

function product(counts: number[]) {
  return counts.reduce((total, count) => total * count, 1);
}
