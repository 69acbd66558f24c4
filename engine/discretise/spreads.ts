import { type ColumnProgram, columnRunner } from '../expressions/columns';
import type { CompiledExpression } from '../expressions/compileNode';
import type { Axis } from './bins';
import type { Pieces } from './points';
import { gridOf } from './rows';

/**
 * What a formula makes of pieces of its axes: a value that rises evenly from `a` to `b`, stays as likely up to `c` and
 * falls to `d`. That is exact where the formula is straight inside a piece. Pieces without a value weigh nothing.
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

/** Pieces of each bin, where one, two or more numeric axes are read; more of them where there are few bins. */
const PARTS = { fewest: [96, 4, 2], pieces: 10_000 };
/** The same for positions of states, which only change at jumps. */
const PARTS_FOR_STATES = { fewest: [16, 2, 1], pieces: 2500 };

export function partsFor(axes: readonly Axis[], read: readonly number[], ofStates: boolean) {
  const { fewest, pieces } = ofStates ? PARTS_FOR_STATES : PARTS;
  const numeric = read.filter((axis) => axes[axis].lower).length;
  const columns = read.reduce((product, axis) => product * axes[axis].size, 1);
  const room = Math.floor((pieces / columns) ** (1 / Math.max(1, numeric)));
  return Math.max(fewest[Math.max(0, Math.min(numeric, fewest.length) - 1)], Math.min(room, fewest[0]));
}

/** So much of its width from the end of a piece, a formula that jumps there is on the side of the piece. */
const INSIDE = 1e-9;

export interface Formula {
  program: ColumnProgram;
  /** It yields positions of states, between which there is nothing. */
  ofStates: boolean;
  /** Differences that change their sign where it jumps. */
  jumps: readonly CompiledExpression[];
  /** Parts that jump wherever they change. */
  rounded: readonly CompiledExpression[];
  /** Whether the values that it reads can be together; absent where all can. */
  isPossible?: (inputs: readonly Float64Array[], count: number) => Uint8Array;
}

/**
 * `together`: how likely the combinations of pieces are in their columns, where that is no product. Columns that cannot be
 * are added to `impossible`; they are calculated as if they could.
 */
