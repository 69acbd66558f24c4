import type { DdSettings } from '../../common/document/documentTypes';
import { bodyOf, type Moments, missingMoment, momentsOf } from './binMoments';
import { type Axis, finiteBins, setBins, shapeOf } from './bins';

interface BinErrors {
  /** How far the density in each bin may be from an even one, weighed by the bin's share: its relative entropy. */
  entropy: Float64Array;
  /** How much that may change the variance, as a share of it. */
  spread: Float64Array;
}

export function binErrors(axis: Axis, shares: ArrayLike<number>, { mean, variance }: Moments): BinErrors {
  const { whole } = axis;
  const lower = axis.lower!;
  const upper = axis.upper!;
  const size = upper.length;
  const entropy = new Float64Array(size);
  const spread = new Float64Array(size);
  const { slope, bend } = shapeOf(axis, shares);
  for (let i = 0; i < size; i++) {
    const width = upper[i] - lower[i];
    if (!(shares[i] > 0) || !(width > (whole ? 1 : 0))) continue;
    const density = shares[i] / width;
    const end = (other: number) => {
      const next = upper[other] - lower[other];
      // Beyond the last bin, and beside a single value, there is nothing to compare with.
      return next > 0 ? (density * next + (shares[other] / next) * width) / (width + next) : density;
    };
    let left = i > 0 ? end(i - 1) : density;
    let right = i < size - 1 ? end(i + 1) : density;
    // Two straight pieces that keep the bin's share; ends too high for that are lowered.
    const pull = Math.min(1, (4 * density) / (left + right));
    left *= pull;
    right *= pull;
    const middle = 2 * density - (left + right) / 2;
    const sum =
      distance((3 * left + middle) / 4 / density) +
      distance((left + 3 * middle) / 4 / density) +
      distance((3 * middle + right) / 4 / density) +
      distance((middle + 3 * right) / 4 / density);
    entropy[i] = (shares[i] * sum) / 4;
    const half = width / 2;
    const off = (lower[i] + upper[i]) / 2 - mean;
    if (variance > 0) {
      spread[i] =
        (shares[i] * Math.abs((half ** 2 * bend[i] * 4) / 45 + (2 * off * half * slope[i]) / 3)) / variance;
    }
  }
  return { entropy, spread };
}

function distance(ratio: number) {
  return ratio > 0 ? ratio * Math.log(ratio) - ratio + 1 : 1;
}

export interface RefineOptions {
  /** The summed error below which bins stay as they are. */
  target: number;
  metric: DdSettings['splitMetric'];
  /** Bins that the axis may have. */
  most: number;
  /** By bin: the share of what its readers have in common that is lost. */
  blur?: Float64Array;
  /** By bin: the share of a reader's state or spread that hangs on the place inside of it. */
  unclear?: Float64Array;
}

/** As many bins as this are made for the sake of readers, at a target of 0.01. */
const BINS_FOR_READERS = 45;
/** So much of the variance may be lost for each unit of the target. */
const BLUR_SLACK = 2;
/** So much of a reader's state may hang on where inside of a bin a value lies: most of that is known. */
const UNCLEAR_SLACK = 30;

/** The error of level bins in the variance counts this much less: figures are read with the density running on. */
const SPREAD_SLACK = 10;
/** Bins that are halved in a round at least, while the error is too large. */
const FEWEST_SPLITS = 3;
/** Bins with less than this share of the largest error can wait. */
const WORTH_HALVING = 0.1;
/** Neighbours that both hold less than this are one. */
export const NOTHING = 1e-9;
/** What a joined bin holds at least when it is cut again, for good. */
const REVIVED = 1e-5;
/** The error of a bin, as a part of its share, below which its density is known well enough. */
const UNEVEN = 0.01;
/** Whole numbers that have such a share together are told apart. */
const MUCH = 0.1;
/** A bin narrower than this part of the middle half is a single value by now. */
const NARROWEST = 1e-9;
/** Where numbers themselves have an end, a density has no digits. */
const LEAST_WIDTH = 1e-290;

