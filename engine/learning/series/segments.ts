import { LAWS } from '../../../common/laws/lawTable';
import { logGamma } from '../../../common/laws/specialFunctions';
import { Refusal } from '../../work/refusal';
import { type Ahead, freely } from './ahead';
import type { SeriesData } from './seriesData';
import { placed, type SeriesMaker, type SeriesModel, type SeriesParameter, short } from './seriesModel';

/** Every pair of rows may be the ends of a stretch. */
const MOST_ROWS = 3000;
/** Values of a spread that all stretches share. */
const SPREADS = 48;

/** What a stretch of a series says: its own parameters are summed out. */
interface Stretches {
  /** The logarithm of the evidence of rows from … to − 1. */
  evidence(from: number, to: number): number;
  /** Its parameters, drawn from what the rows leave. */
  parameters(from: number, to: number, random: Parameters<SeriesModel['draw']>[1]): number[];
  next(parameters: number[], step: number, ahead: Ahead): number;
  names: { id: string; name: string; law: string; support: 'real' | 'positive' }[];
}

/** A series that changes all at once a few times: every placement of the changes is weighed. */
function changing(
  data: SeriesData,
  changes: number,
  { evidence, parameters, next, names }: Stretches,
): SeriesModel {
  const rows = data.values[0].length;
  const count = Math.max(0, Math.min(3, Math.round(changes)));
  if (rows < 2 * (count + 1)) throw new Refusal('The series is too short for so many changes.');
  if (rows > MOST_ROWS)
    throw new Refusal(`Changes are sought in at most ${MOST_ROWS.toLocaleString('en')} rows.`);
  // all[k][t]: rows before t in k + 1 stretches, all placements summed.
  const all: Float64Array[] = Array.from({ length: count + 1 }, () =>
    new Float64Array(rows + 1).fill(-Infinity),
  );
  const terms = new Float64Array(rows);
  /** Each place for the last of k changes before a row; gives how many there are. */
  const lastChanges = (k: number, to: number) => {
    for (let from = k; from < to; from++) terms[from - k] = all[k - 1][from] + evidence(from, to);
    return terms.subarray(0, to - k);
  };
  for (let to = 1; to <= rows; to++) all[0][to] = evidence(0, to);
  for (let k = 1; k <= count; k++)
    for (let to = k + 1; to <= rows; to++) all[k][to] = logSum(lastChanges(k, to));
  const closed = Array.from({ length: count + 1 }, (_, k) =>
    names.map(({ id, name, law, support }) => ({
      id: `${id}_${k + 1}`,
      name: `${name}, stretch ${k + 1}`,
      law,
      support,
    })),
  ).flat();
  /** The series up to a row. */
  const upTo = (end: number): SeriesModel => ({
    parameters: [],
    closed,
    changes: count,
    work: end * (count + 1) * 4,
    logLikelihood: () => all[count][end] - logBinomial(end - 1, count),
    before: (row) => (row < 2 * (count + 1) ? undefined : upTo(row)),
    draw(_own, random, ahead = freely(random)) {
      const ends = [end];
      for (let k = count; k > 0; k--) {
        const to = ends[0];
        const places = lastChanges(k, to);
        let rest = random.uniform();
        let chosen = 0;
        for (; chosen < places.length - 1; chosen++) {
          const share = Math.exp(places[chosen] - all[k][to]);
          if (rest <= share) break;
          rest -= share;
        }
        ends.unshift(k + chosen);
      }
      const drawn = ends.map((to, k) => parameters(k ? ends[k - 1] : 0, to, random));
      const last = drawn[count];
      const forecast = Float64Array.from({ length: data.horizon }, (_, step) => next(last, step + 1, ahead));
      return { closed: drawn.flat(), forecasts: [forecast], changes: ends.slice(0, -1) };
    },
  });
  return upTo(rows);
}

/** The same model for several values of a parameter, which is summed over too. */
function oneOf(
  cells: { model: SeriesModel; weight: number; place(share: number): number }[],
  parameter: SeriesParameter,
): SeriesModel {
  const terms = cells.map(({ model, weight }) => Math.log(weight) + model.logLikelihood(new Float64Array()));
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
    draw(own, random, ahead) {
      let rest = random.uniform();
      let chosen = 0;
      while (chosen < cells.length - 1 && rest > Math.exp(terms[chosen] - total))
        rest -= Math.exp(terms[chosen++] - total);
      const drawn = cells[chosen].model.draw(own, random, ahead);
      return { ...drawn, closed: [...Array.from(drawn.closed), cells[chosen].place(random.uniform())] };
    },
  };
}

