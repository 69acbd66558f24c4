import type { NodeConfiguration } from '../document/documentTypes';
import type { NodeResult, SummaryStatistics } from '../document/resultTypes';
import { parseBound } from '../document/stateIntervals';
import { marginalBins } from './marginalBins';
import { type PercentileGrid, percentileGrid } from './percentileGrid';

/**
 * A quantity that can be asked for any figure. Shares run from 0 to 1. Beyond all its values a chance is 0 or 1, never
 * unknown.
 */
export interface Distribution {
  /** "ranges": of a stored result or a discretised node. */
  source: 'exact' | 'drawn' | 'ranges';
  /** NaN when it has none. */
  mean: number;
  variance: number;
  mode: number;
  /** In nats; of the density where there is one. */
  entropy: number;
  /** The ends of what is possible. */
  lower: number;
  upper: number;
  /** P(X ≤ x) and P(X > x), each with its digits far out. */
  cdf(x: number): number;
  above(x: number): number;
  /** P(X = x): of whole numbers and single values. */
  mass(x: number): number;
  /** Natural logarithm of the density of all else. */
  logDensity(x: number): number;
  /** The value below which the share lies. */
  quantile(share: number): number;
  /** The value above which it lies, however small it is. Only exact laws know it. */
  quantileAbove?(share: number): number;
  /** The mean of what lies above the quantile; NaN when it is not finite. */
  tailMean(share: number): number;
  /** So many draws of equal weight would tell as much; absent where nothing was drawn. */
  effective?: number;
  /** Only single values are possible. */
  discrete?: boolean;
  /** Some single values of a known law have a probability of their own. */
  pointed?: boolean;
  /** The density was tabulated in even steps. */
  stepped?: boolean;
}

interface Ranges {
  /** Ascending; equal ends are a single value. */
  lower: ArrayLike<number>;
  upper: ArrayLike<number>;
  shares: ArrayLike<number>;
  /** Only whole numbers lie in the ranges, both ends included. */
  whole?: boolean;
  /** By how much the logarithm of the density falls from end to end of each; absent: all are even inside. */
  falls?: ArrayLike<number>;
}

export function rangesDistribution({ lower, upper, shares, whole = false, falls }: Ranges): Distribution {
  const count = shares.length;
  const width = (i: number) => (lower[i] === upper[i] ? 0 : upper[i] - lower[i]) + (whole ? 1 : 0);
  const fall = (i: number) => falls?.[i] ?? 0;
  const middle = (i: number) => lower[i] + meanPart(0, fall(i)) * (upper[i] - lower[i] || 0);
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
    const centre = (lower[densest] + upper[densest]) / 2;
    return whole ? Math.floor(centre) : centre;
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
      if (whole) return lower[i] + Math.min(width(i) - 1, Math.max(0, Math.ceil(part * width(i) - 1e-9) - 1));
      return width(i) > 0 ? lower[i] + partBelow(part, fall(i)) * width(i) : lower[i];
    }
    return count ? upper[last] : Number.NaN;
  };
  /** The share of a range that lies at or below x. */
  const reached = (i: number, x: number) => {
    if (x >= upper[i]) return 1;
    if (x < lower[i]) return 0;
    const part = (whole ? Math.floor(x) - lower[i] + 1 : x - lower[i]) / width(i);
    return shareBelow(part, fall(i));
  };
  const cdf = (x: number) => {
    let sum = 0;
    for (let i = 0; i < count && x >= lower[i]; i++) sum += shares[i] * reached(i, x);
    return Math.min(1, sum);
  };
  const above = (x: number) => {
    let sum = 0;
    for (let i = count - 1; i >= 0 && x < upper[i]; i--) sum += shares[i] * (1 - reached(i, x));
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
      const from = partBelow(1 - taken / shares[i], fall(i));
      const mean = whole
        ? upper[i] - meanOfFirst((taken / shares[i]) * width(i))
        : lower[i] + meanPart(from, fall(i)) * (upper[i] - lower[i] || 0);
      sum += taken * mean;
      left -= taken;
    }
    return sum / (size - Math.max(0, left));
  };
  return {
    source: 'ranges',
    mean,
    variance,
    mode: modeOf(),
    entropy,
    lower: quantile(0),
    upper: quantile(1),
    quantile,
    cdf,
    above,
    mass(x) {
      let sum = 0;
      for (let i = 0; i < count; i++) {
        const isHeld = whole && Number.isInteger(x) ? x >= lower[i] && x <= upper[i] : x === lower[i];
        if (isHeld && (whole || !(width(i) > 0))) sum += shares[i] / Math.max(1, width(i));
      }
      return sum;
    },
    logDensity(x) {
      for (let i = count - 1; i >= 0; i--) {
        if (!(x >= lower[i] && x <= upper[i] && shares[i] > 0 && width(i) > 0) || whole) continue;
        const steep = fall(i);
        const atStart = Math.abs(steep) < EVEN ? 1 : steep / -Math.expm1(-steep);
        return Math.log((shares[i] / width(i)) * atStart) - steep * ((x - lower[i]) / width(i));
      }
      return -Infinity;
    },
    tailMean,
  };
}

