/*
 * Checks axis ranges, tick labels and the resampling of drawn lines against tables of worked
 * numbers. The axis cases pin how ends are widened to whole decades or steps, also where there is
 * one value or none.
 */
import { expect, test } from 'vitest';
import type { Scale } from '../../kit/charts/scales';
import { axisTickLabel, linearAxis, logAxis, resamplePolyline, valueAxis } from './chartAxes';

test.each<[string, Scale, number[], number]>([
  ['one decade at least', logAxis(3, 5), [1, 100], 3],
  ['many decades', logAxis(0.002, 5e6), [0.001, 1e7], 6],
  ['nothing', linearAxis(0, 0), [0, 1], 6],
  ['whole steps', linearAxis(3, 97), [0, 100], 6],
  ['one value', valueAxis([5], false), [4, 6], 5],
  ['no values', valueAxis([], false, [0, 10]), [0, 12], 7],
])('an axis over %s', (_, { range, ticks }, expected, count) => {
  // Twelve digits drop floating-point noise from the ends, so that exact equality can hold.
  expect(range.map((end) => Number(end.toPrecision(12)))).toEqual(expected);
  expect(ticks).toHaveLength(count);
});

test.each([
  [0.00012, '1.2e-4'],
  [3e12, '3e12'],
  [25000, '25k'],
  [-2500000, '-2.5M'],
  [7.5e9, '7.5bn'],
  [9999, '10,000'],
])('the tick at %s reads %s', (value, label) => {
  expect(axisTickLabel(value)).toBe(label);
});

test('a line sketched from right to left becomes points from left to right', () => {
  const line = [
    { x: 100, y: 0 },
    { x: 10, y: 9 },
    { x: 1, y: 0 },
  ];
  // The middle sample falls at 10, because 1 to 100 is halved in logarithms.
  const points = resamplePolyline(line, 3, true);
  expect(points).toEqual([
    { x: 1, y: 0 },
    { x: expect.closeTo(10), y: expect.closeTo(9) },
    { x: expect.closeTo(100), y: expect.closeTo(0) },
  ]);
});
