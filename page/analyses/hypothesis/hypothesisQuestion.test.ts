/*
 * Checks how typed text becomes the settings that are asked, and that half-typed text does not
 * count as a change from the stored ones.
 */
import { expect, test } from 'vitest';
import { credibleLevelOf, isSameQuestion, questionOf, settingsOfQuestion } from './hypothesisQuestion';

test('what is not typed to its end is neither asked nor a change', () => {
  const stored = { credibleLevel: 0.975, thresholds: [{ node: 'a', op: '>' as const, value: 2 }] };
  const question = questionOf(stored);
  expect(question).toMatchObject({ level: '97.5', hasMargin: false });
  const halfTyped = {
    ...question,
    thresholds: [...question.thresholds, { node: 'b', op: '<' as const, text: 'ab' }],
  };
  // 'ab' is no number, so the second threshold is dropped and the stored one is left.
  expect(settingsOfQuestion(halfTyped).thresholds).toEqual(stored.thresholds);
  expect(isSameQuestion(halfTyped, stored)).toBe(true);
  // Switching the margin on is a change at once, because its text already holds the usual 0.05.
  expect(isSameQuestion({ ...question, hasMargin: true }, stored)).toBe(false);
  expect(settingsOfQuestion({ ...question, hasMargin: true, margin: '0' }).equivalence).toBeNull();
});

// Both ends are excluded: 50 and 100 per cent give no level.
test.each([
  ['50', undefined],
  ['100', undefined],
  ['', undefined],
  ['97.5', 0.975],
])('a credible level of "%s" per cent', (level, share) => expect(credibleLevelOf({ level })).toBe(share));
