import type { SummaryLine } from './learningRouteTypes';

/** Quantiles at 5, 25, 50, 75 and 95 %; empty where too little is known. */
export type SeriesBand = number[];

/** How a learned series runs: what was to be expected of each value, what lies behind them, and what comes next. */
export interface TimeSeriesReport {
  /** The label of each row. */
  times: string[];
  /** Null where there is no value. */
  observed: (number | null)[];
  /** Each value as those before it foretold it. */
  oneStep: SeriesBand[];
  oneStepExact?: boolean;
  /** The share of values inside the outer band. */
  oneStepCoverage?: number;
  /** The level at each row, from the whole series. */
  smoothed?: SeriesBand[];
  smoothedExact?: boolean;
  /** Step by step after the data. */
  forecast: SeriesBand[];
  forecastExact?: boolean;
  /** How many steps are exact, where it is not all. */
  forecastExactSteps?: number;
  /** Draws behind the bands. */
  particles: number;
  /** What was entered for later steps; 0 is the level now. */
  conditionedOn?: SeriesFuture;
  smoothedConditioned?: boolean;
  /** For each change, where it lies: rows before it. */
  changeTimes?: SeriesBand[];
  changeTimeExact?: boolean;
  /** The rate behind counts, or the share behind tested ones. */
  latent?: SeriesBand[];
  latentLabel?: 'prevalence';
  /** The counts in the same unit. */
  latentObserved?: (number | null)[];
  /** What several series share, on the scale of the first. */
  trend?: SeriesBand[];
  /** Row by row the chance of each regime, the one with the lowest level first. */
  regimes?: number[][];
  regimesExact?: boolean;
  /** The standard deviation of each value given those before it. */
  volatility?: SeriesBand[];
  volatilityExact?: boolean;
  threshold?: SeriesThreshold;
  series?: SingleSeries[];
  /** What a rise of one series by 1 does to another a step later. */
  cross?: { from: string; to: string; quantiles: SeriesBand; pPositive: number }[];
  classical?: SeriesClassicalFit | { error: string };
  summary: SummaryLine[];
  error?: string;
  missing?: string[];
  missingReasons?: Record<string, string>;
}

export interface SeriesFuture {
  points?: Record<string, number>;
  ranges?: Record<string, [min: number | null, max: number | null]>;
}

/** How likely the series lies beyond a value at each step, and at any up to it. */
export interface SeriesThreshold {
  value: number;
  below: boolean;
  atStep: number[];
  byStep: number[];
  /** Draws of the parameters at which this was integrated, or courses that were counted. */
  particles: number;
  /** How far off the chances may be that were integrated, or counted. */
  integrationError?: number;
  countingError?: number;
}

export interface SingleSeries {
  name: string;
  observed: (number | null)[];
  oneStep: SeriesBand[];
  forecast: SeriesBand[];
  oneStepCoverage?: number;
}

/** Maximum likelihood or least squares, its parameters fixed at their estimates. */
export interface SeriesClassicalFit {
  method: string;
  /** The textbook method that it equals, and its smoothing weight. */
  equivalent?: string;
  alpha?: number;
  /** What could not be found, in words. */
  failures: string[];
  params: { name: string; estimate: number; se?: number; t?: number; p?: number }[];
  logLik: number;
  /** Values used. */
  n: number;
  aic: number;
  oneStep: SeriesBand[];
  forecast: SeriesBand[];
  oneStepCoverage?: number;
  /** Whether the errors from step to step, or their squares, go together. */
  ljungBox?: { q: number; df: number; lags: number; p: number };
  ljungBoxSquared?: { p: number };
  decomposition?: { method: string; multiplicative: boolean; effects: number[] };
  series?: { oneStep: SeriesBand[]; forecast: SeriesBand[] }[];
  granger?: { from: string; to: string; p: number }[];
}
