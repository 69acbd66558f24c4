/*
 * Pins the numbers and the wording that the user gets about junction trees: states per
 * convergence, compact counts, and the verdict for a small and a large network with and without a
 * known heap.
 */
import { expect, test } from 'vitest';
import {
  formatCount,
  iterationsForConvergence,
  judgeJunctionTreeFeasibility,
} from './junctionTreeFeasibility';

// Between two rows the value is interpolated on logarithmic scales: 0.003 lies between 0.005 (23)
// and 0.002 (27), which gives 25.15 and so 25.
test.each([
  [undefined, 20],
  [0.05, 20],
  [0.003, 25],
  [0.001, 30],
  [0.0002, 44],
  [0.000001, 80],
])('a convergence of %s takes %i iterations', (convergence, iterations) => {
  expect(iterationsForConvergence(convergence)).toBe(iterations);
});

test('counts in compact form', () => {
  // 999.6 is below the first unit, so it is rounded to a plain 1000 without "K".
  expect([999, 999.6, 1000, 1_240_000, 5e9, 2e12, Number.NaN].map(formatCount)).toEqual([
    '999',
    '1000',
    '1.0K',
    '1.2M',
    '5.0B',
    '2.0T',
    '∞',
  ]);
});

test('warns of large trees, in stronger words when they fill the memory', () => {
  const networks = [
    { id: 'a', name: 'A', maxCliqueCells: 10 },
    { id: 'b', name: 'B', maxCliqueCells: 60_000_000 },
  ];
  // B takes 60M × 8 bytes ≈ 458 MB, far above 15 % of this heap (38.4 MB).
  const heap = { heapMaxBytes: 256 * 1024 ** 2, heapMaxMB: 256 };
  const messageOf = (estimates: object, ids?: string[], options?: object) =>
    judgeJunctionTreeFeasibility({ networks, ...estimates }, ids, options).message;
  expect(messageOf({})).toMatch(
    /^Large junction tree: the largest clique \(largest in “B”\) is ≈ 60.0M cells \(~458 MB\)\./,
  );
  expect(messageOf(heap)).toMatch(
    /^Heavy .* \(~458 MB as one table\) on this machine's ~256 MB heap\..*thread count/,
  );
  expect(messageOf(heap, undefined, { engineThreads: 1 })).not.toMatch(/thread count/);
  expect(judgeJunctionTreeFeasibility({ networks, ...heap }, ['a'])).toMatchObject({
    level: 'ok',
    message: '',
  });
  expect(judgeJunctionTreeFeasibility({ networks, error: 'no memory' })).toMatchObject({
    level: 'block',
    message: expect.stringMatching(/^This model is too large to calculate — no memory\. To calculate it/),
  });
});
