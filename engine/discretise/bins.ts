import { closedRange } from '../document/states';
import type { ReadNode } from '../expressions/compile';

/** One axis of the tables: the states of a node, or the bins into which a numeric node or a step is cut. */
export interface Axis {
  name: string;
  /** States or bins, with the one of `valueless`. */
  size: number;
  /** Ends of the bins, ascending; equal ends are a single value. A whole number k stands for k ± ½. Absent: labels. */
  lower?: Float64Array;
  upper?: Float64Array;
  /** Values are whole numbers. */
  whole: boolean;
  /** The bins are the engine's own and change from round to round. */
  free: boolean;
  /** After the bins there is one more state: no value. */
  valueless: boolean;
  /** Share of each bin before any finding: with its neighbours it tells how the density runs inside a bin. */
  shares: Float64Array;
  /** Values at which bins end, whatever becomes of them. */
  cuts: number[];
  /** Between the states of a node, where laws have nothing: bins end there. */
  gaps: readonly [from: number, to: number][];
  /** So many more may come for the sake of readers. */
  cutsLeft: number;
  /** How fast the tails fall, by their own law, a division by 0 or a source: only moments below this power are finite. */
  tail: number;
  /** Most values lie no further from 0. */
  reach: number;
  /** What was found lies where hardly any values do: their shares are told to the last digit. */
  far: boolean;
  /** Where bins begin that were joined, as nothing lay in them. */
  joined: ReadonlySet<number>;
  /** Grows with each change of the bins. */
  version: number;
}

/** Smaller shares have no digits left. */
export const NO_SHARE = 1e-300;

/** An axis gets no more ends of bins for the sake of its readers. */
export const MOST_CUTS = 12;

export type Moment = 'mean' | 'variance';

/** Whether the values may lack the moment; findings or a formula can have cut the tail. */
export function mayLack({ tail }: Pick<Axis, 'tail'>, moment: Moment): boolean {
  return tail <= (moment === 'mean' ? 1 : 2) + 1e-9;
}

/** The axis of a node with states, or of one that still gets its bins. */
export function axisOf(
  name: string,
  { type, states }: Pick<ReadNode, 'type' | 'states'>,
  whole = type === 'IntegerInterval',
): Axis {
  const size = states?.labels.length ?? 1;
  const axis: Axis = {
    name,
    size,
    whole,
    free: !states,
    valueless: false,
    shares: new Float64Array(size).fill(1 / size),
    cuts: [],
    gaps: [],
    cutsLeft: MOST_CUTS,
    joined: new Set(),
    tail: Infinity,
    reach: 0,
    far: false,
    version: 0,
  };
  if (!states?.lower) return axis;
  const half = whole ? 0.5 : 0;
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  axis.lower = Float64Array.from(ranges, ([from]) => from - half);
  axis.upper = Float64Array.from(ranges, ([, to]) => to + half);
  axis.reach = Math.max(...ranges.flat().map(Math.abs));
  return axis;
}

export function addValueless(axis: Axis) {
  axis.valueless = true;
  axis.size++;
  axis.shares = Float64Array.of(...axis.shares, 0);
  axis.version++;
}

export function setBins(axis: Axis, lower: Float64Array, upper: Float64Array) {
  axis.lower = lower;
  axis.upper = upper;
  axis.size = lower.length + Number(axis.valueless);
  axis.shares = new Float64Array(axis.size).fill(1 / axis.size);
  axis.version++;
}

/** Adds one beyond the others. */
export function addBin(axis: Axis, [from, to]: [number, number]) {
  const sorted = (ends: Float64Array, end: number) => Float64Array.of(...ends, end).sort();
  setBins(axis, sorted(axis.lower!, from), sorted(axis.upper!, to));
}

/** The bins of finite values. */
export function finiteBins({ lower, upper }: Axis): number[] {
  return Array.from(upper!.keys()).filter((i) => Number.isFinite(lower![i]));
}

/** How the density runs inside each bin: 1 + slope·t + bend·(t² − ⅓) of its mean for t from −1 to 1. */
export interface Shape {
  slope: Float64Array;
  bend: Float64Array;
}

/**
 * The curve through the densities at the ends of each bin that keeps its share, as in the piecewise parabolic method of
 * Colella and Woodward (1984). States of a node are even inside.
 */
export function shapeOf({ free, size, lower, upper, whole }: Axis, shares: ArrayLike<number>): Shape {
  const slope = new Float64Array(size);
  const bend = new Float64Array(size);
  if (!free || !lower || !upper) return { slope, bend };
  const bins = upper.length;
  const width = (i: number) => upper[i] - lower[i];
  const density = (i: number) => shares[i] / width(i);
  /** At the common end of a bin and its neighbour; NaN where there is none. */
  const between = (i: number, other: number) => {
    // Nothing beside something is an end of all values, not a slope.
    if (other < 0 || other >= bins || !(width(other) > 0) || shares[other] <= NOTHING_BESIDE * shares[i])
      return Number.NaN;
    return (density(i) * width(other) + density(other) * width(i)) / (width(i) + width(other));
  };
  for (let i = 0; i < bins; i++) {
    if (!(width(i) > (whole ? 1 : 0)) || !(shares[i] > 0)) continue;
    const own = density(i);
    let left = between(i, i - 1) / own;
    let right = between(i, i + 1) / own;
    // Beyond the last neighbour the density goes on as it came, but not below 0.
    if (Number.isNaN(left)) left = Number.isNaN(right) ? 1 : Math.max(0, 2 - right);
    if (Number.isNaN(right)) right = Math.max(0, 2 - left);
    // A curve that would fall below 0 in the middle is flattened.
    const pull = Math.min(1, 4 / (left + right));
    left *= pull;
    right *= pull;
    slope[i] = (right - left) / 2;
    bend[i] = 1.5 * ((left + right) / 2 - 1);
  }
  return { slope, bend };
}

const NOTHING_BESIDE = 1e-9;

/** The share of a bin between two places in it (−1 … 1). */
export function shareBetween(a: number, b: number, slope: number, bend: number): number {
  const curve = (b ** 3 - a ** 3) / 3 - (b - a) / 3;
  return Math.max(0, (b - a + (slope * (b * b - a * a)) / 2 + bend * curve) / 2);
}

/** Whether a range belongs to a tail without end: there it is the reciprocals of the values that are spread evenly. */
export function goesFar(axis: Axis, from: number, to: number): boolean {
  const [near, far] = from > 0 ? [from, to] : [-to, -from];
  return mayLack(axis, 'mean') && near > 0 && far > FAR * near && far > FAR * axis.reach;
}

const FAR = 100;

/** Where in a range so large a share of it lies below. */
export function placeIn(axis: Axis, from: number, to: number, share: number): number {
  if (!goesFar(axis, from, to)) return from + share * (to - from);
  return 1 / (1 / from - share * (1 / from - 1 / to));
}

/** The first of the ascending ends that lies above x. */
export function binAbove(ends: Float64Array, x: number): number {
  let low = 0;
  let high = ends.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ends[middle] > x) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Ends bins at the cuts that lie inside of them. */
export function endAtCuts(axis: Axis) {
  const { lower, upper, cuts } = axis;
  const edges = Array.from(lower!, (from, i) => {
    const inside = cuts.filter((cut) => cut > from && cut < upper![i]).sort((a, b) => a - b);
    return [from, ...inside, upper![i]];
  });
  setBins(
    axis,
    Float64Array.from(edges.flatMap((ends) => ends.slice(0, -1))),
    Float64Array.from(edges.flatMap((ends) => ends.slice(1))),
  );
}
