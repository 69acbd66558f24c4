/*
 * Checks that a few weighted values give the same total log density as all the values they
 * replace: nearly exactly for three values, within 0.05 for merged neighbours.
 */
import { expect, test } from 'vitest';
import { LAWS } from '../../common/laws/lawTable';
import { alikeTogether, fewValues } from './fewValues';

/**
 * The cube crowds values near the start and leaves few far out. The first is just above it, so
 * positive laws get positive values.
 */
const spread = (from: number, to: number) =>
  Float64Array.from({ length: 500 }, (_, i) => from + (to - from) * ((i + 0.5) / 500) ** 3);

// The parameters need not suit the values, as the equality has to hold for whichever are tried.
test.each([
  ['Normal', spread(-40, 90), [12, 300]],
  ['Normal', spread(1e6, 1e6 + 2), [1e6 + 5, 0.4]],
  ['LogNormal', spread(1e-4, 5e3), [2, 1.5]],
  ['Gamma', spread(1e-6, 80), [0.7, 9]],
  ['Gamma', spread(1000, 1001), [4e5, 0.0025]],
  ['Exponential', spread(0.1, 30), [0.2]],
])('three values stand for all of a %s law', (name, values, [a, b]) => {
  const { logDensity } = LAWS[name];
  const few = fewValues(name, values);
  const total = few.values.reduce((sum, x, k) => sum + few.weights[k] * logDensity(x, a, b, 0, 0), 0);
  const expected = values.reduce((sum, x) => sum + logDensity(x, a, b, 0, 0), 0);
  expect(few.values).toHaveLength(3);
  // Relative for large totals, absolute for those below 1.
  expect(Math.abs(total - expected)).toBeLessThan(1e-6 * Math.max(1, Math.abs(expected)));
});

test.each<[string, number[], number[]]>([
  ['Weibull', [1.5, 10], [1.48, 10.1]],
  ['Weibull', [0.6, 10], [0.61, 9.9]],
  ['Cauchy', [3, 2], [3.1, 2.1]],
  ['Student', [4], [3.8]],
  ['Poisson', [6.5], [6.6]],
])('neighbours among many values of a %s law are as good as all: %j', (name, made, [a, b = 0]) => {
  const { quantile, logDensity } = LAWS[name];
  // Evenly spaced quantiles stand in for a sample, without chance.
  const count = 100_000;
  const [c, d = 0] = made;
  const values = Float64Array.from({ length: count }, (_, i) => quantile((i + 0.5) / count, c, d, 0, 0));
  const few = alikeTogether(name, values);
  const total = few.values.reduce((sum, x, k) => sum + few.weights[k] * logDensity(x, a, b, 0, 0), 0);
  const expected = values.reduce((sum, x) => sum + logDensity(x, a, b, 0, 0), 0);
  expect(few.values.length).toBeLessThan(1000);
  expect(Math.abs(total - expected)).toBeLessThan(0.05);
});
