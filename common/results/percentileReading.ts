import type { SummaryStatistics } from '../document/resultTypes';
import { isWhole, percentInGrid, valueInGrid } from './betweenPercentiles';
import {
  binsPercentile,
  binsQuantile,
  type EndlessMass,
  type MarginalBin,
  type MarginalBins,
} from './marginalBins';
import { type PercentileGrid, percentileGrid } from './percentileGrid';

type Statistics = SummaryStatistics | null | undefined;

/** What a reading may use, best first. */
interface ResultReadSource {
  statistics?: Statistics;
  /** Particle draws of the node. */
  samples?: readonly number[] | null;
  bins?: MarginalBins | null;
}

export interface PercentileRead {
  /** Of a quantile reading. */
  value?: number | null;
  /** Of a percentile reading, 0 to 100. */
  pct?: number | null;
  /** "outside": beyond what the result's grid covers; "population": from the draws. */
  source: 'grid' | 'population' | 'bins' | 'outside' | 'none';
  side?: 'below' | 'above';
  /** The grid's first or last percent. */
  edge?: number;
  /** The value is infinite, as the time of what never happens. */
  endless?: true;
}

/**
 * The value at a percent. Statistics answer null outside their grid; a grid itself answers with the value at its
 * nearer end, and NaN when it is empty.
 */
export function gridValueAt(grid: PercentileGrid, percent: number): number;
export function gridValueAt(statistics: Statistics, percent: number): number | null;
export function gridValueAt(source: PercentileGrid | Statistics, percent: number): number | null {
  if (isGrid(source)) {
    if (!source.length) return Number.NaN;
    return interpolated(source, Math.min(source.at(-1)![0], Math.max(source[0][0], percent)));
  }
  const grid = percentileGrid(source);
  return covers(grid, percent) ? valueInGrid(percent, grid, { statistics: source }) : null;
}

function isGrid(source: PercentileGrid | Statistics): source is PercentileGrid {
  return Array.isArray(source);
}

function covers(grid: PercentileGrid, percent: number) {
  return grid.length > 0 && percent >= grid[0][0] && percent <= grid.at(-1)![0];
}

function interpolated(grid: PercentileGrid, percent: number) {
  const at = grid.findIndex(([each]) => each >= percent);
  if (at <= 0) return grid[0][1];
  const [[p1, v1], [p2, v2]] = [grid[at - 1], grid[at]];
  return v1 + ((v2 - v1) * (percent - p1)) / (p2 - p1 || 1);
}

/** The value that the grid holds at just this percent. */
export function exactPercentile(statistics: Statistics, percent: number): number | null {
  const slack = 1e-9 * Math.max(1, Math.abs(percent));
  return percentileGrid(statistics).find(([each]) => Math.abs(each - percent) <= slack)?.[1] ?? null;
}

/** The q-quantile (0 to 1) of a rising list; NaN for an empty one. */
export function linearQuantile(sorted: ArrayLike<number>, q: number): number {
  if (!sorted.length) return Number.NaN;
  const place = Math.min(sorted.length - 1, Math.max(0, q * (sorted.length - 1)));
  const low = Math.floor(place);
  const high = Math.min(low + 1, sorted.length - 1);
  return sorted[low] + (sorted[high] - sorted[low]) * (place - low);
}

export function valueAtPercentile(
  percent: number,
  { statistics, samples, bins }: ResultReadSource,
): PercentileRead {
  const grid = percentileGrid(statistics);
  if (covers(grid, percent))
    return { value: valueInGrid(percent, grid, { statistics, bins }), source: 'grid' };
  if (samples?.length)
    return { value: linearQuantile(Float64Array.from(samples).sort(), percent / 100), source: 'population' };
  const endless = bins?.endless && endlessRead(bins.endless, percent);
  if (grid.length) return { value: null, ...endless, ...outside(grid, percent < grid[0][0]) };
  if (endless) return endless;
  return bins ? { value: binsQuantile(bins, percent), source: 'bins' } : { value: null, source: 'none' };
}

/** The reading of a percent at which the values are infinite. */
function endlessRead({ below, above }: EndlessMass, percent: number): PercentileRead | undefined {
  const [least, greatest] = [below, 1 - above].map((share) => Number((100 * share).toPrecision(3)));
  const read = { value: null, source: 'outside', endless: true } as const;
  if (below > 0 && percent <= least) return { ...read, side: 'below', edge: least };
  return above > 0 && percent >= greatest ? { ...read, side: 'above', edge: greatest } : undefined;
}

export function percentileOfValue(
  value: number,
  { statistics, samples, bins }: ResultReadSource,
): PercentileRead {
  const grid = percentileGrid(statistics);
  const isInside = grid.length > 0 && value >= grid[0][1] && value <= grid.at(-1)![1];
  // The probabilities of whole numbers are known one by one.
  if (isWhole(bins) && !(isInside && statistics?.exactForm))
    return { pct: binsPercentile(bins!, value), source: 'bins' };
  if (isInside) return { pct: percentInGrid(value, grid, { statistics, bins }), source: 'grid' };
  if (samples?.length) {
    const below = samples.reduce((count, each) => (each <= value ? count + 1 : count), 0);
    return { pct: (100 * below) / samples.length, source: 'population' };
  }
  if (grid.length) return { pct: null, ...outside(grid, value < grid[0][1]) };
  return bins ? { pct: binsPercentile(bins, value), source: 'bins' } : { pct: null, source: 'none' };
}

function outside(grid: PercentileGrid, below: boolean): PercentileRead {
  return below
    ? { source: 'outside', side: 'below', edge: grid[0][0] }
    : { source: 'outside', side: 'above', edge: grid.at(-1)![0] };
}

/** Always a number where there is any: beyond the grid the one at its end. `read` tells which it is. */
export function quantileAt(percent: number, source: ResultReadSource): { x: number; read: PercentileRead } {
  const read = valueAtPercentile(percent, source);
  const atEdge = read.edge === undefined ? null : gridValueAt(source.statistics, read.edge);
  const fromBins = source.bins ? binsQuantile(source.bins, percent) : Number.NaN;
  return { x: read.value ?? atEdge ?? fromBins, read };
}

export function percentileAt(value: number, source: ResultReadSource): { pct: number; read: PercentileRead } {
  const read = percentileOfValue(value, source);
  const fromBins = source.bins ? binsPercentile(source.bins, value) : Number.NaN;
  return { pct: read.pct ?? read.edge ?? fromBins, read };
}

/** The percentile under a chart's cursor, of the bins that the chart shows. */
export function binsOrGridPercentile(
  bins: MarginalBin[],
  value: number,
  statistics: Statistics,
): PercentileRead {
  const isWhole = bins.every(({ whole }) => whole);
  if (!isWhole && percentileGrid(statistics).length) return percentileOfValue(value, { statistics });
  return { pct: binsPercentile({ bins }, value), source: 'bins' };
}
