import { type BatchFunction, inverse, isPositive, newtonMaximum } from '../numeric/optimise';
import { randomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { share } from './regression/regressionModel';

interface SearchedLikelihood {
  /** Each parameter by the share of its range that lies below. */
  quantiles: ((share: number) => number)[];
  names: string[];
  /** Close to the maximum, on a line on which the range is a normal law; without it the search tries many places. */
  start?: Float64Array;
  logLikelihood(values: Float64Array): number;
  /** The numbers that people read. */
  shown(values: Float64Array): number[];
}

export interface LikelihoodMaximum {
  values: Float64Array;
  /** Of the shown numbers; no error where the likelihood goes on to the end of a range. */
  estimates: number[];
  errors: (number | undefined)[];
  failures: string[];
  logLik: number;
}

/** Places tried before the search, and how many of them it starts from. */
const [TRIED, STARTS] = [150, 3];
/** Beyond it a parameter lies at the end of its range. */
const END = 4;
const NO_GAIN = 1e-6;

/**
 * Where a likelihood with several places to climb to is highest, with errors from its curvature there, by the delta method.
 */
export function highestLikelihood(
  { quantiles, names, start: known, logLikelihood, shown }: SearchedLikelihood,
  stop: Stop,
): LikelihoodMaximum {
  const size = quantiles.length;
  const at = (place: ArrayLike<number>) =>
    Float64Array.from(quantiles, (quantile, k) => quantile(share(place[k])));
  const many = (places: readonly Float64Array[], count: number) =>
    Float64Array.from({ length: count }, (_, i) => {
      stop.check();
      const found = logLikelihood(at(places.map((column) => column[i])));
      return Number.isFinite(found) ? found : -Infinity;
    });
  const climb = (start: Float64Array, free: number[]) => {
    const within: BatchFunction = (places, count) =>
      many(
        Array.from(start, (each, k) => places[free.indexOf(k)] ?? new Float64Array(count).fill(each)),
        count,
      );
    const from = Float64Array.from(free, (k) => start[k]);
    const found = newtonMaximum(within, from, new Float64Array(free.length).fill(0.05), stop);
    return { ...found, place: start.map((each, k) => found.place[free.indexOf(k)] ?? each) };
  };
  const all = [...quantiles.keys()];
  const first = (known ? [known] : likelyPlaces(many, size))
    .map((start) => climb(start, all))
    .reduce((a, b) => (b.value > a.value ? b : a));
  // On the way to an end of a range the likelihood hardly rises any more, which hides where the others are best.
  const atEnd = (k: number) =>
    first.place.map((each, i) => (i === k ? Math.sign(each) * Math.max(END, Math.abs(each)) : each));
  const ended = all.map(
    (k) =>
      Math.abs(first.place[k]) > END / 2 &&
      many(
        Array.from(atEnd(k), (each) => Float64Array.of(each)),
        1,
      )[0] >
        first.value - NO_GAIN,
  );
  const free = all.filter((k) => !ended[k]);
  const { place, measured, value, settled } =
    free.length < size
      ? climb(
          first.place.map((each, k) => (ended[k] ? atEnd(k)[k] : each)),
          free,
        )
      : first;

  const told = toldParameters(measured, free.length).map((a) => free[a]);
  const covariance = inverse(
    partOf(
      measured,
      free.length,
      told.map((k) => free.indexOf(k)),
    ),
    told.length,
  );
  const atEnds = at(place.map((each, k) => (ended[k] ? 10 * each : each)));
  const estimates = shown(atEnds).map((each) => (Math.abs(each) < 1e-100 ? 0 : each));
  const slopes = told.map((k, a) => {
    const step = 0.02 * Math.min(1, Math.sqrt(covariance[a * (told.length + 1)]));
    const [above, below] = [step, -step].map((by) =>
      shown(at(place.map((each, i) => (i === k ? each + by : each)))),
    );
    return above.map((each, i) => (each - below[i]) / (2 * step));
  });
  const failures = names.flatMap((name, k) =>
    ended[k] ? [`the data favour an end of the range of ${name}`] : [],
  );
  if (!settled) failures.push('the search ended before the highest likelihood was certain');
  const errors = estimates.map((_, i) => {
    let variance = 0;
    for (let a = 0; a < told.length; a++)
      for (let b = 0; b < told.length; b++)
        variance += slopes[a][i] * covariance[a * told.length + b] * slopes[b][i];
    return variance > 0 ? Math.sqrt(variance) : undefined;
  });
  return { values: at(place), estimates, errors, failures, logLik: value };
}

function likelyPlaces(logLikelihood: BatchFunction, size: number): Float64Array[] {
  const random = randomStream({ seed: 1 });
  const tried = Array.from({ length: size }, () =>
    Float64Array.from({ length: TRIED }, (_, i) => (i ? random.normal() : 0)),
  );
  const heights = logLikelihood(tried, TRIED);
  const best = [...heights.keys()].sort((a, b) => heights[b] - heights[a]).slice(0, STARTS);
  return best.map((i) => Float64Array.from(tried, (column) => column[i]));
}

/** The parameters that the data tell apart, the surest first. Along the others the likelihood is flat. */
function toldParameters(curvature: Float64Array, size: number): number[] {
  const order = Array.from({ length: size }, (_, k) => k);
  order.sort((a, b) => curvature[b * (size + 1)] - curvature[a * (size + 1)]);
  const told: number[] = [];
  for (const k of order) if (isPositive(partOf(curvature, size, [...told, k]), told.length + 1)) told.push(k);
  return told;
}

function partOf(matrix: Float64Array, size: number, rows: readonly number[]): Float64Array {
  return Float64Array.from(rows.flatMap((a) => rows.map((b) => matrix[a * size + b])));
}
