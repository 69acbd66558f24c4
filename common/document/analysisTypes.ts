export type AnalysisKind =
  | 'sensitivity'
  | 'dependency'
  | 'bivariate'
  | 'risk'
  | 'responseSurface'
  | 'hypothesis'
  | 'modelComparison'
  | 'dataFit'
  | 'timeSeries'
  | 'acrossNetworks'
  | 'counterfactual'
  | 'causal'
  | (string & {});

export const ANALYSIS_KIND_TITLES: Record<string, string> = {
  sensitivity: 'Sensitivity analysis',
  dependency: 'Dependency analysis',
  bivariate: 'Bivariate analysis',
  risk: 'Tail and risk analysis',
  responseSurface: 'Response surface analysis',
  hypothesis: 'Hypothesis tests',
  modelComparison: 'Model comparison',
  dataFit: 'Data and fit plots',
  timeSeries: 'Time series chart',
  acrossNetworks: 'Compare across networks',
  counterfactual: 'Counterfactual analysis',
  causalEffects: 'Causal effects analysis',
  policySearch: 'Policy search',
  report: 'Report',
  learningNetwork: 'Data analysis',
};

/** An analysis stored in the model, with its last result. */
export interface Analysis {
  id: string;
  kind: AnalysisKind;
  title: string;
  scope: AnalysisScope;
  settings: Record<string, unknown>;
  /** "dd", "tpx" or "tpx+": the engine of the result. */
  engine?: string;
  /** ISO time, "" until computed. */
  computedAt?: string;
  provenance?: AnalysisProvenance;
  /** The result. */
  data?: unknown;
  /** A locked analysis keeps its result and never counts as out of date. */
  locked?: boolean;
  /** Its generated networks were removed, or kept as ordinary ones. */
  generatedRemoved?: { at?: string; kept?: boolean };
}

export interface AnalysisScope {
  /** A network id, or "*" for the whole model. */
  networkId: string;
  dataSetId?: string;
  dataSetUid?: string;
  targetNode?: string;
  scopeNetworkIds?: string[];
}

/** What the result was calculated from, by network id. */
export interface AnalysisProvenance {
  fp: Record<string, string>;
  obs: Record<string, string>;
  /** Everything else the result rests on, for analyses that read more than one case or dynamic networks. */
  read?: {
    /** Case uid or id → observation fingerprints by network and the calculation context. */
    cases?: Record<string, { obs: Record<string, string>; context: string }>;
    /** Dynamic network id → text of its record, time table and time roles. */
    dynamic?: Record<string, string>;
  };
}
