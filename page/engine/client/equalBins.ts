import type { ResultValue } from '../../../common/document/resultTypes';
import { marginalBins } from '../../../common/results/marginalBins';

/** A histogram with more point masses than this is drawn as bins. */
const MOST_POINTS = 3;

/** A continuous result with many point masses as bins of equal width; nothing for any other. */
export function equalBins(resultValues: readonly ResultValue[]): ResultValue[] | undefined {
  // Ranges in which the values lie elsewhere than evenly are the node's own states.
  if (resultValues.some(({ within }) => within)) return undefined;
  const bins = marginalBins(resultValues)?.bins ?? [];
  if (bins.filter(({ point, mass }) => point && mass > 0).length <= MOST_POINTS) return undefined;
  const lowest = bins.reduce((least, { lo }) => Math.min(least, lo), Number.POSITIVE_INFINITY);
  const highest = bins.reduce((most, { hi }) => Math.max(most, hi), Number.NEGATIVE_INFINITY);
  if (!(highest > lowest)) return undefined;

  const count = Math.min(60, Math.max(10, bins.filter(({ lo, hi }) => hi > lo).length));
  const width = (highest - lowest) / count;
  // The cost of what rarely happens is nearly always 0: spread over a bin, no cost would look like a small one.
  const usual = bins.find(({ point, mass }) => point && mass > 0.5);
  const edges = Array.from({ length: count + 1 }, (_, i) => lowest + i * width);
  if (usual && !edges.includes(usual.x))
    edges.splice(edges.findLastIndex((edge) => edge < usual.x) + 1, 0, usual.x);
  const last = edges.length - 2;
  const place = (value: number) =>
    Math.min(
      last,
      Math.max(
        0,
        edges.findLastIndex((edge) => edge <= value),
      ),
    );
  const masses = Array<number>(last + 1).fill(0);
  for (const bin of bins) {
    const { lo, hi, mass } = bin;
    if (bin === usual) continue;
    if (!(hi > lo)) {
      masses[place(lo)] += mass;
      continue;
    }
    // A bin that ends on a border does not touch the next one.
    const end = place(hi - 1e-12 * Math.max(1, Math.abs(hi)));
    for (let i = place(lo); i <= end; i++) {
      const overlap = Math.min(hi, edges[i + 1]) - Math.max(lo, edges[i]);
      masses[i] += (mass * Math.max(0, overlap)) / (hi - lo);
    }
  }
  const cells = masses.map((value, i) => ({ label: `${edges[i]} - ${edges[i + 1]}`, value }));
  if (usual) cells.splice(edges.indexOf(usual.x), 0, { label: usual.label, value: usual.mass });
  return cells;
}
