import type { CurveShape } from '../document/resultTypes';
import { normalCdf } from '../laws/specialFunctions';
import { countCurvePeaks, kernelDensity } from './kernelDensity';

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
  const sorted = Float64Array.from(samples).filter(Number.isFinite).sort();
  const n = Math.min(sorted.length, effectiveN);
  if (!(n >= 30) || !isNumber(mean) || !isNumber(variance) || !(variance > 0)) return null;
  // The 5 % critical value of the Kolmogorov–Smirnov test.
  const bound = 1.36 / Math.sqrt(n);
  if (triangle) return triangleShape(sorted, mean, bound, facts);

  const sd = Math.sqrt(variance);
  // Only an even law reaches its ends evenly: by mean and spread alone, a hump or two would pass for one.
  const [lo, hi] = [sorted[0], sorted[sorted.length - 1]];
  const fromUniform = distance(sorted, (x) => (x - lo) / (hi - lo));
  const fromNormal = distance(sorted, (x) => normalCdf(x, mean, variance));
  const isEven =
    Math.abs(mean - (lo + hi) / 2) <= (3 * sd) / Math.sqrt(n) &&
    Math.abs((sd * Math.sqrt(12)) / (hi - lo) - 1) <= 3 * Math.sqrt(0.2 / n);
  if (isEven && fromUniform <= bound && fromUniform < fromNormal) return { kind: 'uniform', lo, hi };
  if (fromNormal > bound) return null;

  let [third, fourth] = [0, 0];
  for (const x of sorted) {
    const z = (x - mean) / sd;
    third += (z * z * z) / sorted.length;
    fourth += (z * z * z * z) / sorted.length;
  }
  const skewed = Math.abs(third) > 3 * Math.sqrt(6 / n);
  const heavyTailed = Math.abs(fourth - 3) > 3 * Math.sqrt(24 / n);
  const density = !skewed && !heavyTailed && kernelDensity(sorted, { effectiveN: n, points: PEAK_POINTS });
  if (density === false || (density && countCurvePeaks(density) > 1)) return null;
  return { kind: 'normal', mean, sd };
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
  return sorted.reduce((most, x, i) => {
    const share = cdf(x);
    return Math.max(most, share - i / sorted.length, (i + 1) / sorted.length - share);
  }, 0);
}

function isNumber(value: number | null | undefined): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
