import type { Node, Observation, ParentLink } from './documentTypes';
import type { RoutingRecord } from './resultTypes';

/** What the engine says of a step: how it is calculated, and what it recognised in it. */
export interface DbnClassification {
  class?: string;
  route?: string;
  /** A sentence without its full stop. */
  method?: string;
  /** Why no exact route takes the step. */
  reason?: string;
  exact?: string | boolean;
  /** Node ids: the sampled ones, and those that are exact once the sampled ones are known. */
  sampled?: string[];
  exactGiven?: string[];
  recognition?: string;
  calculationMode?: string;
  /** Of networks with common sources: whether it is taken with these as its regimes, or why not. */
  regimeMixture?: boolean | string;
}

/** What a run says of how it was sampled. */
export interface DbnDiagnostics extends Omit<DbnPrecision, 'precision'> {
  /** Older answers hold the word here and its figures beside it. */
  precision?: string | DbnPrecision;
  errorDf?: number;
  trajectories?: number;
  trajectoriesEach?: number;
  distinctTrajectories?: number;
  /** By step: how many independent draws would tell as much. */
  trajectoriesWorth?: number[];
  trajectoriesWhy?: string;
  parameterDraws?: number;
  parameterEss?: number;
  staticsParticles?: number;
  filters?: number | string;
  stopReason?: { kind?: string };
}

/** What a run to a precision reached. */
export interface DbnPrecision {
  precision?: 'met' | 'not reached' | (string & {});
  /** Half the width of the 90% interval against the figure, which 9 in 10 figures keep. */
  relCi?: number;
  target?: number;
  particles?: number;
  /** Joint draws of the common sources, each with particles of its own. */
  outer?: number;
  replicates?: number;
  elapsedMs?: number;
  decidedBy?: string;
  /** The nodes that had to reach the target, the widest first. */
  mustMeet?: { node: string; step?: number; figure?: number }[];
}

/** How networks with common sources were calculated together. */
export interface DbnSchemes {
  draws?: number;
  combined?: number;
  nested?: number;
  filters?: number | string;
}

/** Nodes that other networks read; their draws may lie in copies that the engine wrote out. */
interface HandedNodes<Copy> {
  nodes?: string[];
  /** "copies" when the draws are to be read from the copies. */
  form?: 'particles' | 'paths' | 'copies' | (string & {});
  copies?: Record<string, Copy>;
  /** Nodes that have one value for the whole run. */
  notDynamic?: string[];
  note?: string;
  /** Why there are no draws. */
  unavailable?: string;
}

/** Joint draws of some nodes at one step. */
export interface DbnStepLaw extends HandedNodes<string> {
  /** From 1; absent at the end of the run. */
  step?: number;
  /** A row for each draw. */
  particles?: { nodes: string[]; values: (number | string)[][]; weights: number[] };
}

/** Whole runs. */
export interface DbnPaths extends HandedNodes<string[]> {
  steps?: number;
  draws?: number;
  law?: { components: { mean: number[]; cov: number[][]; block: unknown[] }[] };
  /** Node id → a row for each draw, with its value at every step. */
  values?: Record<string, (number | string)[][]>;
  /** Law and values were too large to keep. */
  lawDropped?: boolean;
  trajectories?: number;
  distinct?: number;
}

/** What a model leaves unexplained at each step. */
export interface DbnResidual {
  standardised: (number | null)[];
  mean?: (number | null)[];
  sd?: (number | null)[];
  exact?: boolean;
}

/** How surprising all readings of a step were together. */
export interface DbnSurprise {
  value: (number | null)[];
  /** How many readings each step had. */
  dof?: (number | null)[];
  /** The range that holds 95% of such figures. */
  lower?: (number | null)[];
  upper?: (number | null)[];
  exact?: boolean;
}

/** A dynamic network written out step by step as an ordinary one. */
export interface WrittenOutNetwork {
  nodes: Node[];
  links: ParentLink[];
}

export interface WrittenOutRouting extends WrittenOutNetwork {
  record: RoutingRecord;
}

export type WrittenOutFinding = Pick<Observation, 'node' | 'entries'>;

/** What a run found of the ordinary networks that read it. */
export interface DownstreamAnswer {
  /** Network id → node id → answer. */
  nodes?: Record<string, Record<string, DownstreamNodeAnswer>>;
}

export type DownstreamNodeAnswer = { value: number | string } | { declined: string } | DownstreamSummary;

export interface DownstreamSummary {
  mean: number;
  sd?: number;
  var?: number;
  /** "exact" when it was not sampled. */
  kind?: string;
}
