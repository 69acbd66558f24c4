/*
 * Checks that a mean survives being parsed and written back, apart from weights brought within
 * bounds and parents that no longer exist.
 */
import { expect, test } from 'vitest';
import { parseRankedWeights, rankedWeightsExpression } from './rankedWeights';

const parents = [{ id: 'a' }, { id: 'b' }];

test.each([
  ['wmean(2, a, 9, b)', 'wmean(2, a, 5, b)'],
  [' wmin( 0.5, a, 0.5, b ) ', 'wmin(1, a, 1, b)'],
  ['mixminmax(7, -1, a, b)', 'mixminmax(5, 0, a, b)'],
  ['wmean(2, a, 3, gone)', 'wmean(2, a)'],
  ['wmax(k1, a, max(2, k2), b)', 'wmax(k1, a, max(2, k2), b)'],
  ['mixminmax(k1 + 1, 2, a, b)', 'mixminmax(k1 + 1, 2, a, b)'],
  ['wmean(2, gone)', null],
  ['0.5', null],
  ['wmean(1, a, 1, b) + 0', null],
])('%s is written back as %s', (text, written) => {
  const read = parseRankedWeights(text, parents);
  // Passing read as both arguments stands for an unedited form, the one case in which formula
  // weights are kept.
  expect(read && rankedWeightsExpression(read, read)).toBe(written);
});

test('a formula that was typed in place of a weight is no weight', () => {
  const read = parseRankedWeights('wmean(k1, a, 2, b)', parents)!;
  // Neither text is a number or equals what was read, so both fall to wmean's least weight.
  const typed = { ...read, weights: { a: 'k2', b: '' } };
  expect(rankedWeightsExpression(typed, read)).toBe('wmean(0.5, a, 0.5, b)');
});
