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
import type { AnswerMembers } from './answerMembers';
import type { DbnPrecisionRequest } from './dynamicTypes';

/** The JSON answer of every route. */
export interface EngineReply extends AnswerMembers {
  status?: 'success' | 'failure' | 'error' | 'rejected' | 'ok' | string;
  /** How a request ended whose progress was told. */
  type?: 'result' | 'error' | string;
  /** Whole sentences for the user. */
  messages?: string[];
  /** The same as one text, where a listener wants it. */
  message?: string;
  reason?: string;
  code?: number;
  results?: unknown;
  modelToken?: string;
  run?: RunResources;
  /** A service that does not know the route answers with its name. */
  service?: string;
}

/** The body of `calculate/stream`. */
export interface CalcRequest {
  model?: Model;
  /** In place of `model`: the document that the engine still holds. */
  modelToken?: string;
  /** `bases` of a case say from what it is calculated now; who reads its draws later names them again. */
  dataSets: Case[];
  /** Absent = every network. */
  networkIds?: string[];
  /** Networks whose stored results are read as they are: solved by themselves they would give others. */
  storedOnly?: string[];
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
  /**
   * The model holds its dynamic networks, and they are calculated in this same calculation. By network id what
   * `dbn/calculate` would be asked, for those that read no other network.
   */
  dbnRuns?: Record<string, object>;
  /** How precise the dynamic networks are to be. */
  dbnPrecision?: DbnPrecisionRequest;
}

/** Draws that stand in for a dynamic network's nodes. */
export interface ParticlePrior {
  network: string;
  nodes: string[];
  /** One list per draw, in the order of `nodes`; none where the nodes' own tables say what was sampled. */
  values: (number | string)[][];
  /** So many independent draws would tell as much; absent: as many as differ. */
  independent?: number;
  law?: unknown;
  /** How far off the law may lie: the standard error of its mean. */
  error?: number;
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
  /** By network id, of the dynamic networks that were calculated along. One that is the same in all cases comes once. */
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
}
