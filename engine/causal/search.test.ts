/*
 * Checks that the search finds the known best of two variables in at most 60 evaluations, although
 * 26 levels each make 676 combinations and so rule out trying them all.
 */
import { expect, test } from 'vitest';
import { searchPolicies } from './search';

/**
 * Levels equal their positions, so policies compare directly with the expected numbers.
 */
const levels = Array.from({ length: 26 }, (_, i) => i);

test.each([
  [
    'a sum of money that both share',
    (a: number, b: number) => (a + b > 25 ? -100 : 3 * Math.sqrt(a) + 4 * Math.sqrt(b)),
    [9, 16],
  ],
  [
    'variables that stand in for one another',
    (a: number, b: number) => -((a - 7) ** 2) - (b - 18) ** 2 - 1.5 * (a - 7) * (b - 18),
    [7, 18],
  ],
])('the best of many policies is found within the budget: %s', async (_, figure, best) => {
  const evaluate = async ([a, b]: number[]) => ({ policy: [a, b], figure: figure(a, b) });
  const { runs } = await searchPolicies([levels, levels], evaluate, (x, y) => x.figure > y.figure, 60);
  expect(runs.length).toBeLessThanOrEqual(60);
  expect(runs.sort((x, y) => y.figure - x.figure)[0].policy).toEqual(best);
});
