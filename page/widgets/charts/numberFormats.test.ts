/*
 * Pins down the texts of probabilities and axis numbers, chiefly where rounding or a switch of
 * notation decides them.
 */
import { expect, test } from 'vitest';
import {
  distinctDigits,
  formatAxisNumber,
  formatProbabilityPercent,
  formatProbabilityWithPercent,
  formatScientific,
  formatTick,
} from './numberFormats';

// 0.0009996 is below 0.001, so it keeps an exponent even though one decimal rounds it to 1.0×10⁻³.
test.each([
  [0.5, '50.0%', '0.5 (50%)'],
  [0.001, '0.1%', '0.001 (0.1%)'],
  [0.9994, '99.9%', '0.9994 (99.94%)'],
  [0.99999, '100%', '> 0.9999 (> 99.99%)'],
  [0.00042, '4.2×10⁻⁴', '4.2×10⁻⁴'],
  [0.0009996, '1.0×10⁻³', '9.996×10⁻⁴'],
  [1, '100%', '1 (100%)'],
  [-0.1, '', ''],
])('the probability %d', (p, short, long) => {
  expect([formatProbabilityPercent(p), formatProbabilityWithPercent(p)]).toEqual([short, long]);
});

test('axis numbers', () => {
  expect([formatTick(3, 5), formatTick(12345.678, 3), formatTick(0.000123, 2)]).toEqual([
    '3',
    '12346',
    '0.00012',
  ]);
  expect([formatScientific(1234567, 3), formatScientific(-0.000012345, 2)]).toEqual(['1.23e6', '-1.2e-5']);
  // On a range of 10, sizes below 1e-5 count as noise.
  expect([formatAxisNumber(2500000, 3), formatAxisNumber(3e-9, 3), formatAxisNumber(3e-9, 3, 10)]).toEqual([
    '2.5e6',
    '3e-9',
    '0',
  ]);
  // With four digits both 1.0001 and 1.0002 read 1, hence five.
  expect([distinctDigits(1.0001, 1.0002, 4), distinctDigits(0, 1, 4), distinctDigits(5, 5, 4)]).toEqual([
    5, 4, 4,
  ]);
});
