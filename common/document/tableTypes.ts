import type { NodeType } from './documentTypes';

/** What counts for the engine is `type`; the other members are records of the editors. */
export interface NodeTable {
  type?: 'Manual' | 'Expression' | 'Partitioned';
  /** One row per state, one column per combination of parent states; the first parent changes slowest. */
  probabilities?: number[][];
  /** One expression, or one per combination of the `partitions` parents. */
  expressions?: string[];
  partitions?: string[];
  /** First step of a dynamic network. */
  initialExpressions?: string[];
  initialProbabilities?: number[][];
  initialParents?: string[];
  /** The form shown in the editor. */
  mode?: TableForm;
  /** Older files: the table is shown as a grid. */
  manual?: boolean;
  /** Forms that the user has edited by hand. */
  authored?: TableForm[];
  partitionStash?: { partitions: string[]; expressions: string[] };
  /** The one expression that the user had before the table was partitioned. */
  expressionStash?: string;
  /** The last grid that the user typed, with what it was typed for. */
  manualStash?: { probabilities: number[][] } & Pick<NodeTable, 'cellRefs' | 'typed' | 'unfilled'> &
    Partial<GridFrame>;
  /** The grid was edited by hand after a form wrote it. */
  manualEdited?: boolean;
  /** The grid was computed from the node's expression, which stays its meaning. */
  exprGenerated?: boolean;
  /** `probabilities` of an expression table are a cached computation. */
  nptCompiled?: boolean;
  /** Cells bound to constants of the node. */
  cellRefs?: CellRefs;
  /** The grid as it was typed, where constants that it shows have other values since. */
  typed?: number[][];
  /** Columns that came in without numbers and wait for them; until then all states are alike there. */
  unfilled?: number[];
  /** What the node was when it last had another type. */
  formerTypes?: Partial<Record<NodeType, FormerType>>;
  boolean?: BooleanFunctionSpec;
  asymmetric?: AsymmetricSpec;
  rules?: DecisionRulesSpec;
  elicitation?: ElicitationRecord;
}

export interface FormerType {
  simulated?: boolean;
  /** Its states, and the parents that its table was over. */
  frame: GridFrame;
  /** What these parents were. */
  parentTypes: NodeType[];
  table: NodeTable;
}

/** What the rows and columns of a grid stand for. */
export interface GridFrame extends FramedStates {
  /** In the order of the columns. One that is read at several steps stands there for each. */
  parents: (FramedStates & { id: string; lag?: number })[];
}

export interface FramedStates {
  states: string[];
  /** The states are ranges of whole numbers, both ends included. */
  integer?: boolean;
}

/** "<row>,<column>" → name of the constant that the cell shows. */
export type CellRefs = Record<string, string>;

export type TableForm = 'manual' | 'expression' | 'partitioned' | 'asymmetric' | 'boolean' | 'rules';

export type BooleanFunctionName =
  'and' | 'or' | 'xor' | 'not' | 'nand' | 'nor' | 'xnor' | 'mfromn' | 'noisyor' | 'noisyand';

export interface BooleanFunctionSpec {
  fn: BooleanFunctionName;
  /** In the order of the written expression. */
  parentIds: string[];
  /** Noisy gates: parent id → a probability as text or number, or a constant's name. */
  probs?: Record<string, string | number>;
  leak?: string | number;
  /** `mfromn`: the least number of true parents. */
  m?: number;
}

export interface AsymmetricSpec {
  fragments: AsymmetricFragment[];
  rules: AsymmetricRule[];
  /** Used where no rule matches. */
  defaultFragmentId?: string;
}

export interface AsymmetricFragment {
  id: string;
  name: string;
  /** One number per state of the node. */
  probs: number[];
  probRefs?: (string | null | undefined)[];
  /** As they were typed, where constants among them have other values since. */
  typed?: number[];
}

export interface AsymmetricRule {
  id: string;
  /** "any": one matching condition is enough. */
  join?: string;
  conditions: { parentId: string; state: string }[];
  fragmentId: string;
}

export type ComparisonOperator = '<' | '<=' | '>' | '>=' | '==' | '!=';

export interface ConditionGroup {
  kind: 'group';
  /** "odd": an odd number of children hold. */
  join: 'all' | 'any' | 'odd';
  negate?: boolean;
  children: ConditionTree[];
}

