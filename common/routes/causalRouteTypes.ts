import type { GeneratedNodes, Network, NetworkLink } from '../document/documentTypes';
import type { Contrast, NodeResult, SummaryStatistics } from '../document/resultTypes';
import type { CaseConfig, CausalReference } from './analysisRouteTypes';

// What is asked of the engine about causes, and what it answers.

/** A node with what it is forced to, or was seen to be. */
export interface NodeSetting extends CausalReference {
  state?: string;
  value?: number;
}

/** What all questions about causes say. */
export interface CausalConfig extends CaseConfig {
  /** Of the outcome, and of references that name none. */
  network?: string;
  outcome?: CausalReference & {
    /** The state of the outcome that is asked about. */
    event?: string;
  };
  /** What is known of the real world. */
  factual?: { observations?: NodeSetting[] };
}

/** Asks what lies below a node, or whether the effect of some nodes on another can be told from observations. */
export interface IdentifyConfig {
  descendantsOf?: CausalReference;
  treatments?: CausalReference[];
  outcome?: CausalReference;
}

export interface IdentifyAnswer {
  identify?: Identification;
  descendants?: CausalReference[];
}

export interface Identification {
  identifiable: boolean;
  /** Nodes to hold fixed so that only the effect is left; as few as will do. */
  adjustmentSet: CausalReference[];
  reason?: string;
  /** The treatments do nothing to the outcome: the effect is 0. */
  noPath?: true;
}

interface CausalWorld {
  interventions?: NodeSetting[];
}

/** Asks what interventions change in an outcome. */
export interface EffectsConfig extends CausalConfig {
  /** Two worlds to compare … */
  worldA?: CausalWorld;
  worldB?: CausalWorld;
  /** … or any number of them, told one by one. */
  policies?: CausalWorld[];
  /** By this, older engines tell the two questions apart. */
  outcomeLaws?: true;
}

export interface EffectsReport {
  contrasts?: Contrast[];
  outcomeLaws?: { policyIndex: number; result: LawRecord }[];
  /** Some world is known from draws, so the figures carry their error. */
  drawn?: true;
  /** Observed nodes that are set in some world. */
  overridden: CausalReference[];
}

/** What becomes of a node in one world. */
export interface LawRecord extends Pick<NodeResult, 'resultValues' | 'numbers'> {
  summaryStatistics?: SummaryStatistics;
  samples?: { samples: number[] };
}

/** Asks for the policy under which an outcome is best. */
export interface PolicyConfig extends CausalConfig {
  policy?: PolicyLever[];
  /** What is forced under every policy. */
  interventions?: NodeSetting[];
  objective?: PolicyObjective;
  budget?: { evaluations?: number };
}

/** A node that policies may set, with the levels to try. */
export interface PolicyLever extends CausalReference {
  states?: string[];
  /** Or so many even steps from one number to another, both included. */
  domain?: [number, number];
  steps?: number;
}

export interface PolicyObjective {
  kind?: 'max' | 'min';
  statistic?: 'mean' | 'quantile' | 'exceedance' | 'utility';
  /** The quantile, from 0 to 1. */
  q?: number;
  /** The number to exceed. */
  t?: number;
  utilityNode?: CausalReference;
}

export interface PolicyReport {
  /** All that was tried. */
  design: PolicyRun[];
  recommended: PolicyRun & { provenOptimum: boolean };
  provenOptimum: boolean;
  /** Why the best one is not proven. */
  status?: string;
  objective: { label: string };
  route: string;
  evaluations: number;
  /** Policies that there are. */
  gridSize: number;
  /** How the figure goes along with the only variable. */
  doseResponse?: 'flat' | 'monotone_increasing' | 'monotone_decreasing' | 'non_monotone';
  crossTab?: PolicyCrossTab;
  /** Observed nodes that policies set. */
  overridden: CausalReference[];
}

export interface PolicyRun {
  policy: NodeSetting[];
  figure: number;
}

/** The figure at all levels of two variables. */
export interface PolicyCrossTab {
  rowNode: string;
  colNode: string;
  rowLevels: (string | number | undefined)[];
  colLevels: (string | number | undefined)[];
  cells: number[][];
  rowMeans: number[];
  colMeans: number[];
  grand: number;
  bestRow: number;
  bestCol: number;
}

/** Asks what would have happened, given what did. */
export interface CounterfactualConfig extends CausalConfig {
  /** What is forced in the other world … */
  interventions?: NodeSetting[];
  /** … or one cause at two settings, to ask how necessary and sufficient it is. */
  treatment?: CausalReference & { treated?: string | number; control?: string | number };
}

/** What changes from one world to another, draw by draw. */
export interface IndividualEffect {
  mean: number;
  sd: number;
  /** By per cent. */
  quantiles: Record<string, number>;
}

export interface CausalSampling {
  particleCount: number;
  /** 0: every case that can be was looked at. */
  replicates: number;
  seed: number;
  exact?: boolean;
}

export interface CounterfactualReport {
  factualOutcome: LawRecord;
  counterfactualOutcome: LawRecord;
  sampling: CausalSampling;
  ite: IndividualEffect;
}

/** Only the effect on the individual is told of an outcome without states. */
export interface NecessityReport {
  /** How likely the event would not have happened without its cause, where both did. */
  pn?: { value: number };
  /** How likely the cause would have brought the event about, where neither was. */
  ps?: { value: number };
  /** How likely the event happens with the cause and not without. */
  pns?: { value: number };
  /** What could be said of `pns` without knowing the model. */
  tianPearlBounds?: { lower: number; upper: number };
  interventionalOutcomes?: { pTreatedEvent: number; pControlEvent: number };
  sampling: CausalSampling;
  ite: IndividualEffect;
}

/** Asks for the question as a network of its own. */
export interface GenerateConfig
  extends Pick<CounterfactualConfig, keyof CausalConfig | 'interventions'>,
    Pick<EffectsConfig, 'policies'> {
  kind?: 'effects' | 'counterfactual';
  /** The policy that the others are held against. */
  referenceIndex?: number;
}

export interface GeneratedCausal {
  counterfactual?: GeneratedNetwork;
  effects?: GeneratedNetwork;
}

/** A question about causes as a network of its own: its worlds side by side, with one background. */
export interface GeneratedNetwork {
  network: Network;
  observations: NodeSetting[];
  interventions: NodeSetting[];
  /** From the model's networks into the generated one. */
  fixedInputLinks: NetworkLink[];
  read: GeneratedNodes;
  overridden?: CausalReference[];
  /** The question spans several networks. `network` tells what is forced in all of them. */
  split?: SplitNetworks;
}

/** One generated network for each network that a question spans. What is forced has an id that no other of them has. */
export interface SplitNetworks {
  /** Each with the id of the one that it comes from. */
  networks: Network[];
  /** Between them. */
  links: NetworkLink[];
  /** The id of the one that holds the outcome. */
  outcomeNetwork: string;
  observations: NodeSetting[];
  /** From the model's networks. */
  fixedInputLinks: NetworkLink[];
}
