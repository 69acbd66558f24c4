import type { GlmSpec } from '../../../common/document/learningTypes';
import { priorLaw } from '../priorLaws';
import type { Design, Term } from './design';

const DEFAULT_SCALE = 2.5;

/** The prior of a coefficient: normal around a number with a known or a learned spread, or a law that a user gave. */
type CoefficientPrior =
  | { kind: 'normal'; mean: number; sd: number }
  | { kind: 'spread'; spread: string }
  | { kind: 'law'; text: string; quantile(share: number): number };

export function coefficientPrior(spec: GlmSpec, design: Design, term: Term, suffix = ''): CoefficientPrior {
  const given = givenLaw(spec.coefPriors?.[`${term.id}${suffix}`]);
  if (given) {
    const law = priorLaw(given, `the coefficient of ${term.name}`);
    const [, mean, variance] = /^\s*Normal\s*\(\s*([^,()]+)\s*,\s*([^,()]+)\s*\)\s*$/.exec(given) ?? [];
    if (Number(variance) > 0) return { kind: 'normal', mean: Number(mean), sd: Math.sqrt(Number(variance)) };
    return { kind: 'law', text: law.text, quantile: law.quantile };
  }
  if (term.spread) return { kind: 'spread', spread: term.spread };
  const { coefPrior } = spec;
  const scale = (coefPrior?.treatment === 'fixed' && coefPrior.scale) || DEFAULT_SCALE;
  const unit = design.family === 'gaussian' && design.standardised ? design.deviation : 1;
  if (term.kind === 'intercept') return { kind: 'normal', mean: design.average, sd: 10 * scale * unit };
  return { kind: 'normal', mean: 0, sd: scale * unit };
}

export function priorText(prior: CoefficientPrior): string {
  if (prior.kind === 'law') return prior.text;
  return prior.kind === 'spread' ? `Normal(0, ${prior.spread}^2)` : `Normal(${prior.mean}, ${prior.sd ** 2})`;
}

function givenLaw(given: unknown): string | undefined {
  if (typeof given === 'string') return given.trim() || undefined;
  const { law, prior, expression } = (given ?? {}) as Record<string, unknown>;
  const text = law ?? prior ?? expression;
  return typeof text === 'string' && text.trim() ? text : undefined;
}

/** The residual spread at a share of its prior. */
export function residualSpread(
  spec: GlmSpec,
  { deviation }: Design,
): { text: string; quantile(share: number): number } {
  const { spreadForm, sigmaPrior, sigmaSpread } = spec;
  if (spreadForm === 'sd' || (!sigmaSpread && sigmaPrior))
    return priorLaw(
      sigmaPrior || `Uniform(0.0, ${Number((10 * deviation).toPrecision(6))})`,
      'the residual spread σ',
      'positive',
    );
  const { typical, weight } = sigmaSpread ?? { typical: deviation, weight: 1 };
  const precision = priorLaw(
    `Gamma(${weight / 2}, ${2 / (weight * typical ** 2)})`,
    'the residual spread σ',
    'positive',
  );
  return { text: precision.text, quantile: (share) => 1 / Math.sqrt(precision.quantile(1 - share)) };
}
