import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import type { KindPosterior } from './kinds/kindRules';
import { posteriorPlaces, seek } from './posteriorPlaces';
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
  /** What turns its sums into the evidence of the rows as they were given. */
  turn?: number;
  /** Tells, for each place drawn, what the nodes show. The same place comes as the same values. */
  show(values: Float64Array, random: RandomStream, put: (id: string, value: number) => void): void;
}

/**
 * Draws of less worth are a sign of several explanations, of which the nearest need not be the best: a model that fits its
 * data badly, as a season of the wrong length does, leaves such.
 */
const GOOD_WORTH = 0.3;

/** The posterior of a model whose likelihood is a function of a few numbers; without any it is closed. */
export function soughtPosterior(
  { model, rows, quantiles, work, logLikelihood, saddled, turn = 0, show }: SoughtModel,
  random: RandomStream,
  stop: Stop,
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
  const seekFrom = (severalSides: boolean) =>
    seek(likelihood, new Float64Array(dimensions), random, stop, { terms: work, saddled: severalSides });
  const seekBoth = () => {
    const near = saddled ? undefined : seekFrom(false);
    if (near && near.worth > GOOD_WORTH) return near;
    const far = seekFrom(true);
    return near && !(far && far.worth > near.worth) ? near : far;
  };
  const sought = dimensions ? seekBoth() : undefined;
  if (dimensions && !sought) return undefined;
  const closed = dimensions ? undefined : logLikelihood(new Float64Array()) + turn;
  return {
    rows,
    forms: new Map(),
    logEvidence: closed,
    learned: () => ({
      model,
      rows,
      method: dimensions ? 'weighted draws of the parameters, the rest summed out' : 'closed form',
      ...(!dimensions && { exact: 'exact: all parameters summed out' }),
    }),
    draw(count, stream) {
      const found = sought && posteriorPlaces(sought, dimensions, count, stream);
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
