import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import type { RandomStream } from '../../numeric/random';
import { priorLaw } from '../priorLaws';
import { coefficientPrior } from './priors';
import type { Design } from './regressionDesign';

/** Parameters along lines with standard normal priors, and how those of the network follow from them. */
export interface RegressionModel {
  dimensions: number;
  /** Terms that the likelihood of one place sums. */
  terms: number;
  likelihood(places: readonly Float64Array[], count: number): Float64Array;
  /** Writes the solved parameters of each place; what is known in closed form is drawn. */
  parameters(places: readonly Float64Array[], count: number, random: RandomStream): Map<string, Float64Array>;
  exact?(): ExactRegression | undefined;
}

/** The laws of the parameters, where these can be written down. */
export interface ExactRegression {
  forms: Map<string, ExactForm>;
  /** Of the coefficients on the scale on which the network does not hold them, where it is another one. */
  turned: Map<string, ExactForm>;
  logEvidence: number;
}

/** A parameter with a law of its own: its value at a place of the standard normal law. */
export interface Line {
  id: string;
  valueAt(place: number): number;
}

/** The spreads that effects share. */
export function spreadLines({ spreads }: Design): Line[] {
  return spreads.map(({ id, name, law, unit }) => {
    const { quantile } = priorLaw(law, name, 'positive');
    return { id, valueAt: (place) => quantile(share(place)) * unit };
  });
}

/** How the prior of each coefficient stands: around what, and how widely, by the values of the lines. */
export function coefficientLines(spec: GlmSpec, design: Design, lines: readonly Line[], suffix = '') {
  return design.terms.map((term) => {
    const prior = coefficientPrior(spec, design, term, suffix);
    if (prior.kind === 'normal') return { mean: prior.mean, sd: prior.sd, spread: -1 };
    if (prior.kind === 'spread')
      return { mean: 0, sd: 1, spread: lines.findIndex(({ id }) => id === prior.spread) };
    return { mean: 0, sd: 1, spread: -1, quantile: prior.quantile };
  });
}

/** Never quite 0 or 1, where laws may have no value. */
export function share(place: number): number {
  return Math.min(1 - 1e-15, Math.max(1e-300, standardNormalCdf(place)));
}