export interface DiscreteTest {
  kind: 'discrete';
  parentId: string;
  state: string;
  negate?: boolean;
}

export interface NumericComparison {
  kind: 'numeric';
  lhs: string;
  op: ComparisonOperator;
  rhs: string;
  negate?: boolean;
}

export type ConditionTree = ConditionGroup | DiscreteTest | NumericComparison;

export type RuleOutcome = { kind: 'state'; state: string } | { kind: 'dist'; probs: number[] };

export interface DecisionRule {
  id: string;
  condition?: ConditionTree;
  /** Older rules: a flat list of tests joined by `join`. */
  conds?: (Partial<DiscreteTest> & { parentId: string; state: string })[];
  join?: 'all' | 'any';
  outcome: RuleOutcome;
}

export interface DecisionRulesSpec {
  rules: DecisionRule[];
  otherwise: RuleOutcome;
}

/** What an expert said about a node's table, with the last fit and its acceptance. */
export interface ElicitationRecord {
  version: number;
  model: ElicitationModel;
  parents: ElicitationFactor[];
  interactions: [string, string][];
  constraints: { parent: string; direction: 'increasing' | 'decreasing' }[];
  answers: ElicitationAnswer[];
  /** Answers given at another than the usual value of what is no parent any more. */
  outdated?: ElicitationAnswer[];
  /** States of the node that came after the answers, which have 0 for them. */
  newStates?: string[];
  /** The table written from the answers, from before parents or their states went; it comes back with them. */
  former?: FramedStates & {
    parents: { id: string; states: string[] }[];
    table: Pick<NodeTable, 'type' | 'mode' | 'partitions' | 'expressions' | 'probabilities'>;
  };
  phrasing: 'frequency' | 'timesAsLikely' | 'odds';
  checks?: boolean;
  scale?: 'linear' | 'log';
  warmedUp?: boolean;
  partitionBy?: string[];
  everyCase?: true;
  partEffects?: 'shared' | 'separate';
  homePart?: string;
  parts?: Record<string, ElicitationPartSettings>;
  provenance?: { expert?: string; elicitedOn?: string; notes?: string };
  lastFit?: ElicitationLastFit;
  /** The mark of the table last written from this record. */
  compiled?: string;
  signOff?: { on: string; fingerprint: unknown };
}

export interface ElicitationModel {
  link: string;
  family?: string;
  spread?: 'shared' | 'byParents';
  spreadParents?: string[];
  hurdle?: boolean;
  lower?: number;
  upper?: number;
  n?: number;
  threshold?: number;
  nParent?: string;
}

export type FactorValue = string | number;

export type ElicitationFactor =
  | { id: string; kind: 'discrete'; reference: FactorValue; coding: 'perState' | 'equalSteps' | 'auto' }
  | {
      id: string;
      kind: 'continuous';
      reference: number;
      range: [number, number];
      shape: 'auto' | 'linear' | 'log' | 'loglog' | 'piecewise';
      values?: number[];
    };

export interface ElicitationAnswer {
  id: string;
  role: 'baseline' | 'effect' | 'check';
  config: Record<string, FactorValue>;
  probabilities?: number[];
  range?: [number, number];
  confidence?: 'low' | 'medium' | 'high';
  typical?: number;
  low10?: number;
  high10?: number;
  high100?: number;
  value?: number;
  source?: 'typed' | 'drawn';
}

export interface ElicitationPartSettings {
  family?: string;
  /** The part always has this outcome and gets no questions. */
  fixed?: { state: string } | { value: number };
}

export interface ElicitationLastFit {
  status: 'exact' | 'fitted' | 'underdetermined' | 'infeasible';
  conflicts: number;
  missing: number;
  outside: number;
  answers?: string;
}

/** Which nodes of a network are on the elicitation list. */
export interface ElicitationPlan {
  include?: string[];
  exclude?: string[];
  /** Node id → who answers. */
  experts?: Record<string, string>;
}

export interface ElicitationArchiveEntry {
  network: string;
  node: string;
  name: string;
  elicitation: ElicitationRecord;
  /** The states that the answers are about, the node's and its parents'; older files do not say. */
  asked?: { states: string[]; parents: Record<string, string[]> };
  removedOn: string;
  why: 'deleted' | 'removed';
}
