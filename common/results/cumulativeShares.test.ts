/*
 * Checks how draws are condensed into places with cumulative shares, and that ranges, quantiles
 * and a density can be read back from that table.
 */
import { expect, it } from 'vitest';
import {
  cumulativeOfDraws,
  cumulativeQuantile,
  densityOfDraws,
  valuesOfCumulative,
} from './cumulativeShares';

const even = (count: number, from: number, to: number) =>
  Array.from({ length: count }, (_, i) => from + ((i + 0.5) / count) * (to - from));
/**
 * A hundred draws, so each weighs 0.01; the middle sixty step by 0.05 from 5.025 to 7.975.
 */
const heaps = [...Array(30).fill(0), ...even(60, 5, 8), ...Array(10).fill(9)];

it.each([
  ['few values', [0, 0, 0, 2.5], {}, '0: 0.75, 2.5: 0.25'],
  [
    'heaps beside ranges',
    heaps,
    { coarse: true },
    '0: 0.3, 5.025 - 5.975: 0.2, 5.975 - 7.225: 0.25, 7.225 - 7.975: 0.15, 9: 0.1',
  ],
  [
    'whole numbers',
    Array.from({ length: 100 }, (_, i) => 3 * i),
    { coarse: true, whole: true },
    '0 - 12: 0.05, 15 - 72: 0.2, 75 - 147: 0.25, 150 - 222: 0.25, 225 - 282: 0.2, 285 - 297: 0.05',
  ],
])('tells where draws lie: %s', (_, values, options, told) => {
  const found = valuesOfCumulative(cumulativeOfDraws({ values }, options)!);
  expect(found.map(({ label, value }) => `${label}: ${value}`).join(', ')).toBe(told);
});

it('reads quantiles and a curve beside single values', () => {
  const table = cumulativeOfDraws({ values: heaps })!;
  // At exactly 0.3 the heap at 0 still answers; 0.31 already lies a tenth into the next range.
  const quantiles = [0.3, 0.31, 0.6, 0.9, 0.95].map((share) => cumulativeQuantile(table, share));
  expect(quantiles).toEqual([0, expect.closeTo(5, 0), expect.closeTo(6.5, 1), expect.closeTo(8, 1), 9]);
  const curve = densityOfDraws(heaps, table)!;
  const area = curve
    .slice(1)
    .reduce((sum, [x, f], i) => sum + ((x - curve[i][0]) * (f + curve[i][1])) / 2, 0);
  // Only the sixty draws between the heaps belong to the curve, hence 0.6 and not 1.
  expect(area).toBeCloseTo(0.6, 1);
});
