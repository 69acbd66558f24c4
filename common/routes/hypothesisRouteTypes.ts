import type { SummaryLine } from './learningRouteTypes';

// What the engine answers about parameters and quantities that are compared.

/** An interval of the credible level, with equal tails left out. */
export interface CredibleInterval {
  median: number;
  lo: number;
  hi: number;
}

/** Of a quotient, whose mean need not exist or be found. */
export interface QuotientFigures extends CredibleInterval {
  mean?: number | 'infinite' | 'unresolved' | null;
  meanWhy?: string;
  exact?: boolean;
}

/** A law as charts draw it. */
export interface DensityCurve {
  x: number[];
  y: number[];
  /** Values with a probability of their own; the curve has the rest. */
  points?: [value: number, probability: number][];
  /** Of whole numbers, where the heights are probabilities: how far they lie apart. */
  step?: number;
}

/**
 * How much the data favour a statement over its opposite, under the key of the factor: the factor itself, whether it is
 * only a bound or rough, and how probable the statement was before.
 */
export type BayesFactorMembers<Key extends string> = { [Name in Key | `${Key}Prior`]?: number } & {
  [Name in `${Key}Bound`]?: 'above' | 'below';
} & { [Name in `${Key}Approx`]?: boolean };

/** The figures of a law on the number line. */
export interface LawFigures extends CredibleInterval {
  mean: number;
  sd: number;
  q25: number;
  q75: number;
  /** Missing in answers of some engines, as are those of differences. */
  density?: DensityCurve;
}

/** A compared quantity as the data leave it. */
export interface ParameterFigures extends LawFigures {
  /** A node; across networks the network. */
  node: string;
  label: string;
  exact?: boolean;
  /** The sampling error of the mean. */
  meanSe?: number;
  /** The spread against that of the prior; a large share means that the data have told little. */
  sdShareOfPrior?: number;
  notLearned?: boolean;
}

export interface ParameterPosterior
  extends ParameterFigures,
    BayesFactorMembers<'inclusionBf'>,
    BayesFactorMembers<'bfNonzero'>,
    BayesFactorMembers<'bfAbovePopulation'> {
  /** Of coefficients: against 0. Of one that may be left out, its sign where it is in. */
  pPositive?: number;
  excludesZero?: boolean;
  /** How likely a regressor belongs, where it may be left out. */
  pIncluded?: number;
  /** Of groups with a learned population: against its average. */
  pAbovePopulation?: number;
  /** How much the group counts for the population's average. */
  weight?: number;
  priorBound?: PriorBound;
}

/** The end of its prior that a parameter is pressed against. */
export interface PriorBound {
  bound: number;
  /** How closely. */
  text: string;
}

/** The population of the groups, or a group that is not in the data. */
export interface OverallPosterior extends LawFigures {
  /** "population", or the node. */
  id: string;
  label: string;
}

/** Two quantities a and b; `difference` is a − b. */
export interface PairwiseComparison
  extends BayesFactorMembers<'bfGreater'>,
    BayesFactorMembers<'bfDiffer'>,
    BayesFactorMembers<'bfEquivalent'> {
  a: string;
  b: string;
  labelA: string;
  labelB: string;
  /** How likely a is greater than b. */
  pGreater: number;
  pGreaterSe?: number;
  pEqual?: number;
  exact?: boolean;
  /** No draw lies on one side: how the difference goes on there. */
  pGreaterTail?: number;
  difference: { mean: number; lo: number; hi: number; density?: DensityCurve; exact?: boolean };
  /** Differences below it count as none. */
  delta?: number;
  pEquivalent?: number;
  /** The draws are all on one side of the margin: how likely it is as the difference goes on there. */
  pEquivalentTail?: number;
  ratio?: QuotientFigures;
  /** Of chances. */
  oddsRatio?: QuotientFigures;
}

/** How likely a quantity is the largest, and which place it takes on average. */
export interface LargestChance extends BayesFactorMembers<'bf'> {
  node: string;
  label: string;
  p: number;
  exact?: boolean;
  expectedRank: number;
}

