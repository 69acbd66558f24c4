/*
 * Puts a regression into words for the user: its title, description, formula and the way it is
 * solved, plus a few defaults that those words and the settings rest on. The texts are chosen from
 * two sources: the form, which holds the settings, and the columns, which hold the family found
 * from the data. The method notes combine the closed-form check with the prior scale, so the words
 * change together with the settings. The functions keep no state and change nothing they are
 * given.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import { defaultPriors } from '../../../common/learning/defaultPriors';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import {
  type RegressionFamily,
  type RegressionLink,
  regressionLabel,
} from '../../../common/learning/regressionKinds';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import type { RegressionColumns } from './regressionColumns';
import { type RegressionForm, regressionKindEntry, USUAL_SCALE } from './regressionForm';

/** What the regression is called. */
export function regressionTitle({ kind, link }: RegressionForm, family: RegressionFamily): string {
  // The family is passed in because the kind alone does not settle it: a logistic form can turn
  // out bernoulli or binomial, depending on the columns.
  return regressionLabel(regressionKindEntry(kind).label, family, link);
}

const YES_NO =
  'Learns how the chance of a yes/no outcome depends on covariates, from one row per observation (or k successes out of m trials per row).';

/**
 * Keyed by the family type, so a new family does not compile until it has a text here.
 */
const DESCRIPTIONS: Record<RegressionFamily, string> = {
  gaussian:
    'Learns how a numeric outcome depends on a set of covariates — an intercept, a slope for each covariate and the spread around the line — from one row per observation. Each coefficient comes with its uncertainty, and a prediction row gives the outcome for new covariate values.',
  poisson:
    'Learns how a count (events, failures, arrivals) depends on covariates, optionally per unit of exposure such as time or distance, from one row per observation.',
  categorical:
    'Learns how the chances of an outcome with several categories depend on covariates, from one row per observation; the first category is the reference the others are compared with.',
  ordinal:
    'Learns how the chances of an ordered outcome (a grade, a rating, low / medium / high) depend on covariates, from one row per observation. One linear predictor moves a hidden score, and learned cut points between the levels turn the score into the chance of each level (an ordered probit). You state the levels’ order, lowest first.',
  bernoulli: YES_NO,
  binomial: YES_NO,
};

export function regressionDescription({ kind }: RegressionForm, family: RegressionFamily): string {
  // A kind that is an experiment design brings its own text; the family's text serves the other
  // kinds.
  return experimentDesignEntry(kind)?.description ?? DESCRIPTIONS[family];
}

/** The model in a line. */
export function regressionFormulaLine(
  family: RegressionFamily,
  link: RegressionLink,
  { intercept, standardise }: Pick<RegressionForm, 'intercept' | 'standardise'>,
): string {
  const scale = standardise
    ? 'Covariates are standardised, so coefficients are per SD of each covariate.'
    : 'Coefficients are in the covariates’ own units.';
  // The key with the link is tried first: "bernoulli probit" has its own line, while "gaussian
  // identity" finds none and falls back to "gaussian".
  const formula = FORMULAS[`${family} ${link}`] ?? FORMULAS[family];
  // Without an intercept the exact text "β₀ + " is cut out, so "Normal(β₀ + Σβⱼxᵢⱼ, σ²)" reads
  // "Normal(Σβⱼxᵢⱼ, σ²)". The formulas must keep that spelling and spacing; those for categorical
  // and ordinal do not contain it and stay as they are.
  return `${intercept ? formula : formula.replace('β₀ + ', '')} ${scale}`;
}

/**
 * Keys are a family, or a family and a link with one space between. The compiler does not check
 * them, so each family needs its plain entry as the fallback.
 */
const FORMULAS: Record<string, string> = {
  gaussian: 'yᵢ ~ Normal(β₀ + Σβⱼxᵢⱼ, σ²): linear regression with a learned residual SD.',
  bernoulli: 'P(yᵢ = True) = logistic(β₀ + Σβⱼxᵢⱼ), a two-state softmax.',
  'bernoulli probit': 'P(yᵢ = True) = Φ(β₀ + Σβⱼxᵢⱼ), the closed-form probit node.',
  binomial: 'kᵢ ~ Binomial(mᵢ, g⁻¹(β₀ + Σβⱼxᵢⱼ)) with per-row trials mᵢ.',
  poisson: 'yᵢ ~ Poisson(exp(β₀ + Σβⱼxᵢⱼ [+ log exposureᵢ])): a log-linear rate model.',
  categorical:
    'P(yᵢ = k) = softmax over one linear predictor per non-reference class (the first label is the reference).',
  ordinal:
    'P(yᵢ ≤ level k) = Φ(cₖ − Σβⱼxᵢⱼ): an ordered probit with learned cut points c₁ < c₂ < … between the levels; no intercept (the cut points carry it).',
};

interface MethodNotes {
  lines: string[];
  /** What takes longer, because it is sampled. */
  sampled?: string;
}

