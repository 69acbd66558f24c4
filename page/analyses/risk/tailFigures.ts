import { binsQuantile, type MarginalBins } from '../../../common/results/marginalBins';
import { gridValueAt, type PercentileGrid } from '../../../common/results/percentileReading';

/** The mean of the values from a level to the grid's end. */
export function tailMeanFromGrid(grid: PercentileGrid, level: number): number {
  const value = gridValueAt(grid, level);
  const end = grid.at(-1)?.[0] ?? 0;
  const start = Math.min(end, Math.max(grid[0]?.[0] ?? 0, level));
  if (!(end > start)) return value;
  const points = [[start, value], ...grid.filter(([percent]) => percent > start)] as const;
  let area = 0;
  for (let i = 1; i < points.length; i++)
    area += ((points[i][1] + points[i - 1][1]) / 2) * (points[i][0] - points[i - 1][0]);
  return area / (end - start);
}

/** The mean over the greatest values that hold what lies beyond the level; of a single value they may hold a part. */
export function tailMeanFromBins(marginal: MarginalBins, level: number): number {
  const wanted = 1 - level / 100;
  let left = wanted;
  let sum = 0;
  for (const { lo, hi, mass, x, point, whole } of marginal.bins.toReversed()) {
    const taken = Math.min(left, mass);
    if (!(taken > 0)) continue;
    const isOneValue = point || hi - lo <= (whole ? 1 : 0);
    sum += taken * (isOneValue ? x : hi - ((hi - lo) * taken) / mass / 2);
    left -= taken;
  }
  return left < wanted ? sum / (wanted - left) : binsQuantile(marginal, level);
}

/** Not a number without mass. */
export function meanFromBins({ bins }: Pick<MarginalBins, 'bins'>): number {
  const mass = bins.reduce((total, bin) => total + bin.mass, 0);
  return bins.reduce((total, bin) => total + bin.mass * bin.x, 0) / mass;
}
