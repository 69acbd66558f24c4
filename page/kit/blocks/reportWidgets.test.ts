/*
 * Checks the palette, axis ticks, range texts and axis limits of report charts against fixed
 * results, edge cases included.
 */
import { expect, test } from 'vitest';
import { boundedNiceTicks, evenTicks, niceTicks } from '../charts/axisTicks';
import { intervalAxisRange } from '../charts/intervalCharts';
import { paletteColor } from '../charts/seriesPalette';
import { isRangeText, parseRangeText, sameRange } from '../text/rangeText';

test('the palette goes round', () => {
  // The colours repeat after eight; a bare -1 % 8 would give -1, not 7.
  expect([paletteColor(8), paletteColor(-1)]).toEqual([paletteColor(0), paletteColor(7)]);
});

test('ticks', () => {
  expect(niceTicks(0, 1)).toEqual([0, 0.2, 0.4, 0.6, 0.8, 1]);
  // Ticks stay within the limits: with a step of 0.2, -0.4 would lie outside.
  expect(niceTicks(-0.3, 0.31, 6)).toEqual([-0.2, 0, 0.2]);
  expect(evenTicks(0, 1)).toEqual([0, 0.25, 0.5, 0.75, 1]);
  expect(boundedNiceTicks(0, 27, 5)).toEqual([0, 10, 20]);
  expect(niceTicks(5, 5)).toEqual([5]);
});

test('ranges', () => {
  // A lone figure is both ends, and a minus after the separator belongs to its number.
  expect(['-inf - 3', '5', '1 - 2 - 3', 'a', '', '-5 - -1'].map(parseRangeText)).toEqual([
    { lo: -Infinity, hi: 3 },
    { lo: 5, hi: 5 },
    null,
    null,
    null,
    { lo: -5, hi: -1 },
  ]);
  expect([isRangeText('5'), isRangeText('2 - 5')]).toEqual([false, true]);
  // Infinite ends need an equality test, as their difference is NaN.
  expect(sameRange({ lo: -Infinity, hi: 1 }, { lo: -Infinity, hi: 1 + 1e-12 })).toBe(true);
});

test('an axis has room around its intervals, but not below 0 in vain', () => {
  // The margin is a quarter of the span: 4 gives 1 on each side.
  expect(intervalAxisRange([{ lo: 1, hi: 5 }])).toEqual([0, 6]);
  expect(intervalAxisRange([{ lo: 1, hi: 5, density: { x: [-1, 2], y: [0.5, 1] } }])).toEqual([0, 6]);
  expect(intervalAxisRange([{ lo: 0, hi: 4, density: { x: [-1, 2], y: [0.5, 1] } }])).toEqual([-1, 5]);
  expect(intervalAxisRange([{ lo: -Infinity, hi: 4 }])).toEqual([0, 1.25]);
});
