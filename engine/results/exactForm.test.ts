/*
 * Checks the mode and entropy of laws built by exactDistribution from a single component against
 * known values.
 */
import { expect, test } from 'vitest';
import { exactDistribution } from './exactForm';

// The rows also pin the meaning of parameters: Gamma's second is a scale, (3 - 1) * 2 = 4.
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
