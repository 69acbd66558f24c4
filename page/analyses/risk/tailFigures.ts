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

/** The mean of what lies beyond the level of a discretised distribution. */
export function tailMeanFromBins(marginal: MarginalBins, level: number): number {
  const start = binsQuantile(marginal, level);
  let [mass, sum] = [0, 0];
  for (const { lo, hi, mass: own, x, point } of marginal.bins) {
    const isPoint = point || hi <= lo;
    const from = Math.max(lo, start);
    const share = isPoint ? Number(x >= start) : Math.max(0, hi - from) / (hi - lo);
    mass += own * share;
    sum += own * share * (isPoint ? x : (from + hi) / 2);
  }
  return mass > 0 ? sum / mass : start;
}

/** Not a number without mass. */
export function meanFromBins({ bins }: Pick<MarginalBins, 'bins'>): number {
  const mass = bins.reduce((total, bin) => total + bin.mass, 0);
  return bins.reduce((total, bin) => total + bin.mass * bin.x, 0) / mass;
}