/** Values whose mean, spread, or both change. */
export const changePoint: SeriesMaker = (spec, data) => {
  const { values, mean, deviation } = data;
  const [series] = values;
  const known = series.map((value) => (Number.isNaN(value) ? 0 : 1));
  const sums = cumulative(series.map((value) => (Number.isNaN(value) ? 0 : value - mean)));
  const squares = cumulative(series.map((value) => (Number.isNaN(value) ? 0 : (value - mean) ** 2)));
  const numbers = cumulative(known);
  const { changeIn = 'level' } = spec;
  const [shape, rate] = [1, deviation ** 2];
  const wide = 25;
  const names = [
    ...(changeIn === 'variance'
      ? []
      : [
          {
            id: 'mu',
            name: 'Mean',
            law: `Normal(${placed(mean, deviation)}, ${short(wide * deviation ** 2)})`,
            support: 'real' as const,
          },
        ]),
    ...(changeIn === 'level'
      ? []
      : [
          {
            id: 'sigma',
            name: 'Spread',
            law: `Uniform(0.0, ${short(5 * deviation)})`,
            support: 'positive' as const,
          },
        ]),
  ];
  const part = (from: number, to: number) => ({
    n: numbers[to] - numbers[from],
    sum: sums[to] - sums[from],
    square: squares[to] - squares[from],
  });
  const log2Pi = Math.log(2 * Math.PI);
  if (changeIn === 'level') {
    const before = wide * deviation ** 2;
    const top = 1.5 * deviation;
    // A spread that is as likely anywhere up to there, summed over in cells that widen with it.
    const ends = Array.from({ length: SPREADS + 1 }, (_, i) => top * 0.02 ** (1 - i / SPREADS));
    return oneOf(
      ends.slice(1).map((end, i) => {
        const sigma = (ends[i] + end) / 2;
        const variance = sigma ** 2;
        const model = changing(data, spec.changes ?? 1, {
          names,
          evidence(from, to) {
            const { n, sum, square } = part(from, to);
            const all = 1 + (n * before) / variance;
            return (
              -0.5 *
              (n * (log2Pi + Math.log(variance)) +
                Math.log(all) +
                square / variance -
                (sum ** 2 * before) / variance ** 2 / all)
            );
          },
          parameters(from, to, random) {
            const { n, sum } = part(from, to);
            const left = 1 / (1 / before + n / variance);
            return [mean + (left * sum) / variance + Math.sqrt(left) * random.normal()];
          },
          next: ([mu], step, ahead) => ahead.normal(step, mu, sigma),
        });
        return {
          model,
          weight: (end - ends[i]) / top,
          place: (share: number) => ends[i] + share * (end - ends[i]),
        };
      }),
      { id: 'sigma', name: 'Noise (σ)', support: 'positive', law: `Uniform(0.0, ${short(top)})` },
    );
  }
  // A normal mean and an inverse gamma variance; a fixed mean counts as known.
  const weight = changeIn === 'both' ? 1 / wide : Infinity;
  const left = (from: number, to: number) => {
    const { n, sum, square } = part(from, to);
    const shift = weight === Infinity ? 0 : sum ** 2 / (weight + n);
    return { n, sum, shape: shape + n / 2, rate: rate + (square - shift) / 2 };
  };
  return changing(data, spec.changes ?? 1, {
    names,
    evidence(from, to) {
      const after = left(from, to);
      const scale = weight === Infinity ? 0 : 0.5 * Math.log(weight / (weight + after.n));
      return (
        scale -
        (after.n / 2) * log2Pi +
        shape * Math.log(rate) -
        after.shape * Math.log(after.rate) +
        logGamma(after.shape) -
        logGamma(shape)
      );
    },
    parameters(from, to, random) {
      const after = left(from, to);
      const sigma = Math.sqrt(after.rate / LAWS.Gamma.draw(random, after.shape, 1, 0, 0));
      if (weight === Infinity) return [sigma];
      const mu =
        mean + after.sum / (weight + after.n) + (sigma / Math.sqrt(weight + after.n)) * random.normal();
      return [mu, sigma];
    },
    next: (own, step, ahead) => ahead.normal(step, own.length > 1 ? own[0] : mean, own[own.length - 1]),
  });
};

/** Counts whose rate changes. */
export const changeRate: SeriesMaker = (spec, data) => {
  const { values, trials } = data;
  const [series] = values;
  if (series.some((value) => !Number.isNaN(value) && !(value >= 0 && Number.isInteger(value))))
    throw new Refusal('Counts must be whole numbers, 0 or more.');
  const events = cumulative(series.map((value) => (Number.isNaN(value) ? 0 : value)));
  const exposure = cumulative(series.map((value, row) => (Number.isNaN(value) ? 0 : trials[row])));
  const rows = series.length;
  const scale = (events[rows] + 0.5) / exposure[rows];
  const later = trials[trials.length - 1];
  return changing(data, spec.changes ?? 1, {
    names: [{ id: 'rate', name: 'Rate', law: `Gamma(1, ${short(scale)})`, support: 'positive' }],
    evidence(from, to) {
      const x = events[to] - events[from];
      return (
        logGamma(1 + x) - Math.log(scale) - (1 + x) * Math.log(1 / scale + exposure[to] - exposure[from])
      );
    },
    parameters: (from, to, random) => [
      LAWS.Gamma.draw(
        random,
        1 + events[to] - events[from],
        1 / (1 / scale + exposure[to] - exposure[from]),
        0,
        0,
      ),
    ],
    next: ([rate], step, ahead) => ahead.poisson(step, rate * later),
  });
};

function cumulative(values: ArrayLike<number>): Float64Array {
  const sums = new Float64Array(values.length + 1);
  for (let i = 0; i < values.length; i++) sums[i + 1] = sums[i] + values[i];
  return sums;
}

function logSum(terms: ArrayLike<number>): number {
  let highest = -Infinity;
  for (let i = 0; i < terms.length; i++) if (terms[i] > highest) highest = terms[i];
  if (highest === -Infinity) return highest;
  let sum = 0;
  for (let i = 0; i < terms.length; i++) sum += Math.exp(terms[i] - highest);
  return highest + Math.log(sum);
}

function logBinomial(n: number, k: number): number {
  return logGamma(n + 1) - logGamma(k + 1) - logGamma(n - k + 1);
}
