/*
 * Works out what the expressions of a step say of its child, as one flat table: the partitions'
 * states come first, then the other axes, and the child's bins turn fastest. For each choice of
 * partition states, tableOfStep lets the expression fill a small table over only the axes that it
 * reads, then copies that along those it does not. With a value given, a column holds one log
 * likelihood instead of shares. Blur and reported gather over all choices, while the context
 * around them is new for each. waysAcross stands apart and measures how far a formula moves within
 * the bins of one axis.
 */
import type { NodeStates } from '../document/networkModel';
import { makeRoomForBins } from '../expressions/binShares';
import { shareAdder } from '../expressions/tableOf';
import { fillLogLikelihood } from './binLikelihoods';
import { type Axis, binAbove, goesFar } from './bins';
import type { ExpressionStep } from './discretisePlan';
import { addLaws } from './lawShares';
import { evenPoints, pointsOf } from './points';
import { JUMPING, rowsOf, run } from './rows';
import { spreadBelow } from './spreads';
import {
  type Context,
  choicesOf,
  columnShares,
  rowsFor,
  type StepTable,
  spreadsFor,
  type TableOptions,
} from './stepContext';
import { tellsStates } from './tellsStates';

/** The table of a step for the bins that its axes have now. */
export function tableOfStep(step: ExpressionStep, axes: readonly Axis[], options: TableOptions): StepTable {
  const { partitions, others, expressions, child, value } = step;
  // Cells per column. Two other axes of 3 and 4 bins and a child of 5 make a block of 60 cells, or
  // of 12 when a value is given.
  const last = value === undefined ? axes[child].size : 1;
  const size = (read: readonly number[]) => read.reduce((product, axis) => product * axes[axis].size, 1);
  const block = size(others) * last;
  const cells = new Float64Array(size(partitions) * block);
  const blur: StepTable['blur'] = new Map();
  const unclear: StepTable['unclear'] = new Map();
  const reported: Context['reported'] = { tail: Infinity };
  let missing = 0;
  for (const [place, { within, chance, part }] of choicesOf(step, axes).entries()) {
    options.stop.check();
    // A view and no copy, so that what goes into own lands in cells. It relies on choicesOf giving
    // its choices in the order in which the blocks lie.
    const own = cells.subarray(place * block, (place + 1) * block);
    // A choice without an expression has no value at all, so that its whole chance is missing. A
    // given value is then impossible, which is the log of 0; otherwise the last bin of each column
    // takes the full 1.
    if (part === undefined) {
      missing += chance;
      if (value !== undefined) own.fill(-Infinity);
      else for (let i = last - 1; i < block; i += last) own[i] = 1;
      continue;
    }
    const compiled = expressions[part];
    const positions = compiled.program.inputs.map(({ position }) => position);
    const outer = others.filter((axis) => positions.includes(axis));
    // A partition has one state here, so that in front of the others it adds no columns.
    const read = [...partitions.filter((axis) => positions.includes(axis)), ...outer];
    const turns = step.turns[part];
    // Holds column numbers of this choice's table alone, so it must start empty each time.
    const impossible = new Set<number>();
    const context = { step, compiled, turns, read, within, axes, options, blur, reported, impossible };
    const table = new Float64Array(size(outer) * last);
    if (value !== undefined) fillLogLikelihood(table, context, value);
    else {
      // The share comes back relative to this choice: 0.2 without a value in a choice of chance
      // 0.25 adds 0.05.
      missing += chance * fillShares(table, context);
      if (!axes[child].free) addUnclear(unclear, table, context, chance);
    }
    copyInto(own, table, others, outer, axes, last);
  }
  return { cells, blur, unclear, missing, ...reported };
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
  // `some` is `all` with axes left out and the order kept, so that equal lengths mean equal axes.
  if (some.length === all.length) {
    out.set(table);
    return;
  }
  // An axis that the table lacks keeps stride 0, which is what repeats the cells along it. With
  // `all` of 2 and 3 bins, `some` the second and last 4, the strides are 0 and 4: cells 12 to 15
  // come from 0 to 3 again.
  const strides = all.map(() => 0);
  some.reduceRight((stride, axis) => {
    strides[all.indexOf(axis)] = stride;
    return stride * axes[axis].size;
  }, last);
  const place = new Int32Array(all.length);
  for (let start = 0; start < out.length; start += last) {
    let from = 0;
    for (let i = 0; i < place.length; i++) from += place[i] * strides[i];
    for (let i = 0; i < last; i++) out[start + i] = table[from + i];
    // Counts up like an odometer, last axis first: one that reaches its size goes back to 0 and
    // carries over to the axis before.
    for (let i = all.length - 1; i >= 0 && ++place[i] === axes[all[i]].size; i--) place[i] = 0;
  }
}

