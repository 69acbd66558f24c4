import { FormulaError } from '../../common/expressions/formula';
import { cumulativeEnds } from '../../common/laws/lawBins';
import type { ModelTable, NodeStates } from '../document/networkModel';
import { isNumber } from '../document/states';
import { neverStop, type Stop } from '../work/stop';
import { addLawShares, type Bins, binsOf, isBeyond, makeRoomForBins, nearestBin } from './binShares';
import { columnRunner } from './columns';
import type { ReadNode, Scope } from './compile';
import { type CompiledExpression, compileNode } from './compileNode';
import { lawRow } from './lawColumns';
import { stateEnds, statePoints } from './stateNumbers';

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
/** What a state counts that only the end of a parent's range leads to, in parts of one of the points. */
const AT_END = 0.25;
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
      tabler = tablerOf(compiled, node, parents, points, cells);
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
  cells: Float64Array,
): Tabler {
  const read = compiled.program.inputs.map(({ position }) => position);
  const count = node.states.labels.length;
  const columns = cells.length / count;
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
  const values = parents.map((parent, i) => (read.includes(i) ? statePoints(parent, points) : []));

  // A value that follows from its parents may lie in a state that none of their points leads to.
  const ranged = read.filter((parent) => isNumber(parents[parent]));
  const readsEnds =
    (compiled.kind === 'value' || compiled.kind === 'state') && ranged.length > 0 && points > 1;
  const ends = parents.map((parent, i) => (ranged.includes(i) ? stateEnds(parent, values[i]) : values[i]));
  const patterns = readsEnds ? [values, ends] : [values];

  const longest = read.reduce(
    (product, parent) => product * Math.max(...values[parent].map(({ length }) => length)),
    1,
  );
  const capacity = Math.max(ROWS, patterns.length * longest);
  const inputs = parents.map((_, i) => new Float64Array(read.includes(i) ? capacity : 0));
  const outs = compiled.program.results.map(() => new Float64Array(capacity));
  const run = columnRunner(compiled.program);
  const addRows = shareAdder(compiled, node, outs, cells);
  const pending: { column: number; from: number; to: number; upTo: number }[] = [];
  let filled = 0;

  const flush = () => {
    if (!filled) return;
    run(inputs, outs, filled);
    for (const { column, from, to, upTo } of pending) {
      const start = column * count;
      addRows(start, from, to);
      if (upTo > to) addEnds(start, to, upTo);
    }
    pending.length = 0;
    filled = 0;
  };
  const addEnds = (start: number, from: number, to: number) => {
    const before = cells.slice(start, start + count);
    addRows(start, from, to);
    for (let i = 0; i < count; i++)
      cells[start + i] = before[i] || cells[start + i] * AT_END ** ranged.length;
  };

  return {
    flush,
    add(column, positions) {
      const counts = patterns.map((pattern) =>
        read.reduce((product, parent) => product * pattern[parent][positions[parent]].length, 1),
      );
      const [rows, more = 0] = counts;
      const full = filled + rows + more > capacity;
      if (full) flush();
      const from = filled;
      for (const [k, pattern] of patterns.entries()) {
        let inner = counts[k];
        for (const parent of read) {
          const own = pattern[parent][positions[parent]];
          inner /= own.length;
          fillPattern(inputs[parent], filled, counts[k], own, inner);
        }
        filled += counts[k];
      }
      pending.push({ column, from, to: from + rows, upTo: filled });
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
 * the node's states; nothing for a row without a value. Gives how much of them lies outside of all states of a range,
 * whatever was made of that. `makeRoomForBins` must have been called.
 */
export function shareAdder(
  compiled: CompiledExpression,
  node: TableRequest['node'],
  outs: Float64Array[],
  cells: Float64Array,
): (start: number, from: number, to: number) => number {
  const bins = binsOf(node);
  switch (compiled.kind) {
    case 'state':
      return (start, from, to) => {
        for (let i = from; i < to; i++) if (outs[0][i] >= 0) cells[start + outs[0][i]] += 1;
        return 0;
      };
    case 'shares':
      return (start, from, to) => {
        for (let i = from; i < to; i++) {
          if (outs.some((out) => Number.isNaN(out[i]))) continue;
          for (let state = 0; state < outs.length; state++) cells[start + state] += outs[state][i];
        }
        return 0;
      };
  }
  if (!bins) throw new FormulaError('it gives a number, but the states of this node are names', 0);
  switch (compiled.kind) {
    case 'value':
      return (start, from, to) => {
        let outside = 0;
        for (let i = from; i < to; i++) {
          const value = outs[0][i];
          if (Number.isNaN(value)) continue;
          cells[start + nearestBin(bins, value)] += 1;
          if (isBeyond(bins, value)) outside++;
        }
        return outside;
      };
    case 'law': {
      const row = lawRow(
        compiled.law,
        outs,
        compiled.window,
        bins.whole && compiled.law.kind === 'continuous',
      );
      const window = compiled.window ? row.cut : undefined;
      const ends = cumulativeEnds(compiled.law, bins.lower, bins.upper);
      return (start, from, to) => {
        let outside = 0;
        for (let i = from; i < to; i++) {
          if (!row.load(i)) continue;
          const [a, b, c, d] = row.values;
          outside += addLawShares(cells, start, ends, compiled.law, window, a, b, c, d);
        }
        return outside;
      };
    }
    case 'histogram':
      return (start, from, to) => {
        let outside = 0;
        for (let i = from; i < to; i++)
          outside += addHistogramShares(cells, start, bins, compiled.edges, outs, i);
        return outside;
      };
  }
}

/** Pieces of uniform density; one without width is a single value. Gives the share that lies in no state. */
function addHistogramShares(
  cells: Float64Array,
  start: number,
  bins: Bins,
  edges: number,
  outs: Float64Array[],
  row: number,
): number {
  let [all, held] = [0, 0];
  for (let piece = 0; piece + 1 < edges; piece++) {
    const from = outs[piece][row];
    const to = outs[piece + 1][row];
    const share = outs[edges + piece][row];
    all += share;
    if (!(from < to)) {
      cells[start + nearestBin(bins, from)] += share;
      held += isBeyond(bins, from) ? 0 : share;
      continue;
    }
    for (let state = 0; state < bins.lower.length; state++) {
      const overlap = Math.min(to, bins.upper[state]) - Math.max(from, bins.lower[state]);
      if (!(overlap > 0)) continue;
      const part = (share * overlap) / (to - from);
      cells[start + state] += part;
      held += part;
    }
  }
  return all > 0 ? Math.max(0, 1 - held / all) : 0;
}

function divideBySums(cells: Float64Array, count: number, columnWords: (column: number) => string) {
  for (let start = 0; start < cells.length; start += count) {
    let sum = 0;
    for (let i = start; i < start + count; i++) sum += cells[i];
    if (!(sum > 0)) throw new FormulaError(`its expression has no value${columnWords(start / count)}`, 0);
    for (let i = start; i < start + count; i++) cells[i] /= sum;
  }
}
