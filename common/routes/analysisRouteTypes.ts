import type { LearningSpec } from '../document/learningTypes';
import type { SummaryStatistics } from '../document/resultTypes';
import type { SeriesFuture } from './seriesReportTypes';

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
  memoryLive?: number;
  memoryCommitted?: number;
  memoryNonHeap?: number;
  caps?: Record<string, boolean>;
  /** Older engines' `caps`. */
  capabilities?: Record<string, boolean>;
  particleSetLocations?: Partial<ParticleSetLocations>;
  /** Kinds of exact computation that clients cannot know by themselves. */
  routeKinds?: { exact?: string[] };
}

/** Where saved particle sets can lie. */
export interface ParticleSetLocations {
  local: boolean;
  cloud: boolean;
}

/** A node in a question. Without a network, the first one that has the node. */
export interface NodeName {
  node: string;
  network?: string;
}

/** Particles, or dynamic discretisation. */
export type AnalysisEngine = 'tpx' | 'dd';

/** A node that an answer leaves out. */
export interface LeftOutNode {
  node: string;
  name?: string;
  reason?: string;
}

/** Told of an answer that was read from recorded draws of the exact laws; `label` says so in the engine's words. */
export interface SampledFromExactLaw {
  sampledFromExactLaw?: boolean;
  label?: string;
}

/** What every analysis of a calculated case is asked by. */
export interface CaseConfig {
  /** The case; by default the first one that was calculated. */
  dataSet?: string;
  /** Network id → what it must have been calculated from; others do not count as calculated. */
  bases?: Record<string, string>;
  /** Read all from draws, also where exact laws are known. */
  sample?: boolean;
  /** Names the run for a cancel. */
  calcId?: string;
}

/** What the analyses of some nodes are asked, as their routes read it. */
export interface AnalysisConfig
  extends CaseConfig,
    DependencyConfig,
    RiskConfig,
    SurfaceConfig,
    SensitivityConfig {}

export interface BivariateConfig {
  /** Two. */
  nodes?: readonly NodeName[];
}

export interface DependencyConfig {
  nodes?: readonly NodeName[];
  /** Only how long it would take, when that is long. */
  estimate?: boolean;
}

export interface RiskConfig {
  nodes?: readonly NodeName[];
  /** Levels in per cent. */
  alphas?: readonly number[];
}

export interface SurfaceConfig {
  target?: NodeName;
  /** The two drivers. */
  nodes?: readonly NodeName[];
  /** Parts of a driver on the number line. */
  bins?: number;
}

export interface SensitivityConfig {
  /** One network, or that of the target where the inputs come from several. */
  network?: string;
  targetNetwork?: string;
  targetNode?: string;
  sensitivityNodes?: readonly (string | NodeName)[];
  reportSettings?: SensitivityFigures;
  /** "tpx" reads the last calculation; else the engine calculates anew by discretisation. */
  engine?: string;
  mutualInformationOnly?: boolean;
}

/** What a sensitivity report shows. */
export interface SensitivityFigures {
  summaryStats?: string[];
  percentiles?: number[];
  /** Between which percentiles of an input its bar is read. */
  sensLowerPercentileValue?: number;
  sensUpperPercentileValue?: number;
  /** Which the two percentile statistics stand for. */
  sumsLowerPercentileValue?: number;
  sumsUpperPercentileValue?: number;
}

/** Compares one quantity that several networks estimate apart. */
export interface AcrossConfig extends CaseConfig {
  networks?: string[];
  node?: string;
  /** By network, where it has another name there. */
  nodes?: Record<string, string>;
  credibleLevel?: number;
  /** Differences below this count as none. */
  margin?: number;
  classical?: boolean;
  /** What each network has learned the quantity from. */
  data?: Record<string, GroupData>;
}

/** The data behind one quantity. */
export type GroupData =
  | { type: 'proportion'; n: number; x: number }
  | { type: 'rate'; events: number; exposure: number }
  | { type: 'values'; values: number[] }
  | { type: 'estimate'; estimate: number; se: number }
  | { type: 'lifetimes'; time: number[]; failed: boolean[] };

/** Asks about the parameters of one network. */
export interface HypothesisConfig extends CaseConfig, SeriesConfig {
  networkId?: string;
  construct?: string;
  spec?: LearningSpec;
  /** One of the sets that the network offers. */
  parameterSet?: string;
  /** Any nodes, in place of a learned network's parameters. */
  set?: { nodes: string[]; labels?: string[]; scale?: 'probability' | 'real' };
  credibleLevel?: number;
  thresholds?: HypothesisThreshold[];
  /** Differences below this count as none. */
  equivalence?: { delta?: number } | null;
  classical?: { on?: boolean };
  interceptTest?: boolean;
  /** "timeSeries" asks for the course of a series. */
  analysis?: string;
}

export interface HypothesisThreshold {
  node: string;
  op: '>' | '<';
  value: number;
}

export interface SeriesConfig {
  /** Values that are known of later steps; 0 is the level now. */
  future?: SeriesFuture;
  /** Asks how likely the series passes a value. */
  threshold?: { value: number; below?: boolean };
}

/** Asks whether a network that was fitted to data could have made them. */
export interface FitCheckConfig extends CaseConfig {
  networkId?: string;
  construct?: string;
  spec?: LearningSpec;
}

/** What `results/evaluate` is asked about. */
export type EvaluationSubject =
  | { summaryStatistics: SummaryStatistics }
  | { expression: string }
  | { law: { family: string; params: number[]; truncation?: [number | null, number | null] } }
  /** A node of a case that the engine holds. */
  | { modelId: string | undefined; node: EvaluatedNode };

interface EvaluatedNode {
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
  /** `error`: of a chance that was sampled; of 0 or 1 how far it may still be from there. */
  exceed?: { value: number | string | null; source?: string; error?: number }[];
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
export type CausalReference = NodeName;
