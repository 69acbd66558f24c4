import type { SummaryStatistics } from '../document/resultTypes';

/** Percents and the values at them, rising. */
export type PercentileGrid = readonly (readonly [percent: number, value: number])[];

const grids = new WeakMap<object, PercentileGrid>();

/** The percentiles that the engine gave with the result; empty when they are no grid. */
export function percentileGrid(statistics: SummaryStatistics | null | undefined): PercentileGrid {
  const percentiles = statistics?.percentiles;
  if (!percentiles) return [];
  const known = grids.get(percentiles);
  if (known) return known;
  const pairs = Object.entries(percentiles)
    .filter(([percent, value]) => percent.trim() && value !== null && String(value).trim())
    .map(([percent, value]) => [Number(percent), Number(value)] as const)
    .filter((pair) => pair.every(Number.isFinite))
    .sort((a, b) => a[0] - b[0]);
  const grid = pairs.length >= 2 ? pairs : [];
  grids.set(percentiles, grid);
  return grid;
}
