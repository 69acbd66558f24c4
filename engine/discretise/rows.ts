import { columnRunner } from '../expressions/columns';
import type { CompiledExpression } from '../expressions/compileNode';
import type { Axis } from './bins';
import {
  evenPoints,
  INNER_POINTS,
  type Pieces,
  type Points,
  pointsOf,
  type Rule,
  repeated,
  TWO_POINTS,
} from './points';

/** Points of several axes, each with each: what an expression is calculated on. */
export interface Rows {
  count: number;
  /** By position of the axis. */
  inputs: Float64Array[];
  /** Shares of the combination of bins in which a row lies; they sum to 1 over its rows. */
  weights: Float64Array;
  /** The combination: the first axis changes slowest. */
  columns: Int32Array;
  /** How many points each axis has. */
  lengths: number[];
}

export function rowsOf(axes: readonly Axis[], read: readonly number[], points: readonly Points[]): Rows {
  let weights = Float64Array.of(1);
  let columns = new Int32Array(1);
  points.forEach(({ weights: own, bins }, i) => {
    const { size } = axes[read[i]];
    const [before, columnsBefore] = [weights, columns];
    weights = new Float64Array(before.length * own.length);
    columns = new Int32Array(weights.length);
    for (let row = 0, next = 0; row < before.length; row++) {
      for (let k = 0; k < own.length; k++, next++) {
        weights[next] = before[row] * own[k];
        columns[next] = columnsBefore[row] * size + bins[k];
      }
    }
  });
  const values = points.map((each) => each.values);
  return { ...gridOf(read, values), weights, columns, lengths: values.map(({ length }) => length) };
}

/** Each value of an axis with each of the others, by position of the axis. */
export function gridOf(read: readonly number[], values: readonly Float64Array[]) {
  const count = values.reduce((product, { length }) => product * length, 1);
  const inputs: Float64Array[] = [];
  let inner = count;
  values.forEach((own, i) => {
    const column = new Float64Array(count);
    inner /= own.length;
    own.forEach((value, k) => {
      column.fill(value, k * inner, (k + 1) * inner);
    });
    // The rest repeats what is there.
    for (let done = own.length * inner; done < count; done *= 2)
      column.copyWithin(done, 0, Math.min(done, count - done));
    inputs[read[i]] = column;
  });
  return { count, inputs };
}

/** What an expression makes of rows, one column for each of its results. */
export function run(
  { program }: CompiledExpression,
  { inputs, count }: Pick<Rows, 'inputs' | 'count'>,
): Float64Array[] {
  const outs = program.results.map(() => new Float64Array(count));
  columnRunner(program)(inputs, outs, count);
  return outs;
}

/** Only what lies in one bin, which then is the only one. */
export function inBin<T extends Points | Pieces>(all: T, bin: number): T {
  const kept = Array.from(all.bins.keys()).filter((i) => all.bins[i] === bin);
  const pick = (column: ArrayLike<number>) => Float64Array.from(kept, (i) => column[i]);
  const rest =
    'values' in all
      ? { values: pick(all.values) }
      : { from: pick(all.from), to: pick(all.to), lean: (piece: number) => all.lean(kept[piece]) };
  return { ...all, ...rest, weights: pick(all.weights), bins: new Int32Array(kept.length) };
}

/** How finely bins are looked at. */
export interface Fineness {
  /** Points in the bins of one numeric axis, and of each of two and of more. */
  rules: [one: Rule, two: Rule, more: Rule];
  /** Points in a state of a node. */
  ofStates: number;
}

export const SMOOTH: Fineness['rules'] = [INNER_POINTS, TWO_POINTS, TWO_POINTS];
/** For expressions that may jump from one state to another. */
export const JUMPING: Fineness['rules'] = [
  repeated(INNER_POINTS, 5),
  repeated(INNER_POINTS, 2),
  INNER_POINTS,
];

const MOST_ROWS = 300_000;

export function pointsFor(
  axes: readonly Axis[],
  read: readonly number[],
  { rules, ofStates }: Fineness,
  parts: readonly number[] = [],
) {
  const free = read.filter((axis) => axes[axis].free).length;
  const rule = rules[Math.min(free, 3) - 1] ?? INNER_POINTS;
  for (let states = ofStates; ; states--) {
    const points = read.map((axis, i) =>
      pointsOf(axes[axis], axes[axis].free ? repeated(rule, parts[i] ?? 1) : evenPoints(states)),
    );
    if (states <= 1 || points.reduce((product, { values }) => product * values.length, 1) <= MOST_ROWS)
      return points;
  }
}
