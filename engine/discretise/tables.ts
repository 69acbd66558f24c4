/*
 * Fills the table of a step by running one expression for each combination of partition states, in
 * a fixed order that the blocks of cells share. Each expression sees only the axes that it reads;
 * fillShares picks a way by its kind and by the child's bins, and copyInto then repeats the result
 * along the other axes. Before that, completeColumns brings every column of shares to 1, which a
 * log likelihood for a given value does not need. Blur and reported are handed to all expressions
 * and end up in the result. waysAcross works on its own, for steps with a single formula and no
 * partitions.
 */
import type { NodeStates } from '../document/networkModel';
import { makeRoomForBins } from '../expressions/binShares';
import { shareAdder } from '../expressions/tableOf';
import { type Axis, evenPoints, pointsOf } from './bins';
import { addLaws } from './lawShares';
import { fillLogLikelihood } from './likelihoods';
import type { ExpressionStep } from './plan';
import { JUMPING, rowsOf, type Spreads, spreadBelow } from './rows';
import {
  type Context,
  columnShares,
  rowsFor,
  run,
  type StepTable,
  spreadsFor,
  type TableOptions,
} from './stepContext';

/** The table of a step for the bins that its axes have now. */
export function tableOfStep(step: ExpressionStep, axes: readonly Axis[], options: TableOptions): StepTable {
  const { partitions, others, expressions, child, value } = step;
  const last = value === undefined ? axes[child].size : 1;
  const size = (read: readonly number[]) => read.reduce((product, axis) => product * axes[axis].size, 1);
  const block = size(others) * last;
  const cells = new Float64Array(size(partitions) * block);
  const blur: StepTable['blur'] = new Map();
  const reported: Context['reported'] = {};
  // The partition states of the current part, counted up at the end of the loop with the last
  // partition fastest. With partitions of 2 and 3 states, part 4 has the states 1 and 1, so that
  // expressions must be stored in this order.
  const states = new Int32Array(partitions.length);
  for (let part = 0; part < expressions.length; part++) {
    options.stop.check();
    // Takes the numbers out of states, which changes in place after each part.
    const within = new Map(partitions.map((axis, i) => [axis, states[i]]));
    const own = cells.subarray(part * block, (part + 1) * block);
    const compiled = expressions[part];
    const positions = compiled.program.inputs.map(({ position }) => position);
    // Filtered from others and not from positions, as copyInto needs the axes in the order of
    // others.
    const outer = others.filter((axis) => positions.includes(axis));
    // A partition has one state here, so that in front of the others it adds no columns.
    const read = [...partitions.filter((axis) => positions.includes(axis)), ...outer];
    const context = { step, compiled, read, within, axes, options, blur, reported };
    const table = new Float64Array(size(outer) * last);
    if (value === undefined) fillShares(table, context);
    else fillLogLikelihood(table, context, value);
    copyInto(own, table, others, outer, axes, last);
    for (let i = partitions.length - 1; i >= 0 && ++states[i] === axes[partitions[i]].size; i--)
      states[i] = 0;
  }
  return { cells, blur, endless: reported.endless };
}

/** Cells over `some` of the axes, repeated along the others. */
function copyInto(
  out: Float64Array,
  table: Float64Array,
  all: readonly number[],
  some: readonly number[],
  axes: readonly Axis[],
  last: number,
) {
  // Only a subset in the same order comes in, so the lengths alone tell whether anything must be
  // repeated.
  if (some.length === all.length) {
    out.set(table);
    return;
  }
  const strides = all.map(() => 0);
  // Goes from the last axis to the first: with last 4 and axes of 3 and 5 bins, the strides become
  // 20 and 4.
  some.reduceRight((stride, axis) => {
    strides[all.indexOf(axis)] = stride;
    return stride * axes[axis].size;
  }, last);
  const place = new Int32Array(all.length);
  for (let start = 0; start < out.length; start += last) {
    let from = 0;
    for (let i = 0; i < place.length; i++) from += place[i] * strides[i];
    for (let i = 0; i < last; i++) out[start + i] = table[from + i];
    // Moves on to the next column; the loop stops at the first axis that does not overflow.
    for (let i = all.length - 1; i >= 0 && ++place[i] === axes[all[i]].size; i--) place[i] = 0;
  }
}

function fillShares(table: Float64Array, context: Context) {
  const { compiled, axes, step } = context;
  const child = axes[step.child];
  const bins = child.size;
  // A child of nothing but single points is not on a line, and its formula is evaluated row by row
  // instead.
  const onLine = child.free || child.lower?.some((from, i) => from < child.upper![i]);
  if (compiled.kind === 'value' && onLine) addSpreads(table, spreadsFor(context), child);
  else if (compiled.kind === 'law' && child.free) addLaws(table, context, compiled.law);
  else {
    const rows = rowsFor(context, JUMPING);
    const outs = run(compiled, rows);
    const row = new Float64Array(bins);
    makeRoomForBins(bins);
    const add = shareAdder(compiled, { ...step.node, states: statesOf(child, step.node.states) }, outs, row);
    for (let i = 0; i < rows.count; i++) {
      // Without this, the shares of one row would be counted again in the next.
      row.fill(0);
      add(0, i, i + 1);
      const start = rows.columns[i] * bins;
      for (let bin = 0; bin < bins; bin++) table[start + bin] += rows.weights[i] * row[bin];
    }
  }
  completeColumns(table, bins, columnShares(axes, context.read, context.within));
}