export interface ThresholdAnswer extends BayesFactorMembers<'bf'> {
  node: string;
  label: string;
  op: '>' | '<';
  value: number;
  p: number;
  /** No draw lies on one side: how likely that is all the same. */
  pTail?: number;
  exact?: boolean;
  /** The draws only tell on which side of a bound `p` lies, and why. */
  pBeyond?: boolean;
  pBound?: 'below' | 'above';
  pWhy?: string;
}

/** The network against a simpler one, by how well each foretold the data. */
export interface StructureFactor {
  question: 'groups' | 'shares' | 'related';
  /** What free shares are weighed against. */
  against?: string;
  available: boolean;
  prior?: string;
  why?: string;
  /** The simpler network can be made and compared instead. */
  compareWith?: 'pooling';
  logBf?: number;
  bf?: number;
}

/** Parameters of a learned network that can be tested together. */
export interface ParameterSetLabel {
  id: string;
  label: string;
  /** They are coefficients, to be held against 0. */
  signTest?: boolean;
  /** Its first is an intercept, which is tested only when asked for. */
  interceptZero?: boolean;
}

/** Questions about the parameters of one network. With `error` the figures are missing. */
export interface HypothesisReport {
  error?: string;
  /** Nodes without draws, and why. */
  missing?: string[];
  missingReasons?: Record<string, string>;
  parameters?: ParameterPosterior[];
  population?: { average: CredibleInterval; spread: CredibleInterval; strength?: CredibleInterval };
  overall?: OverallPosterior[];
  pairwise?: PairwiseComparison[];
  largest?: LargestChance[];
  thresholds?: ThresholdAnswer[];
  bayesOverall?: StructureFactor;
  bayesFactorsUnavailable?: string;
  classical?: ClassicalTests;
  summary?: SummaryLine[];
  particles?: number;
  priorDraws?: number;
  credibleLevel?: number;
  set?: ParameterSetLabel;
  parameterSets?: ParameterSetLabel[];
  /** An engine may have no joint law of the nodes, and offer to sample one. */
  noExactJoint?: boolean;
  offer?: string;
  noExactJointMessage?: string;
  /** It was sampled then. */
  sampledNoExactJoint?: boolean;
}

/** One quantity that several networks estimate apart. With `error` the figures are missing. */
export interface AcrossReport {
  error?: string;
  /** Networks without draws. */
  notCalculated?: string[];
  label?: string;
  credibleLevel?: number;
  margin?: number;
  particles?: number;
  exact?: boolean;
  /** Of a quantity on the number line; `node` names the network. */
  parameters?: ParameterFigures[];
  pairwise?: PairwiseComparison[];
  largest?: LargestChance[];
  /** How far the networks' values lie from one another. */
  spread?: CredibleInterval;
  bayesOverall?: SharedValueFactor;
  classical?: ClassicalTests;
  /** Of a quantity with states. */
  states?: { labels: string[]; ordered: boolean; rows: { node: string; label: string; probs: number[] }[] };
  statePairs?: StatePair[];
  summary?: SummaryLine[];
}

/** A value for each network against one for all. */
export interface SharedValueFactor {
  available: boolean;
  why?: string;
  /** The networks rule each other out. */
  certain?: boolean;
  logBf?: number;
  bf?: number;
  approx?: boolean;
}

/** How likely two networks would have the quantity in the same state. */
export interface StatePair {
  a: string;
  b: string;
  labelA: string;
  labelB: string;
  pSame: number;
  /** Of states with an order. */
  pHigher?: number;
  pLower?: number;
  totalVariation: number;
}

/** The textbook's tests on the data alone. */
export interface ClassicalTests {
  level: number;
  overall?: TestResult & { reading: string };
  also: (TestResult & { reading: string })[];
  pairwise: PairTest[];
  coefficients?: CoefficientTest[];
  notes: string[];
}

export interface TestResult {
  test: string;
  statistic: number;
  df?: number;
  p: number;
}

export interface PairTest extends Omit<TestResult, 'df'> {
  a: string;
  b: string;
  /** Corrected for the number of pairs. */
  pHolm: number;
  significant: boolean;
}

export interface CoefficientTest {
  label: string;
  test: 't' | 'z';
  estimate: number;
  se: number;
  statistic: number;
  p: number;
  significant: boolean;
}
