import { memoryViews } from '../numeric/kernels';
import { neverStop, type Stop } from '../work/stop';
import type { Join } from './joins';
import type { Solution } from './propagate';
import type { Tree } from './tree';
import type { HeldTree } from './treeSolver';

/**
 * Joint draws of all variables given the findings: one column of states for each variable, position i being the
 * same draw in all of them. `uniforms` gives the random numbers in [0, 1) that are spent on a variable, so that
 * a variable's numbers stay the same whatever else the network holds. The solution must be that of all variables.
 * Ancestral sampling from the roots of the junction tree (Dawid, 1992).
 */
export function drawStates(
  solution: Solution,
  count: number,
  uniforms: (variable: number) => ArrayLike<number>,
  stop: Stop = neverStop,
): Int32Array[] {
  const { tree, base, facts, states } = solution.hold(stop);
  const columns = Array.from(tree.ranks, () => new Int32Array(count));
  for (const [variable, { state }] of facts) if (state > 0) columns[variable].fill(state);
  for (let join = tree.joins.length - 1; join >= 0; join--) {
    stop.check();
    drawSummed({ tree, base, facts }, tree.joins[join], columns, count, uniforms);
  }
  columns.forEach((column, variable) => {
    const real = states[variable];
    if (real.every((state, i) => state === i)) return;
    for (let draw = 0; draw < count; draw++) column[draw] = real[column[draw]];
  });
  return columns;
}

/** Above this many cells the cumulative chances are not kept but made for each draw. */
const KEPT_CELLS = 2 ** 20;

/** Draws the variables that a join sums out, given those it passes on, which are drawn already. */
function drawSummed(
  held: HeldTree,
  { x, y, z }: Join,
  columns: Int32Array[],
  count: number,
  uniforms: (variable: number) => ArrayLike<number>,
) {
  const { tree } = held;
  const tables = y < 0 ? [x] : [x, y];
  const given = tree.tables[z].axes;
  const summed = [...new Set(tables.flatMap((table) => tree.tables[table].axes))].filter(
    (axis) => !given.includes(axis),
  );
  if (summed.length === 0) return;
  const choices = summed.reduce((product, axis) => product * tree.sizes[axis], 1);
  const kept = tree.tables[z].cells * choices <= KEPT_CELLS;
  const sums = new Float64Array(kept ? tree.tables[z].cells * choices : choices);
  const done = new Uint8Array(kept ? tree.tables[z].cells : 0);
  const addUp = cumulativeChances(held, tables, given, summed, sums);
  const rows = cellsAt(given, columns, count, tree);
  const numbers = uniforms(tree.variables[summed[0]]);
  const drawn = summed.length === 1 ? columns[tree.variables[summed[0]]] : new Int32Array(count);

  for (let draw = 0; draw < count; draw++) {
    const row = rows[draw];
    const from = kept ? row * choices : 0;
    if (!kept || done[row] === 0) {
      addUp(row, from);
      if (kept) done[row] = 1;
    }
    // The first choice whose cumulative chance exceeds the number: never one of chance 0.
    const goal = numbers[draw] * sums[from + choices - 1];
    let low = from;
    for (let left = choices - 1; left > 0; ) {
      const half = (left + 1) >> 1;
      if (sums[low + half - 1] > goal) left = half - 1;
      else {
        low += half;
        left -= half;
      }
    }
    drawn[draw] = low - from;
  }
  if (summed.length > 1) split(drawn, summed, columns, tree);
}

/** For each draw the cell of a table with these axes. */
function cellsAt(axes: readonly number[], columns: readonly Int32Array[], count: number, tree: Tree) {
  const cells = new Int32Array(count);
  for (const axis of axes) {
    const column = columns[tree.variables[axis]];
    const size = tree.sizes[axis];
    for (let draw = 0; draw < count; draw++) cells[draw] = cells[draw] * size + column[draw];
  }
  return cells;
}

/** Writes the cumulative chances of all choices, given one cell of the variables that are drawn already. */
function cumulativeChances(
  { tree, base }: HeldTree,
  tables: readonly number[],
  given: readonly number[],
  summed: readonly number[],
  sums: Float64Array,
) {
  const { doubles } = memoryViews();
  const sources = tables.map((table) => {
    const { at, axes } = tree.tables[table];
    const strides = given.map((axis) => strideOf(axis, axes, tree));
    return { start: (base + at) / 8, strides, offsets: Int32Array.from(offsetsOf(summed, axes, tree)) };
  });
  const cellOf = ({ start, strides }: (typeof sources)[number], row: number) => {
    let cell = start;
    for (let k = given.length - 1, rest = row; k >= 0; k--) {
      const size = tree.sizes[given[k]];
      cell += (rest % size) * strides[k];
      rest = Math.floor(rest / size);
    }
    return cell;
  };
  return (row: number, to: number) => {
    const [x, y] = sources;
    const atX = cellOf(x, row);
    const atY = y ? cellOf(y, row) : 0;
    let sum = 0;
    for (let i = 0; i < x.offsets.length; i++) {
      sum += doubles[atX + x.offsets[i]] * (y ? doubles[atY + y.offsets[i]] : 1);
      sums[to + i] = sum;
    }
  };
}

/** Takes the combined choices apart into the states of each variable. */
function split(drawn: Int32Array, summed: readonly number[], columns: readonly Int32Array[], tree: Tree) {
  for (let k = summed.length - 1; k >= 0; k--) {
    const column = columns[tree.variables[summed[k]]];
    const size = tree.sizes[summed[k]];
    for (let draw = 0; draw < drawn.length; draw++) {
      const rest = (drawn[draw] / size) | 0;
      column[draw] = drawn[draw] - rest * size;
      drawn[draw] = rest;
    }
  }
}

function strideOf(axis: number, axes: readonly number[], { sizes }: Tree) {
  const at = axes.indexOf(axis);
  return at < 0 ? 0 : axes.slice(at + 1).reduce((product, inner) => product * sizes[inner], 1);
}

/** Cells that the combinations of some axes lie from the first one, the last axis changing fastest. */
function offsetsOf(moving: readonly number[], axes: readonly number[], tree: Tree) {
  return moving.reduce<number[]>(
    (offsets, axis) => {
      const stride = strideOf(axis, axes, tree);
      return offsets.flatMap((offset) =>
        Array.from({ length: tree.sizes[axis] }, (_, state) => offset + state * stride),
      );
    },
    [0],
  );
}