const AROUND_MODE = 'The coefficients are sampled around their most likely values.';

/** Whether the coefficients have a closed form given the residual spread. */
export function isClosedForm(
  { coefficients, selection }: RegressionForm,
  { family, factors }: RegressionColumns,
): boolean {
  // A factor list without entries passes too. One random factor or a learned scale is enough to
  // rule the closed form out.
  const isFixed = coefficients !== 'learned' && factors.every(({ effect }) => effect === 'fixed');
  return family === 'gaussian' && isFixed && !selection;
}

/** Which parts the engine solves exactly. */
export function regressionMethodNotes(form: RegressionForm, columns: RegressionColumns): MethodNotes {
  const { coefficients, spreadForm } = form;
  const { family } = columns;
  const isLearned = coefficients === 'learned';
  const isLinear = family === 'gaussian';
  // Needs at least two random factors outside the linear family; a single grouping factor does not
  // count as crossed.
  const isCrossed = !isLinear && columns.factors.filter(({ effect }) => effect === 'random').length > 1;
  // One note per family, looked up at once. Poisson has none, since its sentence is among the
  // sampled parts below. A linear model has three cases: not closed form, closed form with a
  // custom prior on the spread, and closed form with the recommended spread.
  const own = {
    gaussian: !isClosedForm(form, columns)
      ? AROUND_MODE
      : spreadForm === 'sd'
        ? 'The coefficients are solved exactly given the spread.'
        : 'With the recommended spread, the coefficients and the spread are solved exactly.',
    ordinal:
      'Each row is a closed-form ordered probit: the chance of each level from the linear predictor and the cut points.',
    poisson: undefined,
    ...{ bernoulli: AROUND_MODE, binomial: AROUND_MODE, categorical: AROUND_MODE },
  }[family];
  const scale = priorScale(form);
  const ofOutcome = isLinear ? ' in standard deviations of the outcome,' : '';
  // A typed scale of 3 in a standardised linear model reads "3 in standard deviations of the
  // outcome, on standardised covariates"; without standardising it is just "3". With no scale to
  // name, the text says how it follows the units.
  const deviation =
    scale === undefined
      ? usualScaleText(isLinear)
      : `${scale}${form.standardise ? `${ofOutcome} on standardised covariates` : ''}`;
  // Conditions that do not hold leave false or undefined behind, which the filter removes before
  // the sentences are joined in this order.
  const sampled = [
    isLinear && spreadForm === 'sd' && 'The custom prior on the spread is sampled.',
    family === 'poisson' && 'Poisson regression has no exact form: the coefficients are sampled.',
    family === 'ordinal' && 'The coefficients and the cut points are sampled.',
    isLearned && 'Learning the shared scale is sampled.',
    isCrossed && 'The effects of several grouping factors are sampled together.',
  ].filter(Boolean);
  // Spreading a length of 0 adds nothing, so `sampled` is absent, not an empty text, when all
  // parts are exact.
  return {
    lines: [
      ...(own ? [own] : []),
      isLearned
        ? 'Coefficients share a learned scale, pulling small effects towards 0 (shrinkage).'
        : `Coefficients: a wide Normal prior centred on 0 (SD ${deviation}) — weak, so the data decide.`,
    ],
    ...(sampled.length && {
      sampled: `${sampled.join(' ')} That takes ${isCrossed ? 'minutes where these have hundreds of levels' : 'a little longer than the exact parts'}.`,
    }),
  };
}

/** The coefficients' prior deviation; nothing where it follows the units of outcome and covariates. */
export function priorScale({ scale, standardise }: RegressionForm): number | undefined {
  // A typed scale counts only when positive: "-1" is treated as if nothing had been typed.
  return positiveOrNone(scale) ?? (standardise ? USUAL_SCALE : undefined);
}

/** How the prior deviation follows the units. */
export function usualScaleText(isLinear: boolean): string {
  // A linear slope is measured in outcome units per covariate unit, so its prior has to follow
  // both spreads. The other families' linear predictors have no outcome unit to follow.
  return `${USUAL_SCALE}${isLinear ? ' × the outcome’s spread' : ''} for each spread of the covariate`;
}

export function positiveOrNone(text: string | undefined): number | undefined {
  const value = numberOrNull(text);
  // Zero, negative numbers and text that is no number all give undefined, so callers can fall back
  // with `??`.
  return value !== null && value > 0 ? value : undefined;
}

/** Wide for the data: up to ten times the outcome's own deviation. */
export function defaultResidualPrior({ outcome }: RegressionColumns, table: DataTable): string {
  const column = table.columns.indexOf(outcome ?? '');
  // Rows without a numeric outcome are dropped. Covariates are left empty, as only the outcome's
  // values are handed on for this prior.
  const rows = table.rows.flatMap((row) => {
    const y = numberOrNull(row[column]);
    return y === null ? [] : [{ x: [], y }];
  });
  return defaultPriors('glm', { spreadForm: 'sd', rows }).sigmaPrior ?? '';
}
