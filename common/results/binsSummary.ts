import type { SummaryStatistics } from '../document/resultTypes';
import { binsQuantile, type MarginalBins } from './marginalBins';
import { percentileGrid } from './percentileGrid';
import { gridValueAt } from './percentileReading';

export interface BinsSummary {
  mean: number;
  variance: number;
  std: number;
  median: number;
  mode: number;
  entropy?: number;
  /** Interquartile range. */
  iqr?: number;
}

type Statistics = SummaryStatistics | null | undefined;

/** A result's figures: the engine's own where it gave them, else worked out from the bins. */
export function binsSummary(bins: MarginalBins, statistics?: Statistics): BinsSummary {
  // A moment that the engine says does not exist must not come out of the bins as a number.
  const moment = (given: number | null | undefined, fromBins: () => number) =>
    given ?? (statistics?.momentsReason ? Number.NaN : fromBins());
  const mean = moment(statistics?.mean, () => sum(bins, ({ mass, x }) => mass * x));
  const variance = moment(statistics?.variance, () => sum(bins, ({ mass, x }) => mass * (x - mean) ** 2));
  const quartile = (percent: number, given: number | null | undefined) =>
    gridValueAt(statistics, percent) ?? given;
  const upper = quartile(75, statistics?.upperPercentile);
  const lower = quartile(25, statistics?.lowerPercentile);
  return {
    mean,
    variance,
    std: statistics?.standardDeviation ?? Math.sqrt(Math.max(0, variance)),
    // One that the engine says does not exist, as where most values are infinite, must not come out of the bins either.
    median: statistics?.median === undefined ? binsQuantile(bins, 50) : (statistics.median ?? Number.NaN),
    mode: Number.isFinite(statistics?.mode)
      ? statistics!.mode!
      : (modeFromPercentileGrid(statistics) ?? densestPlace(bins) ?? mean),
    ...(typeof statistics?.entropy === 'number' && { entropy: statistics.entropy }),
    ...(typeof upper === 'number' && typeof lower === 'number' && { iqr: upper - lower }),
  };
}

function sum({ bins }: MarginalBins, term: (bin: MarginalBins['bins'][number]) => number) {
  return bins.reduce((total, bin) => total + term(bin), 0);
}

/** The middle of the narrowest stretch that holds a tenth of the probability. */
function modeFromPercentileGrid(statistics: Statistics): number | undefined {
  const grid = percentileGrid(statistics);
  if (grid.length < 12) return undefined;
  let mode: number | undefined;
  let narrowest = Number.POSITIVE_INFINITY;
  for (const [percent, low] of grid) {
    const end = grid.find(([each]) => each >= percent + 10);
    if (!end) break;
    if (end[1] - low >= narrowest) continue;
    narrowest = end[1] - low;
    mode = (low + end[1]) / 2;
  }
  return mode;
}

/** The first stretch of the greatest density: its middle, or the place of a point mass. */
function densestPlace({ bins }: MarginalBins): number | undefined {
  if (!bins.length) return undefined;
  const top = bins.reduce((most, { density }) => Math.max(most, density), Number.NEGATIVE_INFINITY);
  const isTop = ({ density }: { density: number }) => density >= top - 1e-9 * Math.abs(top);
  const first = bins.findIndex(isTop);
  const after = bins.findIndex((bin, i) => i > first && !isTop(bin));
  const run = bins.slice(first, after < 0 ? undefined : after);
  if (run.every(({ point }) => point)) return run[0]?.x;
  const low = run.reduce((least, { lo }) => Math.min(least, lo), Number.POSITIVE_INFINITY);
  const high = run.reduce((most, { hi }) => Math.max(most, hi), Number.NEGATIVE_INFINITY);
  return (low + high) / 2;
}