export function spreadsOf(
  formula: Formula,
  axes: readonly Axis[],
  read: readonly number[],
  pieces: readonly Pieces[],
  impossible: Set<number>,
  together?: Float64Array,
): Spreads {
  // Both ends of each piece, where any has a width.
  const wide = pieces.map(({ from, to }) => from.some((value, i) => value < to[i]));
  const endsOf = (inside: number) =>
    pieces.map(({ from, to }, i) => {
      if (!wide[i]) return from;
      const values = new Float64Array(2 * from.length);
      for (let k = 0; k < from.length; k++) {
        const step = from[k] < to[k] ? inside * (to[k] - from[k]) : 0;
        values[2 * k] = from[k] + step;
        values[2 * k + 1] = to[k] - step;
      }
      return values;
    });
  // A piece that ends where a part is rounded up has nothing of the next value.
  const ends = endsOf(formula.rounded.length ? INSIDE : 0);
  const { values: results, sides, levels, atJumps } = sidesOf(formula, gridOf(read, ends));
  if (atJumps.length) {
    // A piece that ends at a jump has the value to which the formula runs on the piece's own side.
    const [near, far] = [INSIDE, 2 * INSIDE].map((inside) => {
      const { inputs } = gridOf(read, endsOf(inside));
      const beside = inputs.map((column) => Float64Array.from(atJumps, (i) => column[i]));
      return sidesOf(formula, { inputs: beside, count: atJumps.length });
    });
    atJumps.forEach((row, i) => {
      if (sides[row] !== near.sides[i]) {
        const limit = 2 * near.values[i] - far.values[i];
        results[row] = Number.isFinite(limit) ? Number(limit.toPrecision(12)) : near.values[i];
      }
      sides[row] = near.sides[i];
    });
  }

  const strides = new Array<number>(read.length);
  let stride = 1;
  for (let i = read.length - 1; i >= 0; i--) {
    strides[i] = stride;
    stride *= ends[i].length;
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
  const mixed: Mixed[] = [];
  /** Pieces with several rounded values inside, and how likely these are together. */
  const rounded: (Mixed & { at: number })[] = [];
  let chance = 0;
  for (let i = 0; i < count; i++) {
    let base = 0;
    let weight = 1;
    let column = 0;
    let isRounded = false;
    for (let k = 0; k < place.length; k++) {
      const { weights: own, bins } = pieces[k];
      base += place[k] * strides[k] * (wide[k] ? 2 : 1);
      weight *= own[place[k]];
      column = column * axes[read[k]].size + bins[place[k]];
    }
    if (together) weight = together[i];
    columns[i] = column;
    let least = Infinity;
    let greatest = -Infinity;
    let isMixed = false;
    for (let k = 0; k < at.length; k++) {
      const value = results[base + at[k]];
      if (value < least) least = value;
      if (value > greatest) greatest = value;
      if (sides[base + at[k]] !== sides[base]) isMixed = true;
      if (levels && levels[base + at[k]] !== levels[base]) isRounded = true;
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
    if (!isMixed) weights[i] = sides[base] === NO_VALUE ? 0 : sides[base] === IMPOSSIBLE ? -weight : weight;
    else if (weight > 0) mixed.push({ weight, column, place: Int32Array.from(place) });
    if (isRounded && weights[i] > 0) {
      let part = weight;
      for (let k = 0; k < place.length; k++) part *= axes[read[k]].shares[pieces[k].bins[place[k]]];
      chance += part;
      if (part > SLIGHT) rounded.push({ weight, column, place: Int32Array.from(place), at: i });
    }
    for (let k = place.length - 1; k >= 0 && ++place[k] === sizes[k]; k--) place[k] = 0;
  }
  // Where most pieces hold several values, these lie so close together that they are as good as even.
  if (chance < ROUNDED)
    for (const piece of rounded) {
      weights[piece.at] = 0;
      mixed.push(piece);
    }
  const spreads = { count, a, b, c, d, weights, columns };
  if (!formula.ofStates) widenBent(spreads, formula, read, pieces);
  const all = mixed.length ? withMixed(spreads, mixed, formula, axes, read, pieces) : spreads;
  if (formula.isPossible) leavePossible(all, impossible);
  return all;
}

/** A piece whose corners have one value may have others inside, as that of |a| around 0. */
function widenBent(
  { count, a, b, c, d, weights }: Spreads,
  { program }: Formula,
  read: readonly number[],
  pieces: readonly Pieces[],
) {
  const flat: number[] = [];
  for (let i = 0; i < count; i++) if (a[i] === d[i] && weights[i] > 0) flat.push(i);
  if (!flat.length) return;
  let inner = count;
  const inputs: Float64Array[] = [];
  pieces.forEach(({ from, to }, k) => {
    inner /= from.length;
    inputs[read[k]] = Float64Array.from(flat, (i) => {
      const own = Math.floor(i / inner) % from.length;
      return from[own] < to[own] ? (from[own] + to[own]) / 2 : from[own];
    });
  });
  const values = new Float64Array(flat.length);
  columnRunner(program)(inputs, [values], flat.length);
  flat.forEach((i, row) => {
    const value = values[row];
    if (!Number.isFinite(value) || Math.abs(value - a[i]) <= 1e-12 * Math.abs(value)) return;
    a[i] = b[i] = Math.min(value, a[i]);
    c[i] = d[i] = Math.max(value, d[i]);
  });
}

/** Weights below 0 belong to what cannot be: the others take their place, unless there are none in the column. */
function leavePossible({ weights, columns }: Spreads, impossible: Set<number>) {
  const kept = new Map<number, number>();
  const lost = new Map<number, number>();
  for (let i = 0; i < weights.length; i++) {
    const sums = weights[i] < 0 ? lost : kept;
    sums.set(columns[i], (sums.get(columns[i]) ?? 0) + Math.abs(weights[i]));
  }
  for (let i = 0; i < weights.length; i++) {
    const without = lost.get(columns[i]);
    if (without === undefined) continue;
    if (!kept.get(columns[i])) {
      impossible.add(columns[i]);
      weights[i] = -weights[i];
    } else weights[i] = weights[i] < 0 ? 0 : weights[i] / Math.max(1e-300, 1 - without);
  }
}

/** Sides that are no side of a jump. */
const NO_VALUE = -1;
const IMPOSSIBLE = -2;
const INFINITE = 2 ** 50;

/** So much of all at most may lie in pieces with several rounded values, for these to count one by one. */
const ROUNDED = 0.5;
/** Which of the rounded values a rarer piece has tells in no figure. */
const SLIGHT = 1e-6;

/**
 * Values of rows, numbers that differ where a jump lies between two rows, how far rounded parts have come, and the rows that
 * lie at a jump.
 */
function sidesOf(
  { program, jumps, rounded, ofStates, isPossible }: Formula,
  { inputs, count }: { inputs: Float64Array[]; count: number },
) {
  const values = new Float64Array(count);
  columnRunner(program)(inputs, [values], count);
  const sides = new Float64Array(count);
  const difference = new Float64Array(jumps.length + rounded.length ? count : 0);
  const atJumps = new Set<number>();
  jumps.forEach((jump, k) => {
    columnRunner(jump.program)(inputs, [difference], count);
    const factor = 3 ** (k % 20);
    for (let i = 0; i < count; i++) {
      sides[i] += factor * (1 + Math.sign(difference[i]) || 0);
      if (difference[i] === 0) atJumps.add(i);
    }
  });
  const levels = rounded.length ? new Float64Array(count) : undefined;
  rounded.forEach((part, k) => {
    columnRunner(part.program)(inputs, [difference], count);
    // Parts that change against one another are seen as well.
    for (let i = 0; i < count; i++) levels![i] += difference[i] * (1 + k / Math.PI);
  });
  for (let i = 0; i < count; i++) {
    if (Number.isNaN(values[i])) sides[i] = NO_VALUE;
    else if (!Number.isFinite(values[i])) sides[i] = values[i] > 0 ? INFINITE : 2 * INFINITE;
    else if (ofStates) sides[i] += values[i] * 3 ** 20;
  }
  isPossible?.(inputs, count).forEach((possible, i) => {
    if (!possible) sides[i] = IMPOSSIBLE;
  });
  return { values, sides, levels, atJumps: [...atJumps] };
}

/** A piece with a jump inside, or that has a value only in part. */
interface Mixed {
  weight: number;
  column: number;
  place: Int32Array;
}

/** Points looked at inside of such a piece, along each axis: never as many along the next, as most borders run askew. */
const INNER = [[], [16], [4, 5], [3, 4, 3], [2, 3, 2, 3]];
/** As many as that on average. */
const PER_AXIS = 5;

/** What lies on each side of the jump is a spread of its own. */
function withMixed(
  spreads: Spreads,
  mixed: readonly Mixed[],
  formula: Formula,
  axes: readonly Axis[],
  read: readonly number[],
  pieces: readonly Pieces[],
): Spreads {
  const isWide = (k: number, { place }: Mixed) => pieces[k].from[place[k]] < pieces[k].to[place[k]];
  const parts = mixed.map((piece) => {
    const wide = read.map((_, k) => isWide(k, piece));
    const inner = INNER[wide.filter(Boolean).length] ?? [];
    let next = 0;
    return wide.map((each) => (each ? (inner[next++] ?? 2) : 1));
  });
  const sizes = parts.map((counts) => counts.reduce((product, each) => product * each, 1));
  const count = sizes.reduce((sum, size) => sum + size, 0);
  const inputs: Float64Array[] = [];
  for (const axis of read) inputs[axis] = new Float64Array(count);
  const densities = new Float64Array(count).fill(1);
  let row = 0;
  mixed.forEach(({ place }, i) => {
    const leans = pieces.map(({ lean }, k) => lean(place[k]));
    for (let point = 0; point < sizes[i]; point++, row++) {
      let rest = point;
      for (let k = read.length - 1; k >= 0; k--) {
        const own = parts[i][k];
        const [from, to] = [pieces[k].from[place[k]], pieces[k].to[place[k]]];
        const part = ((rest % own) + 0.5) / own;
        const inside = own > 1 ? from + part * (to - from) : from;
        inputs[read[k]][row] = axes[read[k]].whole ? Math.round(inside) : inside;
        if (own > 1) densities[row] *= 1 + leans[k] * (2 * part - 1);
        rest = Math.floor(rest / own);
      }
    }
  });
  const { values, sides, levels } = sidesOf(formula, { inputs, count });
  const added: { least: number; greatest: number; weight: number; column: number }[] = [];
  row = 0;
  mixed.forEach(({ weight, column }, i) => {
    const known = new Map<number, (typeof added)[number]>();
    for (const end = row + sizes[i]; row < end; row++) {
      if (sides[row] === NO_VALUE) continue;
      const place = levels ? sides[row] + levels[row] / Math.E : sides[row];
      const side = known.get(place) ?? { least: Infinity, greatest: -Infinity, weight: 0, column };
      side.least = Math.min(side.least, values[row]);
      side.greatest = Math.max(side.greatest, values[row]);
      side.weight += ((sides[row] === IMPOSSIBLE ? -weight : weight) * densities[row]) / sizes[i];
      known.set(place, side);
    }
    // The values go on beyond the outer points, by half the way between two of them.
    for (const side of known.values()) {
      const beyond = (side.greatest - side.least) / (2 * (PER_AXIS - 1));
      if (beyond > 0) [side.least, side.greatest] = [side.least - beyond, side.greatest + beyond];
      added.push(side);
    }
  });
  const joined = (own: Float64Array, more: (each: (typeof added)[number]) => number) => {
    const all = new Float64Array(spreads.count + added.length);
    all.set(own);
    for (const [i, each] of added.entries()) all[spreads.count + i] = more(each);
    return all;
  };
  const columns = new Int32Array(spreads.count + added.length);
  columns.set(spreads.columns);
  for (const [i, { column }] of added.entries()) columns[spreads.count + i] = column;
  return {
    count: columns.length,
    a: joined(spreads.a, ({ least }) => least),
    b: joined(spreads.b, ({ least }) => least),
    c: joined(spreads.c, ({ greatest }) => greatest),
    d: joined(spreads.d, ({ greatest }) => greatest),
    weights: joined(spreads.weights, ({ weight }) => weight),
    columns,
  };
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
