/*
 * Pins down how an expression is cut into tokens for display and how its numbers and truncation
 * bounds are written. The tests on tokens compare kinds, texts and spacing marks; the later ones
 * compare the shown text or the chosen precision. Each works on literal input and shares no state
 * with the others.
 */
import { expect, test } from 'vitest';
import { displayTruncationBounds, tokenizeExpressionForDisplay } from './displayTokens';
import {
  formatExpressionNumber,
  numberDisplayPrecision,
  numbersInText,
  plainSignificant,
  snapNumber,
} from './numberDisplay';

test('operators between operands get room, signs don’t', () => {
  const operators = (text: string) =>
    tokenizeExpressionForDisplay(text)
      .filter(({ kind }) => kind === 'op')
      .map(({ text, spaced, tight }) => `${text}${spaced ? ' spaced' : ''}${tight ? ' tight' : ''}`);
  expect(operators('a+b*2')).toEqual(['+ spaced', '* tight']);
  expect(operators('-x + f(1)^2')).toEqual(['-', '+ spaced', '^ tight']);
  // The second minus follows an operator, so it is a sign and carries neither mark.
  expect(operators('a - -b')).toEqual(['- spaced', '-']);
});

test('names and numbers', () => {
  const kinds = tokenizeExpressionForDisplay('if(x1 > 2E5, mu.3)').map(({ kind, text }) => `${kind} ${text}`);
  expect(kinds).toEqual([
    'fn if',
    'punct (',
    'ident x1',
    'text  ',
    'op >',
    'text  ',
    'num 2e5',
    'comma ,',
    'text  ',
    'ident mu',
    'text .3',
    'punct )',
  ]);
  // Quoted text stays one token, and its minus, comma and trailing zero are left as written.
  expect(tokenizeExpressionForDisplay('x=="a-2.50, b"').at(-1)).toEqual({
    kind: 'text',
    text: '"a-2.50, b"',
  });
});

test.each([
  ['Binomial(10, 0.5, -1e30, 1e30)', 'Binomial(10, 0.5, 0, 10)'],
  ['Exponential(1, 0, 1e30)', 'Exponential(1, 0, ∞)'],
  ['TNormal(0, 1, -1e30, 1e30)', 'TNormal(0, 1, −∞, ∞)'],
  ['a + 0.5e31 - 1e-30', 'a + 0.5e31 - 1e-30'],
])('the bounds of %s', (expression, shown) => {
  expect(displayTruncationBounds(expression)).toBe(shown);
});

test('numbers are as short as still tells them apart', () => {
  // These differ only in their fourth digit, so four are needed to tell them apart.
  expect(numberDisplayPrecision([1.001, 1.002]).significant).toBe(4);
  expect(numberDisplayPrecision([1, 2, 3]).significant).toBe(2);
  const format = { significant: 4, zeroBelow: 0 };
  expect(
    [0.123456, 12345678, 0.00005, 2.0000000001].map((x) => formatExpressionNumber(x, format).text),
  ).toEqual(['0.1235', '1.235e7', '5e-5', '2']);
  expect(plainSignificant(0.0999, 2)).toBe('0.0999');
  expect([snapNumber(0.5), snapNumber(1e-15, 1e-12)]).toEqual([0.5, 0]);
  expect(numbersInText('Normal(mu1, 2.5e-3) + 10')).toEqual([0.0025, 10]);
});
