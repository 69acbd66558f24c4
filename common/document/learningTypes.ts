import type { RegressionFamily } from '../learning/regressionKinds';
import type { TestValidation, TimeSeriesKind } from '../learning/timeSeriesCatalogue';
import type { Node, NodeGroup, Observation, ParentLink, RowsFilter } from './documentTypes';

/** What a learning analysis learns from data. */
export type LearningKind =
  | 'betaBinomial'
  | 'normal'
  | 'eventRate'
  | 'lifetime'
  | 'distributionFit'
  | 'reliabilityGrowth'
  | 'multinomial'
  | 'glm'
  | 'timeSeries'
  | 'multivariateNormal'
  | 'factorModel'
  | 'multiResponse';

/** A part of a network learned from data. */
export interface LearningConstruct {
  /** "construct" and a number; a rebuild keeps it. */
  id: string;
  kind: LearningKind;
  /** Present when the construct owns its whole network. */
  network?: string;
  /** The node group that holds its nodes; "" without one. */
  group: string;
  spec: LearningSpec;
  /** What its changed data say, until the engine has built the network from it. */
  next?: LearningSpec;
  /** Only in files: keys of `spec` that are made again from the data table on opening. */
  specFromTable?: string[];
  /** What each built node is for, by node id. */
  roles?: Record<string, NodeRole>;
  /** What the engine remarked while building. */
  buildNotes?: string[];
  /** The observations on its working data nodes, the same in every case. */
  data?: Observation[];
  dataTable?: ConstructDataBinding;
}

export interface NodeRole {
  role?:
    | 'likelihood'
    | 'parameter'
    | 'hyperparameter'
    | 'prediction'
    | 'input'
    | 'switch'
    | 'regression'
    | 'transform'
    | (string & {});
  /** The node only serves the calculation and is hidden. */
  working?: boolean;
  /** What the engine called the node, which tells a name that the user chose. */
  name?: string;
  /** Of regression coefficients. */
  scale?: 'raw' | 'standardised';
}

/** The nodes that the engine builds from a construct's spec. */
export interface ConstructSubgraph {
  nodes: Node[];
  links: ParentLink[];
  observations?: Pick<Observation, 'node' | 'entries'>[];
  nodeGroups?: (Pick<NodeGroup, 'label' | 'color'> & { memberKeys: string[] })[];
  /** By the ids in `nodes`. */
  nodeRoles?: Record<string, NodeRole>;
  /** Of a regression on two values: outcome label → the state of the yes/no nodes. */
  outcomeStates?: GlmSpec['outcomeStates'];
  /** What the engine remarked. */
  notes?: string[];
}

/** The data table that a construct reads. */
export interface ConstructDataBinding {
  id: string;
  /** Role key → column name. */
  map?: Record<string, string>;
  rows?: RowsFilter;
  /** What the cells of a coded column mean, by role key, as it was when the analysis was made. */
  codes?: Record<string, string>;
}

/** A law of the expression language, such as "Uniform(0.0, 10.0)". */
export type Law = string;

/**
 * What the nodes were built from, of any kind and perhaps not complete yet: each member as the kinds have it. Whoever
 * knows the kind reads the spec as its own form below.
 */
export type LearningSpec = { [Name in NameOf<KindSpec>]?: MemberOf<KindSpec, Name> };
type NameOf<Spec> = Spec extends unknown ? keyof Named<Spec> : never;
type MemberOf<Spec, Name> = Spec extends unknown ? Named<Spec>[Name & keyof Named<Spec>] : never;
/** Without the priors that a time series names by itself. */
type Named<Spec> = { [Name in keyof Spec as SeriesPrior extends Name ? never : Name]: Spec[Name] };

type KindSpec =
  | BetaBinomialSpec
  | NormalSpec
  | EventRateSpec
  | LifetimeSpec
  | DistributionFitSpec
  | ReliabilityGrowthSpec
  | MultinomialSpec
  | GlmSpec
  | SeriesSpec
  | MultivariateSpec
  | MultiResponseSpec;

/** What all kinds have. */
interface SpecOfAnyKind {
  /** Name of the learned parameter. */
  parameter?: string;
  pooling?: 'shared' | 'perGroup';
  /** "learned": the prior is a population, learned with the rest. */
  priorTreatment?: 'fixed' | 'learned';
  /** The data as summary nodes, else one node per trial, record or unit. */
  compact?: boolean;
  output?: true;
  preset?: string;
  /** What groups, levels and columns have in node ids, by what they are and their name; also those that have gone. */
  labelIds?: Record<string, Record<string, string>>;
  dataSource?: DataSourceInfo;
}

/** Where the data were imported from. */
export interface DataSourceInfo {
  /** A file's name, or a table's name and " (data set)". */
  name: string;
  importedAt: string;
  /** Bytes of a file, characters of a table's text. */
  size: number;
  path?: string;
  fileModified?: string | number;
}

