import type { NormalJointLaw } from '../expressions/normalChain';
import type { SharpenRequest } from './documentTypes';
import type {
  DbnClassification,
  DbnDiagnostics,
  DbnPaths,
  DbnResidual,
  DbnSchemes,
  DbnStepLaw,
  DbnSurprise,
  DownstreamAnswer,
  WrittenOutFinding,
  WrittenOutNetwork,
  WrittenOutRouting,
} from './dynamicRunTypes';

export interface ResultValue {
  /** A state, "lo - hi", or one number for a point mass. */
  label: string;
  value: number;
}

export interface NodeResult {
  network?: string;
  node: string;
  resultValues: ResultValue[];
  /** Of a node whose states are ranges: where its number lies, told as that of a node without states. */
  numbers?: ResultValue[];
  summaryStatistics?: SummaryStatistics;
  /** Distinct values that were grouped into fewer entries. */
  compacted?: { values: number; bins: number };
  smoothCurve?: CurvePoint[];
  /** Null: the samples were looked at and have no known shape. */
  curveShape?: CurveShape | null;
}

export type CurvePoint = [x: number, density: number];

/** What a law looks like. The points' probabilities and the area under the curve are 1 together. */
export interface LawPicture {
  /** Single values with their probabilities, ascending. */
  points: [value: number, probability: number][];
  /** The density of all else, joined by straight lines; a jump is two places close together. */
  curve: CurvePoint[];
  /**
   * Only numbers this far apart are possible, from the first place on. The curve's height is then the probability of each:
   * these make up 1 in place of the area.
   */
  step?: number;
}

export type CurveShape =
  | { kind: 'triangle'; a: number; m: number; b: number }
  | { kind: 'uniform'; lo: number; hi: number }
  | { kind: 'normal'; mean: number; sd: number };

/** A node with named states has no `mean`; a DD result has no sampling fields and no `percentiles`. */
export interface SummaryStatistics {
  mean?: number | null;
  variance?: number | null;
  standardDeviation?: number | null;
  median?: number | null;
  mode?: number | null;
  /** 25th and 75th percentile. */
  lowerPercentile?: number | null;
  upperPercentile?: number | null;
  entropy?: number | null;
  momentsReason?: string;
  /** Percentile ("97.5") → value. */
  percentiles?: Record<string, number>;
  percentileSamplingErrors?: Record<string, number>;
  /** The part of them that comes from what the node's network has read of other draws. */
  percentileReadErrors?: Record<string, number>;
  particleSamplingError?: number;
  stateSamplingErrors?: number[];
  particleRelativeError?: number;
  impossibleStates?: string[];
  unresolvedState?: { state: string; particles: number; bound: number };
  /** Computed, not sampled. */
  exact?: boolean;
  /** Computed too, but from a guess, such as probabilities that did not add up to 1. */
  computed?: boolean;
  exactForm?: ExactForm;
  densityCurve?: { x: number[]; f: number[] };
  /** Of every number that this engine calculates; charts draw it as it is. */
  picture?: LawPicture;
  /** How many different draws of a dynamic network the result rests on. */
  distinctDraws?: number;
  distinctFraction?: number;
  moveFraction?: number;
  /** Share of draws in which the expression had no value. */
  undefined?: number;
  /** Probability of ranges without an end that no law tells more of: they count as wide as the range beside them. */
  guessedWidth?: number;
  /**
   * How much of the node's law lies outside of its states, at most: it was left out. Of a formula's values: they were
   * counted in the outer states.
   */
  outsideStates?: number;
  /** So many draws of equal weight would tell as much as those that the figures rest on. */
  effective?: number;
  entropyError?: number;
  /** Only in files: all percentiles are this one number. */
  pointPercentiles?: number;
  /** The figures are not of the view that was asked for: which they are, and why. */
  viewNote?: string;
}

export type ExactForm =
  { kind: 'mixture'; components: MixtureComponent[] } | { kind: 'pmf'; values: number[]; probs: number[] };

