/*
 * Checks the ranking of regressors on small hand-made reports, from the order and the shortlist to
 * the wording of the reasons.
 */
import { expect, test } from 'vitest';
import type { PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import { correlationBits, rankRegressors } from './rankRegressors';

/** An outcome, and regressors with their correlation to it; `pairs` are the correlations among them. */
function reportOf(links: number[], pairs: [a: number, b: number, r: number][] = []): PairwiseDataReport {
  const variable = (name: string, role: 'outcome' | 'regressor') => ({
    ...{ name, role, values: [] },
    kind: 'numeric' as const,
  });
  // Positions count the outcome as 0, so the pair [2, 3] means x2 and x3. Pairs are stored with
  // the larger position first, so the lookup has to work in either order.
  return {
    variables: [variable('y', 'outcome'), ...links.map((_, i) => variable(`x${i + 1}`, 'regressor'))],
    cells: [
      ...links.map((r, i) => ({ a: 0, b: i + 1, pearson: r, spearman: r / 2, mi: 0.01 })),
      ...pairs.map(([a, b, pearson]) => ({ a: b, b: a, pearson })),
    ],
    ...{ collinear: [], notes: [] },
  };
}

test('the strongest links are kept, near copies and weaker ones are set aside', () => {
  const ranked = rankRegressors(
    reportOf(
      [0.4, 0.8, 0.79, 0.3, 0.29],
      [
        [2, 3, 0.97],
        [4, 5, -0.96],
      ],
    ),
    2,
  );
  // x3 takes no place as a copy of x2, which leaves the second one to x1. For x5 the size of -0.96
  // counts, not its sign.
  expect(ranked.map(({ name, keep }) => [name, keep])).toEqual([
    ['x2', true],
    ['x3', false],
    ['x1', true],
    ['x4', false],
    ['x5', false],
  ]);
  expect(ranked[1].reason).toBe('Nearly a copy of x2 (r = 0.97): it adds little that x2 does not carry.');
  // -0.5 · log2(1 - 0.3²) ≈ 0.068.
  expect(ranked[3].reason).toMatch(/^A weaker link \(about 0.068 bits\) than the 2 kept/);
  // A copy of one that was set aside is told as a copy.
  expect(ranked[4].reason).toMatch(/^Nearly a copy of x4/);
});

test('a correlation counts where the estimated information misses it', () => {
  expect(correlationBits(0.5)).toBeCloseTo(0.2075, 4);
  // The square is capped at 0.999999, which gives about 9.97 bits instead of infinity.
  expect(correlationBits(1)).toBeLessThan(10);
  const [first] = rankRegressors(reportOf([0.5]));
  expect(first.reason).toBe('The strongest link to the outcome: a correlation of 0.5 (about 0.208 bits).');
});
