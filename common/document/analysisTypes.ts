/**
 * What each kind of analysis keeps in its settings, by the name of the kind in files. Every kind adds its own
 * where it is defined, so that a new one needs no line here:
 *
 *     declare module '../../../common/document/analysisTypes' {
 *       interface AnalysisSettings {
 *         risk: RiskSettings;
 *       }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled where the kinds are defined
export interface AnalysisSettings {}

/** What their results hold, added in the same way. A kind without a line here reads its result as `unknown`. */
// biome-ignore lint/suspicious/noEmptyInterface: filled where the kinds are defined
export interface AnalysisData {}

export type AnalysisKind = keyof AnalysisSettings;

/** An analysis stored in the model, with its last result. */
export interface Analysis {
  id: string;
  /** A file may also hold kinds that this version doesn't know. They are kept as they are. */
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

/** An analysis of one kind, whose settings and result are known. */
export type AnalysisOf<Kind extends AnalysisKind> = Analysis & {
  kind: Kind;
  settings: AnalysisSettings[Kind];
  data?: Kind extends keyof AnalysisData ? AnalysisData[Kind] : unknown;
};

export interface AnalysisScope {
  /** A network id, or "*" for the whole model. */
  networkId: string;
  dataSetId?: string;
  dataSetUid?: string;
  targetNode?: string;
  scopeNetworkIds?: string[];
}

/** Case uid or id, "" when none is read → network id → basis. */
export type AnalysisBases = Readonly<Record<string, Readonly<Record<string, string>>>>;

/** What the result was calculated from, by network id. */
export interface AnalysisProvenance {
  fp: Record<string, string>;
  obs: Record<string, string>;
  /** With which it is compared; older files lack it. */
  read?: {
    bases?: AnalysisBases;
    /** Of earlier models, from which this one differs in nothing that the figures rest on; the newest first. */
    before?: AnalysisBases[];
    /** How the figures were read from it: `READING` then. */
    reading?: number;
  };
}