export interface MixtureComponent {
  /** A law's name, "Atom" or "Tabulated". */
  family: string;
  params: number[];
  weight: number;
  truncation?: [number | null, number | null];
}

/** What the engine says of one network's calculation in a case. */
export interface NetworkDiagnostics {
  particles?: number;
  replicates?: number;
  ess?: number;
  relSe?: number;
  relCi?: number;
  targetSe?: number;
  accuracy?: 'fixed' | 'met' | 'ceiling' | 'declined' | 'raised' | 'exact';
  precision?: string;
  attempts?: { particles: number; relCi: number; requiredCi?: number }[];
  errorDf?: number;
  seed?: number;
  /** Natural logarithm. */
  logEvidence?: number;
  logEvidenceExact?: boolean;
  evidence?: { log?: number; se?: number; approximate?: boolean; exact?: boolean; impossible?: boolean };
  /** Node id → ln P(finding given the findings before it). */
  observationSurprise?: Record<string, number>;
  evidenceGroups?: number;
  refilled?: number;
  ladderSteps?: number;
  evidenceTolerancePct?: number;
  pairing?: { exact: number; approximate: number; total: number };
  calculationMode?: string;
  routing?: RoutingRecord;
  /** Of a generated network with several policies: how the outcome differs from the reference under each. */
  contrasts?: { policyIndex: number; contrasts: Contrast[]; drawn?: true }[];
}

/** A figure of the outcome in two worlds. */
export interface Contrast {
  name: 'ace' | 'quantileShift' | 'spreadSD' | 'spreadIQR' | 'exceedanceShift';
  /** The percentile in per cent, or the number that is exceeded. */
  level?: number;
  /** B − A. */
  value: number;
  worldA: number;
  worldB: number;
}

/** How the engine calculated a network, node by node. */
export interface RoutingRecord {
  mode?: 'islands' | 'whole' | 'tree' | 'sampled' | string;
  route?: string;
  /** The same text for all networks calculated as one block. */
  network?: string;
  components?: { kind: string; route?: string; note?: string; nodes: string[] }[];
  nodes?: Record<string, RoutingNode>;
  feeds?: { node: string; sourceNet: string; sourceNode: string; oneWay?: boolean; law?: string }[];
  links?: Record<string, unknown>[];
  exactAfterSampler?: { of: number; exact: number; byKind?: Record<string, number> };
  decisions?: string[];
  verifier?: RoutingVerifier;
  couldBuy?: ExactRouteOffer[];
  couldBuyTotal?: { exactSeconds?: number; text?: string };
  precisionRun?: boolean;
  stopReason?: { kind: string };
  learning?: LearnedNode[];
  calculationMode?: string;
}

/** The engine's own check of how it calculated. */
export interface RoutingVerifier {
  expected?: string;
  actual?: string;
  deviations?: RoutingDeviation[];
}

export interface RoutingDeviation {
  /** "failure", "silent", "refused", "cost" or "unlawed". */
  kind: string;
  law?: string;
  lawId?: string;
  route?: string;
  why?: string;
  /** Names. */
  nodes?: string[];
}

/** How a node's data were fitted. */
export interface LearnedNode {
  node: string;
  construct?: string;
  model?: string;
  rows?: number;
  method?: string;
  exact?: string;
  parameters?: { node?: string; name?: string; how?: string }[];
  particles?: number;
  ess?: number;
  note?: string;
  summary?: {
    method?: string;
    effectiveSampleSize?: number;
    /** By node id. */
    nodeEffectiveSampleSize?: Record<string, number>;
    /** Nodes whose figures rest on too few draws, and why. */
    lowEffectiveSample?: string[];
    lowEffectiveSampleWhy?: string;
    routeNote?: string;
    parameters?: { id: string; mean: number; sd: number; median: number; q025: number; q975: number }[];
  };
  /** Of a regression, on both scales. */
  coefficients?: { id: string; raw: CoefficientFigures; standardised: CoefficientFigures }[];
  standardisation?: { covariates: string[]; mean: number[]; sd: number[] };
}