function addUnclear(unclear: StepTable['unclear'], table: Float64Array, context: Context, chance: number) {
  const { axes, read, within, step } = context;
  const free = read.filter((axis) => axes[axis].free);
  if (!free.length) return;
  const states = axes[step.child].size;
  const shares = columnShares(axes, read, within);
  const all = new Float64Array(states);
  for (let i = 0; i < table.length; i++) all[i % states] += shares[Math.floor(i / states)] * table[i];
  let stride = shares.length;
  const places = read.map((axis) => {
    stride /= axes[axis].size;
    const own = unclear.get(axis) ?? new Float64Array(axes[axis].size);
    // For an axis that is not free, own stays out of the map, and what is added to it is dropped.
    if (axes[axis].free) unclear.set(axis, own);
    return { own, stride };
  });
  for (let column = 0; column < shares.length; column++) {
    let most = 0;
    for (let state = 0; state < states; state++) {
      const share = table[column * states + state];
      // A share of 0 or 1 leaves nothing open. The rest is measured against the state's total, so
      // that doubt about a rare state weighs more: 0.5 counts 5 where the total is 0.1, but 1
      // where it is 0.5.
      if (share > 0 && share < 1) most = Math.max(most, Math.min(share, 1 - share) / all[state]);
    }
    if (most > 0)
      for (const { own, stride: inner } of places)
        own[Math.floor(column / inner) % own.length] += chance * shares[column] * most;
  }
}

/** Gives the share that has no value. */
function fillShares(table: Float64Array, context: Context): number {
  const { compiled, axes, step } = context;
  const child = axes[step.child];
  const bins = child.size;
  // False if all bins are single points; a formula then goes through the rows below.
  const onLine = child.free || child.lower?.some((from, i) => from < child.upper![i]);
  if (compiled.kind === 'value' && onLine) {
    // tellsStates writes nothing before it returns false, so that addSpreads still starts from an
    // empty table.
    if (!tellsStates(table, context)) addSpreads(table, context);
  } else if (compiled.kind === 'law' && child.free) addLaws(table, context, compiled.law);
  else if (compiled.kind === 'state') {
    // Here `a` is no number on a line but the index of the child's state.
    const { count, a: states, weights, columns } = spreadsFor(context);
    for (let i = 0; i < count; i++) if (weights[i] > 0) table[columns[i] * bins + states[i]] += weights[i];
  } else {
    const rows = rowsFor(context, JUMPING);
    const outs = run(compiled, rows);
    const row = new Float64Array(bins);
    makeRoomForBins(bins);
    const add = shareAdder(compiled, { ...step.node, states: statesOf(child, step.node.states) }, outs, row);
    for (let i = 0; i < rows.count; i++) {
      // One buffer serves all rows, so it is emptied before each.
      row.fill(0);
      add(0, i, i + 1);
      const start = rows.columns[i] * bins;
      for (let bin = 0; bin < bins; bin++) table[start + bin] += rows.weights[i] * row[bin];
    }
  }
  const shares = columnShares(axes, context.read, context.within);
  return completeColumns(table, child, shares, context.impossible);
}

/** Bins as the states of a node, for what knows no others. */
function statesOf({ lower, upper, whole }: Axis, own?: NodeStates): NodeStates {
  if (own) return own;
  // Ends of whole bins lie halfway between numbers: one from 2.5 to 4.5 becomes the state 3 to 4.
  const half = whole ? 0.5 : 0;
  return {
    labels: new Array(upper!.length).fill(''),
    lower: lower!.map((from) => from + half),
    upper: upper!.map((to) => to - half),
  };
}

/**
 * What a column lacks to 1 is where the expression has no value; gives the share of that. While the child has no state
 * for it, the mean of all others stands there. Columns that cannot be have a value throughout.
 */
function completeColumns(
  table: Float64Array,
  { size: bins, valueless }: Axis,
  shares: Float64Array,
  impossible: ReadonlySet<number>,
): number {
  const mean = new Float64Array(bins);
  const missing = new Float64Array(table.length / bins);
  let all = 0;
  let known = 0;
  for (let column = 0, start = 0; column < missing.length; column++, start += bins) {
    let sum = 0;
    for (let i = 0; i < bins; i++) {
      sum += table[start + i];
      mean[i] += shares[column] * table[start + i];
    }
    known += shares[column] * sum;
    if (!impossible.has(column)) all += shares[column];
    missing[column] = 1 - sum;
  }
  for (let column = 0, start = 0; column < missing.length; column++, start += bins) {
    // Differences this small are rounding and not a lack of value.
    if (Math.abs(missing[column]) < 1e-14) continue;
    // Scales what is there up to 1: a sum of 0.25 is divided by 0.25. An impossible column with
    // nothing in it goes on to the mean below.
    if (impossible.has(column) && missing[column] < 1) {
      for (let i = 0; i < bins; i++) table[start + i] /= 1 - missing[column];
      continue;
    }
    if (valueless && !impossible.has(column)) {
      table[start + bins - 1] += missing[column];
      continue;
    }
    // The mean divided by known sums to 1, and so fills the column exactly. Without any known
    // value, all bins get the same.
    for (let i = 0; i < bins; i++)
      table[start + i] += missing[column] * (known > 0 ? mean[i] / known : 1 / bins);
  }
  return Math.max(0, all - known);
}

