/*
 * Checks the classical tests against known numbers: one pair of groups for each of four shapes of
 * data, the correction for several pairs, and data split into populations. The table's cases go
 * straight to `classicalTests`. The last test builds its groups with `groupDataOf` first, so it
 * covers both steps together.
 */
import { expect, test } from 'vitest';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { GroupData } from '../../../common/routes/analysisRouteTypes';
import { classicalTests, holm } from './classicalSignificance';
import { groupDataOf } from './groupData';

const groups = (...data: GroupData[]) => data.map((each, i) => ({ label: 'abc'[i], data: each }));

// Known results of the textbook formulas.
test.each([
  {
    name: 'proportions',
    data: groups({ type: 'proportion', n: 100, x: 30 }, { type: 'proportion', n: 100, x: 45 }),
    statistic: 4.8,
    p: 0.02846,
    pair: 0.02846,
  },
  {
    name: 'values',
    data: groups({ type: 'values', values: [1, 2, 3, 4, 5] }, { type: 'values', values: [3, 4, 5, 6, 12] }),
    statistic: 3,
    p: 0.1385,
    pair: 0.1385,
  },
  {
    name: 'estimates',
    data: groups({ type: 'estimate', estimate: 1, se: 0.3 }, { type: 'estimate', estimate: 2, se: 0.4 }),
    statistic: 4,
    p: 0.0455,
    pair: 0.0455,
  },
  {
    name: 'lifetimes',
    data: groups(
      { type: 'lifetimes', time: [1, 2, 3], failed: [true, true, true] },
      { type: 'lifetimes', time: [4, 5, 6], failed: [true, true, false] },
    ),
    // 1.85 failures more than the 1.15 expected, of variance 0.6775.
    statistic: 5.0518,
    p: 0.0246,
    pair: 0.0246,
  },
])('$name', ({ data, statistic, p, pair }) => {
  const found = classicalTests(data, 0.95);
  // Within 0.05. For the proportions, the pooled share is 75 / 200 = 0.375, which gives 0.15² /
  // (0.375 × 0.625 × 0.02) = 4.8.
  expect(found.overall?.statistic).toBeCloseTo(statistic, 1);
  expect(found.overall?.p).toBeCloseTo(p, 2);
  expect(found.pairwise[0].p).toBeCloseTo(pair, 2);
});

test('many pairs need stronger signs', () => {
  // From the smallest up, the factors are 3, 2 and 1, giving 0.03, 0.06 and 0.04; the last is
  // raised to 0.06 to keep the order.
  expect(holm([0.01, 0.04, 0.03])).toEqual([0.03, 0.06, 0.06]);
});

test('groups that are split are tested apart', () => {
  const rows = ['A', 'B'].flatMap((group) => [
    { group, severity: 'mild', n: 100, x: 10 },
    { group, severity: 'severe', n: 100, x: 40 },
  ]);
  const spec = { rows, splitBy: ['severity'] } as unknown as LearningConstruct['spec'];
  const groups = groupDataOf({ kind: 'betaBinomial', spec })!;
  // A and B each total 50 of 200, so the difference found below comes from keeping mild and severe
  // apart.
  expect(groups.map(({ label }) => label)).toEqual(['mild, A', 'mild, B', 'severe, A', 'severe, B']);
  expect(classicalTests(groups, 0.95).overall!.p).toBeLessThan(1e-6);
});
