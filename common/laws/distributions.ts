import { LAWS, lawParameters } from './lawTable';
import { extremeValueMode, gevQuantile, gpdQuantile, normalCdf } from './specialFunctions';

/** A law as the editors draw it: its shape, a range that shows it, and the parameters of a fresh pick. */
export type DistributionLaw = {
  kind: 'continuous' | 'discrete';
  defaults: number[];
  /** The density, or the mass of a discrete law. Whatever is not a finite number above 0 counts as 0. */
  fn(x: number, params: readonly number[]): number;
  /** The plotting range, not the support. */
  domain(params: readonly number[]): [number, number];
};

/** Laws of a diagnostic test's validation counts. They must be the whole expression of a node. */
export const BETA_COUNT_LAWS: ReadonlySet<string> = new Set(['Sensitivity', 'Specificity']);

type Domain = (a: number, b: number, c: number, d: number) => [number, number];

/** Defaults and plotting range of each law. */
const DRAWN: Record<string, [defaults: number[], domain: Domain]> = {
  Normal: [[0, 4], (mean, variance) => around(mean, 4 * Math.sqrt(Math.max(variance, 1e-9)))],
  TNormal: [[0, 4, -4, 4], (_mean, _variance, low, high) => [low, high]],
  Uniform: [[0, 10], (low, high) => widened(low, high, 0.12)],
  LogUniform: [[1, 100], (low, high) => [Math.max(0, low - 0.04 * (high - low)), high + 0.04 * (high - low)]],
  Triangle: [[0, 10, 3], (left, right) => widened(left, right, 0.08)],
  Exponential: [[1], (rate) => [0, rate > 0 ? 5 / rate : 5]],
  Gamma: [[2, 1.5], (shape, scale) => [0, Math.max(shape * scale + 4 * Math.sqrt(shape) * scale, 1)]],
  Beta: [[2, 3, 0, 1], (_alpha, _beta, low, high) => [low, high]],
  Sensitivity: [[153, 160], () => [0, 1]],
  Specificity: [[369, 371], () => [0, 1]],
  BetaPert: [[0.35, 4, 0, 1], (_mode, _confidence, low, high) => [low, high]],
  LogNormal: [[0, 0.5], (mean, spread) => [0, Math.exp(mean + 3 * Math.max(spread, 1e-6))]],
  Weibull: [[2, 1], (shape, scale) => [0, scale * (1 + 3 / Math.max(shape, 0.5))]],
  Logistic: [[0, 1], (location, scale) => around(location, 6 * scale)],
  ChiSquared: [[3], (freedom) => [0, freedom + 4 * Math.sqrt(2 * freedom) + 2]],
  Student: [[5], (freedom) => around(0, 4 * (freedom > 2 ? Math.sqrt(freedom / (freedom - 2)) : 3))],
  ExtremeValue: [
    [0, 0, 1],
    (order, location, scale) => {
      const mode = extremeValueMode(order, location);
      return order >= 1 ? [mode - 7 * scale, mode + 2 * scale] : [mode - 2 * scale, mode + 7 * scale];
    },
  ],
  Cauchy: [[0, 1], (location, scale) => around(location, 12 * scale)],
  Pareto: [[1, 3], (scale, shape) => [scale, scale * (1 + 10 / Math.max(shape, 0.5))]],
  Laplace: [[0, 1], (location, scale) => around(location, 10 * scale)],
  GEV: [
    [0, 1, 0.1],
    (location, scale, shape) => [
      gevQuantile(0.0005, location, Math.max(scale, 1e-9), shape),
      gevQuantile(0.995, location, Math.max(scale, 1e-9), shape),
    ],
  ],
  GeneralisedPareto: [
    [0, 1, 0.2],
    (threshold, scale, shape) => [threshold, gpdQuantile(0.995, threshold, Math.max(scale, 1e-9), shape)],
  ],
  Binomial: [
    [10, 0.5],
    (trials, p) => {
      const reach = 4 * Math.sqrt(trials * p * (1 - p));
      return [Math.max(0, Math.floor(trials * p - reach)), Math.min(trials, Math.ceil(trials * p + reach))];
    },
  ],
  Poisson: [
    [4],
    (mean) => {
      const reach = 4 * Math.sqrt(Math.max(mean, 0)) + 2;
      return [Math.max(0, Math.floor(mean - reach)), Math.ceil(mean + reach)];
    },
  ],
  Geometric: [[0.3], (p) => [1, p > 0 ? 1 + Math.ceil(5 / p) : 11]],
  NegativeBinomial: [
    [3, 0.5],
    (failures, p) => {
      const mean = (failures * (1 - p)) / p;
      const reach = (4 * Math.sqrt(failures * (1 - p))) / p + 4;
      return [Math.max(0, Math.floor(mean - reach)), Math.ceil(mean + reach)];
    },
  ],
  Hypergeometric: [
    [100, 50, 10],
    (size, items, sample) => [Math.max(0, sample - size + items), Math.min(items, sample)],
  ],
};

/** The laws that the editors know, by the name that expressions write. */
export const DISTRIBUTIONS: Record<string, DistributionLaw> = Object.fromEntries(
  Object.entries(DRAWN).map(([name, [defaults, domain]]) => {
    const law = LAWS[name]!;
    const fn: DistributionLaw['fn'] =
      name === 'TNormal' ? cutNormalDensity : (x, params) => law.density(x, ...lawParameters(law, params));
    return [
      name,
      { kind: law.kind, defaults, fn, domain: (params) => domain(...lawParameters(law, params)) },
    ];
  }),
);

/** A window that holds next to nothing of the normal law is drawn as empty. */
function cutNormalDensity(x: number, [mean = 0, variance = 0, low = 0, high = 0]: readonly number[]) {
  if (x < low || x > high || !(variance > 0)) return 0;
  const mass = normalCdf(high, mean, variance) - normalCdf(low, mean, variance);
  return mass > 1e-9 ? LAWS.Normal!.density(x, mean, variance, 0, 0) / mass : 0;
}

function around(centre: number, reach: number): [number, number] {
  return [centre - reach, centre + reach];
}

function widened(low: number, high: number, share: number): [number, number] {
  return [low - share * (high - low), high + share * (high - low)];
}