/** A predicted new case; `input` is an expression in place of its size. */
export interface CasePrediction {
  input?: string;
  /** "" for a group that is not in the data. */
  group?: string;
  levelProbabilities?: Record<string, number[]>;
  /** The labels that these shares belong to, in their order; absent in older files. */
  levelLabels?: Record<string, string[]>;
}

/** A spread given by its typical size and what that is worth. */
export interface TypicalSpread {
  /** Without one the data say it. */
  typical?: number;
  weight?: number;
}

/** A count known only within a range. */
export interface CountBound {
  min: number;
  max?: number;
}

export interface BetaBinomialSpec extends SpecOfAnyKind {
  priorParam: 'ab' | 'meanConc' | 'meanSpread';
  alpha?: number;
  beta?: number;
  mean?: number;
  concentration?: number;
  spread?: number;
  alphaPrior?: Law;
  betaPrior?: Law;
  meanPrior?: Law;
  concentrationPrior?: Law;
  spreadPrior?: Law;
  /** With `splitBy`, a row also holds one text per column named there. */
  rows: {
    group: string;
    n: number;
    x: number;
    nBound?: CountBound;
    xBound?: CountBound;
    [column: string]: unknown;
  }[];
  splitBy?: string[];
  predict?: CasePrediction & { n?: number };
}

export interface NormalSpec extends SpecOfAnyKind {
  /** "known": estimates with standard errors; else raw values. */
  withinVar: 'known' | 'common' | 'perGroup';
  spreadForm?: 'precision' | 'sd';
  meanPrior?: Law;
  betweenSpread?: TypicalSpread;
  betweenSdPrior?: Law;
  mean?: number;
  betweenSd?: number;
  sigmaSpread?: TypicalSpread;
  sigmaPrior?: Law;
  rows: { group: string; estimate: number; se: number; values?: number[] }[];
  predict?: CasePrediction & { se?: number };
}

export interface EventRateSpec extends SpecOfAnyKind {
  meanPrior?: Law;
  strengthPrior?: Law;
  spreadPrior?: Law;
  /** Events per unit of exposure. */
  mean?: number;
  /** In events. */
  strength?: number;
  ratePrior?: Law;
  rows: { group: string; events: number; exposure: number }[];
  predict?: CasePrediction & { exposure?: number };
}

export interface LifetimeSpec extends SpecOfAnyKind {
  family: 'exponential' | 'weibull' | 'lognormal' | 'gamma';
  /** `statusText`: a status of the data table that says neither failed nor survived. */
  rows: { group: string; time: number; survived: boolean; statusText?: string }[];
  typicalLife?: number;
  shapePrior?: Law;
  sigmaPrior?: Law;
  logLifePrior?: Law;
  spreadPrior?: Law;
  lifeSpread?: number;
  lifePrior?: Law;
  meanPrior?: Law;
  mean?: number;
  strength?: number;
  ratePrior?: Law;
  /** `age`: what the new unit has reached already. */
  predict?: CasePrediction & { age?: number; inputs?: Record<string, string> };
}

export interface DistributionFitSpec extends SpecOfAnyKind {
  family: string;
  /** A typical value, on the data's scale. */
  center: number;
  spread: number;
  rows: { group: string; value: number }[];
  /** Priors of the typical value, of the parameters that shape the law, and of a population. */
  paramPrior?: Law;
  nuisancePrior?: Law;
  shapePrior?: Law;
  meanPrior?: Law;
  spreadPrior?: Law;
  /** Of the distance between the classes of a mixture. */
  gapPrior?: Law;
  /** The known number of successes of family "negbinr". */
  r?: number;
  /** Family "normalmix". */
  classes?: number;
  spreads?: 'shared' | 'perClass';
  predict?: CasePrediction;
}

export interface ReliabilityGrowthSpec extends SpecOfAnyKind {
  /** `failures` in ascending order. */
  systems: { group: string; testTime: number; failures: number[] }[];
  betaPrior?: Law;
  /** Failures get neither rarer nor more frequent. */
  noGrowth?: boolean;
  /** `more`: further test time. */
  predict?: { more?: number; input?: string };
}

export interface MultinomialSpec extends SpecOfAnyKind {
  categories: string[];
  /** Prior count of each category. */
  alpha: number[];
  /** Observed counts; absent when none was given. */
  counts?: number[];
  /** All shares are the same, so that there is nothing to learn. */
  shares?: 'equal';
  predict?: Record<string, never>;
}

