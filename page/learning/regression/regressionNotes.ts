import type { DataTable } from '../../../common/document/documentTypes';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import {
  type RegressionFamily,
  type RegressionLink,
  regressionLabel,
} from '../../../common/learning/regressionKinds';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import type { RegressionColumns } from './regressionColumns';
import { type RegressionForm, regressionKindEntry } from './regressionForm';

/** What the regression is called. */
export function regressionTitle({ kind, link }: RegressionForm, family: RegressionFamily): string {
  return regressionLabel(regressionKindEntry(kind).label, family, link);
}

const YES_NO =
  'Learns how the chance of a yes/no outcome depends on covariates, from one row per observation (or k successes out of m trials per row).';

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
  return experimentDesignEntry(kind)?.description ?? DESCRIPTIONS[family];
}

/** The model in a line. */
export function regressionFormulaLine(
  family: RegressionFamily,
  link: RegressionLink,
  standardise: boolean,
): string {
  const scale = standardise
    ? 'Covariates are standardised, so coefficients are per SD of each covariate.'
    : 'Coefficients are in the covariates’ own units.';
  return `${FORMULAS[`${family} ${link}`] ?? FORMULAS[family]} ${scale}`;
}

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

/** Which parts the engine solves exactly. */
export function regressionMethodNotes(
  form: RegressionForm,
  { family, factors }: RegressionColumns,
): MethodNotes {
  const { coefficients, spreadForm, scale } = form;
  const isLearned = coefficients === 'learned';
  const isLinear = family === 'gaussian';
  const isExact =
    isLinear && !isLearned && !form.selection && factors.every(({ effect }) => effect === 'fixed');
  const own = {
    gaussian: !isExact
      ? AROUND_MODE
      : spreadForm === 'sd'
        ? 'The coefficients are solved exactly given the spread.'
        : 'With the recommended spread, the coefficients and the spread are solved exactly.',
    ordinal:
      'Each row is a closed-form ordered probit: the chance of each level from the linear predictor and the cut points.',
    poisson: undefined,
    ...{ bernoulli: AROUND_MODE, binomial: AROUND_MODE, categorical: AROUND_MODE },
  }[family];
  const deviation = priorScale(scale);
  const ofOutcome = isLinear ? ' in standard deviations of the outcome,' : '';
  const units = form.standardise ? `${ofOutcome} on standardised covariates` : '';
  const sampled = [
    isLinear && spreadForm === 'sd' && 'The custom prior on the spread is sampled.',
    family === 'poisson' && 'Poisson regression has no exact form: the coefficients are sampled.',
    family === 'ordinal' && 'The coefficients and the cut points are sampled.',
    isLearned && 'Learning the shared scale is sampled.',
  ].filter(Boolean);
  return {
    lines: [
      ...(own ? [own] : []),
      isLearned
        ? 'Coefficients share a learned scale, pulling small effects towards 0 (shrinkage); a scale prior like Uniform(0, 10) suits standardised covariates.'
        : `Coefficients: a wide Normal prior centred on 0 (SD ${deviation}${units}) — weak, so the data decide.`,
    ],
    ...(sampled.length && {
      sampled: `${sampled.join(' ')} That takes a little longer than the exact parts.`,
    }),
  };
}

/** The coefficients' prior deviation; what cannot be one counts as the usual. */
export function priorScale(text: string): number {
  const scale = numberOrNull(text);
  return scale !== null && scale > 0 ? scale : 2.5;
}

/** Wide for the data: up to ten times the outcome's own deviation. */
export function defaultResidualPrior({ outcome }: RegressionColumns, table: DataTable): string {
  const column = table.columns.indexOf(outcome ?? '');
  const values = table.rows.flatMap((row) => numberOrNull(row[column]) ?? []);
  if (values.length < 2) return 'Uniform(0.0, 100.0)';
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const variance = values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (values.length - 1);
  const deviation = Math.max(Math.sqrt(variance), 1e-12);
  return `Uniform(0.0, ${Number((10 * deviation).toPrecision(6))})`;
}
