import { expect, test } from 'vitest';
import { LAWS } from '../../common/laws/lawTable';
import { fewValues } from './fewValues';

const spread = (from: number, to: number) =>
  Float64Array.from({ length: 500 }, (_, i) => from + (to - from) * ((i + 0.5) / 500) ** 3);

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
  expect(Math.abs(total - expected)).toBeLessThan(1e-6 * Math.max(1, Math.abs(expected)));
});
