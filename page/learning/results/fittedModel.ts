import type {
  ClassicalFitRecord,
  ConstructDescription,
  PriorDescription,
} from '../../../common/routes/learningRouteTypes';
import type { PosteriorSummary } from '../../engine/constructs/posteriorSummary';

/** What the engine was asked beforehand; all of it may be missing. */
export interface EngineAnswers {
  standardisation?: ConstructDescription['standardisation'];
  classical?: ClassicalFitRecord;
  priors?: PriorDescription;
}

/** What a network has learned, in words, equations and figures. */
export interface FittedModelSummary {
  /** The sentences that state the model. */
  words: string;
  /** Only of regressions. */
  equations: FittedEquation[];
  /** The model's lines as the engine writes them; only of kinds that are no regression. */
  lines?: string[];
  /** Those of the first equation; of other kinds all parameters. */
  terms: FittedTerm[];
  factors: FittedFactor[];
  /** What belongs to no equation: the residual spread, cut points. */
  extra: FittedTerm[];
  /** What the exponential of a coefficient is. */
  ratio?: 'odds ratio' | 'rate ratio';
  /** There is at least one figure. */
  calculated: boolean;
  /** Of each covariate. */
  standardisation?: { name: string; mean: number; sd: number }[];
  /** The figures are not known on the scale that was asked for. */
  scaleUnavailable?: boolean;
  /** The network does not say on which scale it was built, so its figures are shown as they are. */
  scaleUnstated?: boolean;
  classical?: ClassicalFitRecord;
  /** Where the classical fit says something else, and why. */
  disagreements: FitDisagreement[];
  /** How the classical intervals were made. */
  ciMethods?: string[];
  /** The classical standard errors are still to come. */
  seComing?: boolean;
  /** Classical estimates of what is no row here. */
  classicalOther?: { name: string; estimate: number; se?: number }[];
  posterior?: PosteriorSummary;
  /** What is predicted for a new row, in words. */
  prediction?: string;
}

export interface FittedEquation {
  /** What the equation gives: "logit P(failed = yes)". */
  lhs: string;
  /** The intercept, if there is one, then a slope for each covariate. */
  terms: FittedTerm[];
  factors: FittedFactor[];
}

export interface FittedFactor {
  name: string;
  /** The covariate whose slope its levels change; its effects hold around the covariate's average. */
  slopeOf?: string;
  /** Covariates at whose averages the effects hold, as their slopes differ by level. */
  at?: string[];
  /** Its levels are drawn from a population. */
  random: boolean;
  levels: FittedLevel[];
  /** Of a random factor's population. */
  spread?: FittedTerm;
}

/** A learned figure. What is not known is left out. */
export interface FittedTerm {
  /** Of the node or parameter. */
  id: string;
  label: string;
  intercept?: true;
  /** "perSD": per standard deviation of the covariate. */
  scale?: FigureScale;
  /** The covariate counts from here: without an intercept the line of a centred one goes through 0 there. */
  countsFrom?: number;
  mean?: number;
  sd?: number;
  median?: number;
  /** The ends of the 95 % interval; both or neither. */
  lo?: number;
  hi?: number;
  samplingError?: number;
  classical?: ClassicalFigures;
}

export interface FittedLevel extends FittedTerm {
  level: string;
  /** The others count against it, so its effect is 0. */
  reference?: true;
}

type FigureScale = 'raw' | 'perSD';

export interface ClassicalFigures {
  estimate: number;
  se?: number;
  lo?: number;
  hi?: number;
  ciMethod?: string;
  wilson?: [number, number];
  /** Of a random factor's level, given the estimates; no standard error. */
  conditionalSd?: number;
  scale?: FigureScale;
}

export interface FitDisagreement {
  /** Of the figure, or "fit". */
  id: string;
  text: string;
}
