import type { Law } from '../../common/laws/lawTypes';
import {
  standardNormalCdf,
  standardNormalDensity,
  standardNormalQuantile,
} from '../../common/laws/standardNormal';

/** Writes the quantile of each Φ(z). */
type QuantileTable = (out: Float64Array, z: Float64Array, count: number) => void;

/** Laws whose quantile is searched for: a thousand draws cost more than a table. */
const SEARCHED = new Set([
  'Student',
  'Gamma',
  'ChiSquared',
  'Beta',
  'BetaPert',
  'Sensitivity',
  'Specificity',
]);

const STEPS_PER_UNIT = 32;
const FARTHEST = 8.25;
const LONGEST_SUPPORT = 4096;

/** A table for a law with these parameters; nothing when its quantile is fast as it is. */
export function quantileTable(
  law: Law,
  a: number,
  b: number,
  c: number,
  d: number,
): QuantileTable | undefined {
  if (law.kind === 'discrete') return wholeNumbers(law, a, b, c, d);
  return SEARCHED.has(law.name) ? smooth(law, a, b, c, d) : undefined;
}

/** The law's value above which the same share lies as above z in the standard normal law. */
export function quantileAt(law: Law, z: number, a: number, b: number, c: number, d: number): number {
  const tail = standardNormalCdf(-Math.abs(z));
  return z > 0 ? law.quantile(1 - tail, a, b, c, d, tail) : law.quantile(tail, a, b, c, d);
}

/** Cubic pieces through value and slope at steps of z: wrong by less than 1e-8 of the law's spread. */
function smooth(law: Law, a: number, b: number, c: number, d: number): QuantileTable {
  const knots = 2 * FARTHEST * STEPS_PER_UNIT + 1;
  const values = new Float64Array(knots);
  const slopes = new Float64Array(knots);
  for (let k = 0; k < knots; k++) {
    const z = k / STEPS_PER_UNIT - FARTHEST;
    values[k] = quantileAt(law, z, a, b, c, d);
    const slope = standardNormalDensity(z) / law.density(values[k], a, b, c, d) / STEPS_PER_UNIT;
    slopes[k] = slope < Infinity ? slope : 0;
  }
  return (out, z, count) => {
    for (let i = 0; i < count; i++) {
      const place = (z[i] + FARTHEST) * STEPS_PER_UNIT;
      if (!(place >= 0 && place < knots - 1)) {
        out[i] = quantileAt(law, z[i], a, b, c, d);
        continue;
      }
      const k = Math.floor(place);
      const t = place - k;
      const rise = values[k + 1] - values[k];
      const bend = slopes[k] + slopes[k + 1] - 2 * rise;
      out[i] = values[k] + t * (slopes[k] + t * (rise - slopes[k] - bend + t * bend));
    }
  };
}

/** The cumulative probabilities of a law on few whole numbers, searched by halving. */
function wholeNumbers(law: Law, a: number, b: number, c: number, d: number): QuantileTable | undefined {
  const least = law.quantile(1e-16, a, b, c, d);
  const greatest = law.quantile(1, a, b, c, d, 1e-16);
  if (!(greatest - least < LONGEST_SUPPORT)) return undefined;
  // Steps are kept as z, so that no draw needs its own Φ(z).
  const steps = Float64Array.from({ length: greatest - least }, (_, i) =>
    standardNormalQuantile(law.cdf(least + i, a, b, c, d), law.survival(least + i, a, b, c, d)),
  );
  return (out, z, count) => {
    for (let i = 0; i < count; i++) {
      let from = 0;
      let to = steps.length;
      while (from < to) {
        const middle = (from + to) >> 1;
        if (steps[middle] < z[i]) from = middle + 1;
        else to = middle;
      }
      out[i] = least + from;
    }
  };
}
