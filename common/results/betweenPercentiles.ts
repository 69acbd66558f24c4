import type { ExactForm, SummaryStatistics } from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';
import { type Distribution, gridDistribution } from './distribution';
import { exactDistribution } from './exactForm';
import { binsPercentile, binsQuantile, type MarginalBins } from './marginalBins';
import type { PercentileGrid } from './percentileGrid';

interface Told {
  statistics?: SummaryStatistics | null;
  bins?: MarginalBins | null;
}

/** The value at a percent that the grid covers: the exact law's, the bins' where they tell it, else a smooth tail's. */
export function valueInGrid(percent: number, grid: PercentileGrid, { statistics, bins }: Told): number {
  const at = grid.findIndex(([each]) => each >= percent);
  const [end, high] = grid[at];
  if (!at || end === percent) return high;
  const [, low] = grid[at - 1];
  if (low === high) return high;
  const law = statistics?.exactForm && exactLaw(statistics.exactForm);
  if (law) return law.quantile(percent / 100);
  const told = bins ? binsQuantile(bins, percent) : Number.NaN;
  if (isSame(told, low) || isSame(told, high) || tellBoth(bins, grid, at)) return told;
  const value = gridLaw(grid).quantile(percent / 100);
  return isWhole(bins) ? Math.min(high, Math.ceil(value - 1e-9)) : value;
}

/** The percent at or below a value between the grid's ends. */
export function percentInGrid(value: number, grid: PercentileGrid, { statistics, bins }: Told): number {
  const law = statistics?.exactForm && exactLaw(statistics.exactForm);
  if (law) return 100 * law.cdf(value);
  // All percents of a value that holds many of them are at or below it.
  const at = grid.findLastIndex(([, each]) => each <= value);
  const [start] = grid[at];
  const [end] = grid[at + 1] ?? grid[at];
  const told = bins ? binsPercentile(bins, value) : Number.NaN;
  if (tellBoth(bins, grid, at + 1)) return told;
  const isPoint = bins?.bins.some(({ point, x }) => point && isSame(x, value));
  return isPoint ? Math.min(end, Math.max(start, told)) : 100 * gridLaw(grid).cdf(value);
}

export function isWhole(bins: Pick<MarginalBins, 'bins'> | null | undefined): boolean {
  return !!bins && bins.bins.every(({ whole }) => whole);
}

/** The bins have the grid's own values on both sides of a place: they are the law there, not its picture. */
function tellBoth(bins: MarginalBins | null | undefined, grid: PercentileGrid, at: number) {
  return (
    !!bins &&
    grid.slice(at - 1, at + 1).every(([percent, value]) => isSame(binsQuantile(bins, percent), value))
  );
}

function isSame(one: number, other: number) {
  return Math.abs(one - other) <= 1e-9 * Math.max(Math.abs(one), Math.abs(other));
}

/** A file may name a law that there is not. */
const exactLaw = keptFor((form: ExactForm): Distribution | null => {
  try {
    return exactDistribution(form);
  } catch {
    return null;
  }
});

const gridLaw = keptFor((grid: PercentileGrid) => gridDistribution(grid));
