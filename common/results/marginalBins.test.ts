/*
 * Turns short lists of labels and probabilities into bins on a value axis, then checks the bins'
 * ends and the quantiles, percentiles and summaries read back from them. The builder's second
 * argument says whether only whole numbers are possible, which moves the bins' ends by half and
 * makes quantiles whole.
 */
import { expect, it } from 'vitest';
import { binsSummary } from './binsSummary';
import { binsPercentile, binsQuantile, buildMarginalBins, marginalBins } from './marginalBins';

const values = (...entries: [label: string, value: number][]) =>
  entries.map(([label, value]) => ({ label, value }));

it('closes open ends as wide as the range beside them and reads quantiles inside bins', () => {
  const bins = buildMarginalBins(
    values(['-Infinity - -1', 0], ['-1 - 1', 0.5], ['1 - Infinity', 0.5]),
    false,
  )!;
  expect(bins.bins.map(({ lo, hi }) => [lo, hi])).toEqual([
    [-3, -1],
    [-1, 1],
    [1, 3],
  ]);
  // The first bin has no mass, so the extent starts at -1, yet the quantile at 0 percent is still
  // that bin's lower end, -3.
  expect([bins.vmin, bins.vmax]).toEqual([-1, 3]);
  expect(binsQuantile(bins, 0)).toBe(-3);
  expect(binsQuantile(bins, 25)).toBe(0);
  expect(binsPercentile(bins, 0)).toBe(25);
});

it('leaves out what never happens', () => {
  // Only 0.4 of the mass is finite, so half is never reached: the median has to be NaN, not the
  // end 2 at which `binsQuantile` would stop.
  const never = buildMarginalBins(values(['0 - 1', 0.2], ['1 - 2', 0.2], ['Infinity', 0.6]), false)!;
  expect([never.vmin, never.vmax]).toEqual([0, 2]);
  expect(binsSummary(never, { mean: 1, median: null }).median).toBeNaN();
});

it('tells point masses, lattices and whole numbers apart', () => {
  const singles = (count: number) =>
    values(...Array.from({ length: count }, (_, i): [string, number] => [String(2 * i), 1 / count]));
  const points = buildMarginalBins(singles(29), false)!.bins[3];
  expect(points).toMatchObject({ point: true, lo: 6, hi: 6, density: 1 / 29 / 2 });
  const lattice = buildMarginalBins(singles(30), false)!;
  expect(lattice.bins[3]).toMatchObject({ point: false, lattice: true, lo: 5, hi: 7 });
  expect([0, 1, 50, 100].map((percent) => binsQuantile(lattice, percent))).toEqual([0, 0, 28, 58]);
  // A loss that mostly is none is no even sample.
  const losses = values(
    ...singles(30).map(({ label }): [string, number] => [`${Number(label) + 100}`, 0.01]),
  );
  // The gap of 100 sets 0 and its neighbour apart, and their 0.71 of the mass exceeds the tenth
  // that a lattice allows.
  expect(buildMarginalBins([{ label: '0', value: 0.7 }, ...losses], false)!.bins[0].point).toBe(true);
  expect(buildMarginalBins(values(['3', 1]), true)!.bins[0]).toMatchObject({
    point: false,
    lo: 2.5,
    hi: 3.5,
  });
  expect(buildMarginalBins(values(['0 - 1e-7', 1]), false)!.bins[0]).toMatchObject({ point: true, x: 0 });
});

it('reads a whole number where only whole numbers are possible', () => {
  // At 85 percent a quarter of the last bin, 1.5 to 5.5, is used up, which gives 2.5 and so the
  // number 2.
  const counts = buildMarginalBins(values(['0', 0.5], ['1', 0.3], ['2 - 5', 0.2]), true)!;
  expect([0, 50, 60, 80, 85, 100].map((percent) => binsQuantile(counts, percent))).toEqual([
    0, 0, 1, 1, 2, 5,
  ]);
});

it('has no bins for labels that are words', () => {
  expect(marginalBins(values(['low', 1]))).toBeNull();
  expect(marginalBins(values(['low - 5', 1]))?.vmax).toBe(5);
});

it('does not make up a mean that the law does not have', () => {
  const bins = buildMarginalBins(values(['0 - 1', 0.25], ['1 - 2', 0.5], ['2 - 3', 0.25]), false)!;
  expect(binsSummary(bins)).toMatchObject({ mean: 1.5, median: 1.5, mode: 1.5 });
  const cauchy = { mean: null, variance: null, momentsReason: 'a Cauchy has no mean' };
  expect(binsSummary(bins, cauchy).mean).toBeNaN();
});
