import type { ColumnProgram } from '../expressions/columns';
import { columnRunner } from '../expressions/columns';
import {
  type Axis,
  evenPoints,
  INNER_POINTS,
  type Pieces,
  type Points,
  piecesOf,
  pointsOf,
  type Rule,
  repeated,
  TWO_POINTS,
} from './bins';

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
  const count = points.reduce((product, { values }) => product * values.length, 1);
  const weights = new Float64Array(count).fill(1);
  const columns = new Int32Array(count);
  const inputs: Float64Array[] = [];
  let inner = count;
  read.forEach((axis, i) => {
    const { values, weights: own, bins } = points[i];
    const { size } = axes[axis];
    const column = new Float64Array(count);
    inner /= values.length;
    for (let row = 0; row < count; ) {
      for (let k = 0; k < values.length; k++) {
        for (const end = row + inner; row < end; row++) {
          column[row] = values[k];
          weights[row] *= own[k];
          columns[row] = columns[row] * size + bins[k];
        }
      }
    }
    inputs[axis] = column;
  });
  return { count, inputs, weights, columns, lengths: points.map(({ values }) => values.length) };
}

/** Only what lies in one bin, which then is the only one. */
export function inBin<T extends Points | Pieces>(all: T, bin: number): T {
  const kept = Array.from(all.bins.keys()).filter((i) => all.bins[i] === bin);
  const pick = (column: ArrayLike<number>) => Float64Array.from(kept, (i) => column[i]);
  const rest = 'values' in all ? { values: pick(all.values) } : { from: pick(all.from), to: pick(all.to) };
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

/**
 * What a formula makes of pieces of its axes: a value that rises evenly from `a` to `b`, stays as likely up to `c` and
 * falls to `d`. That is exact where the formula is straight inside a piece.
 */
export interface Spreads {
  count: number;
  a: Float64Array;
  b: Float64Array;
  c: Float64Array;
  d: Float64Array;
  weights: Float64Array;
  columns: Int32Array;
}

/** Pieces of each bin, where one, two or more numeric axes are read. */
const PARTS = [96, 4, 2];

export function partsFor(axes: readonly Axis[], read: readonly number[], most = PARTS[0]) {
  const numeric = read.filter((axis) => axes[axis].lower).length;
  return Math.min(most, PARTS[Math.max(0, Math.min(numeric, PARTS.length) - 1)]);
}

export function spreadsOf(
  program: ColumnProgram,
  axes: readonly Axis[],
  read: readonly number[],
  pieces: readonly Pieces[],
): Spreads {
  // Both ends of each piece, where any has a width.
  const wide = pieces.map(({ from, to }) => from.some((value, i) => value < to[i]));
  const ends = pieces.map(({ from, to, weights, bins }, i): Points => {
    if (!wide[i]) return { values: from, weights, bins };
    const values = new Float64Array(2 * from.length);
    for (let k = 0; k < from.length; k++) {
      values[2 * k] = from[k];
      values[2 * k + 1] = to[k];
    }
    return { values, weights: values, bins: new Int32Array(values.length) };
  });
  const { inputs, count: corners } = rowsOf(axes, read, ends);
  const results = new Float64Array(corners);
  columnRunner(program)(inputs, [results], corners);

  const strides = new Array<number>(read.length);
  let stride = 1;
  for (let i = read.length - 1; i >= 0; i--) {
    strides[i] = stride;
    stride *= ends[i].values.length;
  }
  let offsets = [0];
  strides.forEach((step, i) => {
    if (wide[i]) offsets = [...offsets, ...offsets.map((offset) => offset + step)];
  });
  const at = Int32Array.from(offsets);

  const sizes = pieces.map(({ from }) => from.length);
  const count = sizes.reduce((product, size) => product * size, 1);
  const [a, b, c, d] = [0, 1, 2, 3].map(() => new Float64Array(count));
  const weights = new Float64Array(count);
  const columns = new Int32Array(count);
  const place = new Int32Array(read.length);
  for (let i = 0; i < count; i++) {
    let base = 0;
    let weight = 1;
    let column = 0;
    for (let k = 0; k < place.length; k++) {
      const { weights: own, bins } = pieces[k];
      base += place[k] * strides[k] * (wide[k] ? 2 : 1);
      weight *= own[place[k]];
      column = column * axes[read[k]].size + bins[place[k]];
    }
    let least = Infinity;
    let greatest = -Infinity;
    let sum = 0;
    for (let k = 0; k < at.length; k++) {
      const value = results[base + at[k]];
      if (value < least) least = value;
      if (value > greatest) greatest = value;
      sum += value;
    }
    a[i] = least;
    d[i] = greatest;
    if (at.length === 4) {
      // The two corners between: their sum is known, and one of them stands first or last of the inner pair.
      const p = results[base];
      const q = results[base + at[1]];
      const r = results[base + at[2]];
      const s = results[base + at[3]];
      const low = Math.max(Math.min(p, q), Math.min(r, s));
      const high = Math.min(Math.max(p, q), Math.max(r, s));
      b[i] = Math.min(low, high);
      c[i] = Math.max(low, high);
    } else {
      const straight = at.length <= 2;
      b[i] = straight ? least : (least + greatest) / 2;
      c[i] = straight ? greatest : b[i];
    }
    // No value at a corner: none for the piece.
    weights[i] = Number.isFinite(sum) ? weight : 0;
    columns[i] = column;
    for (let k = place.length - 1; k >= 0 && ++place[k] === sizes[k]; k--) place[k] = 0;
  }
  return { count, a, b, c, d, weights, columns };
}

/** The share of a spread below x. */
export function spreadBelow(x: number, a: number, b: number, c: number, d: number): number {
  if (x >= d) return 1;
  if (x <= a) return 0;
  const height = 2 / (d - a + c - b);
  if (x < b) return (height * (x - a) ** 2) / (2 * (b - a));
  if (x <= c) return height * ((b - a) / 2 + x - b);
  return 1 - (height * (d - x) ** 2) / (2 * (d - c));
}

export function piecesFor(axes: readonly Axis[], read: readonly number[], parts: number) {
  return read.map((axis) => piecesOf(axes[axis], parts));
}
