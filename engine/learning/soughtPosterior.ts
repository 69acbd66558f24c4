import type { BatchFunction } from '../numeric/optimise';
import type { RandomStream } from '../numeric/random';
import { guessedWork } from '../work/guessedWork';
import { annealedPlaces, PASSES_OF_MOVED, ROUGH_WORTH } from './annealedDraws';
import type { KindPosterior, PosteriorRequest } from './kinds/kindRules';
import { peaksOf, posteriorPlaces, soughtIn } from './posteriorPlaces';
import { share } from './regression/regressionModel';

interface SoughtModel {
  /** What it is called in records. */
  model: string;
  rows: number;
  /** Each parameter at a share of its prior. */
  quantiles: ((share: number) => number)[];
  /** Operations that the likelihood of one place takes. */
  work: number;
  logLikelihood(values: Float64Array): number;
  /** Its likelihood has saddles in the middle of the priors: the search begins elsewhere. */
  saddled?: boolean;
  /** A place where its likelihood is about the highest, on the line of each prior's normal law. */
  start?: Float64Array;
  /** Parameters may take one another's place, so that the posterior has shapes which few pieces cover. */
  bent?: boolean;
  /** What turns its sums into the evidence of the rows as they were given. */
  turn?: number;
  /** Tells, for each place drawn, what the nodes show. The same place comes as the same values. */
  show(values: Float64Array, random: RandomStream, put: (id: string, value: number) => void): void;
}

/** Likelihoods that a search and a draw take, about. */
const [PASSES, PASSES_OF_DRAW] = [5000, 3];
/** What an operation counts in a run. */
const UNIT = 1e-3;

/** The posterior of a model whose likelihood is a function of a few numbers; without any it is closed. */
export function soughtPosterior(
  { model, rows, quantiles, work, logLikelihood, saddled, start, bent, turn = 0, show }: SoughtModel,
  {
    random,
    stop,
    run,
    draws = 0,
    search,
  }: Pick<PosteriorRequest, 'random' | 'stop' | 'run' | 'draws' | 'search'>,
): KindPosterior | undefined {
  const dimensions = quantiles.length;
  const valuesAt = (places: readonly Float64Array[], i: number) =>
    Float64Array.from(quantiles, (quantile, k) => quantile(share(places[k][i])));
  const likelihood = (places: readonly Float64Array[], count: number) => {
    const every = Math.max(1, Math.floor(1e6 / work));
    return Float64Array.from({ length: count }, (_, i) => {
      if (i % every === 0) stop.check();
      const found = logLikelihood(valuesAt(places, i));
      // Where a law closes up to a point there is no density to go by.
      return Number.isFinite(found) ? found : -Infinity;
    });
  };
  const seekPeaks = () => {
    run?.expect(draws * PASSES_OF_DRAW * work * UNIT);
    const guessed = guessedWork(run, PASSES * work * UNIT);
    const counted: BatchFunction = (places, count) => {
      guessed.done(count * work * UNIT);
      return likelihood(places, count);
    };
    const found = peaksOf(counted, dimensions, random, stop, { terms: work, saddled, start, rough: bent });
    guessed.end();
    return found;
  };
  const lies = search ?? (dimensions ? seekPeaks() : undefined);
  if (dimensions && !lies) return undefined;
  const sought = lies && soughtIn(likelihood, lies, work);
  const rough = bent && lies?.pieces && lies.worth < ROUGH_WORTH ? lies.pieces : undefined;
  const closed = dimensions ? undefined : logLikelihood(new Float64Array()) + turn;
  return {
    rows,
    forms: new Map(),
    logEvidence: closed,
    search: lies,
    work: (rough ? PASSES_OF_MOVED * dimensions : PASSES_OF_DRAW) * work * UNIT,
    learned: () => ({
      model,
      rows,
      method: dimensions
        ? 'weighted draws of the parameters, the rest summed out'
        : 'independent draws from the exact posterior',
    }),
    draw(count, stream) {
      const found = rough
        ? annealedPlaces(likelihood, rough, count, stream)
        : sought && posteriorPlaces(sought, dimensions, count, stream);
      const columns = new Map<string, Float64Array>();
      let at = 0;
      const put = (id: string, value: number) => {
        let column = columns.get(id);
        if (!column) columns.set(id, (column = new Float64Array(count)));
        column[at] = value;
      };
      const drawn = new Map<number, Float64Array>();
      for (; at < count; at++) {
        if (at % 16 === 0) stop.check();
        const which = found?.chosen[at] ?? 0;
        let values = drawn.get(which);
        if (!values) drawn.set(which, (values = found ? valuesAt(found.places, at) : new Float64Array()));
        show(values, stream, put);
      }
      if (!found) return { columns, logEvidence: closed! };
      return { columns, logEvidence: found.logEvidence + turn, effective: found.effective };
    },
  };
}
