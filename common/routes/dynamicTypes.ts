import type { Network, NetworkLink, NodeType } from '../document/documentTypes';
import type { DbnResult } from '../document/resultTypes';

/**
 * A dynamic network as the engine reads it: one step's nodes, the time table, and what other networks
 * feed in. Its JSON text is the key of a stored answer, so the order of the members counts.
 */
export interface DbnStepPlan {
  nodes: StepNode[];
  table: StepTable;
  /** Forecast steps past the table. */
  horizon: number;
  /** Input node id → its value at each forecast step. */
  futureInputs?: Record<string, (number | string)[]>;
  fromSeries?: Network['fromSeries'];
  forecastNodes?: StepForecast[];
  /** Node id → its law at every step, from another network. */
  inputLaws?: Record<string, StepLaw[]>;
  /** Node id → the law of its first step, from another network. */
  initialLaws?: Record<string, NormalLaw>;
  particlePrior?: StepParticlePrior;
  /**
   * Node id → the standard errors of what another network hands to it: by step, or once for the whole run, one number or
   * one for each state.
   */
  inputErrors?: Record<string, number[][]>;
}

export interface StepTable {
  /** Node ids. */
  columns: string[];
  rows: (number | string | null)[][];
  times?: number[];
}

/** A node that is the value of another one, so many steps past the data. */
export interface StepForecast {
  id: string;
  of: string;
  step: number;
}

export interface StepParticlePrior {
  names: string[];
  /** Per draw the values of all names. */
  draws: number[][];
}

type StepRole = 'input' | 'link' | 'static' | 'dynamic';

/** Parents of earlier steps are written "Previous(x)" or "Previous(x, 2)". */
export interface StepNode {
  id: string;
  role: StepRole;
  /** `inputLaws` holds its law at every step. */
  perStepLink?: true;
  /** Its draws are in `particlePrior`. */
  fromPrior?: true;
  series?: { model: string; data: number[]; parameters: string[]; perDraw: true };
  states?: string[];
  nodeType?: NodeType;
  probabilities?: number[][];
  parents?: string[];
  partitions?: string[];
  expression?: string;
  expressions?: string[];
  /** The first step: an expression or a table over `initialParents`. */
  initial?: string | number[][];
  initialParents?: string[];
  initialExpressions?: string[];
  law?: NormalMixtureLaw;
  /** Why `expression` is not the source's own law. */
  approximation?: string;
}

export interface NormalLaw {
  family: 'Normal';
  /** Mean and variance. */
  params: [mean: number, variance: number];
}

export interface NormalMixtureLaw {
  form: 'mixture';
  weights: number[];
  means: number[][];
  covs: number[][][];
}

export interface LawBins {
  /** Two equal edges hold a point mass. */
  edges: number[];
  probs: number[];
}

export type StepLaw = (
  | { probabilities: number[] }
  | { family: string; params: number[] }
  | { bins: LawBins }
) & {
  /** It does not tell all that the run has to know of the step. */
  approximate?: true;
};

/** A run climbs from `start` particles until the figures are as precise as the target, or to the maximum. */
export interface DbnPrecisionRequest {
  target: number;
  maxParticles: number;
  start: number;
}

/** The answer for one of several cases. */
export interface DbnCaseAnswer {
  id: string;
  results: DbnResult;
  version?: string | number;
}

/** The dynamic network that the engine makes of a run of steps. */
export interface FoldedRun {
  network: Network;
  dataTable: { id: string; name: string; columns: string[]; rows: unknown[][] };
  /** Into the new network. */
  links: NetworkLink[];
  /** The networks that it stands for. */
  replaces: string[];
  steps: number;
  /** What other networks read of them: the node that stands for it, and its step from 1. */
  read?: { sourceNetwork: string; sourceNode: string; node: string; step: number }[];
  /** How the run was read. */
  notes?: string[];
  /** What the calculation of dynamic networks does not take. */
  notReady?: string[];
}
