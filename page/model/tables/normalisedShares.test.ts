import { expect, test } from 'vitest';
import { normalisedShares } from './normalisedShares';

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
