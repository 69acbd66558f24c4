import { FormulaError } from '../../common/expressions/formula';
import type { ModelTable, NodeStates } from '../document/networkModel';
import { neverStop, type Stop } from '../work/stop';
import { addLawShares, type Bins, binsOf, makeRoomForBins, nearestBin } from './binShares';
import { columnRunner } from './columns';
import type { ReadNode, Scope } from './compile';
import { type CompiledExpression, compileNode } from './compileNode';
import { lawRow } from './lawColumns';
import { statePoints } from './stateNumbers';

interface TableRequest {
  node: ReadNode & { states: NodeStates };
  /** The axes of the table; a parent without states counts once and has no value. */
  parents: ReadNode[];
  table: Extract<ModelTable, { kind: 'expressions' }>;
  /** Its columns are the parents, by position. */
  scope: Scope;
  /** Points inside each state of a numeric parent. */
  points: number;
  stop?: Stop;
}

/** At most so many points stand for one combination of states, and so many for all; else there are fewer in each state. */
const POINTS_PER_COLUMN = 100_000;
const POINTS_IN_ALL = 20_000_000;
/** For one combination, where more is known of the states than their ends. */
const POINTS_INSIDE = 500;
/** Rows that are calculated at a time. */
const ROWS = 4096;

/**
 * The probabilities of a node's states for each combination of its parents' states, as `ModelTable` lays a grid out.
 * Each column is the mean over points inside the parents' states. `columnWords` names a column in messages.
 */
export function tableOf(
  request: TableRequest,
  columnWords: (column: number) => string = () => '',
): Float64Array {
  const { node, parents, table, points, stop = neverStop } = request;
  const sizes = parents.map(({ states }) => states?.labels.length ?? 1);
  const columns = sizes.reduce((product, size) => product * size, 1);
  const count = node.states.labels.length;
  const cells = new Float64Array(columns * count);
  makeRoomForBins(count);

  const tablers = new Map<number, Tabler>();
  const positions = new Int32Array(parents.length);
  let open: Tabler | undefined;
  for (let column = 0; column < columns; column++) {
    const expression = table.partitions.reduce(
      (index, parent) => index * sizes[parent] + positions[parent],
      0,
    );
    let tabler = tablers.get(expression);
    if (!tabler) {
      const compiled = compileNode(table.expressions[expression], node, request.scope);
      tabler = tablerOf(compiled, node, parents, points, columns, cells);
      tablers.set(expression, tabler);
    }
    if (open !== tabler) open?.flush();
    open = tabler;
    if (tabler.add(column, positions)) stop.check();
    for (let i = parents.length - 1; i >= 0 && ++positions[i] === sizes[i]; i--) positions[i] = 0;
  }
  open?.flush();
  divideBySums(cells, count, columnWords);
  return cells;
}

interface Tabler {
  /** Takes the rows of a column on; true when a full block was calculated. */
  add(column: number, positions: Int32Array): boolean;
  flush(): void;
}

function tablerOf(
  compiled: CompiledExpression,
  node: TableRequest['node'],
  parents: ReadNode[],
  wanted: number,
  columns: number,
  cells: Float64Array,
): Tabler {
  const read = compiled.program.inputs.map(({ position }) => position);
  const unread = read.find((parent) => !parents[parent].states);
  if (unread !== undefined) {
    throw new FormulaError(
      `its parent “${parents[unread].id}” has no states, so there is no column for each of them`,
      0,
    );
  }
  const numeric = read.filter((parent) => parents[parent].states?.lower).length;
  const most = Math.min(POINTS_PER_COLUMN, POINTS_IN_ALL / columns);
  const points = Math.max(1, Math.min(wanted, Math.floor(most ** (1 / Math.max(1, numeric)) + 1e-9)));
  const pointsInside = Math.max(points, Math.floor(POINTS_INSIDE ** (1 / Math.max(1, numeric))));
  const values = parents.map((parent, i) =>
    read.includes(i) ? statePoints(parent, points, pointsInside) : [],
  );

  const longest = read.reduce(
    (product, parent) => product * Math.max(...values[parent].map(({ length }) => length)),
    1,
  );
  const capacity = Math.max(ROWS, longest);
  const inputs = parents.map((_, i) => new Float64Array(read.includes(i) ? capacity : 0));
  const outs = compiled.program.results.map(() => new Float64Array(capacity));
  const run = columnRunner(compiled.program);
  const addRows = shareAdder(compiled, node, outs, cells);
  const pending: { column: number; from: number; to: number }[] = [];
  let filled = 0;

  const flush = () => {
    if (!filled) return;
    run(inputs, outs, filled);
    for (const { column, from, to } of pending) addRows(column * node.states.labels.length, from, to);
    pending.length = 0;
    filled = 0;
  };

  return {
    flush,
    add(column, positions) {
      let rows = 1;
      for (const parent of read) rows *= values[parent][positions[parent]].length;
      const full = filled + rows > capacity;
      if (full) flush();
      let inner = rows;
      for (const parent of read) {
        const own = values[parent][positions[parent]];
        inner /= own.length;
        fillPattern(inputs[parent], filled, rows, own, inner);
      }
      pending.push({ column, from: filled, to: filled + rows });
      filled += rows;
      return full;
    },
  };
}

