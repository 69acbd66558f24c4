/** A density as two lists of one length. */
interface DensityGrid {
  x: number[];
  y: number[];
}

interface ChartedInterval {
  lo: number;
  hi: number;
  density?: DensityGrid;
}

/** An axis with room beside all the intervals. It doesn't run below 0 for what can't be negative. */
export function intervalAxisRange(items: readonly ChartedInterval[]): [number, number] {
  const finite = items.filter(({ lo, hi }) => Number.isFinite(lo) && Number.isFinite(hi));
  let lo = finite.length ? Math.min(...finite.map((item) => item.lo)) : 0;
  let hi = finite.length ? Math.max(...finite.map((item) => item.hi)) : 1;
  if (!(hi > lo)) {
    const room = lo === 0 ? 0.5 : 0.1 * Math.abs(lo);
    [lo, hi] = [lo - room, hi + room];
  }
  const room = (hi - lo) / 4;
  const positive = finite.every((item) => item.lo >= 0) && !items.some(hasMassBelowZero);
  return [lo - room < 0 && positive ? 0 : lo - room, hi + room];
}

function hasMassBelowZero({ density }: ChartedInterval) {
  if (!density) return false;
  const top = density.y.reduce((most, y) => Math.max(most, y), 0);
  return density.x.some((x, i) => x < 0 && density.y[i] > 0.001 * top);
}
