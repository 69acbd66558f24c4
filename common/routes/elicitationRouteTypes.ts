import type { NodeType } from '../document/documentTypes';

// What the elicitation routes are sent and what they answer.

/** A factor's value: a state's label, the number of a DiscreteReal state, or a number on a scale. */
export type FactorValue = string | number;
/** The value of each factor, by its id. */
export type ElicitationCase = Record<string, FactorValue>;

export interface ElicitationFitRequest {
  child: FitChild;
  model: FitModel;
  parents: FitFactor[];
  interactions?: { parents: [string, string] }[];
  constraints?: { parent: string; direction: 'increasing' | 'decreasing' }[];
  answers: FitAnswer[];
  predictAt?: ElicitationCase[];
  /** Asks for the whole table too. */
  table?: boolean;
  /** Every combination of the factors was asked about: nothing is inferred. */
  everyCase?: boolean;
  partitionBy?: string[];
  /** By the partition factors' values, joined with "|". */
  partitions?: Record<string, FitPart>;
}

export interface FitChild {
  id: string;
  type: NodeType;
  states?: string[];
  /** The first and the last number at which a state ends. */
  bounds?: [lower: number, upper: number];
  /** Whether no value lies beyond each of the bounds. */
  closed?: [lower: boolean, upper: boolean];
}

interface FitModel {
  link?: string;
  family?: string;
  spread?: 'shared' | 'byParents';
  spreadParents?: string[];
  /** Many cases have none at all. */
  hurdle?: boolean;
  lower?: number;
  upper?: number;
  n?: number;
  /** The factor that is the number of trials. */
  nParent?: string;
  threshold?: number;
}

export interface FitFactor {
  id: string;
  /** For sentences, where they differ from the id and the states. */
  name?: string;
  labels?: string[];
  type?: NodeType;
  reference: FactorValue;
  /** Discrete factors. */
  states?: FactorValue[];
  coding?: 'perState' | 'equalSteps' | 'auto';
  /** Factors on a scale. */
  range?: [lower: number, upper: number];
  shape?: 'auto' | FactorShape;
  knots?: number[];
}

export type FactorShape = 'linear' | 'log' | 'loglog' | 'piecewise';

export interface FitAnswer {
  id: string;
  role?: string;
  config: ElicitationCase;
  probabilities?: number[];
  /** Plausible range of the true state's probability. */
  range?: [lower: number, upper: number];
  confidence?: 'low' | 'medium' | 'high';
  typical?: number;
  low10?: number;
  high10?: number;
  high100?: number;
  value?: number;
  source?: string;
}

export interface FitPart {
  effects?: 'shared' | 'separate';
  family?: string;
  fixed?: FixedOutcome;
}

export type FixedOutcome = { state: string } | { value: number };

export type FitStatus = 'exact' | 'fitted' | 'underdetermined' | 'infeasible';

export interface ElicitationFit {
  status: FitStatus;
  expression: string | null;
  family?: string;
  link?: string;
  everyCase?: true;
  terms: FitTerm[];
  answers: FittedAnswer[];
  predictions?: { config: ElicitationCase; fitted: FittedFigures }[];
  missing: MissingEffect[];
  conflicts: { message: string; answers: string[] }[];
  suggestions: FitSuggestion[];
  messages: string[];
  alternatives: FitAlternative[];
  /** Every case asked: those that stand apart from the others. */
  checks?: { message: string; part: string; config: ElicitationCase }[];
  partitions?: FittedPart[];
  /** An open cell is null. */
  table?: { probabilities: (number | null)[][]; partial: boolean };
  /** What this fitter serves, in place of the list that the families route gives. */
  families?: ElicitationFamily[];
}

/** A table as main effects on the odds. */
export interface DecomposedFit extends ElicitationFit {
  /** The largest change of a cell, and its case. */
  residual: { max: number; maxConfig: ElicitationCase };
  /** Answers that lead to the same expression. */
  seed: Omit<FitAnswer, 'id'>[];
}

/** Priors of a regression's coefficients, from what an expert said of an elicited node. */
export interface ElicitedPriors {
  /** Law texts by the id of the coefficient's node. */
  coefPriors: Record<string, string>;
  unmatched: { term: string; reason: string }[];
}

/** A law that a numeric node can be fitted to. */
export interface ElicitationFamily {
  family: string;
  label: string;
  childKinds: string[];
  extraQuestions: FamilyQuestion[];
}

export interface FamilyQuestion {
  key: 'lower' | 'upper' | 'n' | 'nParent' | 'threshold';
  label: string;
  /** "parent" for a question that names a factor. */
  kind: 'number' | 'parent';
}

export interface FitTerm {
  /** Ends "@<state>" for the odds of that state against the first. */
  key: string;
  label: string;
  kind: 'intercept' | 'effect' | 'weight' | 'variance' | 'mean';
  value: number;
  effect?: { kind: EffectKind; value: number };
  parent?: string;
  state?: string;
  /** False while the answers don't pin it down. */
  identified?: boolean;
}

export type EffectKind =
  'oddsRatio' | 'ratio' | 'shift' | 'perDoubling' | 'perUnit' | 'elasticity' | 'weight';

export interface FittedFigures {
  probabilities?: number[];
  typical?: number;
  low10?: number;
  high10?: number;
  high100?: number;
  value?: number;
  /** The case's law with plain numbers. */
  distribution?: string;
}

export interface FittedAnswer {
  id: string;
  fitted: FittedFigures;
  outside: boolean;
  /** In standard errors of the answer. */
  residual: number;
}

/** The case that an expert should be asked about next. */
export interface NextQuestion {
  config: ElicitationCase;
  /** No answer says yet how the factors of the case go together: what the table has, and what else it might have. */
  undecided?: { fitted: FittedFigures; possible: FittedFigures };
}

export interface MissingEffect {
  parent?: string;
  message: string;
  config?: ElicitationCase;
}

export interface FitSuggestion {
  kind: 'interaction' | 'coding' | 'partition' | 'link' | 'handOff';
  message: string;
  parents?: string[];
  parent?: string;
  to?: string;
  /** The answer that no function comes near. */
  answer?: string;
}

export interface FitAlternative {
  axis: 'family' | 'link' | 'shape' | 'coding';
  value: string;
  parent?: string;
  label: string;
  chosen: boolean;
  /** Lower fits better. */
  score: number;
  nearTie: boolean;
}

export interface FittedPart {
  key: string;
  states: ElicitationCase;
  expression: string | null;
  family?: string;
  status: FitStatus;
  alternatives?: FitAlternative[];
  missing?: MissingEffect[];
}
