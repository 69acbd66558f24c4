/*
 * Checks how a set of lags is worded, and when a new link would close a loop within one step.
 */
import { expect, it } from 'vitest';
import { lagSetWords, reachesWithinStep } from './lagRules';

it.each([
  [[5, 1, 2, 3, 3], 't−1…t−3, t−5'],
  [[0, 1], 't, t−1'],
  [[0], ''],
  [[], ''],
])('words the lags %j', (lags, words) => {
  expect(lagSetWords(lags)).toBe(words);
});

it('finds loops within a step, not over steps', () => {
  const links = [
    { parent: 'a', child: 'b' },
    { parent: 'b', child: 'c', lag: 0.5 },
    { parent: 'c', child: 'd', lag: 1 },
  ];
  // The lag of 0.5 counts as 0, so a reaches c through b.
  expect(reachesWithinStep(links, 'c', 'a')).toBe(true);
  expect(reachesWithinStep(links, 'd', 'a')).toBe(false);
  expect(reachesWithinStep(links, 'a', 'a')).toBe(true);
});