/** Halves the bins of largest error and merges empty ones; false when the axis is fine enough. */
export function refine(axis: Axis, all: ArrayLike<number>, options: RefineOptions): boolean {
  const { target, metric, most, blur, unclear } = options;
  const { whole } = axis;
  const { axis: told, shares } = bodyOf(axis, all);
  const lower = told.lower!;
  const upper = told.upper!;
  const size = upper.length;
  const moments = momentsOf(axis, all);
  const { entropy, spread } = binErrors(told, shares, moments);
  const middle = middleHalf(told, shares);
  const finest = whole ? 1 : NARROWEST * middle;
  const divisible = (i: number) =>
    upper[i] - lower[i] > Math.max(finest, 1e-13 * Math.abs(lower[i]), LEAST_WIDTH);
  const lost = new Float64Array(size);
  const roomForReaders = size < BINS_FOR_READERS * (0.01 / target) ** 0.25;
  if (blur && roomForReaders) {
    for (let i = 0; i < size; i++) lost[i] = shares[i] * Math.min(1, blur[i]);
  }
  const leverage = (i: number) =>
    metric === 'entropyVarianceLeverage' && moments.variance > 0
      ? 1 + ((lower[i] + upper[i]) / 2 - moments.mean) ** 2 / moments.variance
      : 1;
  // How likely each of a few whole numbers is beside the others, no neighbour tells.
  const halved = new Set(whole ? [...upper.keys()].filter((i) => shares[i] > MUCH && divisible(i)) : []);
  const halveFor = (
    errors: Float64Array,
    limit: number,
    { weight = () => 1, most: cap = size / 2 }: { weight?: (i: number) => number; most?: number } = {},
  ) => {
    const order = Array.from(errors.keys()).filter((i) => errors[i] > 0 && divisible(i));
    let total = order.reduce((sum, i) => sum + errors[i], 0);
    if (total <= limit) return;
    order.sort((i, k) => errors[k] * weight(k) - errors[i] * weight(i));
    const worst = errors[order[0]] * weight(order[0]);
    for (const [count, i] of order.entries()) {
      if (count >= FEWEST_SPLITS && (total <= 0.8 * limit || count >= cap)) break;
      if (errors[i] * weight(i) < WORTH_HALVING * worst || size + halved.size >= most) break;
      halved.add(i);
      // Halving takes about three quarters of a bin's error away.
      total -= 0.75 * errors[i];
    }
  };
  halveFor(entropy, target, { weight: leverage });
  if (!missingMoment(axis, all)) halveFor(spread, SPREAD_SLACK * target);
  halveFor(looseIn(told, shares), LOOSE_SLACK * Math.max(Math.abs(moments.mean), middle));
  halveFor(lost, BLUR_SLACK * target, { most: size });
  if (unclear && roomForReaders) halveFor(unclear.subarray(0, size), UNCLEAR_SLACK * target);
  /** Whether what lies in a bin tells in no figure. */
  const without = (i: number, share: number) =>
    shares[i] < share &&
    shares[i] * ((lower[i] + upper[i]) / 2 - moments.mean) ** 2 <= share * moments.variance;
  // A bin that was joined can look possible again because it is wide.
  const isUneven = (i: number) => entropy[i] > UNEVEN * shares[i];
  const revived = new Set(
    Array.from(upper.keys()).filter(
      (i) => axis.joined.has(axis.lower![i]) && !without(i, REVIVED) && isUneven(i) && divisible(i),
    ),
  );
  for (const i of revived) if (size + halved.size < most) halved.add(i);
  if (!halved.size) return false;

  const empty = (i: number) => upper[i] > lower[i] && without(i, NOTHING);
  const joined = new Set<number>();
  const from: number[] = [];
  const to: number[] = [];
  const [starts, ends] = [axis.lower!, axis.upper!];
  for (let i = 0; i < size; i++) {
    if (i > 0 && empty(i) && empty(i - 1) && !axis.cuts.includes(starts[i])) {
      to[to.length - 1] = ends[i];
      joined.add(from[from.length - 1]);
    } else if (halved.has(i)) {
      const middle = (lower[i] + upper[i]) / 2;
      const cut = whole ? Math.floor(middle) + 0.5 : middle;
      from.push(starts[i], cut);
      to.push(cut, ends[i]);
      if (!revived.has(i)) continue;
      joined.add(starts[i]).add(cut);
      axis.cuts.push(cut);
    } else {
      if (axis.joined.has(starts[i])) joined.add(starts[i]);
      from.push(starts[i]);
      to.push(ends[i]);
    }
  }
  axis.joined = joined;
  setBins(axis, Float64Array.from(from), Float64Array.from(to));
  return true;
}

/** Beside a bin so many times as dense, or beside nothing, all values of a bin may lie at one end. */
const MUCH_DENSER = 100;
const NEXT_TO_NOTHING = 1e-6;
/** So much of the mean, or of the middle half, may hang on where they lie. */
const LOOSE_SLACK = 0.01;

/** By bin: how much of the mean hangs on the end at which its values lie, where that is not known. */
function looseIn({ lower, upper, size }: Axis, shares: ArrayLike<number>): Float64Array {
  const width = (i: number) => upper![i] - lower![i];
  const isLoose = (i: number, other: number) => {
    if (other < 0 || other >= upper!.length || !(width(other) > 0)) return false;
    const ratio = (shares[other] * width(i)) / (shares[i] * width(other));
    return ratio > MUCH_DENSER || ratio < NEXT_TO_NOTHING;
  };
  return new Float64Array(size).map((_, i) =>
    shares[i] > 0 && width(i) > 0 && (isLoose(i, i - 1) || isLoose(i, i + 1))
      ? (shares[i] * width(i)) / 2
      : 0,
  );
}

/** The width of the bins that hold the middle half. */
function middleHalf(axis: Axis, shares: ArrayLike<number>): number {
  const { lower, upper } = axis;
  const finite = finiteBins(axis);
  const total = finite.reduce((sum, i) => sum + shares[i], 0);
  let below = 0;
  let from = Number.NaN;
  for (const i of finite) {
    below += shares[i] / total;
    if (Number.isNaN(from) && below >= 0.25) from = lower![i];
    if (below >= 0.75) return upper![i] - from;
  }
  return 0;
}

/** Every bin in two: where the bins are too wide to see any possible value. */
export function halveAll(axis: Axis) {
  const from: number[] = [];
  const to: number[] = [];
  axis.lower!.forEach((start, i) => {
    const end = axis.upper![i];
    const middle = axis.whole ? Math.floor((start + end) / 2) + 0.5 : (start + end) / 2;
    const cut = middle > start && middle < end;
    from.push(start, ...(cut ? [middle] : []));
    to.push(...(cut ? [middle] : []), end);
  });
  setBins(axis, Float64Array.from(from), Float64Array.from(to));
}

export function sumOf(errors: Float64Array): number {
  return errors.reduce((sum, error) => sum + error, 0);
}
