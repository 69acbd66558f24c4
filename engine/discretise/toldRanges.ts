import { bodyOf, type Moments } from './binMoments';
import { type Axis, shapeOf, shareBetween } from './bins';

interface Range {
  from: number;
  to: number;
  share: number;
  /** By how much the logarithm of the density falls from end to end. */
  fall: number;
}

/**
 * The bins as ranges of nearly even density, which is how results are read. Steep bins are told in parts: a tail would reach
 * too far otherwise. Whole numbers by their own ends. `borders`: where states begin, whose shares are read from the ranges.
 */
export function toldRanges(own: Axis, all: Float64Array, moments: Moments, borders: readonly number[] = []) {
  const { axis, shares } = bodyOf(own, all);
  const half = axis.whole ? 0.5 : 0;
  const isBorder = (end: number) => borders.includes(end + half);
  const bins = worthTelling(axis, shares, moments, isBorder);
  const total = bins.reduce((sum, { share }) => sum + share, 0);
  const ranges: Range[] = [];
  for (const range of bins) {
    const before = ranges.at(-1);
    if (before && !isBorder(range.from) && isSliver(before, range)) {
      if (range.to - range.from > before.to - before.from) before.fall = range.fall;
      before.to = range.to;
      before.share += range.share;
    } else ranges.push(range);
  }
  return {
    lower: Float64Array.from(ranges, ({ from }) => from + half),
    upper: Float64Array.from(ranges, ({ to }) => to - half),
    shares: Float64Array.from(ranges, ({ share }) => share / total),
    falls: Float64Array.from(ranges, ({ fall }) => fall),
  };
}

/** What lies beyond this share on either side is told with the last bin before it, unless the spread rests on it. */
const TAIL = 1e-6;
const TAIL_SPREAD = 1e-4;

function worthTelling(
  axis: Axis,
  shares: ArrayLike<number>,
  { mean, variance }: Moments,
  isBorder: (end: number) => boolean,
): Range[] {
  const [lower, upper] = [axis.lower!, axis.upper!];
  const { slope, bend } = shapeOf(axis, shares);
  let first = 0;
  let last = upper.length - 1;
  let [below, above] = [0, 0];
  const isSlight = (i: number, beyond: number) =>
    beyond + shares[i] <= TAIL &&
    !(shares[i] * ((lower[i] + upper[i]) / 2 - mean) ** 2 > TAIL_SPREAD * variance);
  while (first < last && !isBorder(upper[first]) && isSlight(first, below)) below += shares[first++];
  while (last > first && !isBorder(lower[last]) && isSlight(last, above)) above += shares[last--];
  const told: Range[] = [];
  for (let i = first; i <= last; i++) {
    const share = shares[i] + (i === first ? below : 0) + (i === last ? above : 0);
    const bin = { from: lower[i], to: upper[i], share, fall: fallBetween(-1, 1, slope[i], bend[i]) };
    // Single values that nothing is left of would only clutter the list.
    if (share > 0 || lower[i] < upper[i]) told.push(...inParts(bin, slope[i], bend[i], axis.whole));
  }
  return told;
}

/** Where the density rises or falls by more than this across a bin, the bin is told in parts. */
const EVEN_ENOUGH = 0.3;
const MOST_PARTS = 3;

/** Where a density comes near 0, its logarithm tells nothing. */
const LEAST_DENSITY = 0.05;

function fallBetween(a: number, b: number, slope: number, bend: number): number {
  const at = (place: number) =>
    Math.log(Math.max(LEAST_DENSITY, 1 + slope * place + bend * (place * place - 1 / 3)));
  return at(a) - at(b);
}

function inParts({ from, to, share, fall }: Range, slope: number, bend: number, whole: boolean): Range[] {
  const most = Math.min(MOST_PARTS, Math.ceil(Math.abs(slope) / EVEN_ENOUGH));
  const parts = whole ? Math.min(most, Math.floor(to - from)) : most;
  if (!(parts > 1)) return [{ from, to, share, fall }];
  const ends = Array.from({ length: parts + 1 }, (_, part) => {
    const end = from + (part / parts) * (to - from);
    return part === parts ? to : whole && part > 0 ? Math.floor(end) + 0.5 : end;
  });
  const places = ends.map((end) => (2 * (end - from)) / (to - from) - 1);
  const weights = places.slice(1).map((place, i) => shareBetween(places[i], place, slope, bend));
  const sum = weights.reduce((all, weight) => all + weight, 0);
  return weights.flatMap((weight, i) => {
    if (!(weight > 0)) return [];
    const own = fallBetween(places[i], places[i + 1], slope, bend);
    return { from: ends[i], to: ends[i + 1], share: (share * weight) / sum, fall: own };
  });
}

/** One of two neighbours is much narrower and holds just what the other would hold there. */
function isSliver(a: Range, b: Range) {
  const [narrow, wide] = [a, b].map(({ from, to }) => to - from).sort((one, other) => one - other);
  if (!(narrow > 0 && narrow < 0.1 * wide)) return false;
  const [first, second] = [a, b].map(({ from, to, share }) => share / (to - from));
  return Math.abs(first - second) <= 0.02 * Math.max(first, second);
}
