import type { GlmSpec } from '../../../common/document/learningTypes';
import type { ExactForm } from '../../../common/document/resultTypes';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import type { KindPosterior } from '../kinds/kindRules';
import { posteriorPlaces, seek } from '../posteriorPlaces';
import { priorLaw } from '../priorLaws';
import type { Proposal } from '../proposal';
import type { Design } from './design';
import { gaussianModel } from './gaussian';
import { learnedRegression } from './learnedCoefficients';
import { likelihoodModel } from './likelihoods';
import { nestedProposal } from './nestedProposal';
import { coefficientPrior } from './priors';

/** Parameters along lines with standard normal priors, and how those of the network follow from them. */
export interface RegressionModel {
  dimensions: number;
  /** Terms that the likelihood of one place sums. */
  terms: number;
  likelihood(places: readonly Float64Array[], count: number): Float64Array;
  /** Writes the parameters of each place; what is known in closed form is drawn. */
  parameters(places: readonly Float64Array[], count: number, random: RandomStream): Map<string, Float64Array>;
  exact?(): { forms: Map<string, ExactForm>; logEvidence: number } | undefined;
}

const MANY_CELLS = 20_000;

/** Nothing where the posterior is too wide or too bent to be drawn from. */
export function regressionPosterior(
  spec: GlmSpec,
  design: Design,
  random: RandomStream,
  stop: Stop,
): KindPosterior | undefined {
  const search = (model: RegressionModel, proposal?: Proposal) => {
    const { likelihood, dimensions, terms } = model;
    const sought = seek(likelihood, new Float64Array(dimensions), random, stop, { terms, proposal });
    return sought && { model, sought };
  };
  // Many rows are dear to go through, and leave coefficients close to normal.
  const many = design.rows.length * design.terms.length > MANY_CELLS;
  const nested = design.spreads.length || many ? nestedProposal(spec, design, stop) : undefined;
  const found =
    (nested && search(likelihoodModel(spec, design, stop, true), nested)) ??
    search(
      design.family === 'gaussian' ? gaussianModel(spec, design, stop) : likelihoodModel(spec, design, stop),
    );
  if (!found) return undefined;
  const { model, sought } = found;
  const { dimensions } = model;
  const exact = model.exact?.();
  return {
    rows: design.rows.length,
    learned: (drawn) => learnedRegression(design, drawn, !!exact),
    forms: exact?.forms ?? new Map(),
    logEvidence: exact?.logEvidence,
    draw(count, stream) {
      const { places, logEvidence } = posteriorPlaces(sought, dimensions, count, stream);
      const columns = model.parameters(places, count, stream);
      addWorkingParameters(columns);
      return { columns, logEvidence };
    },
  };
}

/** Parameters from which others are made in the network follow from these as well. */
function addWorkingParameters(columns: Map<string, Float64Array>) {
  const sigma = columns.get('sigma');
  if (sigma)
    columns.set(
      'precision_sigma',
      sigma.map((each) => 1 / each ** 2),
    );
  for (let k = 2; columns.has(`cut_${k}`); k++) {
    const before = columns.get(`cut_${k - 1}`)!;
    columns.set(
      `gap_${k}`,
      columns.get(`cut_${k}`)!.map((cut, i) => cut - before[i]),
    );
  }
}

/** A parameter with a law of its own: its value at a place of the standard normal law. */
export interface Line {
  id: string;
  valueAt(place: number): number;
}

/** The spreads that effects share. */
export function spreadLines({ spreads }: Design): Line[] {
  return spreads.map(({ id, name, law }) => {
    const { quantile } = priorLaw(law, name, 'positive');
    return { id, valueAt: (place) => quantile(share(place)) };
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
