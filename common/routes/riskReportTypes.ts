import type { ExactForm } from '../document/resultTypes';
import type { AnalysisEngine, LeftOutNode } from './analysisRouteTypes';

/** What the upper tails of some nodes hold in one case. */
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
  /** So many particles of equal weight lie beyond the value at risk; absent where the law is known. */
  beyond?: FiguresByLevel;
  percentiles?: [percent: number, value: number][];
  /** Values, and the probabilities of greater ones. */
  exceedance?: [value: number, share: number][];
  /** Without sampling error. */
  exact?: boolean;
  exactForm?: ExactForm;
}