/** A regression. */
export interface GlmSpec extends SpecOfAnyKind {
  family: RegressionFamily;
  /** Absent in older files. */
  link?: 'identity' | 'logit' | 'probit' | 'log' | 'softmax';
  intercept?: boolean;
  covariates: string[];
  outcome: string;
  rows: GlmRow[];
  standardise?: boolean;
  /** What nobody typed is left out: the data say it. */
  coefPrior?: { treatment: 'fixed'; scale?: number } | { treatment: 'learned'; scalePrior?: Law };
  /** Priors of single coefficients, with the elicited node they came from. */
  coefPriors?: Record<string, unknown>;
  elicitedFrom?: { network: string; node: string };
  spreadForm?: 'precision' | 'sd';
  sigmaSpread?: TypicalSpread;
  sigmaPrior?: Law;
  /** The trials of every row, when they are the same. */
  trialsEach?: number;
  factors?: GlmFactor[];
  /** Learn which covariates belong, each with this prior probability. */
  selection?: true;
  inclusionPrior?: number;
  /** Columns that were left out travel along for later comparisons; the engine does not build from them. */
  leftOut?: { name: string; values: (number | null)[] }[];
  leftOutFactors?: { factor: GlmFactor; levels: (string | null)[] }[];
  /** Levels of the outcome, lowest first where they have an order. */
  categories?: string[];
  /** Their order was chosen, and not taken from the data: it holds also against that of a ranked column. */
  orderChosen?: true;
  /** Levels that came into the data later; they stand last until somebody says where they belong. */
  unplaced?: string[];
  predict?: GlmPrediction;
  /** Outcome label → the state of the engine's yes/no nodes. */
  outcomeStates?: Record<string, 'False' | 'True'>;
}

export interface GlmRow {
  /** In the order of the covariates. */
  x: number[];
  y: number | string;
  /** One per grouping factor, interactions excluded. */
  levels?: string[];
  trials?: number;
  exposure?: number;
}

export interface GlmFactor {
  name: string;
  effect: 'fixed' | 'random';
  /** The level that the others are compared with; absent: the first one to appear. */
  reference?: string;
  /** Covariates whose slope also varies by this factor. */
  slopes?: string[];
  nestedIn?: string;
  spreadPrior?: Law;
  /** The two fixed factors that an interaction crosses. */
  interaction?: string[];
}

export interface GlmPrediction {
  x: number[];
  /** Expressions on the input nodes, by node id. */
  inputs?: Record<string, string>;
  /** "": the reference level, or a new level of a random factor. */
  levels?: string[];
  levelProbabilities?: Record<string, number[]>;
  levelLabels?: Record<string, string[]>;
  trials?: number;
  exposure?: number;
}

/** A parameter's name with "Prior" behind it. */
type SeriesPrior = `${string}Prior`;

/** A time series; which members apply depends on `model`. */
export interface SeriesSpec extends SpecOfAnyKind {
  /** The priors of the model's own parameters. */
  [prior: SeriesPrior]: Law | undefined;
  model: TimeSeriesKind;
  /** Forecast steps. */
  horizon?: number;
  /** One entry per row; `y` is a list with several series. */
  series: SeriesRow[];
  /** Names of the series, where there are several. */
  variables?: string[];
  valueName?: string;
  trialsName?: string;
  timeName?: string;
  times?: string[];
  /** Steps that get a node of their own, ascending. */
  forecastNodes?: number[];
  log?: boolean;
  order?: number;
  p?: number;
  d?: number;
  q?: number;
  mean?: boolean;
  period?: number;
  /** How many steps make a season by their dates, of models that have none. */
  season?: number;
  trend?: boolean;
  damped?: boolean;
  harmonics?: number;
  changes?: number;
  changeIn?: 'level' | 'variance' | 'both';
  trends?: number;
  /** Hidden regimes. */
  states?: number;
  emission?: 'poisson';
  sharedSpread?: true;
  orderBy?: 'spread';
  test?: TestValidation;
  covariates?: string[];
  /** Regressor values of the forecast rows. */
  future?: number[][];
  matrices?: string;
  inputs?: Record<string, number[]>;
  /** Of an input its values at the forecast steps; of a covariate at a step an expression, by its node. */
  futureInputs?: Record<string, number[] | string>;
}

export interface SeriesRow {
  y?: number | null | (number | null)[];
  /** Trials or exposure. */
  n?: number;
  x?: number[];
  t?: number;
}

/** Several variables learned together; with `factors` through latent factors. */
export interface MultivariateSpec extends SpecOfAnyKind {
  variables: string[];
  /** Rows with a blank are left out of the fit. */
  table: (number | null)[][];
  factors?: number;
  predict?: boolean;
  prior?: unknown;
  independent?: boolean;
}

export interface MultiResponseSpec extends SpecOfAnyKind {
  /** The outcomes, then the covariates, then the group. */
  variables: string[];
  table: (number | string | null)[][];
  outcomes: string[];
  covariates: string[];
  group?: string;
  predict?: { values?: Record<string, number>; inputs?: Record<string, string> };
  independent?: boolean;
  coefPrior?: unknown;
}
