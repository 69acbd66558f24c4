import type { NodeStates } from '../document/networkModel';
import { closedRange } from '../expressions/stateNumbers';

/** What all figures of a numeric node are read from. Shares run from 0 to 1. */
export interface Distribution {
  /** NaN when it has none. */
  mean: number;
  variance: number;
  mode: number;
  /** In nats; of the density where there is one. */
  entropy: number;
  /** The value below which the share lies. */
  quantile(share: number): number;
  /** P(X ≤ x). */
  cdf(x: number): number;
  /** The mean of what lies above the quantile. */
  tailMean(share: number): number;
}

interface Ranges {
  /** Ascending; equal ends are a single value. */
  lower: ArrayLike<number>;
  upper: ArrayLike<number>;
  shares: ArrayLike<number>;
  /** Only whole numbers lie in the ranges, both ends included. */
  whole?: boolean;
}

/** A distribution that is even inside each of its ranges. */
export function rangesDistribution({ lower, upper, shares, whole = false }: Ranges): Distribution {
  const count = shares.length;
  const width = (i: number) => upper[i] - lower[i] + (whole ? 1 : 0);
  const middle = (i: number) => (lower[i] + upper[i]) / 2;
  let mean = 0;
  for (let i = 0; i < count; i++) if (shares[i] > 0) mean += shares[i] * middle(i);
  let variance = 0;
  let entropy = 0;
  let densest = 0;
  const density = (i: number) => (width(i) > 0 ? shares[i] / width(i) : shares[i] > 0 ? Infinity : 0);
  for (let i = 0; i < count; i++) {
    if (!(shares[i] > 0)) continue;
    const inside = whole ? (width(i) ** 2 - 1) / 12 : width(i) ** 2 / 12;
    variance += shares[i] * ((middle(i) - mean) ** 2 + inside);
    entropy -= shares[i] * Math.log(width(i) > 0 ? shares[i] / width(i) : shares[i]);
    const [own, best] = [density(i), density(densest)];
    if (own > best * (1 + 1e-9) || (own === Infinity && best === Infinity && shares[i] > shares[densest]))
      densest = i;
  }

  const modeOf = () => {
    if (!count) return Number.NaN;
    return whole ? Math.floor(middle(densest)) : middle(densest);
  };
  const quantile = (share: number) => {
    let below = 0;
    let last = 0;
    for (let i = 0; i < count; i++) {
      if (!(shares[i] > 0)) continue;
      last = i;
      // Rounding must not carry a share of exactly so much into the next range.
      if (share > below + shares[i] * (1 + 1e-12)) {
        below += shares[i];
        continue;
      }
      const part = Math.min(1, Math.max(0, (share - below) / shares[i]));
      return whole
        ? lower[i] + Math.min(width(i) - 1, Math.max(0, Math.ceil(part * width(i) - 1e-9) - 1))
        : lower[i] + part * (upper[i] - lower[i]);
    }
    return count ? upper[last] : Number.NaN;
  };
  const cdf = (x: number) => {
    let sum = 0;
    for (let i = 0; i < count; i++) {
      if (x < lower[i]) break;
      const part = whole ? (Math.floor(x) - lower[i] + 1) / width(i) : (x - lower[i]) / width(i);
      sum += shares[i] * (x >= upper[i] ? 1 : part);
    }
    return Math.min(1, sum);
  };
  const tailMean = (share: number) => {
    const size = 1 - share;
    if (!(size > 0)) return quantile(1);
    let left = size;
    let sum = 0;
    for (let i = count - 1; i >= 0 && left > 0; i--) {
      if (!(shares[i] > 0)) continue;
      const taken = Math.min(left, shares[i]);
      sum += taken * (upper[i] - ((taken / shares[i]) * (upper[i] - lower[i])) / 2);
      left -= taken;
    }
    return sum / (size - Math.max(0, left));
  };
  return { mean, variance, mode: modeOf(), entropy, quantile, cdf, tailMean };
}

/** Probabilities of states on the number line; open ends take the width of their neighbour. */
export function statesDistribution(
  states: NodeStates,
  shares: ArrayLike<number>,
  whole: boolean,
): Distribution {
  const ranges = states.labels.map((_, state) => closedRange(states, state));
  return rangesDistribution({
    lower: ranges.map(([from]) => from),
    upper: ranges.map(([, to]) => to),
    shares,
    whole,
  });
}
