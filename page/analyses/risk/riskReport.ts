import type { ExactForm } from '../../../common/document/resultTypes';
import type { AnalysisEngine } from '../catalogue/analysisDefinition';
import type { LeftOutNode } from '../pickers/leftOutNodes';

/** The tails of some nodes in one or more cases. */
export interface RiskReport {
  engine: AnalysisEngine | 'mixed';
  /** The levels in per cent that the engine was asked for. */
  alphas: readonly number[];
  cases: RiskCaseResult[];
}

export interface RiskCaseResult {
  caseId: string;
  /** "dd": read from the case's own distributions. */
  engine?: AnalysisEngine;
  nodes: RiskNodeFigures[];
  /** Names of nodes without particles. */
  notCovered?: string[];
  notCoveredDetail?: LeftOutNode[];
  /** Names of nodes without numbers. */
  skippedDiscrete?: string[];
}

/** Figures by level: the key is the level's text, as "99.5". */
export type FiguresByLevel = Record<string, number | null | undefined>;

export interface RiskNodeFigures {
  node: string;
  network?: string;
  name?: string;
  /** Particles behind the figures; 0 for discretisation. */
  n?: number;
  mean?: number | null;
  min?: number;
  max?: number;
  median?: number;
  /** The value at risk. */
  var?: FiguresByLevel;
  /** The mean beyond it. */
  cvar?: FiguresByLevel;
  varSe?: FiguresByLevel;
  cvarSe?: FiguresByLevel;
  percentiles?: [percent: number, value: number][];
  /** Values, and the probabilities of greater ones. */
  exceedance?: [value: number, share: number][];
  /** Without sampling error. */
  exact?: boolean;
  exactForm?: ExactForm;
}

/** The answer of the engine for one case. */
export interface RiskAnswer {
  engine?: AnalysisEngine;
  nodes?: RiskNodeFigures[];
  reportSummary?: {
    networksNotCalculated?: string[];
    nodesNotCovered?: string[];
    nodesNotCoveredDetail?: LeftOutNode[];
    nodesSkippedDiscrete?: string[];
  };
}

export function caseResultOf(caseId: string, { nodes = [], reportSummary = {}, engine }: RiskAnswer) {
  const result: RiskCaseResult = {
    caseId,
    engine,
    nodes,
    notCovered: reportSummary.nodesNotCovered,
    notCoveredDetail: reportSummary.nodesNotCoveredDetail,
    skippedDiscrete: reportSummary.nodesSkippedDiscrete,
  };
  return result;
}

/** The cases of a stored result; an answer of the engine alone is that of `caseId`. */
export function storedRiskCases(data: unknown, caseId: string): RiskCaseResult[] {
  const { cases, ...answer } = (data ?? {}) as Partial<RiskReport> & RiskAnswer;
  const all = cases ?? (answer.nodes ? [caseResultOf(caseId, answer as RiskAnswer)] : []);
  return all.some(({ nodes }) => nodes?.length) ? all : [];
}
