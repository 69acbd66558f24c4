import { LAWS, lawParameters } from './lawTable';
import { extremeValueMode } from './specialFunctions';
import { standardNormalMass } from './standardNormal';
import { tabulatedCdf } from './tabulatedLaw';

/** The laws that exact results are made of. */
export const CDF_FAMILIES: ReadonlySet<string> = new Set([
  'Normal',
  'TNormal',
  'Uniform',
  'Gamma',
  'LogNormal',
  'Exponential',
  'Triangle',
  'Beta',
  'Weibull',
  'ChiSquared',
  'Student',
  'Logistic',
  'ExtremeValue',
  'Cauchy',
  'Pareto',
  'Laplace',
  'GEV',
  'GeneralisedPareto',
  'Tabulated',
]);

/** The share of the law up to x; NaN for a family outside `CDF_FAMILIES`. */
export function distributionCdf(family: string, params: readonly number[], x: number): number {
  if (family === 'Tabulated') return tabulatedCdf(params, x);
  if (!CDF_FAMILIES.has(family)) return Number.NaN;
  const law = LAWS[family]!;
  const parameters = lawParameters(law, params);
  const point = COLLAPSED[family]?.(...parameters) ?? null;
  return point === null ? law.cdf(x, ...parameters) : x >= point ? 1 : 0;
}

type Point = (a: number, b: number, c: number, d: number) => number | null;
const atLocation: Point = (location, scale) => (scale > 0 ? null : location);
const atZero: Point = (_shape, scale) => (scale > 0 ? null : 0);

/** Where all of a law lies that has no width; null when it has one. */
const COLLAPSED: Record<string, Point> = {
  Normal: atLocation,
  Logistic: atLocation,
  Cauchy: atLocation,
  Laplace: atLocation,
  GEV: atLocation,
  GeneralisedPareto: atLocation,
  LogNormal: (mean, spread) => (spread > 0 ? null : Math.exp(mean)),
  Gamma: atZero,
  Weibull: atZero,
  Uniform: (low, high) => (high > low ? null : low),
  Beta: (_alpha, _beta, low, high) => (high > low ? null : low),
  ExtremeValue: (order, location, scale) => (scale > 0 ? null : extremeValueMode(order, location)),
  TNormal: (mean, variance, low, high) => {
    const spread = Math.sqrt(Math.max(variance, 1e-300));
    return standardNormalMass((low - mean) / spread, (high - mean) / spread) > 0
      ? variance > 0
        ? null
        : mean
      : (low + high) / 2;
  },
};

type Ends = [number, number];

const finiteOr = (value: number | undefined, otherwise: number) =>
  value !== undefined && Number.isFinite(value) ? value : otherwise;
const positive = (): Ends => [0, Infinity];
const share = (): Ends => [0, 1];
const firstTwo = ([low, high]: readonly number[]): Ends => [
  finiteOr(low, -Infinity),
  finiteOr(high, Infinity),
];
const lastTwo = ([, , low, high]: readonly number[]): Ends => [
  finiteOr(low, -Infinity),
  finiteOr(high, Infinity),
];

const SUPPORTS: Record<string, (params: readonly number[]) => Ends> = {
  Binomial: ([trials]) => [0, finiteOr(trials, Infinity)],
  Poisson: positive,
  NegativeBinomial: positive,
  Geometric: () => [1, Infinity],
  Hypergeometric: ([size = Number.NaN, items = Number.NaN, sample = Number.NaN]) => [
    finiteOr(Math.max(0, sample - size + items), 0),
    finiteOr(Math.min(items, sample), Infinity),
  ],
  Exponential: positive,
  Gamma: positive,
  LogNormal: positive,
  Weibull: positive,
  ChiSquared: positive,
  Beta: ([, , ...bounds]) => (bounds.length >= 2 ? [finiteOr(bounds[0], 0), finiteOr(bounds[1], 1)] : [0, 1]),
  BetaPert: lastTwo,
  TNormal: lastTwo,
  Sensitivity: share,
  Specificity: share,
  Uniform: firstTwo,
  Triangle: firstTwo,
  LogUniform: ([low, high]) => [finiteOr(low, 0), finiteOr(high, Infinity)],
  Pareto: ([scale]) => [finiteOr(scale, 0), Infinity],
  GeneralisedPareto: ([threshold, scale = 0, shape = 0]) => [
    finiteOr(threshold, -Infinity),
    shape < 0 && scale > 0 ? finiteOr(threshold! - scale / shape, Infinity) : Infinity,
  ],
  GEV: ([location = Number.NaN, scale = 0, shape = 0]) => {
    const end = location - scale / shape;
    if (!(scale > 0) || !Number.isFinite(end)) return [-Infinity, Infinity];
    return shape > 0 ? [end, Infinity] : [-Infinity, end];
  },
};

/** The ends of a law's support, infinite where it is open or not known. */
export function distributionSupport(family: string, params: readonly number[]): Ends {
  return Object.hasOwn(SUPPORTS, family) ? SUPPORTS[family]!(params) : [-Infinity, Infinity];
}
