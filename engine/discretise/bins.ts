import type { ReadNode } from '../expressions/compile';
import { closedRange } from '../expressions/stateNumbers';

/** One axis of the tables: the states of a node, or the bins into which a numeric node or a step is cut. */
export interface Axis {
  name: string;
  size: number;
  /** Ends of the bins, ascending; equal ends are a single value. A whole number k stands for k ± ½. Absent: labels. */
  lower?: Float64Array;
  upper?: Float64Array;
  /** Values are whole numbers. */
  whole: boolean;
  /** The bins are the engine's own and change from round to round. */
  free: boolean;
  /** Share of each bin before any finding: with its neighbours it tells how the density runs inside a bin. */
  shares: Float64Array;
  /** Grows with each change of the bins. */
  version: number;
}

/** The axis of a node with states, or of one that still gets its bins. */
export function axisOf(name: string, { type, states }: Pick<ReadNode, 'type' | 'states'>): Axis {
  const whole = type === 'IntegerInterval';
  const size = states?.labels.length ?? 1;
  const axis: Axis = {
    name,
    size,
    whole,
    free: !states,
    shares: new Float64Array(size).fill(1 / size),
    version: 0,
  };
  if (!states?.lower) return axis;
  const half = whole ? 0.5 : 0;
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  axis.lower = Float64Array.from(ranges, ([from]) => from - half);
  axis.upper = Float64Array.from(ranges, ([, to]) => to + half);
  return axis;
}

export function setBins(axis: Axis, lower: Float64Array, upper: Float64Array) {
  axis.lower = lower;
  axis.upper = upper;
  axis.size = lower.length;
  axis.shares = new Float64Array(axis.size).fill(1 / axis.size);
  axis.version++;
}

/** How the density runs inside each bin: 1 + slope·t + bend·(t² − ⅓) of its mean for t from −1 to 1. */
export interface Shape {
  slope: Float64Array;
  bend: Float64Array;
}

