import type { AnalysisEngine, LeftOutNode } from '../../../common/routes/analysisRouteTypes';
import type { RiskAnswer, RiskNodeFigures } from '../../../common/routes/riskReportTypes';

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
