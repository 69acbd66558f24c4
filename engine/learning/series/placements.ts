import { logGamma } from '../../../common/laws/specialFunctions';
import { keptFor } from '../../../common/lists/keptFor';
import type { RandomStream } from '../../numeric/random';
import { Refusal } from '../../work/refusal';
import { type Ahead, freely } from './ahead';
import type { SeriesData } from './seriesData';
import type { SeriesModel, SeriesParameter } from './seriesModel';

/** Every pair of rows may be the ends of a stretch. */
const MOST_ROWS = 3000;
/** A part so much smaller, in logarithms, adds nothing to a sum. */
const NOTHING = 40;
/** Where nothing is shared. */
const NONE = new Float64Array();

/** What a stretch of a series says: its own parameters are summed out. */
export interface Stretches {
  /** The logarithm of the evidence of rows from … to − 1. */
  evidence(from: number, to: number): number;
  /** Its parameters, drawn from what the rows leave. */
  parameters(from: number, to: number, random: RandomStream): number[];
  /** The value of a later row, `step` rows after the last one known. */
  next(parameters: number[], row: number, step: number, ahead: Ahead): number;
}

interface ChangingSeries {
  changes: number;
  /** Those that all stretches share; everything else is summed out for given ones. */
  parameters: SeriesParameter[];
  /** Those of each stretch. */
  own: SeriesParameter[];
  stretches(shared: Float64Array): Stretches;
  /** What regressors add in each row, the forecast rows too. */
  effects(shared: Float64Array): Float64Array;
}

/** A series that changes all at once a few times: every placement of the changes is weighed. */
export function changing(
  data: SeriesData,
  { changes, parameters, own, stretches, effects }: ChangingSeries,
): SeriesModel {
  const rows = data.values[0].length;
  const count = Math.max(0, Math.min(3, Math.round(changes)));
  if (rows < 2 * (count + 1)) throw new Refusal('The series is too short for so many changes.');
  if (rows > MOST_ROWS)
    throw new Refusal(`Changes are sought in at most ${MOST_ROWS.toLocaleString('en')} rows.`);
  const closed = Array.from({ length: count + 1 }, (_, k) =>
    own.map((parameter) => ({
      ...parameter,
      id: `${parameter.id}_${k + 1}`,
      name: `${parameter.name}, stretch ${k + 1}`,
    })),
  ).flat();
  const kept = keptFor((shared: Float64Array) => placements(rows, count, stretches(shared)));
  const placed = (shared: Float64Array) => kept(parameters.length ? shared : NONE);
  /** The series up to a row. */
  const upTo = (end: number): SeriesModel => ({
    parameters,
    closed,
    changes: count,
    work: count > 1 ? (count - 1) * rows * rows * 6 : rows * (count + 1) * 10,
    logLikelihood: (shared) => placed(shared).sum(count, end) - logBinomial(end - 1, count),
    before: (row) => (row < 2 * (count + 1) ? undefined : upTo(row)),
    effects,
    draw(shared, random, ahead = freely(random)) {
      const { ends, drawn, next } = placed(shared).draw(end, random);
      const last = drawn[count];
      const forecast = Float64Array.from({ length: data.horizon }, (_, step) =>
        next(last, end + step, step + 1, ahead),
      );
      return {
        closed: drawn.flat(),
        forecasts: [forecast],
        changes: ends.slice(0, -1),
        effects: effects(shared),
      };
    },
  });
  return upTo(rows);
}

/** The sums over all places of the changes for given shared parameters, by Fearnhead's recursion (2006). */
function placements(rows: number, count: number, { evidence, parameters, next }: Stretches) {
  // all[k][t]: rows before t in k + 1 stretches. Of all changes together only a few ends are ever asked for.
  const all = Array.from({ length: count + 1 }, () => new Float64Array(rows + 1).fill(Number.NaN));
  const terms = new Float64Array(rows);
  /** Each place for the last of k changes before a row; gives how many there are. */
  const lastChanges = (k: number, to: number) => {
    for (let from = k; from < to; from++) terms[from - k] = all[k - 1][from] + evidence(from, to);
    return terms.subarray(0, to - k);
  };
  const sum = (k: number, to: number): number => {
    if (Number.isNaN(all[k][to])) all[k][to] = k ? logSum(lastChanges(k, to)) : evidence(0, to);
    return all[k][to];
  };
  for (let k = 0; k < count; k++) for (let to = k + 1; to <= rows; to++) sum(k, to);
  return {
    sum,
    draw(end: number, random: RandomStream) {
      const ends = [end];
      for (let k = count; k > 0; k--) {
        const to = ends[0];
        const total = sum(k, to);
        const places = lastChanges(k, to);
        let rest = random.uniform();
        let chosen = 0;
        for (; chosen < places.length - 1; chosen++) {
          const share = Math.exp(places[chosen] - total);
          if (rest <= share) break;
          rest -= share;
        }
        ends.unshift(k + chosen);
      }
      return { ends, drawn: ends.map((to, k) => parameters(k ? ends[k - 1] : 0, to, random)), next };
    },
  };
}

/** The same model for several values of a parameter, which is summed over too. */
export function oneOf(
  cells: { model: SeriesModel; weight: number; place(share: number): number }[],
  parameter: SeriesParameter,
): SeriesModel {
  const terms = cells.map(({ model, weight }) => Math.log(weight) + model.logLikelihood(NONE));
  const total = logSum(terms);
  const [{ model: first }] = cells;
  return {
    ...first,
    closed: [...first.closed, parameter],
    logLikelihood: () => total,
    before(row) {
      const earlier = cells.flatMap((cell) => {
        const model = cell.model.before!(row);
        return model ? [{ ...cell, model }] : [];
      });
      return earlier.length ? oneOf(earlier, parameter) : undefined;
    },
    draw(_own, random, ahead) {
      let rest = random.uniform();
      let chosen = 0;
      while (chosen < cells.length - 1 && rest > Math.exp(terms[chosen] - total))
        rest -= Math.exp(terms[chosen++] - total);
      const drawn = cells[chosen].model.draw(NONE, random, ahead);
      return { ...drawn, closed: [...Array.from(drawn.closed), cells[chosen].place(random.uniform())] };
    },
  };
}

function logSum(terms: ArrayLike<number>): number {
  let highest = -Infinity;
  for (let i = 0; i < terms.length; i++) if (terms[i] > highest) highest = terms[i];
  if (highest === -Infinity) return highest;
  let sum = 0;
  for (let i = 0; i < terms.length; i++) {
    const below = terms[i] - highest;
    if (below > -NOTHING) sum += Math.exp(below);
  }
  return highest + Math.log(sum);
}

function logBinomial(n: number, k: number): number {
  return logGamma(n + 1) - logGamma(k + 1) - logGamma(n - k + 1);
}
