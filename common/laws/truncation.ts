import type { Law } from './lawTypes';
import { shareMoments } from './shareMoments';

// A law cut to a window and renormalised. The window is measured once; the functions then cost no more
// than those of the whole law.

/** A window with the shares of the whole law below, above and inside it. */
export type Window = { lower: number; upper: number; below: number; above: number; mass: number };

/** Bounds of this magnitude and more are written for an open end. */
export const OPEN_BOUND = 1e30;

/** Measures a window. A mass of 0 means that nothing of the law lies in it. */
export function windowOf(
  law: Law,
  lower: number,
  upper: number,
  a: number,
  b: number,
  c: number,
  d: number,
): Window {
  const window = { lower: 0, upper: 0, below: 0, above: 0, mass: 0 };
  return measureWindow(window, law, lower, upper, a, b, c, d);
}

/** Measures a window into a record that exists: for columns whose parameters change with every draw. */
export function measureWindow(
  window: Window,
  law: Law,
  lower: number,
  upper: number,
  a: number,
  b: number,
  c: number,
  d: number,
): Window {
  // What lies at the lower end of a window counts as below it, so the least whole number needs room there.
  const least = law.lower(a, b, c, d) - (law.kind === 'discrete' ? 0.5 : 0);
  window.lower = Math.max(lower <= -OPEN_BOUND ? -Infinity : lower, least);
  window.upper = Math.min(upper >= OPEN_BOUND ? Infinity : upper, law.upper(a, b, c, d));
  if (!(window.lower < window.upper)) {
    window.mass = 0;
    return window;
  }
  window.below = window.lower === -Infinity ? 0 : law.cdf(window.lower, a, b, c, d);
  window.above = window.upper === Infinity ? 0 : law.survival(window.upper, a, b, c, d);
  window.mass = Math.max(
    0,
    window.below > 0.5
      ? law.survival(window.lower, a, b, c, d) - window.above
      : window.above > 0.5
        ? law.cdf(window.upper, a, b, c, d) - window.below
        : 1 - window.below - window.above,
  );
  return window;
}

/** A window without width that holds the whole law is a single value. */
export function isSingle({ lower, upper, mass }: Window): boolean {
  return lower === upper && mass > 0;
}

/** The probability between two numbers, exact in both tails; `window` cuts the law. */
export function massBetween(
  law: Law,
  window: Window | undefined,
  from: number,
  to: number,
  a: number,
  b: number,
  c: number,
  d: number,
): number {
  if (window && isSingle(window)) return Number(from <= window.lower && window.lower <= to);
  const low = window ? Math.max(from, window.lower) : from;
  const high = window ? Math.min(to, window.upper) : to;
  if (!(low < high)) return 0;
  // In the upper half the differences of what is left keep their digits.
  const below = low === -Infinity ? 0 : law.cdf(low, a, b, c, d);
  const mass =
    below > 0.5
      ? law.survival(low, a, b, c, d) - (high === Infinity ? 0 : law.survival(high, a, b, c, d))
      : (high === Infinity ? 1 : law.cdf(high, a, b, c, d)) - below;
  return Math.max(0, window ? mass / window.mass : mass);
}

export function truncatedLogDensity(
  law: Law,
  window: Window,
  x: number,
  a: number,
  b: number,
  c: number,
  d: number,
) {
  if (isSingle(window)) return x === window.lower ? 0 : -Infinity;
  return x >= window.lower && x <= window.upper
    ? law.logDensity(x, a, b, c, d) - Math.log(window.mass)
    : -Infinity;
}

export function truncatedCdf(
  law: Law,
  window: Window,
  x: number,
  a: number,
  b: number,
  c: number,
  d: number,
) {
  // A single value belongs to what lies up to it.
  if (x >= window.upper) return 1;
  if (x <= window.lower) return 0;
  const share =
    window.below > 0.5
      ? 1 - (law.survival(x, a, b, c, d) - window.above) / window.mass
      : (law.cdf(x, a, b, c, d) - window.below) / window.mass;
  return Math.min(1, Math.max(0, share));
}

export function truncatedQuantile(
  law: Law,
  window: Window,
  p: number,
  a: number,
  b: number,
  c: number,
  d: number,
  q = 1 - p,
) {
  const x = law.quantile(window.below + p * window.mass, a, b, c, d, window.above + q * window.mass);
  return Math.min(window.upper, Math.max(window.lower, x));
}

/** NaN where the law has no finite mean and the window leaves its heavy end open. */
export function truncatedMean(law: Law, window: Window, a: number, b: number, c: number, d: number) {
  if (isOpen(window) && Number.isNaN(law.mean(a, b, c, d))) return Number.NaN;
  return truncatedMoments(law, window, a, b, c, d).mean;
}

export function truncatedVariance(law: Law, window: Window, a: number, b: number, c: number, d: number) {
  if (isOpen(window) && Number.isNaN(law.variance(a, b, c, d))) return Number.NaN;
  return truncatedMoments(law, window, a, b, c, d).variance;
}

function isOpen({ lower, upper }: Window) {
  return lower === -Infinity || upper === Infinity;
}

function truncatedMoments(law: Law, window: Window, a: number, b: number, c: number, d: number) {
  const turn = law.turn ? truncatedCdf(law, window, law.turn(a, b, c, d), a, b, c, d) : 0;
  return shareMoments((p, q) => truncatedQuantile(law, window, p, a, b, c, d, q), turn);
}