/** Repeats the values, each `inner` times in a row, over so many rows. */
function fillPattern(out: Float64Array, start: number, rows: number, values: Float64Array, inner: number) {
  const end = start + rows;
  for (let at = start; at < end; ) {
    for (const value of values) {
      out.fill(value, at, at + inner);
      at += inner;
    }
  }
}

/**
 * Adds what the rows `from` … `to` of a program's results mean to `cells`, from `start` on: 1 for each row, spread over
 * the node's states; nothing for a row without a value. `makeRoomForBins` must have been called.
 */
export function shareAdder(
  compiled: CompiledExpression,
  node: TableRequest['node'],
  outs: Float64Array[],
  cells: Float64Array,
): (start: number, from: number, to: number) => void {
  const bins = binsOf(node);
  switch (compiled.kind) {
    case 'state':
      return (start, from, to) => {
        for (let i = from; i < to; i++) if (outs[0][i] >= 0) cells[start + outs[0][i]] += 1;
      };
    case 'shares':
      return (start, from, to) => {
        for (let i = from; i < to; i++) {
          if (outs.some((out) => Number.isNaN(out[i]))) continue;
          for (let state = 0; state < outs.length; state++) cells[start + state] += outs[state][i];
        }
      };
  }
  if (!bins) throw new FormulaError('it gives a number, but the states of this node are names', 0);
  switch (compiled.kind) {
    case 'value':
      return (start, from, to) => {
        for (let i = from; i < to; i++) {
          if (!Number.isNaN(outs[0][i])) cells[start + nearestBin(bins, outs[0][i])] += 1;
        }
      };
    case 'law': {
      const row = lawRow(
        compiled.law,
        outs,
        compiled.window,
        bins.whole && compiled.law.kind === 'continuous',
      );
      const window = compiled.window ? row.cut : undefined;
      return (start, from, to) => {
        for (let i = from; i < to; i++) {
          if (!row.load(i)) continue;
          const [a, b, c, d] = row.values;
          addLawShares(cells, start, bins, compiled.law, window, a, b, c, d);
        }
      };
    }
    case 'histogram':
      return (start, from, to) => {
        for (let i = from; i < to; i++) addHistogramShares(cells, start, bins, compiled.edges, outs, i);
      };
  }
}

/** Pieces of uniform density; one without width is a single value. */
function addHistogramShares(
  cells: Float64Array,
  start: number,
  bins: Bins,
  edges: number,
  outs: Float64Array[],
  row: number,
) {
  for (let piece = 0; piece + 1 < edges; piece++) {
    const from = outs[piece][row];
    const to = outs[piece + 1][row];
    const share = outs[edges + piece][row];
    if (!(from < to)) {
      cells[start + nearestBin(bins, from)] += share;
      continue;
    }
    for (let state = 0; state < bins.lower.length; state++) {
      const overlap = Math.min(to, bins.upper[state]) - Math.max(from, bins.lower[state]);
      if (overlap > 0) cells[start + state] += (share * overlap) / (to - from);
    }
  }
}

function divideBySums(cells: Float64Array, count: number, columnWords: (column: number) => string) {
  for (let start = 0; start < cells.length; start += count) {
    let sum = 0;
    for (let i = start; i < start + count; i++) sum += cells[i];
    if (!(sum > 0)) throw new FormulaError(`its expression has no value${columnWords(start / count)}`, 0);
    for (let i = start; i < start + count; i++) cells[i] /= sum;
  }
}
