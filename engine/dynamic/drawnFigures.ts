import type { CumulativeShares } from '../../common/document/resultTypes';
import { cumulativeOfDraws } from '../../common/results/cumulativeShares';
import { pictureOfDraws } from '../results/picture';
import { drawsDistribution, drawsQuantile, sortDraws } from '../results/sortedDraws';

/** What is told of one number: its mean, spread, and the 5th, 25th, 50th, 75th and 95th percentile. */
export interface Figures {
  mean: number;
  sd: number;
  bands: number[];
  /** Of whole numbers, the probability of each. */
  density?: [x: number[], f: number[]];
  cumulative?: CumulativeShares;
}

export interface FigureOptions {
  /** With a curve of the density, and in many ranges: the answer is short enough. */
  curves?: boolean;
  /** The values are whole numbers. */
  whole?: boolean;
}

export const LEVELS = [0.05, 0.25, 0.5, 0.75, 0.95];
export const CURVE_POINTS = 32;

/** Figures of draws, which may weigh differently. */
export function drawnFigures(
  column: Float64Array,
  weights?: Float64Array,
  { curves = false, whole = false }: FigureOptions = {},
): Figures {
  const sorted = sortDraws(column, weights);
  const { mean, variance, mode, effective = column.length } = drawsDistribution(sorted, whole);
  const cumulative = cumulativeOfDraws(sorted, { whole, coarse: !curves });
  const picture = curves && variance > 0 && pictureOfDraws(sorted, { whole, effective, mean, variance });
  return {
    mean,
    sd: Math.sqrt(variance),
    bands: LEVELS.map((level) => drawsQuantile(sorted, level, whole)),
    // Single values are told with the shares, and so are numbers in larger steps.
    ...(picture &&
      picture.curve.length > 0 &&
      (picture.step ?? 1) === 1 && { density: densityOf(picture.curve) }),
    ...(cumulative && variance > 0 && { cumulative: { ...cumulative, mode } }),
  };
}

/** Curves are drawn, not calculated with: a few digits do, and answers are kept in files. */
export function densityOf(curve: [x: number, f: number][]): [number[], number[]] {
  const short = (value: number) => Number(value.toPrecision(6));
  return [curve.map(([x]) => short(x)), curve.map(([, f]) => short(f))];
}
