import type { CompiledExpression } from '../expressions/compileNode';
import { lawColumns } from '../expressions/lawColumns';
import { momentsOf } from './moments';
import type { Pieces, Points } from './points';
import { type Rows, rowsOf, run } from './rows';
import type { Context } from './stepContext';

/** A value that a step reads follows a law of others that it reads. */
interface Bond {
  /** Its place among what the step reads. */
  place: number;
  law: Extract<CompiledExpression, { kind: 'law' }>;
  /** What else the law reads. */
  unread: number[];
}

export function bondsOf({ read, axes, options }: Context): Bond[] {
  if (read.length < 2) return [];
  return read.flatMap((axis, place) => {
    const law = axes[axis].free ? options.lawOf(axis) : undefined;
    const inputs = law?.program.inputs.map(({ position }) => position) ?? [];
    const unread = inputs.filter((each) => !read.includes(each));
    return law &&
      unread.length < inputs.length &&
      (!unread.length || (unread.every((each) => axes[each].free) && endsMove(law)))
      ? [{ place, law, unread }]
      : [];
  });
}

/** What is possible hangs on the law's parameters. */
function endsMove({ law, window }: Bond['law']) {
  const unknown = [Number.NaN, Number.NaN, Number.NaN, Number.NaN] as const;
  return window || [law.lower(...unknown), law.upper(...unknown)].some(Number.isNaN);
}

/**
 * Such values go together inside of their bins too, and some pairs cannot be: those who fall ill later are some of those
 * who have not yet. Weighs the rows by that; the points are those that the rows were made of.
 */
export function weighTogether(rows: Rows, points: readonly Points[], bond: Bond, context: Context) {
  const logs = chancesOf(rows.inputs, rows.count, bond, context);
  share(rows, points, bond.place, logs, context.impossible);
}

/** Logarithms of how likely each combination is by the law. */
function chancesOf(
  inputs: readonly Float64Array[],
  count: number,
  { place, law, unread }: Bond,
  { read, axes }: Context,
): Float64Array {
  const given = inputs.map((column, axis) => (axes[axis].whole ? column.map(Math.round) : column));
  for (const each of unread)
    given[each] = new Float64Array(count).fill(momentsOf(axes[each], axes[each].shares).mean);
  const logs = new Float64Array(count);
  const { whole } = axes[read[place]];
  const columns = lawColumns(law.law, run(law, { inputs: given, count }), { window: law.window, whole });
  columns.addLogDensity(logs, given[read[place]], count);
  // Whatever else the law reads can make up for a difference, but not for what is impossible.
  if (unread.length) for (let i = 0; i < count; i++) logs[i] = logs[i] > -Infinity ? 0 : -Infinity;
  return logs;
}

/** Which combinations can be, by the laws that read more than the step; nothing where all can. */
export function possibleBy(bonds: readonly Bond[], context: Context) {
  const loose = bonds.filter(({ unread }) => unread.length);
  if (!loose.length) return undefined;
  return (inputs: readonly Float64Array[], count: number): Uint8Array => {
    const possible = new Uint8Array(count).fill(1);
    for (const bond of loose)
      chancesOf(inputs, count, bond, context).forEach((chance, i) => {
        if (chance === -Infinity) possible[i] = 0;
      });
    return possible;
  };
}

/** How likely the combinations of pieces are in their columns, by the laws that tell it; nothing where it is a product. */
export function sharesTogether(pieces: readonly Pieces[], bonds: readonly Bond[], context: Context) {
  const full = bonds.filter(({ unread }) => !unread.length);
  if (!full.length) return undefined;
  const { axes, read } = context;
  const middles = pieces.map(({ from, to, weights, bins }, k): Points => {
    const middle = (start: number, i: number) => (start < to[i] ? (start + to[i]) / 2 : start);
    const values = from.map(axes[read[k]].whole ? (start, i) => Math.round(middle(start, i)) : middle);
    return { values, weights, bins };
  });
  const rows = rowsOf(axes, read, middles);
  for (const bond of full) weighTogether(rows, middles, bond, context);
  return rows.weights;
}

/** The values of one axis keep their weights in a column, and what goes with each is weighed by its likelihood. */
function share(
  { count, weights, columns, lengths }: Rows,
  points: readonly Points[],
  along: number,
  logs: Float64Array,
  impossible: Set<number>,
) {
  const { bins } = points[along];
  const most = lengths[along];
  const inner = lengths.slice(along + 1).reduce((product, length) => product * length, 1);
  const all = 1 + columns.reduce((highest, column) => Math.max(highest, column), 0);
  const firstOf = new Map<number, number>();
  let widest = 1;
  bins.forEach((bin, i) => {
    if (!firstOf.has(bin)) firstOf.set(bin, i);
    widest = Math.max(widest, i - firstOf.get(bin)! + 1);
  });
  const groupOf = (row: number) => {
    const point = Math.floor(row / inner) % most;
    return columns[row] * widest + point - firstOf.get(bins[point])!;
  };
  const highest = new Float64Array(all * widest).fill(-Infinity);
  const before = new Float64Array(all * widest);
  const after = new Float64Array(all * widest);
  const apart = weights.slice();
  for (let i = 0; i < count; i++) {
    const group = groupOf(i);
    if (logs[i] > highest[group]) highest[group] = logs[i];
    before[group] += weights[i];
  }
  for (let i = 0; i < count; i++) {
    const group = groupOf(i);
    weights[i] *= logs[i] > -Infinity ? Math.exp(logs[i] - highest[group]) : 0;
    after[group] += weights[i];
  }
  const sums = new Float64Array(all);
  for (let i = 0; i < count; i++) {
    const group = groupOf(i);
    if (after[group] > 0) weights[i] *= before[group] / after[group];
    sums[columns[i]] += weights[i];
  }
  for (let i = 0; i < count; i++) {
    if (sums[columns[i]] > 0) weights[i] /= sums[columns[i]];
    else {
      impossible.add(columns[i]);
      weights[i] = apart[i];
    }
  }
}
