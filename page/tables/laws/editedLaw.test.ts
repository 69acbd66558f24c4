/*
 * Checks the law editing functions on short law texts: each text is read into an edited law, then
 * rewritten for another family, drawn or tested for negative values. The shared meta is cut down
 * from the law table to seven continuous laws, so a name outside these counts as unknown.
 */
import { expect, test } from 'vitest';
import { LAWS } from '../../../common/laws/lawTable';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { axisLabels } from './drawLawShape';
import { drawnLawOf, lawText, reachesBelowZero, readLaw, withFamily } from './editedLaw';

const functions = Object.fromEntries(
  ['Gamma', 'LogNormal', 'Exponential', 'Triangle', 'TNormal', 'Uniform', 'Normal'].map((token) => {
    const { parameters, truncatable } = LAWS[token];
    return [token, { token, category: 'continuous', parameters, truncatable }];
  }),
);
const meta: FunctionsMeta = { functions, nodeTypes: {} };

// A missing parameter becomes "0", and bounds survive only as a pair on a law that can be
// truncated. Gamma's lone 9 is therefore dropped, and TNormal fills its own third and fourth
// parameters with 0 instead of taking over 0 and 9.
test.each([
  ['Gamma(2, 1.5)', 'LogNormal', 'LogNormal(2, 1.5)'],
  ['Exponential(a * (b, 2))', 'Triangle', 'Triangle(a * (b, 2), 0, 0)'],
  ['Gamma(2, 1.5, 0, 9)', 'LogNormal', 'LogNormal(2, 1.5, 0, 9)'],
  ['Gamma(2, 1.5, 0, 9)', 'TNormal', 'TNormal(2, 1.5, 0, 0)'],
  ['Gamma(2, 1.5, 9)', 'Gamma', 'Gamma(2, 1.5)'],
])('%s becomes a %s', (text, family, written) => {
  expect(lawText(withFamily(readLaw(text, meta), family, meta))).toBe(written);
});

test('a law outside the catalogue is kept as it is', () => {
  expect(lawText(readLaw('Unheard(1, 2, 3)', meta)!)).toBe('Unheard(1, 2, 3)');
  expect(readLaw('no law', meta)).toBeUndefined();
});

// A lower bound of 0 lifts Normal's support to 0, which is not below 0. Uniform(-a, 3) gives false
// because -a is no number.
test.each([
  ['TNormal(0, 4, -4, 4)', true],
  ['TNormal(0, 4, 0, 4)', false],
  ['Uniform(-1, 3)', true],
  ['Normal(0, 1)', true],
  ['Normal(0, 1, 0, 1e+30)', false],
  ['Gamma(2, 1)', false],
  ['Uniform(-a, 3)', false],
])('whether %s warns of negative values', (text, below) => {
  expect(reachesBelowZero(readLaw(text, meta))).toBe(below);
});

test('a law is drawn when all its parameters are numbers', () => {
  expect(drawnLawOf(readLaw('Gamma(2, 1, 0, 9)', meta))).toEqual({
    law: { family: 'Gamma', params: [2, 1], truncation: [0, 9] },
  });
  expect(drawnLawOf(readLaw('Gamma(2, x)', meta))).toBeUndefined();
});

test('the labels of the axis', () => {
  const texts = (from: number, to: number, whole: boolean) =>
    axisLabels(from, to, whole).map(({ text }) => text);
  expect([texts(-1e-12, 5, false), texts(0, 1, true)]).toEqual([
    ['0', '2.5', '5'],
    ['0', '1'],
  ]);
});