export interface CoefficientFigures {
  mean: number;
  sd: number;
  median: number;
  lo: number;
  hi: number;
}

export interface RoutingNode {
  kind: string;
  by?: string;
  /** The name under which the node ran in a joined calculation. */
  as?: string;
  unlawed?: boolean;
  upstream?: string;
  missingLaw?: string;
  unlawedRoot?: string;
  unlawedRootNetwork?: string;
  /** Node ids: inputs that were estimated from particles, and the observed nodes through which they count. */
  estimatedInputs?: string[];
  estimatedThroughEvidence?: string[];
  vetoed?: { kind: string };
  bound?: { mean?: number; sd?: number; percentile?: number };
  countTrue?: CountTrue;
  summed?: SummedEvents;
  recordSaid?: string;
  /** What to say of a node that another engine calculated. */
  label?: string;
}

/** How the units in a given state were counted. */
export interface CountTrue {
  units: number;
  unit: string;
  state: string;
  method?: string;
  /** Drawn again for every unit. */
  private?: string[];
  /** Drawn once. */
  shared?: string[];
}

/** How the events were drawn that a node adds up. */
export interface SummedEvents {
  severity: string;
  /** Drawn again for every event, beside the severity. */
  private?: string[];
  /** Drawn once. */
  shared?: string[];
}

export interface ExactRouteOffer {
  route: string;
  nodes: string[];
  covers?: string[];
  seconds?: number;
  exactSeconds?: number;
  text?: string;
  why?: string;
  taken?: boolean;
  takenUnderPrecision?: boolean;
  takenAtMaximum?: number;
  particles?: number;
  samplingParticles?: number;
  climbSeconds?: number;
  unresolved?: boolean;
}

/** What making everything exact would cost in one case. */
export interface ModelOfferTotal {
  /** Against the run as it was; negative when exact is quicker. */
  seconds?: number;
  exactSeconds?: number;
  priced?: boolean;
  text?: string;
  /** What sampling alone would need for the same precision. */
  samplingParticles?: number;
  samplingSeconds?: number;
}

/** Why a climb to a precision ended. */
export interface RunStopReason {
  kind: string;
  /** The relative precision that the widest figure reached. */
  figure?: number;
  /** The state asked for that no particle reached: it has no precision yet. */
  unreached?: string;
  target?: number;
  particles?: number;
  attempts?: number;
  text?: string;
  network?: string;
  nodeNetwork?: string;
  node?: string;
  case?: string;
  decided?: { kind: string; network: string; case: string }[];
  decidedBy?: string;
}

/** The answer of a run to one figure's tolerance. */
export interface SharpenedFigure extends Partial<SharpenRequest> {
  value: number;
  /** Absent while nobody knows how precise the figure is. */
  halfWidth?: number;
  particles: number;
  status: 'exact' | 'ceiling' | 'met';
  toleranceAbs?: number;
  attempts?: { particles: number; halfWidth?: number }[];
}

/** Draws that the engine still holds, by network id. */
export interface RetainedParticles {
  nets: Record<string, { count: number; countUsed?: number }>;
  token?: string;
}

/** How much a parent tells about its child. */
export interface ArcStrength {
  network?: string;
  parent: string;
  child: string;
  /** Mutual information in bits. */
  mi?: number;
  /** 0 to 1. */
  normalisedMi?: number;
  exact?: boolean;
  /** The engine has no joint law of the two. */
  noExactJoint?: boolean;
  /** Why the engine could not read the arc. */
  refused?: string;
  sampledFromExactLaw?: boolean;
  /** What the engine would do instead. */
  offer?: string;
  /** The figure comes from samples, as there was no joint law. */
  noJointSampled?: boolean;
  message?: string;
  strength?: number;
}

