import { expect, test } from 'vitest';
import { latexToText } from '../text/latexToText';
import { parseLawCall, plainLawExpression } from '../text/lawText';
import { mathToPlainText, splitMathWithTrail } from '../text/mathMarkup';
import { numbersApart } from './axisNumber';
import { chartFileBase } from './chartExport';
import { fitTextWithEllipsis, tickIndices, wrapLines } from './textMeasure';

test.each([
  [10, 40, [0, 5, 9]],
  [10, 100, [0, 3, 5, 7, 9]],
  [10, 400, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
  [5, 30, [0, 4]],
  [2, 1, [0, 1]],
  [0, 100, [0]],
])('%i labels over %i pixels', (count, length, indices) => {
  expect(tickIndices(count, length)).toEqual(indices);
});

test('labels are cut to their space', () => {
  // Without a drawing surface a character counts as 0.55 of the font size.
  expect(fitTextWithEllipsis('Weather', 5, '10px x')).toBe('W…');
  expect(wrapLines('one two three four', 45, '10px x')).toEqual(['one two', 'three f…']);
});

test.each([
  [String.raw`\frac{a}{b+1}`, 'a/(b+1)'],
  [String.raw`\frac{\alpha}{2}`, '(α)/2'],
  [String.raw`\frac{1}{n}\ln\frac{a}{b}+\frac{a}{b}e^x`, '(1/n)ln(a/b)+(a/b)e^x'],
  ['x^{2}y^{ab}z^r', 'x²y^(ab)z^r'],
  ['x_{n}', 'xₙ'],
  ['e^{-x}', 'e^(−x)'],
  [String.raw`\sqrt{2}+\sqrt{x+1}`, '√2+√(x+1)'],
  [String.raw`\binom{n}{k} \mathrm{if}\quad \left( p' \right)`, 'C(n, k) if ( p′ )'],
  [String.raw`50\% \unknown`, '50% unknown'],
])('%s in plain characters', (latex, text) => {
  expect(latexToText(latex)).toBe(text);
});

test('punctuation stays with its formula', () => {
  expect(splitMathWithTrail('cost $a$.')).toEqual([
    { math: false, text: 'cost ' },
    { math: true, text: 'a', trail: '.' },
  ]);
  expect(mathToPlainText('only 5 $')).toBe('only 5 $');
});

test('a law is read from its text', () => {
  expect(parseLawCall('Normal(0, (1+2))')).toEqual({ token: 'Normal', params: ['0', '(1+2)'] });
  expect(parseLawCall('Normal')).toEqual({ token: null, params: [] });
  expect(['Normal(0, 4)', 'Normal(a, 4)', 'max(1, 2)', 'Normal(,4)'].map(plainLawExpression)).toEqual([
    'Normal(0, 4)',
    undefined,
    undefined,
    undefined,
  ]);
});

test('a chart file is named by its title', () => {
  expect(chartFileBase('Prior / posterior: a-b')).toBe('Prior_posterior_a-b-chart');
});

test.each([
  ['as usual', [1, 12.345, 40], ['1', '12.35', '40']],
  ['values near to each other among others', [0, 1.001, 1.002], ['0', '1', '1']],
  ['great numbers', [1188200, 1258000, 1328000], ['1188000', '1258000', '1328000']],
  ['greater ones', [1.1882e9, 1.258e9], ['1.1882e+9', '1.258e+9']],
  ['a narrow share', [0.151, 0.1534], ['0.151', '0.1534']],
  ['rounding errors', [12.5, 12.500000000000002], ['12.5', '12.5']],
  ['nothing', [], []],
])('a chart tells its numbers apart: %s', (_, values, texts) => {
  expect(values.map(numbersApart(values))).toEqual(texts);
});
