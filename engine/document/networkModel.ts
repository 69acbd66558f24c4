import type {
  CalculationMode,
  CrossNetworkMode,
  DdSettings,
  EngineName,
  NetworkKind,
  NetworkLinkType,
  NodeRef,
  NodeType,
  SharpenRequest,
} from '../../common/document/documentTypes';
import type { LearningConstruct } from '../../common/document/learningTypes';
import type { NodeExpression } from './nodeExpression';

// A model as the calculations read it: networks, nodes and states by position, tables flat, expressions parsed.
// Nothing here depends on a case; what a case sets is a `CaseSetting` beside it.

/** `readModel` makes it, once per document. */
export interface EngineModel {
  id: string;
  networks: ModelNetwork[];
  /** Links between networks, without those whose ends don't exist. */
  links: ModelLink[];
  /** Which networks are calculated as one, sources before the groups that read them. */
  groups: ModelGroup[];
  settings: ModelSettings;
  dataTables: ReadonlyMap<string, DataColumns>;
  /** Networks that learn from data, with what they were built from. */
  constructs?: readonly LearningConstruct[];
}

export interface ModelNetwork {
  /** Position in `networks`. */
  index: number;
  id: string;
  name: string;
  kind?: NetworkKind;
  engine: EngineName;
  /** The network's own settings of dynamic discretisation over those of the model. */
  settings: Required<DdSettings>;
  nodes: ModelNode[];
  /** Position in `nodes` by node id. */
  positions: ReadonlyMap<string, number>;
  /** Pairs of nodes with a common cause outside the network. */
  confounders: [a: number, b: number][];
  /** What was put right in its tables, one sentence each. */
  warnings: string[];
}

export interface ModelNode {
  /** Positions of its network and of itself there. */
  network: number;
  index: number;
  id: string;
  name: string;
  type: NodeType;
  /** Absent for a node that is calculated on the number line (simulated, or without any state). */
  states?: NodeStates;
  /** Of a number whose node has states: where these begin, and the ends of all of them, beyond which it never lies. */
  edges?: readonly number[];
  ends?: readonly [least: number, greatest: number];
  /** The table before it was cut to these ends; absent where nothing lies beyond them. */
  uncut?: ModelTable;
  /** Positions in the network, in the order of its links; a parent that is linked twice stands twice. */
  parents: number[];
  /** Steps back of each parent's link; 0 within the step. */
  lags: number[];
  table: ModelTable;
  /** Named constants of its expressions, before a case changes them. */
  constants: ReadonlyMap<string, number | string>;
  /** Values that links between networks pass to its expressions: position in `EngineModel.links` by name. */
  passed: ReadonlyMap<string, number>;
  /** Position of the link whose value takes the place of the node's table: its expressions read none of the names. */
  fedBy?: number;
  input: boolean;
  output: boolean;
  latent: boolean;
  /** The node's own target for dynamic discretisation. */
  convergence?: number;
}

/** The states of a node, lowest first for numeric ones. */
export interface NodeStates {
  labels: string[];
  /**
   * Numeric nodes: the range of each state. Ranked: i/k … (i+1)/k. IntegerInterval: both whole ends belong to it.
   * DiscreteReal: lower = upper = the number. Absent for labels.
   */
  lower?: Float64Array;
  upper?: Float64Array;
  /** Where in each state the number lies, where a case knows more of it than the state: nothing for those that it rules out. */
  pieces?: readonly (readonly Piece[])[];
  /** Boolean: the state that counts as true where the node stands bare in a formula. */
  trueState?: number;
}

/** A part of a state, with how likely the state's number lies there and makes what was found. */
export interface Piece {
  lower: number;
  upper: number;
  share: number;
}

export type ModelTable =
  /**
   * One column after another, each the probabilities of the node's states (length: columns × states, so the node
   * itself changes fastest and the first parent slowest: the layout of a factor over [...parents, node]). Sums are 1;
   * `scaled`: those of the stored table were not.
   */
  | { kind: 'grid'; cells: Float64Array; scaled?: boolean }
  /**
   * `partitions`: positions in `parents`; `expressions` has one entry per combination of their states, the first
   * changing slowest, or just one.
   */
  | { kind: 'expressions'; partitions: number[]; expressions: NodeExpression[] }
  /** Cannot be calculated, for the reason given in a whole sentence. `calculationGroup` throws it. */
  | { kind: 'unreadable'; problem: string };