/** The mean of so many whole numbers from 0 on, the last of them perhaps in part. */
function meanOfFirst(count: number) {
  const full = Math.floor(count + 1e-9);
  return count > 0 ? ((full * (full - 1)) / 2 + Math.max(0, count - full) * full) / count : 0;
}

// A range whose density falls by e^−fall from end to end; its ends lie at 0 and 1.

/** A smaller fall is none. */
const EVEN = 1e-6;

function shareBelow(part: number, fall: number) {
  return Math.abs(fall) < EVEN ? part : Math.expm1(-fall * part) / Math.expm1(-fall);
}

function partBelow(share: number, fall: number) {
  if (Math.abs(fall) < EVEN) return share;
  return Math.min(1, -Math.log1p(share * Math.expm1(-fall)) / fall);
}

/** The mean of what lies from a place on. */
function meanPart(from: number, fall: number) {
  const length = 1 - from;
  const steep = fall * length;
  return from + length * (Math.abs(steep) < 1e-3 ? 0.5 - steep / 12 : 1 / steep - 1 / Math.expm1(steep));
}

export type StoredResult = Partial<Pick<NodeResult, 'resultValues' | 'numbers' | 'summaryStatistics'>>;
export type NodeKind = Partial<Pick<NodeConfiguration, 'type' | 'states'>>;

/** What a stored result tells of a node on the number line; nothing for states that are names. */
export function storedDistribution(
  { resultValues, numbers, summaryStatistics }: StoredResult,
  { type, states }: NodeKind,
): Distribution | undefined {
  // States that are ranges tell less than the number that lies in them.
  if (numbers) return storedDistribution({ resultValues: numbers, summaryStatistics }, { type });
  const whole = type === 'IntegerInterval';
  const ranges = toldRanges({ resultValues }, whole);
  const grid = percentileGrid(summaryStatistics);
  if (!ranges.length) return grid.length > 1 ? gridDistribution(grid, summaryStatistics) : undefined;
  const isCut = !whole && !states?.length && grid.length > 1;
  const law = isCut ? slopedDistribution(cutAt(grid, ranges)) : rangesDistribution(columnsOf(ranges, whole));
  return { ...law, ...ownFigures(summaryStatistics) };
}

function columnsOf(ranges: readonly Range[], whole = false) {
  return {
    lower: ranges.map(({ from }) => from),
    upper: ranges.map(({ to }) => to),
    shares: ranges.map(({ share }) => share),
    whole,
  };
}

function slopedDistribution(ranges: readonly Range[]) {
  return rangesDistribution({ ...columnsOf(ranges), falls: fallsOf(ranges) });
}

/** What percentiles tell by themselves. Where they end early, nothing is known beyond them. */
export function gridDistribution(grid: PercentileGrid, statistics?: SummaryStatistics): Distribution {
  const [first, last] = [grid[0][0], grid.at(-1)![0]].map((percent) => percent / 100);
  const size = last - first;
  const inside = slopedDistribution(
    between(grid.map(([percent, value]) => [(percent / 100 - first) / size, value])),
  );
  const isInside = (x: number) => (x >= inside.lower || !first) && (x <= inside.upper || last === 1);
  return {
    ...inside,
    ...ownFigures(statistics),
    quantile: (share) =>
      share >= first && share <= last ? inside.quantile((share - first) / size) : Number.NaN,
    cdf: (x) => (isInside(x) ? first + size * inside.cdf(x) : Number.NaN),
    above: (x) => (isInside(x) ? 1 - last + size * inside.above(x) : Number.NaN),
    logDensity: (x) => Math.log(size) + inside.logDensity(x),
    mass: (x) => size * inside.mass(x),
    tailMean: (share) =>
      last === 1 && share >= first ? inside.tailMean((share - first) / size) : Number.NaN,
  };
}

