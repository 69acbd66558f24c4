import type { Node, Observation } from '../document/documentTypes';
import type { BetaBinomialSpec, ConstructSubgraph, LearningSpec } from '../document/learningTypes';

// What the engine is asked about networks that are learned from data, and what it answers.

export interface ConstructRequest {
  construct?: string;
  spec?: LearningSpec;
}

export interface DescribeRequest extends ConstructRequest {
  /** Every alternative, or those of some types or ids. */
  alternativeSpecs?: boolean | string[];
}

export interface ExportRequest extends ConstructRequest {
  options?: ExportOptions;
}

/** How a regression is written as ordinary nodes. */
export interface ExportOptions {
  /** Covariates with laws from the data, or as values to set. */
  covariates?: 'data' | 'inputs';
  /** Continuous covariates go together as in the data. */
  dependence?: boolean;
  /** Covariates that take a few values only. */
  categorical?: string[];
}

/** What was learned as ordinary nodes with the estimates written in, which learn no more. */
export interface FittedForm extends ConstructSubgraph {
  fit: {
    /** Of a regression: "maximum likelihood", or the posterior mode and why. */
    estimate?: string;
    reason?: string;
    family?: string;
    n: number;
    method: string;
    failures: string[];
    /** Of regimes: the most likely ones together, row by row from 1, as a JSON list. */
    notes?: { regimePath?: string };
  };
  inputFamilies?: {
    node: string;
    chosen: string;
    families: { family: string; aic: number; expression: string }[];
  }[];
  /** Why inputs that go together stand apart. */
  droppedDependence?: string;
}

/** Maximum likelihood, to be read beside what a network has learned. */
export interface ClassicalFitRecord {
  method: string;
  /** Why there is no maximum, where there is none. */
  failures: string[];
  terms: ClassicalTerm[];
  fitStats?: Record<string, number | string>;
}

export interface ClassicalTerm {
  id: string;
  /** The network's node. */
  node?: string;
  estimate: number;
  se?: number;
  ci95?: [number, number];
  ciMethod?: string;
  wilson95?: [number, number];
  conditionalSd?: number;
  scale?: 'raw' | 'standardised';
  standardised?: { estimate: number; se?: number; ci95?: [number, number]; conditionalSd?: number };
}

/** What a spec means, what is odd about it, and what it could be instead. */
export interface ConstructDescription {
  /** Empty: nothing is odd. */
  diagnostics: ConstructFinding[];
  priors?: PriorDescription;
  /** Ordinary nodes can take over what was learned. */
  fittedForm: boolean;
  /** Equal exactly for specs that learn from the same data. */
  dataSignature: string;
  alternatives?: Alternative[];
  /** Of a regression: by covariate. */
  standardisation?: { mean: number[]; sd: number[] };
  link?: string;
  /** Of a regression whose outcome has labels; the others count against the first. */
  categories?: string[];
}

export interface ConstructFinding {
  level: 'warning' | 'error';
  text: string;
}

/** The model in formulas, one line each, and the priors that a user may change. */
export interface PriorDescription {
  model: string[];
  slots: PriorSlot[];
}

export interface PriorSlot {
  /** The member of the spec that overrides it. */
  key: string;
  node: string;
  label: string;
  default: string;
  /** The law in use. */
  value: string;
  /** "conjugate": its conjugate law is set by fields of the form. */
  form: 'conjugate' | 'free';
  /** The conjugate law's name. */
  conjugate?: string;
  /** Learned in closed form. */
  exact: boolean;
}

/** What a network could have been learned as. */
export interface Alternative {
  id: string;
  /** "asked": is only compared with when it is asked for by its id. */
  type: 'pooling' | 'family' | 'factor' | 'regressor' | 'asked' | 'link' | 'model';
  label: string;
  description: string;
  spec: LearningSpec;
  /** The network's own form. */
  current?: true;
}

/** A regression's data pair by pair, and the rows that a classical fit finds odd. */
export interface PairwiseDataReport {
  variables: PairVariable[];
  cells: PairCell[];
  /** Regressors that say nearly the same. */
  collinear: { a: number; b: number; pearson?: number }[];
  fit?: ClassicalRows;
  notes: string[];
}

export interface PairVariable {
  name: string;
  role: 'outcome' | 'factor' | 'regressor';
  kind: 'numeric' | 'categorical';
  /** Labels of a categorical one. */
  states?: string[];
  ordered?: boolean;
  /** One for each row; positions in `states`; null where missing. */
  values: (number | null)[];
}

/** How two variables, named by their positions, go together. */
export interface PairCell {
  a: number;
  b: number;
  /** Where a variable has categories without order: the correlation ratio, or Cramér's V of two such. */
  pearson?: number;
  spearman?: number;
  /** In bits. */
  mi?: number;
  normalisedMi?: number;
  eta?: number;
}

export interface ClassicalRows {
  method: string;
  residualKind: 'standardised' | 'deviance';
  thresholds: { residual: number; cooks: number };
  rows: ClassicalRow[];
}

