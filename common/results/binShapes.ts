import { countPeaks } from './kernelDensity';
import type { MarginalBin, MarginalBins } from './marginalBins';

/** The bins that are no point masses, by their place. */
export function continuousBins({ bins }: { bins: readonly MarginalBin[] }): MarginalBin[] {
  return bins.filter(({ point }) => !point).sort((a, b) => a.x - b.x);
}

export function massOf(bins: readonly MarginalBin[]): number {
  return bins.reduce((sum, { mass }) => sum + mass, 0);
}

/** Half of the mass or more lies in one hump that takes less than a quarter of the range. */
export function isNarrowMass(bins: MarginalBins): boolean {
  const list = continuousBins(bins);
  const range = bins.vmax - bins.vmin;
  if (!(range > 0) || list.length < 3 || binsPeakCount(bins) >= 2) return false;
  const { lo, hi, first, last } = mainMassRegion(list)!;
  if (!(hi - lo < range / 4)) return false;
  const main = list.slice(first, last + 1);
  const total = massOf(list);
  if ((main.length > 10 && main.every(isWholeNumberCell)) || isEdgeDecay(list, total)) return false;
  return total > 0 && massOf(main) >= total / 2;
}

function isWholeNumberCell({ lo, hi, x }: MarginalBin) {
  return Math.abs(hi - lo - 1) < 1e-9 && Number.isInteger(x);
}

interface MassRegion {
  lo: number;
  hi: number;
  /** Places in the list. */
  first: number;
  last: number;
}

/** The heaviest bin with its neighbours, as far as they hold at least a twentieth of its weight. */
function mainMassRegion(list: readonly MarginalBin[]): MassRegion | null {
  if (!list.length) return null;
  const weights = list.map(({ lattice, mass, density }) => (lattice ? mass : density));
  const top = placeOfLargest(weights);
  const weighty = (i: number) => i >= 0 && i < list.length && weights[i] >= 0.05 * weights[top];
  let [first, last] = [top, top];
  while (weighty(first - 1)) first--;
  while (weighty(last + 1)) last++;
  return { lo: list[first].lo, hi: list[last].hi, first, last };
}

/** The density falls steadily from one end, as an exponential law's does. */
function isEdgeDecay(list: readonly MarginalBin[], total: number): boolean {
  if (list.length < 6 || !(total > 0)) return false;
  const top = placeOfLargest(list.map(({ density }) => density));
  if ((top !== 0 && top !== list.length - 1) || list.some(({ mass }) => mass > total / 2)) return false;
  const inward = top === 0 ? list : [...list].reverse();
  let held = 0;
  let count = 0;
  for (const [i, { density, mass }] of inward.entries()) {
    if (i > 0 && density > 1.1 * inward[i - 1].density) return false;
    held += mass;
    count++;
    if (held >= 0.95 * total) break;
  }
  return count >= 4;
}

/** One inner bin stands out from its neighbours. */
export function hasSpike(list: readonly MarginalBin[]): boolean {
  const densities = list.map(({ density }) => density);
  const top = placeOfLargest(densities);
  if (list.length < 3 || top === 0 || top === list.length - 1) return false;
  return densities[top] >= 1.3 * Math.max(densities[top - 1], densities[top + 1]);
}

function placeOfLargest(values: readonly number[]) {
  return values.reduce((top, value, i) => (value > values[top] ? i : top), 0);
}

/**
 * The number of separate humps. `factor` is the share of the draws that count as independent: bins that hold
 * counted draws are put together until chance alone makes no hump.
 */
export function binsPeakCount(bins: MarginalBins, factor = 1): number {
  const list = continuousBins(bins);
  const draws = countedDraws(list);
  if (draws) return countPeaks(groupedDraws(draws, factor), isBeyondChance);
  const slack = 1e-9 * (bins.vmax - bins.vmin);
  const heights = list.flatMap(({ lo, density }, i) =>
    i > 0 && lo > list[i - 1].hi + slack ? [0, density] : [density],
  );
  return countPeaks(heights);
}

/** A value and how many draws have it. */
interface DrawCount {
  x: number;
  count: number;
}

/** The draws behind a histogram of many single values; null when its masses are no counts. */
export function countedDraws(bins: readonly MarginalBin[]): DrawCount[] | null {
  const occupied = bins.filter(({ mass }) => mass > 0);
  const isCell = ({ point, lattice, lo, hi }: MarginalBin) => point || lattice || hi - lo <= 1 + 1e-9;
  if (occupied.length < 30 || !occupied.every(isCell)) return null;
  const unit = occupied.reduce((least, { mass }) => Math.min(least, mass), Number.POSITIVE_INFINITY);
  const counts = occupied.map(({ x, mass }) => ({ x, count: Math.round(mass / unit) }));
  return occupied.every(({ mass }, i) => Math.abs(mass / unit - counts[i].count) <= 1e-6) ? counts : null;
}

/** So many independent draws a group holds on average. */
const DRAWS_IN_GROUP = 25;
const MOST_GROUPS = 1000;

/** Independent draws in stretches of equal width. */
function groupedDraws(draws: readonly DrawCount[], factor: number): number[] {
  const total = factor * draws.reduce((sum, { count }) => sum + count, 0);
  const start = draws[0].x;
  const range = draws.at(-1)!.x - start;
  // Groups of unequally many values would be humps of their own.
  const cell = draws.reduce((least, { x }, i) => (i ? Math.min(least, x - draws[i - 1].x) : least), range);
  const cells = Math.round(range / cell) + 1;
  const size = Math.ceil(Math.max((DRAWS_IN_GROUP * cells) / total, cells / MOST_GROUPS));
  const groups = Array<number>(Math.ceil(cells / size)).fill(0);
  for (const { x, count } of draws) {
    const place = Math.floor(Math.round((x - start) / cell) / size);
    groups[place] += factor * count;
  }
  return groups;
}

/** Two counts differ by more than three standard errors. */
function isBeyondChance(peak: number, dip: number) {
  return peak - dip > 3 * Math.sqrt(peak + dip);
}