/** Bins as the states of a node, for what knows no others. */
function statesOf({ lower, upper, size, whole }: Axis, own?: NodeStates): NodeStates {
  if (own) return own;
  // Takes the half steps off whole bins, so that 0.5 to 3.5 reads as 1 to 3.
  const half = whole ? 0.5 : 0;
  return {
    labels: new Array(size).fill(''),
    lower: lower!.map((from) => from + half),
    upper: upper!.map((to) => to - half),
  };
}

/**
 * What a column lacks to 1 is where the expression has no value. The mean of all others stands there, so that the
 * node's figures are those of the cases that have a value, and its parents learn nothing from it.
 */
function completeColumns(table: Float64Array, bins: number, shares: Float64Array) {
  const mean = new Float64Array(bins);
  const missing = new Float64Array(table.length / bins);
  // The share of all cases that have a value, by which the mean is divided to sum to 1.
  let known = 0;
  for (let column = 0, start = 0; column < missing.length; column++, start += bins) {
    let sum = 0;
    for (let i = 0; i < bins; i++) {
      sum += table[start + i];
      mean[i] += shares[column] * table[start + i];
    }
    known += shares[column] * sum;
    missing[column] = 1 - sum;
  }
  // Needs a second pass, since the mean is complete only after all columns. With two columns of
  // share 0.5, holding 1 and 0 in the first and 0 and 0.5 in the second, known is 0.75 and the
  // mean 0.5 and 0.25; the second gains 0.333 and 0.167.
  for (let column = 0, start = 0; column < missing.length; column++, start += bins) {
    if (Math.abs(missing[column]) < 1e-14) continue;
    for (let i = 0; i < bins; i++)
      table[start + i] += missing[column] * (known > 0 ? mean[i] / known : 1 / bins);
  }
}

/** What lies beyond the outer bins belongs to them. */
function addSpreads(table: Float64Array, spreads: Spreads, { lower, upper, size, whole }: Axis) {
  const { count, a, b, c, d, weights, columns } = spreads;
  for (let i = 0; i < count; i++) {
    const weight = weights[i];
    // Written this way round, the test skips NaN as well as 0.
    if (!(weight > 0)) continue;
    const start = columns[i] * size;
    // Only single values are rounded; a spread keeps its ends.
    const from = whole && a[i] === d[i] ? Math.round(a[i]) : a[i];
    let bin = binAbove(upper!, from);
    if (!(a[i] < d[i])) {
      // A single value belongs to its own bin, which stands just before the one above it.
      const own =
        bin > 0 && upper![bin - 1] === from && lower![bin - 1] === from ? bin - 1 : Math.min(bin, size - 1);
      // With bins 0 to 1, 1 to 1 and 1 to 2, the value 1 finds the third and steps back to the
      // second. Without the bin of one point it would stay in the upper one.
      table[start + own] += weight;
      continue;
    }
    // The share of the spread below the current bin; each bin gets the growth of it up to its own
    // end.
    let below = 0;
    for (; bin < size - 1 && upper![bin] < d[i]; bin++) {
      const upTo = spreadBelow(upper![bin], a[i], b[i], c[i], d[i]);
      table[start + bin] += weight * (upTo - below);
      below = upTo;
    }
    // The remainder goes here, also what lies above the last end, so that no weight is lost.
    table[start + Math.min(bin, size - 1)] += weight * (1 - below);
  }
}

/** The first bin that ends above x. */
function binAbove(upper: Float64Array, x: number): number {
  // Halves the range between low and high, which needs ends in ascending order. A value on an end
  // belongs to the next bin: for ends 1, 2, 3 and the value 2 it gives 2. Beyond all ends it gives
  // the length, which callers must limit.
  let low = 0;
  let high = upper.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (upper[middle] > x) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** By bin of an axis: the mean square of the way that a formula goes across it. */
export function waysAcross(
  { expressions, partitions, others }: ExpressionStep,
  axes: readonly Axis[],
  axis: number,
): Float64Array {
  const sum = new Float64Array(axes[axis].size);
  const [compiled] = expressions;
  // Zeros stand for no answer here, as only a single formula has a way to measure.
  if (partitions.length || compiled.kind !== 'value') return sum;
  const points = others.map((each) => pointsOf(axes[each], each === axis ? ENDS : evenPoints(1)));
  const rows = rowsOf(axes, others, points);
  const [values] = run(compiled, rows);
  const shares = columnShares(axes, others, NO_STATES);
  const place = others.indexOf(axis);
  const inner = others.slice(place + 1).reduce((product, each) => product * axes[each].size, 1);
  // With this axis alone, two points to a bin and 3 bins, step is 1: rows 0 and 1, 2 and 3, 4 and
  // 5 make pairs, while 1 and 2 belong to different columns and are passed over.
  const step = points.slice(place + 1).reduce((product, each) => product * each.values.length, 1);
  for (let i = 0; i + step < rows.count; i++) {
    const column = rows.columns[i];
    if (column !== rows.columns[i + step]) continue;
    const way = (values[i + step] - values[i]) ** 2;
    const bin = Math.floor(column / inner) % sum.length;
    // Dividing by the bin's share turns the sum over its columns into a mean, and a bin of share 0
    // stays at 0.
    if (way < Infinity && axes[axis].shares[bin] > 0)
      sum[bin] += (way * shares[column]) / axes[axis].shares[bin];
  }
  return sum;
}

/**
 * Two places for the axis in question, whose values are subtracted; the others get a single point
 * each.
 */
const ENDS = { places: [-1, 1], weights: [0.5, 0.5] };
const NO_STATES = new Map<number, number>();