const MUCH_WIDER = 10;

/** What lies beyond the outer bins belongs to them. */
function addSpreads(table: Float64Array, context: Context) {
  const { step, axes, read } = context;
  const { lower, upper, size, whole } = axes[step.child];
  // Counted by the upper ends and not by size, which may include a state without bounds.
  const last = upper!.length - 1;
  const { count, a, b, c, d, weights, columns } = spreadsFor(context);
  // What whole numbers make is whole, and stands for all that is nearer to it than to others.
  const half = whole && read.every((axis) => axes[axis].whole || !axes[axis].lower) ? 0.5 : 0;
  for (let i = 0; i < count; i++) {
    const weight = weights[i];
    if (!(weight > 0)) continue;
    const start = columns[i] * size;
    const isSingle = !(a[i] < d[i]);
    // With half at 0.5, a spread from 3 to 5 reaches from 2.5 to 5.5.
    const from = isSingle ? (whole ? Math.round(a[i]) : a[i]) : a[i] - half;
    let bin = binAbove(upper!, from);
    if (isSingle) {
      // A single value belongs to its own bin, which stands just before the one above it; the greatest of all to those
      // below it, not to the emptiness up to where a range ends that was found.
      const endsBefore = bin > 0 && upper![bin - 1] === from;
      // With bins 0 to 1 and 1 to 2, the value 1 goes to the second; were that 1 to 20, its width
      // of 19 would exceed 10 times 1, and the value would stay in the first.
      const width = (other: number) => upper![other] - lower![other];
      const isBelow = endsBefore && (bin > last || width(bin) > MUCH_WIDER * width(bin - 1));
      table[start + (isBelow ? bin - 1 : Math.min(bin, last))] += weight;
      continue;
    }
    let below = 0;
    const isFar = goesFar(axes[step.child], a[i], d[i]);
    for (; bin < last && upper![bin] < d[i] + half; bin++) {
      const end = upper![bin];
      // Far spreads are even in 1 / x: from 1 to 100, the part below 2 is 0.5 / 0.99, about 0.505.
      const upTo = isFar
        ? (1 / a[i] - 1 / end) / (1 / a[i] - 1 / d[i])
        : spreadBelow(end, from, b[i] - half, c[i] + half, d[i] + half);
      table[start + bin] += weight * (upTo - below);
      below = upTo;
    }
    // Takes all that is left, so that the parts add up to the weight whatever the rounding.
    table[start + Math.min(bin, last)] += weight * (1 - below);
  }
}

/** By bin of an axis: the mean square of the way that a formula goes across it. */
export function waysAcross(
  { expressions, partitions, others }: ExpressionStep,
  axes: readonly Axis[],
  axis: number,
): Float64Array {
  const sum = new Float64Array(axes[axis].size);
  const [compiled] = expressions;
  if (partitions.length || compiled.kind !== 'value') return sum;
  const points = others.map((each) => pointsOf(axes[each], each === axis ? ENDS : evenPoints(1)));
  const rows = rowsOf(axes, others, points);
  const [values] = run(compiled, rows);
  const shares = columnShares(axes, others, NO_STATES);
  const place = others.indexOf(axis);
  const inner = others.slice(place + 1).reduce((product, each) => product * axes[each].size, 1);
  // Rows between two neighbouring points of the axis while all others stay the same; inner is the
  // same distance in columns.
  const step = points.slice(place + 1).reduce((product, each) => product * each.values.length, 1);
  for (let i = 0; i + step < rows.count; i++) {
    const column = rows.columns[i];
    // Such a pair lies in two different bins and says nothing of the way across one.
    if (column !== rows.columns[i + step]) continue;
    const way = (values[i + step] - values[i]) ** 2;
    const bin = Math.floor(column / inner) % sum.length;
    // Also false for NaN, so that points without a value do not spoil the sum.
    if (way < Infinity && axes[axis].shares[bin] > 0)
      sum[bin] += (way * shares[column]) / axes[axis].shares[bin];
  }
  return sum;
}

const ENDS = { places: [-1, 1], weights: [0.5, 0.5] };
const NO_STATES = new Map<number, number>();
