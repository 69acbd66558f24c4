import { entryOf } from '../../../common/document/entryOf';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { gammaQuantile } from '../../../common/laws/inverseFunctions';
import { positive } from '../kinds/rowGroups';
import { priorLaw } from '../priorLaws';
import type { Design, Term } from './regressionDesign';
import { residualSize } from './residualSize';

export const DEFAULT_SCALE = 2.5;
/** Nothing says where the intercept lies but the data. */
const INTERCEPT_SCALES = 10;

/**
 * The prior of a solved coefficient: normal around a number with a known or a learned spread, or a law that a user gave.
 */
type CoefficientPrior =
  | { kind: 'normal'; mean: number; sd: number }
  | { kind: 'spread'; spread: string }
  | { kind: 'law'; quantile(share: number): number };

export function coefficientPrior(spec: GlmSpec, design: Design, term: Term, suffix = ''): CoefficientPrior {
  const { unit } = term;
  const given = givenLaw(spec, term, suffix);
  if (given) {
    const { quantile } = priorLaw(given, `the coefficient of ${term.name}`);
    const normal = normalNumbers(given);
    if (normal) return { kind: 'normal', mean: normal.mean * unit, sd: Math.sqrt(normal.variance) * unit };
    return { kind: 'law', quantile: (share) => quantile(share) * unit };
  }
  if (term.spread) return { kind: 'spread', spread: term.spread };
  const { deviation, average, standardised } = design;
  const { coefPrior } = spec;
  const typed = coefPrior?.treatment === 'fixed' ? coefPrior.scale : undefined;
  const usual = ((standardised && typed) || DEFAULT_SCALE) * deviation;
  if (term.kind === 'intercept') return { kind: 'normal', mean: average, sd: INTERCEPT_SCALES * usual };
  // In the covariates' own units a typed scale is one of the coefficients themselves.
  return { kind: 'normal', mean: 0, sd: !standardised && typed ? typed * unit : usual };
}

/** The law that the network shows for a coefficient. */
export function coefficientLaw(spec: GlmSpec, design: Design, term: Term, suffix = ''): string {
  const given = givenLaw(spec, term, suffix);
  if (given) return priorLaw(given, `the coefficient of ${term.name}`).text;
  const { unit, kind } = term;
  const prior = coefficientPrior(spec, design, term, suffix);
  if (prior.kind === 'spread')
    return kind === 'slope' && unit !== 1
      ? `Normal(0, (${prior.spread} / ${unit})^2)`
      : `Normal(0, ${prior.spread}^2)`;
  if (prior.kind === 'law') throw new Error('Only given laws are no normal ones.');
  const mean = kind === 'intercept' ? atZero(design, `${prior.mean}`, '-', suffix) : prior.mean / unit;
  return `Normal(${mean}, ${(prior.sd / unit) ** 2})`;
}

/** What is known of an average row, as the covariates' own units have it: at 0. */
export function atZero(
  { terms, standardised, centre }: Design,
  text: string,
  sign: '+' | '-',
  suffix = '',
): string {
  const slopes = terms.filter(
    ({ kind, covariate }) => kind === 'slope' && !standardised && centre[covariate!],
  );
  return [text, ...slopes.map(({ id, covariate }) => `${sign} ${centre[covariate!]} * ${id}${suffix}`)]
    .join(' ')
    .replaceAll('- -', '+ ')
    .replaceAll('+ -', '- ');
}

/** The numbers of a normal law; nothing for any other. */
export function normalNumbers(law: string): { mean: number; variance: number } | undefined {
  const [, mean, variance] = /^\s*Normal\s*\(\s*([^,()]+)\s*,\s*([^,()]+)\s*\)\s*$/.exec(law) ?? [];
  return Number(variance) > 0 ? { mean: Number(mean), variance: Number(variance) } : undefined;
}

function givenLaw({ coefPriors }: GlmSpec, { id }: Term, suffix: string): string | undefined {
  const given = entryOf(coefPriors, `${id}${suffix}`);
  if (typeof given === 'string') return given.trim() || undefined;
  const { law, prior, expression } = (given ?? {}) as Record<string, unknown>;
  const text = law ?? prior ?? expression;
  return typeof text === 'string' && text.trim() ? text : undefined;
}

/** The residual spread's prior, whole: what was left open of it is taken from the data. */
export function residualPrior(
  spec: GlmSpec,
  design: Design,
): Required<Pick<GlmSpec, 'spreadForm'>> & Pick<GlmSpec, 'sigmaPrior' | 'sigmaSpread'> {
  const { spreadForm, sigmaPrior, sigmaSpread } = spec;
  if (spreadForm === 'sd' || (!sigmaSpread && sigmaPrior)) return { spreadForm: 'sd', sigmaPrior };
  const { typical = Number(residualSize(design).toPrecision(3)), weight = 1 } = sigmaSpread ?? {};
  return { spreadForm: 'precision', sigmaSpread: { typical, weight } };
}

/** The residual spread at a share of its prior. */
export function residualSpread(spec: GlmSpec, design: Design): { quantile(share: number): number } {
  const { sigmaPrior, sigmaSpread } = residualPrior(spec, design);
  if (!sigmaSpread) return priorLaw(sigmaPrior, 'the residual spread σ', 'positive');
  const size = positive(sigmaSpread.typical, 'The typical size of the residual spread σ');
  const shape = positive(sigmaSpread.weight, 'The worth of the residual spread σ') / 2;
  // From the upper end of the precision, where small spreads lie.
  return { quantile: (share) => size * Math.sqrt(shape / gammaQuantile(shape, 1 - share, share)) };
}
