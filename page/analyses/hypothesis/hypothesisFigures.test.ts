/*
 * Checks what the hypothesis page says and shows of its results: which of two parameters is
 * greater, the differences between neighbours in a ranking, the wording of Bayes factors and the
 * node names of a dynamic network. The helper `pair` builds the comparisons for the tests that
 * need them. Its interval and density are uneven, so turning a comparison round changes more than
 * a sign.
 */
import { expect, test } from 'vitest';
import type { PairwiseComparison } from '../../../common/routes/hypothesisRouteTypes';
import {
  bayesFigureText,
  describeSharedValueBayesFactor,
  describeStructureBayesFactor,
} from './bayesFactorTexts';
import { withNodeNames } from './hypothesisRead';
import { adjacentPairDifferences, probabilityGreater } from './pairwiseComparison';

/**
 * The interval runs from 1 below the mean to 3 above it, while the density stays the same whatever
 * the mean is.
 */
const pair = (a: string, b: string, mean: number, pGreater: number, pEqual?: number): PairwiseComparison => ({
  ...{ a, b, labelA: a, labelB: b, pGreater, pEqual },
  difference: {
    mean,
    lo: mean - 1,
    hi: mean + 3,
    density: { x: [-1, 0, 2], y: [0, 1, 0], points: [[1, 0.2]] },
  },
});

test('a tie makes neither of two the greater one', () => {
  // With 0.4 for a above b and 0.2 for a tie, b above a is 1 - 0.4 - 0.2 = 0.4; leaving out the
  // tie would give 0.6.
  const pairs = [pair('a', 'b', 0, 0.4, 0.2)];
  expect(probabilityGreater(pairs, 'a', 'b')).toBe(0.4);
  expect(probabilityGreater(pairs, 'b', 'a')).toBeCloseTo(0.4, 12);
  expect(probabilityGreater(pairs, 'a', 'c')).toBeUndefined();
});

test('neighbours in the ranking are shown as larger minus smaller', () => {
  const means = { a: 1, b: 5, c: 3 };
  const parameters = Object.entries(means).map(([node, mean]) => ({ node, mean }));
  const pairs = [pair('a', 'b', -4, 0.01), pair('a', 'c', -2, 0.1), pair('b', 'c', 2, 0.8)];
  // By mean the order is b (5), c (3), a (1), so the neighbours are b with c, and c with a.
  const [first, second] = adjacentPairDifferences(parameters, pairs);
  expect(first).toMatchObject({ a: 'b', b: 'c', pGreater: 0.8 });
  // The pair was given as a minus c and has to be turned round: the mean -2 becomes 2, the
  // interval from -3 to 1 becomes -1 to 3, and 0.1 becomes 0.9. The density's x values change sign
  // and order, which also makes 0 into -0.
  expect(second).toMatchObject({
    ...{ a: 'c', b: 'a', labelA: 'c', pGreater: 0.9 },
    difference: { mean: 2, lo: -1, hi: 3, density: { x: [-2, -0, 1], y: [0, 1, 0], points: [[-1, 0.2]] } },
  });
});

test.each([
  [{ bf: 12, bfApprox: true }, '≈ 12', /^A: ≈ 12 \(positive\)\. Approximate\.$/],
  [{ bf: 150, bfBound: 'above' }, '> 150', /^A: > 150\. A bound: /],
  [
    { bf: 12, bfLogSe: 0.1, bfPrior: 0.25 },
    '12',
    /prior probability 25%\. Monte Carlo error about ×\/÷ 1\.1052/,
  ],
  [{ bfLog: 30 }, 'about 10¹³', /very strong/],
  [{ bfWhy: 'no prior' }, 'not stated', /no prior/],
  [{}, '—', undefined],
])('a Bayes factor of %j reads %s', (answer, text, tip) => {
  const found = bayesFigureText(answer, 'bf', 'A');
  expect(found.text).toBe(text);
  if (tip) expect(found.tip).toMatch(tip);
  else expect(found.tip).toBeUndefined();
});

test('what a Bayes factor says of the whole network', () => {
  const structure = (logBf?: number, bf?: number) =>
    describeStructureBayesFactor({ question: 'groups', available: true, logBf, bf });
  // 14 / ln 10 is about 6.08, hence the sixth power of ten.
  expect(structure(14)).toBe(
    'Bayes factor 10⁶ (very strong) for each group its own value against one for all',
  );
  // Far beyond what a number can hold.
  expect(structure(-1000)).toContain('10⁻⁴³⁴ (very strong, against)');
  // A factor of 0 with no logarithm beside it has no finite logarithm to write.
  expect(structure(undefined, 0)).toBe('—');
  expect(describeSharedValueBayesFactor({ available: true, certain: true, bf: 2 })).toMatch(/ruled out/);
});

test('the tests of a dynamic network name its nodes', () => {
  // Double asterisks mark the ids in a summary line; `withNodeNames` finds them by this mark and
  // keeps it round the name.
  const summary = [{ level: 'finding' as const, text: '**rise** is larger than **fall** by 2.' }];
  const named = withNodeNames({ pairwise: [pair('rise', 'fall', 1, 0.9)], summary }, (id) => `The ${id}`);
  expect(named.pairwise![0].labelB).toBe('The fall');
  expect(named.summary![0].text).toBe('**The rise** is larger than **The fall** by 2.');
});
