import type { CompiledExpression } from '../expressions/compileNode';
import { lawColumns } from '../expressions/lawColumns';
import { momentsOf } from './binMoments';
import type { Axis } from './bins';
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
 * The axes with even bins where a law tells how likely the values in them are beside those of the others: the shares of
 * neighbours speak of all columns together.
 */
export function axesTogether({ axes, read }: Context, bonds: readonly Bond[]): readonly Axis[] {
  const told = new Set(bonds.filter(({ unread }) => unread.length < 2).map(({ place }) => read[place]));
  return axes.map((axis, i) => (told.has(i) ? { ...axis, shares: new Float64Array(axis.size) } : axis));
}

/**
 * Such values go together inside of their bins too, and some pairs cannot be: those who fall ill later are some of those
 * who have not yet. Weighs the rows of each column by that.
 */
export function weighTogether(
  { inputs, count, weights, columns }: Rows,
  bonds: readonly Bond[],
  context: Context,
) {
  if (!bonds.length) return;
  const logs = new Float64Array(count);
  for (const bond of bonds)
    for (const [i, log] of chancesOf(inputs, count, bond, context).entries()) logs[i] += log;
  const all = 1 + columns.reduce((highest, column) => Math.max(highest, column), 0);
  const highest = new Float64Array(all).fill(-Infinity);
  for (let i = 0; i < count; i++)
    if (weights[i] > 0 && logs[i] > highest[columns[i]]) highest[columns[i]] = logs[i];
  const sums = new Float64Array(all);
  const weighed = weights.map((weight, i) =>
    logs[i] > -Infinity ? weight * Math.exp(logs[i] - highest[columns[i]]) : 0,
  );
  for (let i = 0; i < count; i++) sums[columns[i]] += weighed[i];
  for (let i = 0; i < count; i++) {
    if (sums[columns[i]] > 0) weights[i] = weighed[i] / sums[columns[i]];
    else context.impossible.add(columns[i]);
  }
}

/** Values that stand for what else a law reads. */
const UNREAD_POINTS = 8;

/** Logarithms of how likely each combination is by the law, whatever else that reads. */
function chancesOf(
  inputs: readonly Float64Array[],
  count: number,
  bond: Bond,
  context: Context,
): Float64Array {
  const { unread } = bond;
  if (!unread.length) return chancesWith(inputs, count, bond, context, []);
  const { axes } = context;
  const points = unread.length === 1 ? quantilesOf(axes[unread[0]], UNREAD_POINTS) : undefined;
  const means = () => unread.map((each) => momentsOf(axes[each], axes[each].shares).mean);
  const all = (points ? Array.from(points, (point) => [point]) : [means()]).map((values) =>
    chancesWith(inputs, count, bond, context, values),
  );
  return all[0].map((_, i) => {
    const highest = all.reduce((most, logs) => Math.max(most, logs[i]), -Infinity);
    if (highest === -Infinity || !points) return highest === -Infinity ? highest : 0;
    return highest + Math.log(all.reduce((sum, logs) => sum + Math.exp(logs[i] - highest), 0));
  });
}

function quantilesOf({ lower, upper, shares }: Axis, count: number): Float64Array {
  let [bin, below] = [0, 0];
  return Float64Array.from({ length: count }, (_, i) => {
    const share = (i + 0.5) / count;
    while (bin < upper!.length - 1 && below + shares[bin] < share) below += shares[bin++];
    return lower![bin] + ((share - below) / shares[bin]) * (upper![bin] - lower![bin]);
  });
}

function chancesWith(
  inputs: readonly Float64Array[],
  count: number,
  { place, law, unread }: Bond,
  { read, axes }: Context,
  others: readonly number[],
): Float64Array {
  const given = inputs.map((column, axis) => (axes[axis].whole ? column.map(Math.round) : column));
  unread.forEach((axis, i) => {
    given[axis] = new Float64Array(count).fill(others[i]);
  });
  const logs = new Float64Array(count);
  const { whole } = axes[read[place]];
  const columns = lawColumns(law.law, run(law, { inputs: given, count }), { window: law.window, whole });
  columns.addLogDensity(logs, given[read[place]], count);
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
  if (!bonds.length) return undefined;
  const { axes, read } = context;
  const middles = pieces.map(({ from, to, weights, bins }, k): Points => {
    const middle = (start: number, i: number) => (start < to[i] ? (start + to[i]) / 2 : start);
    const values = from.map(axes[read[k]].whole ? (start, i) => Math.round(middle(start, i)) : middle);
    return { values, weights, bins };
  });
  const rows = rowsOf(axes, read, middles);
  weighTogether(rows, bonds, context);
  return rows.weights;
}
