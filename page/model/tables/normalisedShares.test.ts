/*
 * Checks how shares and table columns are scaled to add up to 1, and which inputs give undefined
 * instead.
 */
import { expect, test } from 'vitest';
import { normalisedColumn, normalisedShares } from './normalisedShares';

// In 0.25, 0, 0 both zeros count as missing, so nothing tells how to split the remaining 0.75.
test.each([
  ['in proportion', [0.2, 0.2, 0], [0.5, 0.5, 0]],
  ['the missing one takes the rest', [0.25, undefined, 0.25], [0.25, 0.5, 0.25]],
  ['so does the zero beside a single share', [0.25, 0], [0.25, 0.75]],
  ['one share of three says too little', [0.25, 0, 0], undefined],
  ['two are missing', [0.5, 0.2, undefined, undefined], undefined],
  ['no rest is left', [3, undefined], undefined],
  ['nothing to scale', [0, 0], undefined],
  ['a single state', [0.5], [1]],
])('%s', (_what, shares, normalised) => {
  expect(normalisedShares(shares)).toEqual(normalised);
});

test('a column is divided by its sum', () => {
  expect(normalisedColumn([5, 0])).toEqual([1, 0]);
  expect(normalisedColumn([0.25, 0, 0.25])).toEqual([0.5, 0, 0.5]);
  expect(normalisedColumn([0, 0])).toBeUndefined();
});

// Cells past the end of the bound list are free: with 0.4 bound, 0.1 and 0.2 scale by 0.6 / 0.3.
test.each([
  ['others share the rest', [0.4, 0.3, 0.3], ['c', null, null], [0.4, 0.3, 0.3]],
  ['in proportion', [0.4, 0.1, 0.2], ['c'], [0.4, 0.2, 0.4]],
  ['a single one takes it', [0.3, 0.9], ['c'], [0.3, 0.7]],
  ['nothing is left', [0.7, 0.5, 0.1], ['c', 'd'], undefined],
  ['only constants', [0.7, 0.5], ['c', 'd'], undefined],
])('constants keep their values: %s', (_what, shares, bound, normalised) => {
  // Exact comparison would trip over floating-point noise, so shares are rounded first.
  const column = normalisedColumn(shares, bound)?.map((share) => Number(share.toFixed(12)));
  expect(column).toEqual(normalised);
});