/** Built by the engine; every member but `summary` may be missing. */
export interface PrecisionReport {
  reached?: PrecisionReached[];
  rows?: PrecisionBandRow[];
  offers?: PrecisionOffer[];
  taken?: TakenRoute[];
  summary: {
    cases?: PrecisionCaseSummary[];
    bestOfferKey?: string;
    total?: { ms?: number; plainSum?: boolean; words?: string };
  };
  footing?: string;
}

interface PrecisionReached {
  case?: string;
  /** Relative precision that 9 in 10 figures reached; 0 = every figure is exact. */
  precision?: number;
  halfWidth?: number;
  relSe?: number;
  worstNodeHalfWidth?: number;
  sampledNodes?: number;
  ifAllTaken?: { precision: number };
  memory?: { maxFeasibleParticles?: number };
}

export interface PrecisionBandRow {
  case?: string;
  /** Whole per cent. */
  band: number;
  reached?: boolean;
  particles?: number;
  ms?: number;
  exactMs?: number;
  climbMs?: number;
  samplingAloneMs?: number;
  /** The relative half-width that any number of particles leaves, where it is wider than the band. */
  lasting?: number;
  routeKeys?: string[];
}

export interface PrecisionOffer {
  case?: string;
  key: string;
  precision?: { kind: 'exact' | 'relSe'; value?: number; words?: string };
  network?: string;
  nodes?: string[];
  route?: string;
  priceMs?: number | null;
  samplingEquivalent?: { particles?: number; ms?: number };
}

export interface TakenRoute {
  case?: string;
  key: string;
  exact?: boolean;
  words?: string;
  network?: string;
  nodes?: string[];
  route?: string;
  priceMs?: number;
  tMatchMs?: number;
}

interface PrecisionCaseSummary {
  case?: string;
  precision?: number;
  halfWidth?: number;
  relSe?: number;
  bestOfferKey?: string;
  ifAllTaken?: { precision: number };
}

/** What one engine answer took. */
export interface RunResources {
  wallMs?: number;
  cpuMs?: number;
  peakHeapBytes?: number;
  threads?: number;
  machine?: EngineMachine;
}

export interface EngineMachine {
  processor?: string;
  clockMHz?: number;
  logicalProcessors?: number;
  memoryBytes?: number;
  heapMaxBytes?: number;
  os?: string;
  java?: string;
}

/** One entry of the model's run history. */
export interface RunRecord {
  /** ISO time in UTC. */
  at: string;
  source: string;
  engine?: 'dd' | 'particle' | 'mixed';
  scope?: 'all' | 'some';
  networks?: number;
  cases?: number;
  ms?: number;
  particles?: number;
  calls?: number;
  engineMs?: number;
  cpuMs?: number;
  peakHeapBytes?: number;
  threads?: number;
  machine?: EngineMachine;
  action?: string;
  precision?: { target: number; max: number; reached: number; met: boolean };
}

/** A dynamic network's stored answer. */
export interface DbnResultEntry {
  result: DbnResult;
  /** The step plan and settings it was calculated for. */
  key: string;
  /** All that it was calculated from; older files have none. */
  basis?: string;
  /** Milliseconds since the epoch. */
  at: number;
  version?: string | number;
}

export interface DbnResult extends DbnClassification {
  steps?: number;
  /** How many of the steps had a row in the time table; the others are forecasts. */
  dataSteps?: number;
  warnings?: string[];
  nodes?: Record<string, DbnNodeSeries>;
  parameters?: Record<string, DbnParameter>;
  forecasts?: Record<string, DbnForecast>;
  /** Natural logarithm. */
  logEvidence?: number;
  /** What it may be off by because of sampled inputs. */
  logEvidenceSe?: number;
  nis?: DbnSurprise;
  /** What the draws are worth. */
  ess?: number;
  filters?: number | string;
  diagnostics?: DbnDiagnostics;
  paths?: DbnPaths;
  /** The nodes that other networks read: at the end of the run, and at single steps. */
  endLaws?: DbnStepLaw;
  stepLaws?: DbnStepLaw[];
  /** How these go together, where all laws of the run are normal and exact. */
  jointLaw?: RunJointLaw;
  /** Nodes that are read together with others, though the run gave no draws of them. */
  withoutDraws?: string[];
  downstream?: DownstreamAnswer;
  /** The networks that were calculated together as one step; the holder has their joint law. */
  group?: { key: string; chains: string[]; holder: string };
  /** Of networks calculated together with their common sources. */
  schemes?: DbnSchemes;
  oneWay?: boolean;
  lineage?: unknown;
  sums?: unknown;
  /** Of a network that was calculated written out: how many of its nodes are exact, and how it was calculated. */
  writtenOut?: {
    exact: number;
    total: number;
    /** Adopted from a view that the user had unrolled: its case, and what its results were. */
    from?: string;
    sig?: string;
  };
  writtenOutRouting?: WrittenOutRouting;
  /** The network written out, to be calculated; not kept. */
  subgraph?: WrittenOutNetwork;
  observations?: WrittenOutFinding[];
}

