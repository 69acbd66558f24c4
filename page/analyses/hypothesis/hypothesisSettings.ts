import type { HypothesisThreshold } from '../../../common/routes/analysisRouteTypes';
import type { HypothesisData } from './hypothesisRead';
import type { PosteriorMarkStyle } from './posteriorMarks';

/** What a hypothesis analysis is set to. */
export interface HypothesisSettings {
  /** The tested network, when it is not that of the scope. */
  networkId?: string;
  /** The case. */
  dataSetId?: string;
  /** The nodes to compare. */
  set?: { nodes: string[] } | null;
  /** The group of parameters to test, where a kind has several. */
  parameterSet?: string;
  credibleLevel?: number;
  thresholds?: HypothesisThreshold[];
  /** Differences below `delta` count as none. */
  equivalence?: { delta: number } | null;
  interceptTest?: boolean;
  plotStyle?: PosteriorMarkStyle;
  showWeights?: boolean;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    hypothesis: HypothesisSettings;
  }
  interface AnalysisData {
    hypothesis: HypothesisData;
  }
}
