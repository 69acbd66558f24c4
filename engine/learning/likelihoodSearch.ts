import { inverse, isPositive, newtonMaximum } from '../numeric/optimise';
import { randomStream } from '../numeric/random';
import type { Stop } from '../work/stop';
import { share } from './regression/regressionModel';

interface SearchedLikelihood {
  /** Each parameter by the share of its range that lies below. */
  quantiles: ((share: number) => number)[];
  names: string[];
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

/** Where a likelihood with several places to climb to is highest, with errors from its curvature there. */
export function highestLikelihood(
  { quantiles, names, logLikelihood, shown }: SearchedLikelihood,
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
  const random = randomStream({ seed: 1 });
  const tried = Array.from({ length: size }, () =>
    Float64Array.from({ length: TRIED }, (_, i) => (i ? random.normal() : 0)),
  );
  const heights = many(tried, TRIED);
  const starts = [...heights.keys()].sort((a, b) => heights[b] - heights[a]).slice(0, STARTS);
  const { place, measured, value, settled } = starts
    .map((i) => {
      const start = Float64Array.from(tried, (column) => column[i]);
      return newtonMaximum(many, start, new Float64Array(size).fill(0.05), stop);
    })
    .reduce((a, b) => (b.value > a.value ? b : a));

  const ended = Array.from(place, (each) => Math.abs(each) > END);
  const told = toldParameters(measured, ended);
  const covariance = inverse(partOf(measured, size, told), told.length);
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

/** The parameters that the data tell apart, the surest first. Along the others the likelihood is flat. */
function toldParameters(curvature: Float64Array, ended: readonly boolean[]): number[] {
  const size = ended.length;
  const order = [...ended.keys()].filter((k) => !ended[k]);
  order.sort((a, b) => curvature[b * (size + 1)] - curvature[a * (size + 1)]);
  const told: number[] = [];
  for (const k of order) if (isPositive(partOf(curvature, size, [...told, k]), told.length + 1)) told.push(k);
  return told;
}

function partOf(matrix: Float64Array, size: number, rows: readonly number[]): Float64Array {
  return Float64Array.from(rows.flatMap((a) => rows.map((b) => matrix[a * size + b])));
}
