import type { Case, EngineName, Model } from '../document/documentTypes';
import type {
  DbnResult,
  ModelOfferTotal,
  NetworkDiagnostics,
  NodeResult,
  PrecisionReport,
  RetainedParticles,
  RunResources,
  RunStopReason,
  SharpenedFigure,
} from '../document/resultTypes';

/** The JSON answer of every route. */
export interface EngineReply {
  status?: 'success' | 'failure' | 'error' | 'rejected' | 'ok' | string;
  /** Whole sentences for the user. */
  messages?: string[];
  reason?: string;
  code?: number;
  results?: unknown;
  modelToken?: string;
  run?: RunResources;
  [key: string]: unknown;
}

/** The body of `calculate/stream`. */
export interface CalcRequest {
  model?: Model;
  /** In place of `model`: the document that the engine still holds. */
  modelToken?: string;
  dataSets: Case[];
  /** Absent = every network. */
  networkIds?: string[];
  /** "WITH_ANCESTORS", "CALCULATE_LOGPE". */
  flags?: string[];
  calcId?: string;
  /** Particles are the default engine of this run. */
  particle?: boolean;
  /** Only the evidence is wanted. */
  logPeOnly?: boolean;
  takeOffered?: boolean;
  takeOffers?: string[];
  particlePrior?: ParticlePrior[];
  dbnPrecision?: { target: number; maxParticles: number; start: number };
}

/** Draws that stand in for a dynamic network's nodes. */
export interface ParticlePrior {
  network: string;
  nodes: string[];
  /** One list per draw, in the order of `nodes`. */
  values: (number | string)[][];
  law?: unknown;
}

export interface CalcProgress {
  type: 'progress';
  current?: number;
  total?: number;
  message?: string;
}

export interface CalcAnswer {
  type: 'result';
  status?: 'success';
  dataSets: CaseAnswer[];
  engine: EngineName;
  ess?: number;
  modelToken?: string;
  run?: RunResources;
  warnings?: string[];
}

export interface CalcFailure {
  type: 'error';
  status?: 'failure';
  reason?: string;
  message?: string;
  messages?: string[];
  observation?: RefusedObservation;
}

export interface RefusedObservation {
  dataSet?: string;
  network?: string;
  node?: string;
  [key: string]: unknown;
}

export type CalcStreamEvent = CalcProgress | CalcAnswer | CalcFailure;

/** One case as the engine answers it. */
export interface CaseAnswer {
  id: string;
  results: NodeResult[];
  diagnostics?: Record<string, NetworkDiagnostics>;
  runStopReason?: RunStopReason;
  sharpen?: SharpenedFigure;
  modelCouldBuyTotal?: ModelOfferTotal;
  precisionTable?: Record<string, unknown>;
  retained?: Record<string, { count: number; countUsed?: number }>;
  dbnResults?: Record<string, DbnResult>;
}

/** One case as the page keeps it. */
export interface CaseCalcResult {
  id: string;
  results: NodeResult[];
  engine: EngineName;
  ess?: number;
  diagnostics?: Record<string, NetworkDiagnostics>;
  runStopReason?: RunStopReason;
  sharpen?: SharpenedFigure;
  modelCouldBuyTotal?: ModelOfferTotal;
  precisionTable?: Record<string, unknown>;
  /** Asked for after the calculation. */
  precisionReport?: PrecisionReport;
  retained?: RetainedParticles;
  dbnResults?: Record<string, DbnResult>;
}
