import type { SummaryStatistics } from '../document/resultTypes';

/** What the engine says of itself. Times are ISO texts, sizes bytes. */
export interface EngineVersionInfo {
  version?: string;
  coreBuild?: string;
  coreParticleBuild?: string;
  apiBuild?: string;
  serverBuild?: string;
  /** The runtime's name and version. */
  java?: string;
  threads?: number;
  processors?: number;
  memoryMax?: number;
  memoryUsed?: number;
  caps?: Record<string, boolean>;
  /** Older engines' `caps`. */
  capabilities?: Record<string, boolean>;
  particleSetLocations?: Partial<ParticleSetLocations>;
  [key: string]: unknown;
}

/** Where saved particle sets can lie. */
export interface ParticleSetLocations {
  local: boolean;
  cloud: boolean;
}

/** The settings of an analysis, as its route reads them. */
export interface AnalysisConfig {
  /** The case. */
  dataSet?: string;
  /** Names the run for a cancel. */
  calcId?: string;
  [key: string]: unknown;
}

export type AnalysisResults = Record<string, unknown>;

/** What `results/evaluate` is asked about. */
export type EvaluationSubject =
  | { summaryStatistics: SummaryStatistics }
  | { expression: string }
  | { law: { family: string; params: number[]; truncation?: [number | null, number | null] } }
  /** A node of a case that the engine holds. */
  | { modelId: string | undefined; node: EvaluatedNode };

export interface EvaluatedNode {
  node: string;
  network?: string;
  dataSet?: string;
}

/** What it is asked; percents and coverages are 0 to 100. */
export interface EvaluationRequests {
  curve?: { points: number; range: 'auto' | readonly [number, number]; scale?: 'log' };
  exceed?: number[];
  cdf?: number[];
  quantiles?: number[];
  tailMeans?: number[];
  intervals?: number[];
}

/** One member for each request, its lists in the order asked. */
export interface EvaluationResults {
  curve?: EvaluatedCurve;
  exceed?: { value: number | string | null; source?: string }[];
  cdf?: { x: number; value: number | null }[];
  quantiles?: { p: number; value: number | null }[];
  tailMeans?: { p?: number; value: number | string | null }[];
  intervals?: { lower: number | null; upper: number | null }[];
}

export interface EvaluatedCurve {
  /** "pmf" holds probabilities, anything else a density. */
  kind: string;
  points: [x: number, y: number][];
  source?: string;
}

/** The draws of one node: numbers, or the labels of its states. */
export interface NodeSamples {
  type: 'value' | 'state' | string;
  count: number;
  samples: (number | string)[];
}

/** A node in a question about causes. */
export interface CausalReference {
  node: string;
  network?: string;
}
