import type { Law, LawParameters } from '../../common/laws/lawTypes';

/** The quantile of a law of whole numbers as if each were spread evenly over k ± ½, so that it moves without jumps. */
export function smoothQuantile(law: Law, p: number, given: LawParameters): number {
  const whole = law.quantile(p, ...given);
  const mass = law.density(whole, ...given);
  return whole + 0.5 - (law.cdf(whole, ...given) - p) / mass;
}

/** The share of cases below a value, with whole numbers spread in the same way. */
export function smoothCdf(law: Law, value: number, given: LawParameters): number {
  const whole = Math.round(value);
  return law.cdf(whole, ...given) - (whole + 0.5 - value) * law.density(whole, ...given);
}

/** Where a function that falls steadily crosses 0, by halving; the nearer end when it does not. */
export function halved(f: (x: number) => number, from: number, to: number): number {
  let [low, high] = [from, to];
  for (let step = 0; step < 44; step++) {
    const middle = (low + high) / 2;
    if (f(middle) > 0) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

/** Where a function that rises or falls steadily is 0, or as near as it comes. */
export function rootNear(f: (x: number) => number, start: number): number {
  let [x, y] = [start, f(start)];
  let best = { x, size: Number.isNaN(y) ? Number.POSITIVE_INFINITY : Math.abs(y) };
  let next = start + 0.4;
  for (let step = 0; step < 40 && best.size > 1e-8; step++) {
    const value = f(next);
    if (Number.isNaN(value)) {
      next = (next + best.x) / 2 + 1e-3;
      continue;
    }
    if (Math.abs(value) < best.size) best = { x: next, size: Math.abs(value) };
    const slope = Number.isNaN(y) ? 1 : (value - y) / (next - x);
    [x, y] = [next, value];
    if (!slope || !Number.isFinite(slope)) break;
    next = x - Math.max(-1.5, Math.min(1.5, value / slope));
  }
  return best.x;
}
