import { shareMoments } from './shareMoments';
import {
  scaledNormalTail,
  standardNormalCdf,
  standardNormalDensity,
  standardNormalMass,
  standardNormalQuantile,
} from './standardNormal';

// The standard normal law cut to [from, to]. A window that lies in one tail is measured relative to the
// tail at its inner end, so it keeps its digits however far out it lies; the lower tail is mirrored.

const IN_TAIL = 1;

export function cutNormalLogDensity(z: number, from: number, to: number): number {
  if (to < -IN_TAIL) return cutNormalLogDensity(-z, -to, -from);
  if (from <= IN_TAIL) return LOG_PEAK - 0.5 * z * z - Math.log(standardNormalMass(from, to));
  return LOG_PEAK - 0.5 * (z - from) * (z + from) - Math.log(tailFrom(from, from) - tailFrom(to, from));
}

/** The share below z. */
export function cutNormalCdf(z: number, from: number, to: number): number {
  if (z <= from) return 0;
  if (z >= to) return 1;
  if (to < -IN_TAIL) return cutNormalSurvival(-z, -to, -from);
  if (from <= IN_TAIL) return standardNormalMass(from, z) / standardNormalMass(from, to);
  const whole = tailFrom(from, from);
  return (whole - tailFrom(z, from)) / (whole - tailFrom(to, from));
}

/** The share above z. */
export function cutNormalSurvival(z: number, from: number, to: number): number {
  if (z <= from) return 1;
  if (z >= to) return 0;
  if (to < -IN_TAIL) return cutNormalCdf(-z, -to, -from);
  if (from <= IN_TAIL) return standardNormalMass(z, to) / standardNormalMass(from, to);
  const end = tailFrom(to, from);
  return (tailFrom(z, from) - end) / (tailFrom(from, from) - end);
}

export function cutNormalQuantile(p: number, q: number, from: number, to: number): number {
  if (to < -IN_TAIL) return -cutNormalQuantile(q, p, -to, -from);
  const z =
    from <= IN_TAIL
      ? standardNormalQuantile(
          q * standardNormalCdf(from) + p * standardNormalCdf(to),
          q * standardNormalCdf(-from) + p * standardNormalCdf(-to),
        )
      : tailPlace(q * tailFrom(from, from) + p * tailFrom(to, from), from);
  return Math.min(to, Math.max(from, z));
}

/** Mean and variance. */
export function cutNormalMoments(from: number, to: number) {
  // In a narrow window or far out the closed form is a small difference of large numbers.
  if (to - from < 0.5 || from > 2 || to < -2)
    return shareMoments((p, q) => cutNormalQuantile(p, q, from, to));
  const mass = standardNormalMass(from, to);
  const left = standardNormalDensity(from) / mass;
  const right = standardNormalDensity(to) / mass;
  const mean = left - right;
  return { mean, variance: 1 + from * left - to * right - mean * mean };
}

const LOG_PEAK = -0.9189385332046727;

/** (1 − Φ(z)) e^(from²/2). */
function tailFrom(z: number, from: number) {
  return scaledNormalTail(z) * Math.exp(-0.5 * (z - from) * (z + from));
}

/** The z whose `tailFrom` is given. */
function tailPlace(tail: number, from: number) {
  if (from < 30) return -standardNormalQuantile(tail * Math.exp(-0.5 * from * from));
  let z = from;
  for (let i = 0; i < 8; i++) z = Math.sqrt(from * from + 2 * Math.log(scaledNormalTail(z) / tail));
  return z;
}
