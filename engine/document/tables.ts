/*
 * Reads the table of a node into either expressions or a grid of probabilities. The helpers return
 * a clause as a string when something is wrong, and `tableOfNode` wraps it into a full sentence in
 * an unreadable table, so a faulty table does not stop the reading of the others. The states of
 * all parents must be known by then, because they decide how many columns or expressions are
 * needed.
 */
import { NPT_CELL_LIMIT } from '../../common/document/tableSize';
import type { NodeTable } from '../../common/document/tableTypes';
import { FormulaError } from '../../common/expressions/formula';
import { texts } from './foreignRecords';
import { gridCells, isScaledGrid } from './grid';
import type { ModelNode, ModelTable } from './networkModel';
import { type NodeExpression, readExpression } from './nodeExpression';

/** The node's table by its `type`; `nodes` are those of its network. */
export function tableOfNode(node: ModelNode, nodes: ModelNode[], table: NodeTable | undefined): ModelTable {
  const unreadable = (problem: string): ModelTable => ({
    kind: 'unreadable',
    problem: `The node “${node.name}” cannot be calculated: ${problem}.`,
  });
  if (!table) return unreadable('it has no table');
  if (table.type === 'Expression' || table.type === 'Partitioned') {
    const read = expressionsOf(node, nodes, table);
    return typeof read === 'string' ? unreadable(read) : { kind: 'expressions', ...read };
  }
  if (!node.states) return unreadable('it has a probability table but no states');
  const columns = columnCount(node, nodes);
  // Checked before the cells are built, since each parent multiplies the number of columns by its
  // number of states.
  if (columns * node.states.labels.length > 100 * NPT_CELL_LIMIT) {
    return unreadable('its probability table would be too large');
  }
  const cells = gridCells(table.probabilities, node.states.labels, columns, (column) =>
    columnWords(
      node.parents.map((parent) => nodes[parent]),
      column,
    ),
  );
  if (typeof cells === 'string') return unreadable(cells);
  return { kind: 'grid', cells, ...(isScaledGrid(table.probabilities!) && { scaled: true }) };
}

/** One column for each combination of the parents' states; a parent without states counts once. */
function columnCount(node: ModelNode, nodes: ModelNode[]): number {
  // Parents with 2 states, no states and 3 states make 2 * 1 * 3 = 6 columns; without parents the
  // start value leaves one.
  return node.parents.reduce((count, parent) => count * (nodes[parent].states?.labels.length ?? 1), 1);
}

/** " where Rain = yes and Wind = strong": the parents' states behind a column, or nothing without parents. */
export function columnWords(parents: Pick<ModelNode, 'name' | 'states'>[], column: number): string {
  const words: string[] = [];
  // The last parent changes fastest. With 2 states for Rain and 3 for Wind, column 4 gives Wind 4
  // % 3 = 1 and leaves 1 for Rain, the second state of both. The parents are copied before
  // `reverse`, which would otherwise turn the caller's array round.
  let rest = column;
  for (const { name, states } of [...parents].reverse()) {
    if (!states) continue;
    const { labels } = states;
    words.unshift(`${name} = ${labels[rest % labels.length]}`);
    rest = Math.floor(rest / labels.length);
  }
  return words.length ? ` where ${words.join(' and ')}` : '';
}

function expressionsOf(node: ModelNode, nodes: ModelNode[], table: NodeTable) {
  const { type } = table;
  const expressions = texts(table.expressions);
  const partitions = texts(table.partitions);
  const parentIds = node.parents.map((parent) => nodes[parent].id);
  // These are positions among the node's parents, not in the network. A plain expression has none,
  // so `wanted` stays 1 below.
  const positions = type === 'Partitioned' ? partitions.map((id) => parentIds.indexOf(id)) : [];
  const missing = positions.indexOf(-1);
  if (missing >= 0) return `it is partitioned on “${partitions[missing]}”, which is not one of its parents`;
  const wanted = positions.reduce(
    (count, position) => count * (nodes[node.parents[position]].states?.labels.length ?? 1),
    1,
  );
  if (!expressions.length) return 'it has no expression';
  if (type === 'Partitioned' && expressions.length !== wanted) {
    return `it has ${expressions.length} expressions for ${wanted} combinations of the states it is partitioned on`;
  }
  const read: NodeExpression[] = [];
  // The cut matters for a plain expression, of which only the first text is read.
  for (const text of expressions.slice(0, wanted)) {
    try {
      read.push(readExpression(text, node.type));
    } catch (error) {
      if (!(error instanceof FormulaError)) throw error;
      // The closing full stop goes because `tableOfNode` adds its own.
      return `its expression ${shortened(text)} is wrong. ${error.message.replace(/\.$/, '')}`;
    }
  }
  return { partitions: positions, expressions: read };
}

function shortened(text: string) {
  return text.length > 80 ? `${text.slice(0, 77)}…` : text;
}
