/*
 * Pins how typed text becomes a number or `undefined`, and which title a rejected text gets.
 */
import { expect, test } from 'vitest';
import { noNumberText, typedNumber } from './typedNumber';

test.each<[string, number | undefined]>([
  [' 0.3 ', 0.3],
  ['-.5e-3', -0.0005],
  ['−2.5', -2.5],
  ['5%', 0.05],
  ['1.1 %', 0.011],
  ['2e1%', 0.2],
  ...['', '%', '0,3', '1/1000', '0.3x', '1-2', '1 000', 'Infinity', '0x10', '1e999'].map(
    (text): [string, undefined] => [text, undefined],
  ),
])('"%s" is %s', (text, value) => {
  // `toBe` compares exactly, so a rounding slip such as 0.011000000000000001 for "1.1 %" fails.
  expect(typedNumber(text)).toBe(value);
});

test.each([
  ['4,000', 'Write 4000, or 4.000 for a decimal number'],
  ['0,300', 'Numbers need a decimal point'],
  ['much', '“much” is not a number'],
])('who types "%s" reads what to write', (text, title) => {
  expect(noNumberText(text).title).toBe(title);
});
