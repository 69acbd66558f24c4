import type { CurvePoint } from '../document/resultTypes';
import { linearQuantile } from './percentileReading';

interface KernelOptions {
  /** How many independent draws the values are worth. */
  effectiveN?: number;
  /** Widens or narrows the kernel. */
  smoothing?: number;
  /** Ends that the distribution does not pass. */
  lower?: number | null;
  upper?: number | null;
  points?: number;
}

/** Kernels are cut off at so many bandwidths. */
const REACH = 4;

/** The smooth density behind a sample; null when it is too small or has no spread. */
export function kernelDensity(values: ArrayLike<number>, options: KernelOptions = {}): CurvePoint[] | null {
  const { effectiveN, smoothing = 1, points = 200 } = options;
  const sample = ascendingFinite(values);
  const n = sample.length;
  if (n < 16) return null;
  const steps = Math.max(32, points);
  const rule = smoothing * silverman(sample, Math.max(16, Math.min(n, effectiveN ?? n)));
  if (!(rule > 0)) return null;
  // Where most draws crowd at one end of a long range, the rule's kernels fall between the curve's points.
  const bandwidth = Math.max(rule, (linearQuantile(sample, 0.998) - linearQuantile(sample, 0.002)) / steps);

  const lower = keptBound(sample, options.lower, bandwidth, 1);
  const upper = keptBound(sample, options.upper, bandwidth, -1);
  const inside = sample.map((value) => Math.min(upper, Math.max(lower, value)));
  const [low, high] = [linearQuantile(inside, 0.002), linearQuantile(inside, 0.998)];
  const margin = 0.05 * (high - low || Math.abs(low) || 1);
  const from = Math.max(lower, low - margin);
  const to = Math.min(upper, high + margin);
  if (!(to > from)) return null;

  const mirrored = withMirrors(inside, lower, upper, REACH * bandwidth);
  const scale = 1 / (n * bandwidth * Math.sqrt(2 * Math.PI));
  let first = 0;
  return Array.from({ length: steps + 1 }, (_, i): CurvePoint => {
    const place = i === steps ? to : from + (i * (to - from)) / steps;
    while (first < mirrored.length && mirrored[first] < place - REACH * bandwidth) first++;
    let sum = 0;
    for (let at = first; at < mirrored.length && mirrored[at] <= place + REACH * bandwidth; at++)
      sum += Math.exp(-0.5 * ((place - mirrored[at]) / bandwidth) ** 2);
    return [place, sum * scale];
  });
}

/** The finite values in ascending order; the same list where it is so already. */
export function ascendingFinite(values: ArrayLike<number>): Float64Array {
  return values instanceof Float64Array && isAscendingFinite(values)
    ? values
    : Float64Array.from(values).filter(Number.isFinite).sort();
}

function isAscendingFinite(values: Float64Array): boolean {
  for (let i = 1; i < values.length; i++) if (!(values[i - 1] <= values[i])) return false;
  return Number.isFinite(values[0]) && Number.isFinite(values[values.length - 1]);
}

/** Silverman's rule of thumb; 0 without spread. */
function silverman(sorted: Float64Array, effective: number) {
  const mean = sorted.reduce((sum, value) => sum + value, 0) / sorted.length;
  const sd = Math.sqrt(sorted.reduce((sum, value) => sum + (value - mean) ** 2, 0) / sorted.length);
  if (!(sd > 0)) return 0;
  const quartiles = linearQuantile(sorted, 0.75) - linearQuantile(sorted, 0.25);
  const spread = quartiles > 0 ? Math.min(sd, quartiles / 1.349) : sd;
  return 0.9 * spread * effective ** -0.2;
}

/**
 * Where the values end at once. A bound that too many of them pass, or one passes by far, is none; and where they
 * thin out towards it, the density sinks by itself. `inward` is 1 for the lower bound.
 */
function keptBound(
  sorted: Float64Array,
  bound: number | null | undefined,
  bandwidth: number,
  inward: 1 | -1,
) {
  const open = inward * Number.NEGATIVE_INFINITY;
  if (typeof bound !== 'number' || !Number.isFinite(bound)) return open;
  const beyond = sorted.filter((value) => inward * (bound - value) > 0);
  const farthest = inward * (bound - (inward > 0 ? sorted[0] : sorted.at(-1)!));
  if (beyond.length > 0.02 * sorted.length || farthest > 3 * bandwidth) return open;
  const upTo = (reach: number) => sorted.filter((value) => inward * (value - bound) <= reach).length;
  const atEnd = upTo(bandwidth);
  return atEnd < 0.6 * (upTo(2 * bandwidth) - atEnd) ? open : bound;
}

/** The values near a bound once more on its other side, so that the density does not sink towards it. */
function withMirrors(sorted: Float64Array, lower: number, upper: number, reach: number) {
  const mirrors = [lower, upper]
    .filter(Number.isFinite)
    .flatMap((bound) => [
      ...sorted.filter((value) => Math.abs(value - bound) < reach).map((value) => 2 * bound - value),
    ]);
  return mirrors.length ? Float64Array.from([...sorted, ...mirrors]).sort() : sorted;
}

/**
 * The number of separate peaks in a list of heights. `isDip` may refuse a dip, by the lower of the two peaks
 * and the lowest height between them.
 */
export function countPeaks(
  heights: readonly number[],
  isDip: (lowerPeak: number, lowest: number) => boolean = () => true,
): number {
  const top = heights.reduce((most, height) => Math.max(most, height), 1e-12);
  let peaks = 0;
  let reference = 0;
  let lowest = Number.POSITIVE_INFINITY;
  heights.forEach((height, i) => {
    lowest = Math.min(lowest, height);
    const isPeak = height >= (heights[i - 1] ?? 0) && height >= (heights[i + 1] ?? 0) && height >= 0.25 * top;
    if (!isPeak) return;
    const lower = Math.min(reference, height);
    if (!peaks || (lowest <= 0.6 * lower && isDip(lower, lowest))) peaks++;
    else if (height <= reference) return;
    reference = height;
    lowest = height;
  });
  return peaks;
}

export function countCurvePeaks(curve: readonly CurvePoint[]): number {
  return countPeaks(curve.map(([, density]) => density));
}