/** A link between networks; ends are positions. */
export interface ModelLink {
  sourceNetwork: number;
  sourceNode: number;
  targetNetwork: number;
  targetNode: number;
  type: NetworkLinkType;
  /** The source's percentile that is passed, in per cent. */
  percentile?: number;
  /** The source's state whose probability is passed. */
  passState?: number;
  /** Names under which the target's expressions may read the value; none for a "Marginals" link. */
  names: string[];
  /** Both networks are calculated as one. A link that passes no statistic then makes its ends one variable. */
  inside: boolean;
}

export interface ModelGroup {
  /** Positions of its networks, in model order. */
  networks: number[];
  /** DD groups hold one network. */
  engine: EngineName;
  /** Positions in `groups` of the groups whose results it reads. */
  after: number[];
}

/** One group ready to be calculated: nodes that joining links make one are one variable. */
export interface CalculationGroup {
  model: EngineModel;
  group: ModelGroup;
  /** Parents before children. */
  variables: Variable[];
  /** Position in `variables` of every node of the group, by `nodeKey`. */
  positions: ReadonlyMap<string, number>;
  /** The group before some variables got tables over others than they read: it says who reads whom. */
  asWritten?: CalculationGroup;
}

export interface Variable {
  index: number;
  /** The node whose table, type and states it has. */
  node: ModelNode;
  /** All nodes that are this variable, `node` first. */
  as: ModelNode[];
  /**
   * Positions in `variables`: those of `node.parents` in that order, which span the columns of a grid, then those
   * that only expressions read, by the name of a link inside the group.
   */
  parents: number[];
  /** Position in `parents` of each name that the node's expressions may read a value by. */
  names: ReadonlyMap<string, number>;
  children: number[];
  /**
   * The variable takes the value of its single parent in place of a table: a joining link whose ends have different
   * states or types, or the state that a number lies in.
   */
  copies?: true;
  /** Of a number that tables read by its state: the position of the variable that has it. */
  state?: number;
  /** Of a number from another group: it is only known there in which state it lies. */
  knownByState?: true;
}

/** What one case sets, read against the model. Keys are those of `nodeKey`. */
export interface CaseSetting {
  id: string;
  findings: ReadonlyMap<string, Finding>;
  /** do(): the node's links and table are cut and it has this value. */
  interventions: ReadonlyMap<string, HardFinding>;
  /** Constants that differ from the model's, by name. */
  constants: ReadonlyMap<string, ReadonlyMap<string, number | string>>;
}

export type Finding = HardFinding | SoftFinding;

export type HardFinding =
  /** A node with states; `value`: the number that the user gave for it. */
  | { kind: 'state'; state: number; value?: number }
  /** A node without states. */
  | { kind: 'value'; value: number };

export type SoftFinding =
  /** A node with states: the likelihood of each; `ranges`: what was found of its number, where that is more. */
  | { kind: 'likelihood'; weights: Float64Array; ranges?: WeighedRange[] }
  /** A node without states: a weight inside each range, 0 outside all. */
  | { kind: 'ranges'; ranges: WeighedRange[] };

/** Equal ends are a single value. */
export interface WeighedRange {
  lower: number;
  upper: number;
  weight: number;
}

export interface ModelSettings extends Required<DdSettings> {
  /** The engine of networks that name none. */
  engine: EngineName;
  /** Points inside each state of a numeric parent when an expression is tabled. */
  sampleSizeRanked: number;
  particle: {
    count: number;
    seed: number;
    crossNetwork: CrossNetworkMode;
    calculationMode: CalculationMode;
    evenDraws?: boolean;
    targetSe?: number;
    startCount?: number;
    sharpen?: SharpenRequest;
    requiredNodes: NodeRef[];
    ignoredNodes: NodeRef[];
  };
}

/** A data table by columns. */
export interface DataColumns {
  name: string;
  rows: number;
  /** Cell texts by column name; a blank cell is a missing value. */
  columns: ReadonlyMap<string, string[]>;
  /** The file whose rows did not come along. */
  fileWithoutRows?: string;
}

/** The node by which the state of its number is known, where that is a variable of its own: `nodeKey` tells both apart. */
export function hidden(node: ModelNode): ModelNode {
  return { ...node, index: -1 - node.index };
}

/** Names a node across networks. */
export function nodeKey({ network, index }: Pick<ModelNode, 'network' | 'index'>): string {
  return `${network}/${index}`;
}
