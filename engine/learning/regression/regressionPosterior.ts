import type { GlmSpec } from '../../../common/document/learningTypes';
import type { BatchFunction } from '../../numeric/optimise';
import type { RandomStream } from '../../numeric/random';
import { guessedWork } from '../../work/guessedWork';
import type { Stop } from '../../work/stop';
import type { KindPosterior, PosteriorRequest } from '../kinds/kindRules';
import { columnsOf, posteriorPlaces, seek, worthIn } from '../posteriorPlaces';
import type { Proposal } from '../proposal';
import { gaussianModel } from './gaussianModel';
import { learnedRegression } from './learnedCoefficients';
import { summedRows } from './manyRows';
import { nestedProposal } from './nestedProposal';
import type { Design } from './regressionDesign';
import { countTerm, likelihoodModel } from './regressionLikelihoods';
import type { RegressionModel } from './regressionModel';
import { asShown } from './scales';

const MANY_CELLS = 4000;
/** Draws that show what a proposal is worth. */
const PILOT = 500;
/** Of a proposal; there is no other way than to make more draws. */
const LEAST_WORTH = 0.007;
/** So much a draw may count, so that enough are made. */
const MOST_WORK = 3e5;
/** Likelihoods that a search and a draw take, about, and what an operation counts in a run. */
const [PASSES, PASSES_OF_DRAW, UNIT] = [3000, 3, 2e-3];
/** How many likelihoods a draw from a proposal is worth. */
const OF_PROPOSAL = 10;

/** Nothing where the posterior is too wide or too bent to be drawn from. */
export function regressionPosterior(
  spec: GlmSpec,
  design: Design,
  random: RandomStream,
  stop: Stop,
  { run, draws = 0 }: Pick<PosteriorRequest, 'run' | 'draws'> = {},
): KindPosterior | undefined {
  const search = (model: RegressionModel, proposal?: Proposal & { work: number }) => {
    const { dimensions, terms } = model;
    const work = UNIT * (proposal ? OF_PROPOSAL * terms + proposal.work : terms);
    const guessed = guessedWork(run, (proposal ? PILOT : PASSES) * work);
    const likelihood: BatchFunction = (places, count) => {
      guessed.done(count * work);
      return model.likelihood(places, count);
    };
    const worth = proposal ? worthIn(likelihood, proposal, columnsOf(dimensions, PILOT), random) : 0;
    const sought = proposal
      ? { likelihood, proposal, worth, terms: Math.max(terms, Math.min(MOST_WORK, terms + proposal.work)) }
      : seek(likelihood, new Float64Array(dimensions), random, stop, { terms });
    guessed.end();
    return sought && (!proposal || worth > LEAST_WORTH)
      ? { model, sought, work: PASSES_OF_DRAW * work }
      : undefined;
  };
  // Many rows are dear to go through, and leave coefficients close to normal.
  const many = design.rows.length * design.terms.length > MANY_CELLS;
  const nested = design.spreads.length || many ? nestedProposal(spec, design, stop, run) : undefined;
  const aroundMode = () => {
    if (!nested) return undefined;
    const model = likelihoodModel(spec, design, stop, true);
    const { centre } = nested;
    return search((centre && summedRows(model, nested, { spec, design, centre }, random)) ?? model, nested);
  };
  // These two have a spread or cut points to learn.
  const isEmpty = !design.terms.length && !design.spreads.length;
  if (isEmpty && design.family !== 'gaussian' && design.family !== 'ordinal')
    return nothingLearned(likelihoodModel(spec, design, stop), design);
  const found =
    aroundMode() ??
    search(
      design.family === 'gaussian' ? gaussianModel(spec, design, stop) : likelihoodModel(spec, design, stop),
    );
  if (!found) return undefined;
  const { model, sought, work } = found;
  const { dimensions } = model;
  run?.expect(work * draws);
  const exact = model.exact?.();
  const constant = countTerm(design);
  return {
    rows: design.rows.length,
    learned: (drawn) => learnedRegression(design, drawn, exact),
    forms: exact?.forms ?? new Map(),
    logEvidence: exact?.logEvidence,
    work,
    draw(count, stream) {
      const { places, logEvidence, effective } = posteriorPlaces(sought, dimensions, count, stream);
      const columns = asShown(design, model.parameters(places, count, stream));
      addWorkingParameters(columns);
      return { columns, logEvidence: logEvidence + constant, effective };
    },
  };
}

/** Without any coefficient, as when a comparison leaves out the only one, the data are as likely as they are. */
function nothingLearned(model: RegressionModel, design: Design): KindPosterior {
  const logEvidence = model.likelihood([], 1)[0] + countTerm(design);
  return {
    rows: design.rows.length,
    learned: (drawn) => learnedRegression(design, drawn),
    forms: new Map(),
    logEvidence,
    draw: () => ({ columns: new Map(), logEvidence }),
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
