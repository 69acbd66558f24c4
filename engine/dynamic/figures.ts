import type { CumulativeShares } from '../../common/document/resultTypes';
import { cumulativeOfDraws, densityOfDraws } from '../../common/results/cumulativeShares';
import { drawsDistribution, drawsQuantile, type SortedDraws, sortDraws } from '../results/sortedDraws';

/** What is told of one number: its mean, spread, and the 5th, 25th, 50th, 75th and 95th percentile. */
export interface Figures {
  mean: number;
  sd: number;
  bands: number[];
  density?: [x: number[], f: number[]];
  cumulative?: CumulativeShares;
}

export interface FigureOptions {
  /** With a curve of the density. */
  curves?: boolean;
  /** Told in many ranges: the answer is short enough. */
  fine?: boolean;
  /** The values are whole numbers. */
  whole?: boolean;
}

export const LEVELS = [0.05, 0.25, 0.5, 0.75, 0.95];
export const CURVE_POINTS = 32;

/** Figures of draws, which may weigh differently. */
export function drawnFigures(
  column: Float64Array,
  weights?: Float64Array,
  { curves = false, fine = curves, whole = false }: FigureOptions = {},
): Figures {
  const sorted = sortDraws(column, weights);
  const { mean, variance, mode } = drawsDistribution(sorted, whole);
  const cumulative = cumulativeOfDraws(sorted, { whole, coarse: !fine });
  const curve = curves && cumulative && densityOfDraws(alike(sorted), cumulative, CURVE_POINTS);
  return {
    mean,
    sd: Math.sqrt(variance),
    bands: LEVELS.map((level) => drawsQuantile(sorted, level, whole)),
    ...(curve && { density: densityOf(curve) }),
    ...(cumulative && variance > 0 && { cumulative: { ...cumulative, mode } }),
  };
}

const ALIKE = 400;

/** Draws that weigh alike, in place of those that do not. */
function alike(draws: SortedDraws): Float64Array {
  if (!draws.upTo) return draws.values;
  return Float64Array.from({ length: ALIKE }, (_, i) => drawsQuantile(draws, (i + 0.5) / ALIKE));
}

/** Curves are drawn, not calculated with: a few digits do, and answers are kept in files. */
export function densityOf(curve: [x: number, f: number][]): [number[], number[]] {
  const short = (value: number) => Number(value.toPrecision(6));
  return [curve.map(([x]) => short(x)), curve.map(([, f]) => short(f))];
}
