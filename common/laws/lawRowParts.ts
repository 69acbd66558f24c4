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

export function movedPlaceAndSize(
  factor: number,
  shift: number,
  place: number,
  size: number,
  ...rest: number[]
) {
  return [factor * place + shift, factor * size, ...rest];
}

export function movedEnds(factor: number, shift: number, ...ends: number[]) {
  return ends.map((end) => factor * end + shift);
}

/** Laws that begin at 0 stay in their family only there. */
export function grownScale(factor: number, shift: number, shape: number, scale: number) {
  return shift === 0 ? [shape, factor * scale] : undefined;
}

export function sameNoiseAround(y: string, [place, size]: string[], [otherPlace, otherSize]: string[]) {
  return `${otherPlace} + ${otherSize} / ${size} * (${y} - ${place})`;
}

export const neverCollapsed = () => null;

export function collapsedAtLocation(location: number, scale: number): number | null {
  return scale > 0 ? null : location;
}

export function collapsedAtZero(_shape: number, scale: number): number | null {
  return scale > 0 ? null : 0;
}
