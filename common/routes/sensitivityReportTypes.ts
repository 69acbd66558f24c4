import type { AnalysisEngine, LeftOutNode } from './analysisRouteTypes';

/** An input as the lists of a report name it. */
export interface ReportedInput {
  sensitivityNode?: string;
  sensitivityNetwork?: string;
  sensitivityName?: string;
  /** From a closed form, not from draws. */
  exact?: boolean;
  /** "independent", "discreteJoint", "eachState" or another: a linear-Gaussian part of the network. */
  exactSource?: string;
  regressionCoefficient?: number;
  correlation?: number;
}

/** The span of a statistic of the target while the input goes through its states. */
export interface TornadoBar extends ReportedInput {
  valueMin?: number | null;
  valueMax?: number | null;
  diff?: number;
  /** Standard errors of the two ends, where they are drawn. */
  errorMin?: number | null;
  errorMax?: number | null;
  /** The states of the input that give the two ends. */
  labelMin?: string;
  labelMax?: string;
  /** Where these are ranges: the input's means in them. */
  inputMin?: number;
  inputMax?: number;
}

/** One graph for each statistic, or for each state of the target. */
export interface TornadoGraph {
  graphBars: TornadoBar[];
  /** The statistic with no input changed. */
  originalValue?: number | null;
  summaryStatistic?: string;
  targetState?: string;
  graphTitle?: string;
}

export interface CurvePoint {
  x: number | string;
  label?: string;
  /** By `percentileKey`. */
  percentiles?: Record<string, number | null>;
  mean?: number | null;
}

/** How the target moves while one input goes through its values. */
export interface SensitivityCurve extends ReportedInput {
  targetName?: string;
  numericX?: boolean;
  percentiles?: number[];
  points: CurvePoint[];
}

export interface SensitivityTable extends ReportedInput {
  title?: string;
  targetName?: string;
  headerRow: (string | number)[];
  rows: (string | number | null)[][];
}

export interface MutualInformationRow extends ReportedInput {
  /** In bits. */
  mi: number;
}

export interface SensitivityReport {
  engine?: AnalysisEngine;
  tornadoGraphs?: TornadoGraph[];
  sensitivityCurves?: SensitivityCurve[];
  tables?: SensitivityTable[];
  mutualInformation?: MutualInformationRow[];
  /** How many inputs could be ranked. */
  miEligibleCount?: number;
  /** Inputs without an exact law together with the target; "sampled": the engine can draw from it instead. */
  noExactJoint?: (ReportedInput & { message?: string; offer?: string })[];
  label?: string;
  sampled?: boolean;
  reportSummary?: {
    driversNotCovered?: string[];
    driversNotCoveredDetail?: LeftOutNode[];
    networksOutOfScope?: { id: string; name?: string }[];
  };
}
