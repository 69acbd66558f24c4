import type { SeriesSpec } from '../../../common/document/learningTypes';
import { roundedMiddle } from '../../../common/learning/dataFigures';
import type { RandomStream } from '../../numeric/random';
import type { Support } from '../priorLaws';
import type { Ahead } from './ahead';
import type { LinearSeries } from './kalman';
import type { SeriesData } from './seriesData';
import type { Course } from './smoother';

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
  /** What regressors add in each row, where the level of a stretch is told without them. */
  effects?: Float64Array;
}

/** What the parameters say of every row, given the whole series. */
interface SeriesCourse {
  /** By regime, its level and its chance in each row. */
  regimes?: { level: number; chances: Float64Array }[];
  /** The standard deviation of each value as those before it tell it. */
  volatility?: Float64Array;
  /** What lies behind the values: in each row a normal law on a line, which `back` turns into it. */
  latent?: { mean: Float64Array; variance: Float64Array; back(place: number): number };
  /** Where what is hidden stands after the last row, as one normal law; of a variance, the next one. */
  end?: Course;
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
  /** What other data than the series say of the parameters; the laws before the data hold it already. */
  besides?(values: Float64Array): number;
  /** `ahead` draws what comes next, unless some of it is known. */
  draw(values: Float64Array, random: RandomStream, ahead?: Ahead): SeriesDraw;
  /** For each row a value drawn from what those before it tell, in one pass over all. */
  oneStep?(values: Float64Array, random: RandomStream): Float64Array;
  /** The same model that knows the rows before one alone, for kinds whose sums hold them all; nothing with too few. */
  before?(row: number): SeriesModel | undefined;
  course?(values: Float64Array): SeriesCourse;
  /** What regressors add in each row, the forecast rows too, where they are not summed out. */
  effects?(values: Float64Array): Float64Array;
  /** The most likely regimes together, row by row from 1. */
  regimePath?(values: Float64Array): number[];
  /** For a single series whose state moves on linearly, the level first where it has one. */
  linear?(values: Float64Array): LinearSeries;
  /** The same for several series at once. */
  severalLinear?(values: Float64Array): LinearSeries;
  /** The parameters as people read them, where others are sought. */
  shown?(values: Float64Array): ArrayLike<number>;
}

export type SeriesMaker = (spec: SeriesSpec, data: SeriesData) => SeriesModel;

/** A few digits are enough for a prior. */
export function short(value: number): number {
  return Number(value.toPrecision(4));
}

/** A place, as exact as matters beside the spread around it. */
export function placed(value: number, spread: number): number {
  return roundedMiddle({ middle: value, deviation: spread });
}

/** A spread that is as likely anywhere up to several times that of the data. */
export function spread(id: string, name: string, size: number): SeriesParameter {
  return { id, name, support: 'positive', law: `Uniform(0.0, ${short(size)})` };
}
