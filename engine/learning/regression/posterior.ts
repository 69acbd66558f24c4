/*
 * Finds a regression's posterior and hands back a way to draw from it. A model and, where it pays,
 * a nested proposal go into a search; what that finds is kept and used again by each later call of
 * `draw`. Drawn places become parameters, then the columns that are shown, and last the columns
 * derived from those.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { RandomStream } from '../../numeric/random';
import type { Stop } from '../../work/stop';
import type { KindPosterior } from '../kinds/kindRules';
import { posteriorPlaces, seek } from '../posteriorPlaces';
import type { Proposal } from '../proposal';
import type { Design } from './design';
import { gaussianModel } from './gaussian';
import { learnedRegression } from './learnedCoefficients';
import { countTerm, likelihoodModel } from './likelihoods';
import { nestedProposal } from './nestedProposal';
import type { RegressionModel } from './regressionModel';
import { asShown } from './scales';

const MANY_CELLS = 20_000;

/** Nothing where the posterior is too wide or too bent to be drawn from. */
export function regressionPosterior(
  spec: GlmSpec,
  design: Design,
  random: RandomStream,
  stop: Stop,
): KindPosterior | undefined {
  // Keeps the model beside what was found, since the draws must be turned into parameters by the
  // same model that was searched.
  const search = (model: RegressionModel, proposal?: Proposal) => {
    const { likelihood, dimensions, terms } = model;
    const sought = seek(likelihood, new Float64Array(dimensions), random, stop, { terms, proposal });
    return sought && { model, sought };
  };
  // Many rows are dear to go through, and leave coefficients close to normal.
  const many = design.rows.length * design.terms.length > MANY_CELLS;
  const nested = design.spreads.length || many ? nestedProposal(spec, design, stop) : undefined;
  // The plain search runs both when there is no nested proposal and when the search with it finds
  // nothing. Gaussian designs always come here, as `nestedProposal` gives nothing for them.
  const found =
    (nested && search(likelihoodModel(spec, design, stop, true), nested)) ??
    search(
      design.family === 'gaussian' ? gaussianModel(spec, design, stop) : likelihoodModel(spec, design, stop),
    );
  if (!found) return undefined;
  const { model, sought } = found;
  const { dimensions } = model;
  const exact = model.exact?.();
  // Added to the log evidence of the draws only; an exact evidence is passed on as it is.
  const constant = countTerm(design);
  return {
    rows: design.rows.length,
    learned: (drawn) => learnedRegression(design, drawn, exact),
    forms: exact?.forms ?? new Map(),
    logEvidence: exact?.logEvidence,
    draw(count, stream) {
      const { places, logEvidence, effective } = posteriorPlaces(sought, dimensions, count, stream);
      const columns = asShown(design, model.parameters(places, count, stream));
      addWorkingParameters(columns);
      return { columns, logEvidence: logEvidence + constant, effective };
    },
  };
}

/** Parameters from which others are made in the network follow from these as well. */
function addWorkingParameters(columns: Map<string, Float64Array>) {
  // A sigma of 2 gives a precision of 0.25, draw by draw.
  const sigma = columns.get('sigma');
  if (sigma)
    columns.set(
      'precision_sigma',
      sigma.map((each) => 1 / each ** 2),
    );
  // Stops at the first missing cut point, so they must be numbered without holes. Cuts at -1, 0.5
  // and 2 give gap_2 = 1.5 and gap_3 = 1.5.
  for (let k = 2; columns.has(`cut_${k}`); k++) {
    const before = columns.get(`cut_${k - 1}`)!;
    columns.set(
      `gap_${k}`,
      columns.get(`cut_${k}`)!.map((cut, i) => cut - before[i]),
    );
  }
}