/** How a row stands to a classical fit: how far off it lies, and how much it moves the fit. */
export interface ClassicalRow {
  /** From 0. */
  row: number;
  fitted: number;
  residual: number;
  leverage: number;
  cooks: number;
  outlier: boolean;
  influential: boolean;
}

/** A network to weigh against others on the same data. */
export interface ComparisonCandidate extends ConstructRequest {
  id: string;
  label: string;
  /** What a calculation found, where there was one. */
  logEvidence?: number | null;
  logEvidenceSe?: number | null;
  evidenceExact?: boolean;
  particles?: number;
  prior?: number;
}

/** Which of several networks the data favour. With `error` there is no evidence yet, and most of it is missing. */
export interface EvidenceComparison {
  error?: string;
  /** Labels of the networks without evidence. */
  missing?: string[];
  candidates?: WeighedNetwork[];
  /** Its id. */
  best?: string;
  summary?: string[];
  warnings?: string[];
  cautions?: string[];
  /** Ids of those whose evidence has a closed form. */
  exactCandidates: string[];
  userPriors?: boolean;
}

export interface WeighedNetwork {
  id: string;
  label: string;
  /** Natural logarithm. */
  logEvidence: number;
  logEvidenceSe?: number;
  exact: boolean;
  prior: number;
  posterior: number;
  best: boolean;
  logBfBestOverThis: number;
  bfBestOverThis: number;
  logBfSe: number;
  /** Not of the best one. */
  strengthAgainst?: string;
  /** The sampling error is too large to tell it from the best one. */
  unresolved?: boolean;
}

export interface DataRequest {
  text?: string;
  groups?: { group?: string; values?: number[] }[];
  reduce?: 'raw' | 'normal';
}

/** Pasted or imported data as a table, or groups of values as their means and spreads. */
export interface ImportedData {
  headers?: string[];
  rows?: (number | string | null)[][];
  normal?: ReducedGroup[];
}

export interface ReducedGroup {
  group: string;
  estimate: number | null;
  sd: number | null;
}

export interface ReadRequest extends ConstructRequest {
  network?: { id?: string; nodes?: Node[] };
  members?: string[];
  observations?: Observation[];
}

/** Counts and prior as the nodes of a network have them now. */
export interface NetworkReadBack {
  rows: BetaBinomialSpec['rows'];
  prior: Partial<BetaBinomialSpec>;
}

/** A main finding in short; names and figures stand between double asterisks. */
export interface SummaryLine {
  level: 'finding' | 'warning' | 'classical';
  text: string;
}

/** Whether a network that was fitted to data could have made them. */
export interface FitCheckReport {
  /** Data sets that were drawn from the network. */
  replicates: number;
  verdict: { fits: boolean; text: string };
  checks: FitCheck[];
  qq?: { scale: 'data' | 'scores'; panels: QuantilePanel[] };
  calibration?: Calibration;
  survival?: { groups: SurvivalPlot[] };
  dependence?: FitDependence[];
  values?: TailValue[];
  membership?: ClassMembership;
  predictive?: 'closedForm' | 'givenParticles';
  notes: string[];
}

/** A figure of the data beside the same figure of data sets that the network would make. */
export interface FitCheck {
  statistic: string;
  observed: number;
  lo: number;
  median: number;
  hi: number;
  p: number;
  exact?: boolean;
}

export interface QuantilePanel {
  label: string;
  points: { observed: number; expected: number; lo: number; hi: number; outside: boolean }[];
  /** Points outside of the band. */
  outside: number;
}

/** Whether classes come as often as the network says. */
export interface Calibration {
  rows: number;
  /** Parts of the rows for each class, by their predicted share. */
  bins: number;
  classes: { class: string; bins: CalibrationBin[] }[];
}

export interface CalibrationBin {
  rows: number;
  predictedLo: number;
  predictedHi: number;
  predicted: number;
  observed: number;
}

export interface SurvivalPlot {
  /** Absent where all units follow one law. */
  group?: string;
  units: number;
  failures: number;
  /** Units still working. */
  censored: number;
  points: SurvivalPoint[];
}

/** Shares of units that still work, in the data and in fleets that the network would make. */
export interface SurvivalPoint {
  time: number;
  observed: number;
  observedLo: number;
  observedHi: number;
  fitted: number;
  fittedLo: number;
  fittedHi: number;
}

/** How the outcome goes along with a regressor, in the data and in the network's own. */
export interface FitDependence {
  regressor: string;
  leftOut: boolean;
  pearson: DependenceBand;
  spearman: DependenceBand;
  /** In bits. */
  mi: DependenceBand;
  /** What the regressor still tells about how the network misses each row. */
  unexplained: { mi: number; hi: number; outside: boolean; pAdjusted: number };
}

export interface DependenceBand {
  data: number;
  lo: number;
  median: number;
  hi: number;
  outside: boolean;
}

/** How far in the tail of its own law a value lies. */
export interface TailValue {
  row: number;
  group: string;
  node: string;
  value: number | string;
  tail: number;
  outlier: boolean;
}

/** How likely each row belongs to each class of a mixture. */
export interface ClassMembership {
  labels: string[];
  rows: number[][];
  exact: boolean;
  particles: number;
}