export interface RunJointLaw extends NormalJointLaw {
  /** Steps count from 1. */
  values: { node: string; step: number }[];
}

/** Per step one entry, null where the step has none; discrete nodes have `states` and `probabilities`. */
export interface DbnNodeSeries {
  states?: string[];
  probabilities?: (number[] | null)[];
  probabilitiesSe?: (number | null)[][];
  filtered?: number[][];
  mostProbable?: (string | null)[];
  fixed?: boolean;
  mean?: (number | null)[];
  sd?: (number | null)[];
  /** The 5th, 25th, 50th, 75th and 95th percentile. */
  bands?: (number[] | null)[];
  density?: ([number[], number[]] | null)[];
  cumulative?: (CumulativeShares | null)[];
  values?: (ResultValue[] | null)[];
  results?: (NodeResult | null)[];
  meanSe?: number[];
  mcSe?: number[];
  distinct?: number[];
  observed?: (number | string | null)[];
  exact?: boolean | boolean[];
  /** Its laws are normal, though not exact: they rest on what was drawn elsewhere. */
  normal?: boolean;
  sampled?: boolean;
  filteredMean?: (number | null)[];
  filteredSd?: (number | null)[];
  filteredBands?: (number[] | null)[];
  filteredDensity?: ([number[], number[]] | null)[];
  filteredCumulative?: (CumulativeShares | null)[];
  /** What the readings are compared with: the fit given all data, and the forecast from the step before. */
  smoothedSignal?: DbnSignal;
  oneStepAhead?: DbnSignal;
  observationResidual?: DbnResidual;
  stateDisturbance?: DbnResidual;
  /** Older engines list forecast nodes among the others. */
  forecastOf?: string;
  forecastStep?: number;
  /** Of a time series: its path is not given, or over the forecast steps it is that of the value. */
  unavailable?: string | boolean;
  forecastIsValueForecast?: boolean;
}

/** Where the values of a law lie: the share of its probability up to each place. */
export interface CumulativeShares {
  /** Ascending. One that stands twice is a single value, which has the share between. */
  places: number[];
  shares: number[];
  mode?: number;
  /** Only whole numbers lie between the places. */
  whole?: boolean;
}

export interface DbnSignal {
  bands?: (number[] | null)[];
  exact?: boolean;
}

export interface DbnParameter {
  mean?: number;
  sd?: number;
  bands?: number[];
  density?: [number[], number[]];
  cumulative?: CumulativeShares;
  exact?: boolean;
  particleSamplingError?: number;
  prior?: unknown;
  /** The formula of a parameter that follows from others, and the share of draws in which it has a value. */
  derived?: string;
  definedShare?: number;
  result?: NodeResult;
}

export interface DbnForecast {
  forecastOf: string;
  forecastStep: number;
  mean?: number;
  sd?: number;
  bands?: number[];
  density?: [number[], number[]];
  cumulative?: CumulativeShares;
  exact?: boolean;
  normal?: boolean;
  particleSamplingError?: number;
  sampled?: boolean;
  unavailable?: string | boolean;
  result?: NodeResult;
}
