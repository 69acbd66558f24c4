import type { ComparisonFact } from './comparisonFacts';

/** What a comparison of networks is set to. */
export interface ModelComparisonSettings {
  /** "facts": networks that explain the same observations; else networks that learn from the same data. */
  mode?: 'learning' | 'facts';
  /** The case. */
  dataSetId?: string;
  networkIds?: string[];
  /** The networks have prior probabilities of their own. */
  priorsOn?: boolean;
  priors?: { network: string; value: number | string }[];
  /** The observations that the networks explain, as they were when the comparison was last set or run. */
  facts?: ComparisonFact[];
  /** Network id → the node whose answer is averaged over the networks. */
  average?: Record<string, string>;
  /** Each network is also scored with its own conclusion taken for true. */
  condition?: boolean;
  /** Network id → that conclusion; the state is "" while only the node is chosen. */
  assertions?: Record<string, { node: string; state: string }>;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    modelComparison: ModelComparisonSettings;
  }
}
