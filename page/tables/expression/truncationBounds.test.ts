/*
 * Checks how the bounds of a truncated law are stored, shown again, put into words, carried to
 * other parameters and refused.
 */
import { expect, test } from 'vitest';
import { lawMassBetween } from '../../../common/laws/lawBins';
import { boundsProblem, shownBounds, truncationWords, windowAfter, windowToStore } from './truncationBounds';

const LINE = [-Infinity, Infinity] as const;
/**
 * Here 0 is the law's own end, so an empty lower field is stored as "0" and shown empty again; on
 * `LINE` a typed 0 stays visible.
 */
const POSITIVE = [0, Infinity] as const;

test.each([
  [['0', ''], LINE, ['0', '1e+30'], 'Truncated above 0'],
  [['', 'cap * 2'], POSITIVE, ['0', 'cap * 2'], 'Truncated below cap * 2'],
  [[' 1 ', '2'], POSITIVE, ['1', '2'], 'Truncated 1 – 2'],
] as const)('the bounds %j', (typed, support, stored, words) => {
  expect(windowToStore(typed, support)).toEqual(stored);
  const shown = shownBounds(stored, support);
  expect(shown).toEqual(typed.map((text) => text.trim()));
  expect(truncationWords(shown)).toBe(words);
});

// The upper 10 equals the old end and so becomes 20, while 8 lies inside and is kept.
test('an open side stays open when the parameters move the end of the law', () => {
  expect(windowAfter(['2', '10'], [0, 10], [0, 20])).toEqual(['2', '20']);
  expect(windowAfter(['2', '8'], [0, 10], [0, 20])).toEqual(['2', '8']);
});

// Equal bounds count as inverted. A parent's name is no number, so neither order nor mass is
// judged.
test.each([
  ['', ' ', 'empty'],
  ['1,5', '', 'broken'],
  ['5', '5', 'inverted'],
  ['900', '901', 'nothing left'],
  ['900', '', 'nothing left'],
  ['parent', '-1e9', undefined],
  ['-1', '', undefined],
] as const)('bounds %j and %j', (lower, upper, problem) => {
  const massIn = (from: number, to: number) => lawMassBetween('Normal', [0, 4], from, to);
  expect(boundsProblem([lower, upper], LINE, massIn)).toBe(problem);
});
