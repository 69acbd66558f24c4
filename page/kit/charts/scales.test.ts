/*
 * Checks that each scale reports the expected range and tick labels, and that going to a place on
 * the axis and back returns the value.
 */
import { expect, test } from 'vitest';
import { niceTicks } from './axisTicks';
import { linearScale, logScale, probabilityScale, type Scale, wholeStepScale } from './scales';

// Inputs are clamped to 0.001 and 0.999, so 0 and 1 land exactly on the ends, and place 2 reads as
// place 1.
test('certainty sits at the ends of the probability axis, and even odds in its middle', () => {
  const axis = probabilityScale();
  expect([0, 0.5, 1].map(axis.to)).toEqual([0, expect.closeTo(0.5), 1]);
  expect(axis.from(2)).toBeCloseTo(0.999);
  expect(axis.from(axis.to(0.2))).toBeCloseTo(0.2);
});

// For many decades, 0.002 to 5e6 widens to ten decades; a step of ceil(11 / 7) = 2 leaves six
// ticks.
test.each<[string, Scale, number[], string[]]>([
  ['a given range', linearScale([0, 10]), [0, 10], ['0', '2.5', '5', '7.5', '10']],
  ['ticks of its own', linearScale([1, 10], niceTicks(1, 10, 4)), [1, 10], ['2.5', '5', '7.5', '10']],
  ['one value', linearScale([5, 5]), [5, 5], ['5']],
  [
    'great numbers close together',
    linearScale([299650, 300050], [299700, 299850, 3e5]),
    [299650, 300050],
    ['299700', '299850', '300000'],
  ],
  ['whole steps', wholeStepScale(3, 97, 2), [0, 100], ['0', '50', '100']],
  ['one decade at least', logScale(3, 5), [1, 100], ['1', '10', '100']],
  ['many decades', logScale(0.002, 5e6), [0.001, 1e7], ['1.0e-3', '0.1', '10', '1000', '1.0e+5', '1.0e+7']],
])('an axis over %s', (_, scale, range, labels) => {
  // Twelve digits drop the rounding errors of powers and products.
  expect(scale.range.map((end) => Number(end.toPrecision(12)))).toEqual(range);
  expect(scale.ticks.map(({ label }) => label)).toEqual(labels);
  for (const { value } of scale.ticks) expect(scale.from(scale.to(value))).toBeCloseTo(value);
});
