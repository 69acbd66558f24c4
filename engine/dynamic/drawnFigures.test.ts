/*
 * Checks the density told of 1000 seeded draws in three cases: a skewed positive number, whole
 * numbers, and a number with three single values, which gets no density.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../../common/learning/seededRandom';
import { countPeaks } from '../../common/results/kernelDensity';
import { drawnFigures } from './drawnFigures';

const { rnd: random, gauss: normal } = seededRandom();
const told = (draw: () => number, whole = false) =>
  drawnFigures(Float64Array.from({ length: 1000 }, draw), undefined, { curves: true, whole }).density!;

test('a number at a step looks like its law: one hump, and nothing where no value can be', () => {
  const [places, heights] = told(() => Math.exp(1 + 0.6 * normal()));
  expect(places[0]).toBeGreaterThan(0);
  expect(countPeaks(heights)).toBe(1);
  const [numbers, chances] = told(() => Math.round(30 + 6 * normal()), true);
  expect(numbers.every(Number.isInteger)).toBe(true);
  // The highest chance of this law is near 1 / (6 × 2.507) = 0.066, which leaves room for sampling
  // noise below 0.09.
  expect([countPeaks(chances), Math.max(...chances) < 0.09]).toEqual([1, true]);
  // Single values are told by their shares alone.
  expect(told(() => Math.floor(3 * random()) / 10)).toBeUndefined();
});