/** The curve through the densities at the ends of each bin that keeps its share. States of a node are even inside. */
export function shapeOf({ free, size, lower, upper, whole }: Axis, shares: ArrayLike<number>): Shape {
  const slope = new Float64Array(size);
  const bend = new Float64Array(size);
  if (!free || !lower || !upper) return { slope, bend };
  const width = (i: number) => upper[i] - lower[i];
  const density = (i: number) => shares[i] / width(i);
  /** At the common end of a bin and its neighbour; NaN where there is none. */
  const between = (i: number, other: number) => {
    if (other < 0 || other >= size || !(width(other) > 0)) return Number.NaN;
    return (density(i) * width(other) + density(other) * width(i)) / (width(i) + width(other));
  };
  for (let i = 0; i < size; i++) {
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

/** Values that stand for the bins of an axis, with their weights in the bin, which sum to 1. */
export interface Points {
  values: Float64Array;
  weights: Float64Array;
  /** The bin of each. */
  bins: Int32Array;
}

/** Places in a bin (−1 … 1) with weights: exact for curves of the fifth degree. */
export interface Rule {
  places: readonly number[];
  weights: readonly number[];
}

export const INNER_POINTS: Rule = {
  places: [-Math.sqrt(0.6), 0, Math.sqrt(0.6)],
  weights: [5 / 18, 8 / 18, 5 / 18],
};
export const TWO_POINTS: Rule = { places: [-Math.sqrt(1 / 3), Math.sqrt(1 / 3)], weights: [0.5, 0.5] };
/** With both ends of the bin, so that a sharp peak beside a point is seen from either side. */
export const CLOSED_POINTS: Rule = {
  places: [-1, -0.5, 0, 0.5, 1],
  weights: [7 / 90, 32 / 90, 12 / 90, 32 / 90, 7 / 90],
};

/** Even points, for states of a node and for what jumps. */
export function evenPoints(count: number): Rule {
  const places = Array.from({ length: count }, (_, i) => (2 * i + 1) / count - 1);
  return { places, weights: places.map(() => 1 / count) };
}

/** The rule in each of so many equal parts of a bin. */
export function repeated({ places, weights }: Rule, parts: number): Rule {
  if (parts === 1) return { places, weights };
  const all = Array.from({ length: parts }, (_, part) => part);
  return {
    places: all.flatMap((part) => places.map((place) => (2 * part + 1 + place) / parts - 1)),
    weights: all.flatMap(() => weights.map((weight) => weight / parts)),
  };
}

/** The numbers of a bin are told one by one up to so many. */
const MOST_WHOLE = 6;

export function pointsOf(axis: Axis, rule: Rule): Points {
  const { lower, upper, size, whole } = axis;
  const { slope, bend } = shapeOf(axis, axis.shares);
  const values: number[] = [];
  const weights: number[] = [];
  const bins: number[] = [];
  for (let bin = 0; bin < size; bin++) {
    const from = lower ? lower[bin] : bin;
    const width = lower && upper ? upper[bin] - from : 0;
    const byOne = !(width > 0) || (whole && width <= MOST_WHOLE);
    const count = byOne ? Math.max(1, Math.round(width)) : rule.places.length;
    const first = values.length;
    let sum = 0;
    for (let k = 0; k < count; k++) {
      const place = byOne ? (2 * k + 1) / count - 1 : rule.places[k];
      const share = byOne ? 1 / count : rule.weights[k];
      const value = from + ((1 + place) / 2) * width;
      const weight = share * Math.max(0, 1 + slope[bin] * place + bend[bin] * (place * place - 1 / 3));
      values.push(
        whole && width > 0 ? Math.min(Math.max(Math.round(value), from + 0.5), from + width - 0.5) : value,
      );
      weights.push(weight);
      bins.push(bin);
      sum += weight;
    }
    for (let k = first; k < weights.length; k++) weights[k] /= sum;
  }
  return {
    values: Float64Array.from(values),
    weights: Float64Array.from(weights),
    bins: Int32Array.from(bins),
  };
}

/** Pieces of the bins of an axis with the share of the bin that lies in each. Equal ends are a single value. */
export interface Pieces {
  from: Float64Array;
  to: Float64Array;
  weights: Float64Array;
  bins: Int32Array;
}

export function piecesOf(axis: Axis, parts: number): Pieces {
  const { lower, upper, size, whole } = axis;
  const { slope, bend } = shapeOf(axis, axis.shares);
  const from: number[] = [];
  const to: number[] = [];
  const weights: number[] = [];
  const bins: number[] = [];
  for (let bin = 0; bin < size; bin++) {
    const start = lower ? lower[bin] : bin;
    const width = lower && upper ? upper[bin] - start : 0;
    const byOne = whole && width <= MOST_WHOLE;
    const count = width > 0 ? (byOne ? Math.round(width) : parts) : 1;
    const first = weights.length;
    let sum = 0;
    for (let k = 0; k < count; k++) {
      const [a, b] = [(2 * k) / count - 1, (2 * k + 2) / count - 1];
      const curve = (b ** 3 - a ** 3) / 3 - (b - a) / 3;
      const weight = Math.max(0, (b - a + (slope[bin] * (b * b - a * a)) / 2 + bend[bin] * curve) / 2);
      const left = start + (width * k) / count;
      const right = start + (width * (k + 1)) / count;
      from.push(byOne ? (left + right) / 2 : left);
      to.push(byOne ? (left + right) / 2 : right);
      weights.push(weight);
      bins.push(bin);
      sum += weight;
    }
    for (let k = first; k < weights.length; k++) weights[k] /= sum;
  }
  return {
    from: Float64Array.from(from),
    to: Float64Array.from(to),
    weights: Float64Array.from(weights),
    bins: Int32Array.from(bins),
  };
}

/** What is known of a distribution before it has bins. */
export interface Outline {
  /** Nearly everything lies between. */
  least: number;
  greatest: number;
  /** The values below which ½ %, half and 99½ % lie. */
  low: number;
  middle: number;
  high: number;
  /** Single values that have a share of their own. */
  atoms: number[];
  /** Ends of ranges that findings name. */
  cuts: readonly number[];
}

const CENTRAL_BINS = 8;
/** Bins of each tail, at most: they grow outwards. */
const TAIL_BINS = 8;
const MOST_SINGLE = 40;

/** The first bins: even ones in the middle, wider ones in the tails. */
export function firstBins(axis: Axis, outline: Outline) {
  const { low, middle, high, atoms, cuts } = outline;
  let { least, greatest } = outline;
  for (const cut of [...cuts, ...atoms]) {
    if (!Number.isFinite(cut)) continue;
    least = Math.min(least, cut);
    greatest = Math.max(greatest, cut);
  }
  const edges = new Set<number>([least, greatest, ...cuts, ...atoms]);
  for (let i = 0; i <= CENTRAL_BINS; i++) edges.add(low + ((high - low) * i) / CENTRAL_BINS);
  for (const [start, end] of [
    [low, least],
    [high, greatest],
  ]) {
    const reach = Math.abs(start - middle);
    const ratio = Math.abs(end - middle) / reach;
    const steps = ratio > 1 && ratio < Infinity ? Math.min(TAIL_BINS, Math.ceil(Math.log2(ratio))) : 0;
    for (let i = 1; i < steps; i++) edges.add(middle + (start - middle) * ratio ** (i / steps));
  }
  if (axis.whole) {
    const [from, to] = [Math.round(least), Math.round(greatest)];
    if (to - from < MOST_SINGLE) {
      edges.clear();
      for (let k = from; k <= to + 1; k++) edges.add(k);
    }
    const whole = [...edges, greatest + 1].map((edge) => Math.round(edge) - 0.5);
    setEdges(
      axis,
      whole.filter((edge) => edge >= from - 0.5 && edge <= to + 0.5),
      [],
    );
    return;
  }
  const inside = [...edges].filter((edge) => edge >= least && edge <= greatest);
  setEdges(axis, inside, atoms);
}

function setEdges(axis: Axis, edges: number[], atoms: number[]) {
  const sorted = [...new Set(edges)].sort((a, b) => a - b);
  const smallest = 1e-12 * (sorted[sorted.length - 1] - sorted[0]);
  const single = new Set(atoms);
  const lower: number[] = [];
  const upper: number[] = [];
  let last = sorted[0];
  sorted.forEach((edge, i) => {
    const atom = single.has(edge);
    if (i > 0 && (edge - last > smallest || (atom && edge > last))) {
      lower.push(last);
      upper.push(edge);
      last = edge;
    }
    if (atom) {
      lower.push(edge);
      upper.push(edge);
    }
  });
  if (!lower.length) {
    lower.push(sorted[0]);
    upper.push(sorted[0]);
  }
  setBins(axis, Float64Array.from(lower), Float64Array.from(upper));
}
