import type { FitCheck } from '../../../common/routes/learningRouteTypes';
import { deviationOf, meanOf } from '../../numeric/moments';

/**
 * A posterior predictive check (Rubin, 1984): where a figure of the data lies among those of data sets that the network
 * would make. Two-sided; `upper`: only greater figures speak against the network.
 */
export function checkOf(
  statistic: string,
  observed: number,
  made: readonly number[],
  upper = false,
): FitCheck {
  const known = made.filter(Number.isFinite).sort((a, b) => a - b);
  const above = known.filter((value) => value >= observed).length;
  const below = known.filter((value) => value <= observed).length;
  const count = known.length + 1;
  const p = upper ? (1 + above) / count : Math.min(1, (2 * (1 + Math.min(above, below))) / count);
  return {
    statistic,
    observed,
    lo: quantileOf(known, 0.025),
    median: quantileOf(known, 0.5),
    hi: quantileOf(known, 0.975),
    p,
  };
}

/**
 * For a figure that measures data against the parameters: `observed` of the data and `made` of a set that the network
 * would make, draw by draw against the same parameters. Only greater figures speak against the network.
 */
export function misfitCheck(
  statistic: string,
  observed: ArrayLike<number>,
  made: readonly number[],
): FitCheck {
  const middle = quantileOf(Float64Array.from(observed).sort(), 0.5);
  const above = made.filter((value, draw) => value >= observed[draw]).length;
  return { ...checkOf(statistic, middle, made, true), p: (1 + above) / (made.length + 1) };
}

/** Of sorted values. */
export function quantileOf(sorted: ArrayLike<number>, share: number): number {
  const place = share * (sorted.length - 1);
  const from = Math.floor(place);
  const to = Math.min(sorted.length - 1, from + 1);
  return sorted[from] + (place - from) * (sorted[to] - sorted[from]);
}

function skewness(values: ArrayLike<number>): number {
  const [mean, sd] = [meanOf(values), deviationOf(values)];
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += ((values[i] - mean) / sd) ** 3;
  return sd > 0 ? sum / values.length : 0;
}

type Figure = [statistic: string, of: (values: ArrayLike<number>) => number];

const extreme = (best: (a: number, b: number) => number) => (values: ArrayLike<number>) => {
  let found = values[0];
  for (let i = 1; i < values.length; i++) found = best(found, values[i]);
  return found;
};
const SMALLEST: Figure = ['smallest value', extreme(Math.min)];
const LARGEST: Figure = ['largest value', extreme(Math.max)];
const SPREAD: Figure = ['standard deviation', deviationOf];
const SKEWNESS: Figure = ['skewness', skewness];
const ZEROS: Figure = [
  'share of zeros',
  (values) => Array.from(values).filter((value) => value === 0).length / values.length,
];
const DISPERSION: Figure = [
  'variance ÷ mean',
  (values) => {
    const mean = meanOf(values);
    return mean > 0 ? deviationOf(values) ** 2 / mean : 0;
  },
];

/** What is compared, by the kind of network. */
export const FIGURES = {
  values: [SMALLEST, LARGEST, SPREAD, SKEWNESS],
  counts: [SMALLEST, LARGEST, SPREAD, SKEWNESS, ZEROS, DISPERSION],
  measurements: [SPREAD, SKEWNESS],
  groups: [
    ['smallest ratio', SMALLEST[1]],
    ['largest ratio', LARGEST[1]],
    ['spread between groups', deviationOf],
  ],
  averages: [SMALLEST, LARGEST, ['spread between groups', deviationOf]],
  regression: [['standard deviation of the outcome', deviationOf]],
  regressionCounts: [['standard deviation of the outcome', deviationOf], ZEROS],
} satisfies Record<string, Figure[]>;
export type FigureSet = keyof typeof FIGURES;
