/*
 * Checks known modes and entropies of one-component mixtures, then the quantiles, mean and mode of
 * a mixture of two single values and a thin exponential tail.
 */
import { expect, test } from 'vitest';
import { exactDistribution } from './exactForm';

test.each<[family: string, params: number[], mode: number, entropy: number]>([
  ['Normal', [0, 1], 0, Math.log(2 * Math.PI * Math.E) / 2],
  ['Exponential', [2], 0, 1 - Math.log(2)],
  ['Pareto', [1, 3], 1, Math.log(1 / 3) + 4 / 3],
  ['Gamma', [3, 2], 4, 2.5407],
])('%s %j has its mode and entropy', (family, params, mode, entropy) => {
  const found = exactDistribution({ kind: 'mixture', components: [{ family, params, weight: 1 }] });
  expect(found.mode).toBeCloseTo(mode, 4);
  expect(found.entropy).toBeCloseTo(entropy, 2);
});

test('single values in a mixture keep their shares to the last digit', () => {
  const law = exactDistribution({
    kind: 'mixture',
    components: [
      { family: 'Atom', params: [0], weight: 0.8 },
      { family: 'Atom', params: [0.7], weight: 0.15 },
      { family: 'Exponential', params: [0.1], weight: 0.05 },
    ],
  });
  // The value 0 covers shares up to 0.8. The tail has 0.05 * (1 - exp(-0.07)) ≈ 0.0034 below 0.7,
  // so 0.7 covers about 0.8034 to 0.9534.
  expect([0.5, 0.8, 0.81, 0.95].map((share) => law.quantile(share))).toEqual([0, 0, 0.7, 0.7]);
  expect(law.cdf(law.quantile(0.99))).toBeCloseTo(0.99, 9);
  expect([law.mean, law.mode]).toEqual([expect.closeTo(0.605), 0]);
});
