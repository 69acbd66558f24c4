/*
 * Checks laws cut to a window against results known in closed form or from the law table. Each
 * case builds its window through `cut`, which measures it once and hands it to the truncated
 * functions; bounds of ±1e30 stand for an open end.
 */
import { expect, it } from 'vitest';
import { LAWS, lawParameters } from './lawTable';
import { truncatedCdf, truncatedMean, truncatedQuantile, truncatedVariance, windowOf } from './truncation';

const cut = (name: string, params: number[], lower: number, upper: number) => {
  const law = LAWS[name]!;
  const parameters = lawParameters(law, params);
  const window = windowOf(law, lower, upper, ...parameters);
  return {
    mass: window.mass,
    cdf: (x: number) => truncatedCdf(law, window, x, ...parameters),
    quantile: (p: number) => truncatedQuantile(law, window, p, ...parameters),
    mean: truncatedMean(law, window, ...parameters),
    variance: truncatedVariance(law, window, ...parameters),
  };
};

it('cuts a law far out in its tail without losing digits', () => {
  const tail = cut('Exponential', [2], 100, 1e30); // forgets its past
  // With rate 2 the law beyond 100 is the whole law moved by 100: mean 1/2, variance 1/4 and
  // median ln 2 / 2 past the start.
  expect(tail.mean).toBeCloseTo(100.5, 10);
  expect(tail.variance).toBeCloseTo(0.25, 10);
  expect(tail.quantile(0.5)).toBeCloseTo(100 + Math.LN2 / 2, 10);
  expect(tail.cdf(100.5)).toBeCloseTo(1 - Math.exp(-1), 10);
});

it('agrees with the normal law that has its bounds as parameters', () => {
  const normal = cut('Normal', [1, 4], 0, 2.5);
  const parameters = [1, 4, 0, 2.5] as const;
  expect(normal.mean).toBeCloseTo(LAWS.TNormal!.mean(...parameters), 12);
  expect(normal.variance).toBeCloseTo(LAWS.TNormal!.variance(...parameters), 12);
  expect(normal.quantile(0.9)).toBeCloseTo(LAWS.TNormal!.quantile(0.9, ...parameters), 12);
});

it('has a mean once the heavy end is cut off', () => {
  expect(cut('Cauchy', [0, 1], -1, 1).mean).toBeCloseTo(0, 12);
  // Open above, the Cauchy law keeps a tail without a finite mean.
  expect(cut('Cauchy', [0, 1], -1, 1e30).mean).toBeNaN();
  expect(cut('GEV', [0, 1, 1.5], -1e30, 3).mean).not.toBeNaN();
  // Above 2, with exponent 1.5, the mean is 2 · 1.5 / 0.5 = 6.
  expect(cut('Pareto', [1, 1.5], 2, 1e30).mean).toBeCloseTo(6, 8);
});

it('finds no mass in a window beside the law', () => {
  expect([cut('Gamma', [2, 1], -5, -1).mass, cut('Uniform', [0, 1], 2, 3).mass]).toEqual([0, 0]);
});

it('keeps the least count and ends at a count in windows that are open there', () => {
  const few = cut('Poisson', [3], -1e30, 1.5);
  const many = cut('Poisson', [3], 1.5, 1e30);
  expect([few.mass, many.mass]).toEqual([
    expect.closeTo(4 * Math.exp(-3), 12),
    expect.closeTo(1 - 4 * Math.exp(-3), 12),
  ]);
  // Below 1.5 the count 0 holds 1/4 of the mass, so 0.2 gives 0 and 0.3 gives 1. Above it, 2 holds
  // about 0.28, and 2 and 3 together about 0.56.
  expect([0.2, 0.3].map(few.quantile)).toEqual([0, 1]);
  expect([0.2, 0.5].map(many.quantile)).toEqual([2, 3]);
});
