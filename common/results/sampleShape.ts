import type { CurveShape } from '../document/resultTypes';
import { normalCdf } from '../laws/specialFunctions';
import { ascendingFinite, countCurvePeaks, kernelDensity } from './kernelDensity';

interface SampleFacts {
  mean: number | null | undefined;
  variance: number | null | undefined;
  /** How many independent draws the samples are worth. */
  effectiveN: number;
  /** The node is written as a triangle, so nothing else is tried. */
  triangle?: boolean;
  /** Ends that the node's values can't pass. */
  lower?: number | null;
  upper?: number | null;
}

/** No farther apart than the kernels are wide, so that none of their peaks is missed. */
const PEAK_POINTS = 40;

/** The simple law that the samples can't be told from; null in any doubt. */
export function recogniseSampleShape(samples: ArrayLike<number>, facts: SampleFacts): CurveShape | null {
  const { mean, variance, effectiveN, triangle } = facts;
  const sorted = ascendingFinite(samples);
  const n = Math.min(sorted.length, effectiveN);
  if (!(n >= 30) || !isNumber(mean) || !isNumber(variance) || !(variance > 0)) return null;
  // The 5 % critical value of the Kolmogorov–Smirnov test.
  const bound = 1.36 / Math.sqrt(n);
  if (triangle) return triangleShape(sorted, mean, bound, facts);

  const sd = Math.sqrt(variance);
  // Only an even law reaches its ends evenly: by mean and spread alone, a hump or two would pass for one.
  const [lo, hi] = [sorted[0], sorted[sorted.length - 1]];
  const isEven =
    Math.abs(mean - (lo + hi) / 2) <= (3 * sd) / Math.sqrt(n) &&
    Math.abs((sd * Math.sqrt(12)) / (hi - lo) - 1) <= 3 * Math.sqrt(0.2 / n);
  const fromNormal = () => distance(sorted, (x) => normalCdf(x, mean, variance));
  if (isEven) {
    const fromUniform = distance(sorted, (x) => (x - lo) / (hi - lo));
    if (fromUniform <= bound && fromUniform < fromNormal()) return { kind: 'uniform', lo, hi };
  }
  // Most laws fail the test that costs least.
  if (!hasNormalTails(sorted, mean, sd, n) || fromNormal() > bound) return null;
  return hasOnePeak(sorted, n) ? { kind: 'normal', mean, sd } : null;
}

/** So many samples, evenly taken from all, show every peak. */
const PEAK_SAMPLES = 100;

function hasOnePeak(sorted: Float64Array, n: number): boolean {
  const every = Math.ceil(sorted.length / PEAK_SAMPLES);
  const some = sorted.filter((_, i) => i % every === every >> 1);
  // The kernels stay as narrow as all samples allow.
  const smoothing = Math.min(1, (some.length / n) ** 0.2);
  const density = kernelDensity(some, { effectiveN: n, smoothing, points: PEAK_POINTS });
  return !density || countCurvePeaks(density) <= 1;
}

/** Neither skewed nor with heavier or lighter tails, as far as so many draws tell. */
function hasNormalTails(sorted: Float64Array, mean: number, sd: number, n: number): boolean {
  let [third, fourth] = [0, 0];
  for (let i = 0; i < sorted.length; i++) {
    const z = (sorted[i] - mean) / sd;
    third += z * z * z;
    fourth += z * z * z * z;
  }
  return (
    Math.abs(third / sorted.length) <= 3 * Math.sqrt(6 / n) &&
    Math.abs(fourth / sorted.length - 3) <= 3 * Math.sqrt(24 / n)
  );
}

function triangleShape(
  sorted: Float64Array,
  mean: number,
  bound: number,
  { lower, upper }: SampleFacts,
): CurveShape | null {
  const a = isNumber(lower) ? lower : sorted[0];
  const b = isNumber(upper) ? upper : sorted.at(-1)!;
  const m = 3 * mean - a - b;
  if (!(a < m && m < b)) return null;
  const cdf = (x: number) => {
    if (x <= a) return 0;
    if (x >= b) return 1;
    return x <= m ? (x - a) ** 2 / ((b - a) * (m - a)) : 1 - (b - x) ** 2 / ((b - a) * (b - m));
  };
  return distance(sorted, cdf) <= bound ? { kind: 'triangle', a, m, b } : null;
}

/** The Kolmogorov–Smirnov distance. */
function distance(sorted: Float64Array, cdf: (x: number) => number) {
  let most = 0;
  for (let i = 0; i < sorted.length; i++) {
    const share = cdf(sorted[i]);
    most = Math.max(most, share - i / sorted.length, (i + 1) / sorted.length - share);
  }
  return most;
}

function isNumber(value: number | null | undefined): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
