/** Probability that is piled up against the ends of a range. */
export interface PiledShares {
  /** The stretch that is looked at. */
  width: number;
  /** The share within `width` of an end, where it is piled up there. */
  lo?: number;
  hi?: number;
}

/**
 * `part`: of the whole range, to be looked at; `isMore`: whether the share at an end is surely greater than the one beside
 * it.
 */
export function piledShares(
  cdf: (x: number) => number,
  [min, max]: readonly [min: number, max: number],
  { part = 0.01, threshold = 0.001, isMore = (edge: number, beside: number) => edge > beside } = {},
): PiledShares {
  const width = part * (max - min);
  const share = (from: number, to: number) => Math.min(1, Math.max(0, to - from));
  // A point mass just on the lower bound counts too.
  const justBelow = min - 1e-12 * (max - min);
  const lo = share(cdf(justBelow), cdf(min + width));
  const hi = share(cdf(max - width), 1);
  const isPiled = (edge: number, beside: number) => edge >= threshold && isMore(edge, beside);
  return {
    width,
    ...(isPiled(lo, share(cdf(min + width), cdf(min + 2 * width))) && { lo }),
    ...(isPiled(hi, share(cdf(max - 2 * width), cdf(max - width))) && { hi }),
  };
}
