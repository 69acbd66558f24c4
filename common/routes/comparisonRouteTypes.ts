import type { Case } from '../document/documentTypes';

// Networks that were built apart, compared by the facts that each of them words in its own way.

export interface FactMap {
  networks: ComparedNetwork[];
  facts: Fact[];
  /** Asks what each fact adds to those before it. */
  chain?: boolean;
  averageLabel?: string;
}

export interface ComparedNetwork {
  id: string;
  label: string;
  prior?: number;
  /** The conclusion that the network puts forward. */
  assertion?: { node: string; state: string };
}

export interface Fact {
  id: string;
  label: string;
  kind: 'value' | 'state' | 'range';
  value?: number;
  /** How many states there are to choose from. */
  states?: number;
  min?: number;
  max?: number;
  /** By network. `scale`: how much greater the fact's number is than the network's. */
  in: Record<string, { node: string; state?: string; scale?: number }>;
  /** By network that doesn't hold it: how likely it is there, or in which range it could lie anywhere. */
  ignored?: Record<string, number | { lo: number; hi: number }>;
  /** Of other modellers; passed on as it is. */
  reference?: unknown;
}

/** The cases to calculate, whose evidence tells how well each network explains the facts. */
export interface FactPlan {
  error?: string;
  dataSets?: PlannedCase[];
}

export interface PlannedCase extends Pick<Case, 'id' | 'observations'> {
  network: string;
}

/** What those calculations found. */
export interface FactEvidence {
  map: FactMap;
  /** By case of the plan. */
  evidence: Record<string, CaseEvidence>;
  /** What each network says of the node that is averaged. */
  queries?: Record<string, StateShares>;
}

/** The probability of a case's findings. */
export interface CaseEvidence {
  log?: number | null;
  se?: number | null;
  exact?: boolean;
  impossible?: boolean;
}

export interface StateShares {
  labels: string[];
  probabilities: number[];
}

/** Which network explains the facts best. With `error` the rest is missing. */
export interface FactComparison {
  error?: string;
  candidates?: FactCandidate[];
  /** Its id. */
  best?: string;
  average?: AveragedAnswer;
  summary?: string[];
  warnings?: string[];
  cautions?: string[];
  userPriors?: boolean;
  /** What guessing would reach. */
  logGuess?: number;
}

export interface FactCandidate {
  id: string;
  logPlausibility: number;
  se?: number;
  exact: boolean;
  impossible: boolean;
  prior: number;
  posterior: number;
  best: boolean;
  logBfBestOverThis: number;
  bfBestOverThis: number;
  /** Not of the best one. */
  strengthAgainst?: string;
  /** What each fact adds to those before it. */
  chain: FactStep[];
  /** With its conclusion taken for true. */
  granted?: GrantedConclusion;
}

export interface FactStep {
  fact: string;
  label: string;
  log: number;
  /** The network doesn't hold it. */
  ignored: boolean;
  impossible: boolean;
}

interface GrantedConclusion {
  node: string;
  state: string;
  priorConclusion: number;
  posteriorConclusion: number;
  logPlausibility: number;
  se: number;
  impossible: boolean;
}

/** The networks' answers about a node, each counting as much as its network is probable. */
export interface AveragedAnswer {
  error?: string;
  labels?: string[];
  probabilities?: number[];
  byNetwork?: { id: string; weight: number; probabilities: number[]; contributions: number[] }[];
}
