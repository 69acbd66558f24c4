// What the rows of several laws share.

type Range = [from: number, to: number];

/** A plot range on both sides of a centre. */
export function around(centre: number, reach: number): Range {
  return [centre - reach, centre + reach];
}

/** A plot range that shows a little beyond both ends. */
export function widened(low: number, high: number, share: number): Range {
  return [low - share * (high - low), high + share * (high - low)];
}

export const neverCollapsed = () => null;

export function collapsedAtLocation(location: number, scale: number): number | null {
  return scale > 0 ? null : location;
}

export function collapsedAtZero(_shape: number, scale: number): number | null {
  return scale > 0 ? null : 0;
}
