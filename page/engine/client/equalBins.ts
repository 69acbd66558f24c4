import type { ResultValue } from '../../../common/document/resultTypes';
import { marginalBins } from '../../../common/results/marginalBins';

/** A histogram with more point masses than this is drawn as bins. */
const MOST_POINTS = 3;

/** A continuous result with many point masses as bins of equal width; nothing for any other. */
export function equalBins(resultValues: readonly ResultValue[]): ResultValue[] | undefined {
  const bins = marginalBins(resultValues)?.bins ?? [];
  if (bins.filter(({ point, mass }) => point && mass > 0).length <= MOST_POINTS) return undefined;
  const lowest = bins.reduce((least, { lo }) => Math.min(least, lo), Number.POSITIVE_INFINITY);
  const highest = bins.reduce((most, { hi }) => Math.max(most, hi), Number.NEGATIVE_INFINITY);
  if (!(highest > lowest)) return undefined;

  const count = Math.min(60, Math.max(10, bins.filter(({ lo, hi }) => hi > lo).length));
  const width = (highest - lowest) / count;
  const place = (value: number) => Math.min(count - 1, Math.max(0, Math.floor((value - lowest) / width)));
  const masses = Array<number>(count).fill(0);
  for (const { lo, hi, mass } of bins) {
    if (!(hi > lo)) {
      masses[place(lo)] += mass;
      continue;
    }
    // A bin that ends on a border does not touch the next one.
    const last = place(hi - 1e-12 * Math.max(1, Math.abs(hi)));
    for (let i = place(lo); i <= last; i++) {
      const overlap = Math.min(hi, lowest + (i + 1) * width) - Math.max(lo, lowest + i * width);
      masses[i] += (mass * Math.max(0, overlap)) / (hi - lo);
    }
  }
  return masses.map((value, i) => ({
    label: `${lowest + i * width} - ${lowest + (i + 1) * width}`,
    value,
  }));
}
