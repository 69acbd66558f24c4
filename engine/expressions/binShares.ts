import type { cumulativeEnds } from '../../common/laws/lawBins';
import type { Law } from '../../common/laws/lawTypes';
import type { Window } from '../../common/laws/truncation';
import type { NodeStates } from '../document/networkModel';
import type { ReadNode } from './compile';

/** The states of a numeric node as bins on the number line; a whole number k stands for k ± ½. */
export interface Bins {
  lower: Float64Array;
  upper: Float64Array;
  /** Values are whole numbers. */
  whole: boolean;
}

export function binsOf({ type, states }: ReadNode & { states: NodeStates }): Bins | undefined {
  const { lower, upper } = states;
  if (!lower || !upper) return undefined;
  const whole = type === 'IntegerInterval';
  const half = whole ? 0.5 : 0;
  return { lower: lower.map((edge) => edge - half), upper: upper.map((edge) => edge + half), whole };
}

/**
 * Adds the law's probability in each bin to `sum`, as shares of their total, and gives the share outside of them. A law
 * that lies outside all bins counts in the nearest. The bins' ends are those that `cumulativeEnds` tells of the law.
 */
export function addLawShares(
  sum: Float64Array,
  start: number,
  { from: lower, to: upper }: ReturnType<typeof cumulativeEnds>,
  law: Law,
  window: Window | undefined,
  a: number,
  b: number,
  c: number,
  d: number,
): number {
  const count = lower.length;
  let total = 0;
  let edge = Number.NaN;
  let below = 0;
  let above = 1;
  for (let i = 0; i < count; i++) {
    let from = lower[i];
    let to = upper[i];
    if (window) {
      from = Math.min(Math.max(from, window.lower), window.upper);
      to = Math.min(Math.max(to, window.lower), window.upper);
    }
    // Neighbours share an edge, whose two tails are then known.
    if (from !== edge) {
      below = from === -Infinity ? 0 : from === Infinity ? 1 : law.cdf(from, a, b, c, d);
      above = below > 0.5 ? (from === Infinity ? 0 : law.survival(from, a, b, c, d)) : 1 - below;
    }
    const left = below;
    const right = above;
    // Beyond the middle only the upper tail tells something new.
    if (!(left > 0.5)) below = to === -Infinity ? 0 : to === Infinity ? 1 : law.cdf(to, a, b, c, d);
    if (!(below > 0.5)) above = 1 - below;
    else if (above > 0) above = to === Infinity ? 0 : law.survival(to, a, b, c, d);
    edge = to;
    const mass = Math.max(0, left > 0.5 ? right - above : below - left);
    masses[i] = mass;
    total += mass;
  }
  if (total > 0) for (let i = 0; i < count; i++) sum[start + i] += masses[i] / total;
  else sum[start + nearestBin({ lower, upper }, law.quantile(0.5, a, b, c, d))] += 1;
  return Math.max(0, 1 - total / (window?.mass ?? 1));
}

type Ends = Partial<Pick<Bins, 'whole'>> & Record<'lower' | 'upper', ArrayLike<number>>;

/** Room for one row of bins; calculations never run side by side in one thread. */
let masses = new Float64Array(64);

export function makeRoomForBins(count: number) {
  if (masses.length < count) masses = new Float64Array(2 * count);
}

/** The bin that holds the value, else the nearest; a value between two belongs to the upper, unless one is that value alone. */
export function nearestBin({ lower, upper, whole }: Ends, value: number): number {
  const x = whole ? Math.round(value) : value;
  // All are equally far from "never".
  let nearest = x === Infinity ? lower.length - 1 : 0;
  let least = Infinity;
  for (let i = 0; i < lower.length; i++) {
    const distance = x < lower[i] ? lower[i] - x : x > upper[i] ? x - upper[i] : 0;
    if (distance === 0 && lower[i] === upper[i]) return i;
    if (distance < least || distance === 0) {
      least = distance;
      nearest = i;
    }
  }
  return nearest;
}

/** Outside of all bins, by more than rounding. */
export function isBeyond({ lower, upper }: Bins, value: number): boolean {
  const [least, most] = [lower[0], upper[upper.length - 1]];
  return value < least - 1e-9 * Math.abs(least) || value > most + 1e-9 * Math.abs(most);
}