/** The figures that the result tells itself, which its ranges only come near. */
function ownFigures(statistics: SummaryStatistics = {}): Partial<Distribution> {
  const { mean, variance, mode, effective, distinctDraws = Infinity } = statistics;
  return {
    ...(mean !== undefined && { mean: mean ?? Number.NaN }),
    ...(variance !== undefined && { variance: variance ?? Number.NaN }),
    ...(mode !== undefined && { mode: mode ?? Number.NaN }),
    ...(effective !== undefined && { effective: Math.min(effective, distinctDraws) }),
  };
}

interface Range {
  from: number;
  to: number;
  share: number;
}

function toldRanges({ resultValues = [] }: StoredResult, whole: boolean): Range[] {
  const { bins = [] } = marginalBins(resultValues, whole) ?? {};
  const ranges = bins.map(({ lo, hi, x, mass, point, lattice }): Range => {
    if (point || lattice) return { from: x, to: x, share: mass };
    return whole ? { from: lo + 0.5, to: hi - 0.5, share: mass } : { from: lo, to: hi, share: mass };
  });
  // What never happens lies beyond every number.
  const endless = resultValues.flatMap(({ label, value }): Range[] => {
    const place = parseBound(label);
    return Math.abs(place) === Infinity ? [{ from: place, to: place, share: value }] : [];
  });
  const all = [...ranges, ...endless].filter(({ share }) => share > 0);
  const total = all.reduce((sum, { share }) => sum + share, 0);
  return all
    .map((range) => ({ ...range, share: range.share / total }))
    .sort((a, b) => a.from - b.from || a.to - b.to);
}

type Knot = readonly [share: number, value: number];

/** Ranges cut where the percentiles lie, which are closer together in the tails. */
function cutAt(grid: PercentileGrid, ranges: readonly Range[]): Range[] {
  const known = grid.map(([percent, value]): Knot => [percent / 100, value]);
  let below = 0;
  const pieces: Range[] = [];
  for (let i = 0; i < ranges.length; ) {
    const first = ranges[i++];
    const start: Knot = [below, first.from];
    const edges: Knot[] = [[(below += first.share), first.to]];
    const isWide = first.to > first.from;
    while (isWide && ranges[i]?.from === edges.at(-1)![1] && ranges[i].to > ranges[i].from)
      edges.push([(below += ranges[i].share), ranges[i++].to]);
    const knots = [start, edges.pop()!];
    // A percentile that is told comes before the place of an edge, which may differ by half a draw.
    if (isWide) for (const knot of [...known, ...edges]) insert(knots, knot);
    pieces.push(...between(knots));
  }
  return pieces;
}

function between(knots: readonly Knot[]): Range[] {
  return knots.slice(1).map(([upTo, to], i) => ({ from: knots[i][1], to, share: upTo - knots[i][0] }));
}

/** Adds a knot where both its share and its value lie between those of its neighbours. */
function insert(knots: Knot[], knot: Knot) {
  const at = knots.findIndex(([share]) => share >= knot[0]);
  if (at < 1) return;
  const [before, after] = [knots[at - 1], knots[at]];
  const isApart = knot[0] - before[0] > SLIVER && after[0] - knot[0] > SLIVER;
  if (isApart && knot[1] >= before[1] && knot[1] <= after[1]) knots.splice(at, 0, knot);
}

/** Shares that differ by rounding only. */
const SLIVER = 1e-9;

/** The density of a range goes on as its neighbours' do; where it rises to one and falls to the other it is even. */
function fallsOf(ranges: readonly Range[]): number[] {
  const wide = ranges.filter(({ from, to }) => to > from && to - from < Infinity);
  const steepness = wide.map((range, i) => {
    const next = wide[i + 1];
    if (next?.from !== range.to) return Number.NaN;
    const [own, other] = [range, next].map(({ from, to, share }) => Math.log(share / (to - from)));
    return (2 * (own - other)) / (next.to - range.from);
  });
  const byRange = new Map(
    wide.map((range, i) => {
      const sides = [steepness[i - 1], steepness[i]].filter(Number.isFinite);
      const isPeak = sides.length > 1 && sides[0] * sides[1] < 0;
      const mean = isPeak ? 0 : sides.reduce((sum, side) => sum + side / sides.length, 0);
      return [range, Math.min(STEEPEST, Math.max(-STEEPEST_RISE, mean * (range.to - range.from)))];
    }),
  );
  return ranges.map((range) => byRange.get(range) ?? 0);
}

const STEEPEST = 300;
const STEEPEST_RISE = 30;
