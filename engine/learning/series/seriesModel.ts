import type { SeriesSpec } from '../../../common/document/learningTypes';
import type { RandomStream } from '../../numeric/random';
import type { Support } from '../priorLaws';
import type { LinearSeries } from './kalman';
import type { SeriesData } from './seriesData';

/** A parameter of a series: its node, and the law that it has before the data. */
export interface SeriesParameter {
  id: string;
  name: string;
  support: Support;
  law: string;
  /** The law that people read, where another parameter is sought in its place. */
  shownLaw?: string;
}

/** What follows from one draw of the parameters. */
export interface SeriesDraw {
  /** In the order of `closed`. */
  closed: ArrayLike<number>;
  /** By series, step after step. */
  forecasts: ArrayLike<number>[];
  level?: number;
  /** Rows before each change, in order. */
  changes?: number[];
}

/** A series whose likelihood takes one pass over it. */
export interface SeriesModel {
  /** Sought together. */
  parameters: SeriesParameter[];
  /** Summed out given the others, and drawn with the end of the series. */
  closed: SeriesParameter[];
  hasLevel?: boolean;
  changes?: number;
  /** Operations that one pass takes. */
  work: number;
  logLikelihood(values: Float64Array): number;
  draw(values: Float64Array, random: RandomStream): SeriesDraw;
  /** For a single series whose state moves on linearly, the level first where it has one. */
  linear?(values: Float64Array): LinearSeries;
  /** The parameters as people read them, where others are sought. */
  shown?(values: Float64Array): ArrayLike<number>;
}

export type SeriesMaker = (spec: SeriesSpec, data: SeriesData) => SeriesModel;

/** A few digits are enough for a prior. */
export function short(value: number): number {
  return Number(value.toPrecision(4));
}

/** A spread that is as likely anywhere up to several times that of the data. */
export function spread(id: string, name: string, size: number): SeriesParameter {
  return { id, name, support: 'positive', law: `Uniform(0.0, ${short(size)})` };
}
