/*
 * Pins down how a node's numeric states are edited as rows of text, in two families. Whole-number
 * states are rows such as '0 - 4' that must follow on without a gap, while bins are one list of
 * boundary texts in which neighbouring bins share a number. Edits that can be refused answer with
 * an object holding either the new list or a `problem` text, and the others return the list
 * itself.
 */
import { expect, test } from 'vitest';
import { boundaryLabels } from '../../../common/document/stateIntervals';
import {
  boundaryNumbers,
  equalBins,
  pastedBoundaries,
  storedBoundaries,
  withBinAdded,
  withBinSplit,
  withBoundaryPoint,
  withOpenFirst,
} from './binBoundaries';
import {
  equalIntegerStates,
  integerStateLabels,
  integerStatesText,
  pastedIntegerStates,
  shownIntegerStates,
  withOpenEnd,
  withPointAdded,
  withStateAdded,
} from './integerStateList';

/**
 * Shown form: ∞ stands for Infinity, and a state with equal bounds is one number, so '0 - 0' reads
 * '0'.
 */
const DEFAULTS = ['-∞ - -1', '0', '1 - ∞'];

test('stored integer states are shown, and stored again as they were', () => {
  expect(shownIntegerStates(['-Infinity - -1', '0 - 0', '1 - Infinity'])).toEqual(DEFAULTS);
  expect(integerStateLabels(DEFAULTS)).toEqual({ labels: ['-Infinity - -1', '0 - 0', '1 - Infinity'] });
  expect(pastedIntegerStates(integerStatesText(DEFAULTS))).toEqual(DEFAULTS);
});

test.each([
  [['3.5'], 'whole number'],
  [[''], 'whole number'],
  [['5 - 3'], 'upper bound'],
  [['0 - 1', '3'], 'contiguous'],
  [['0 - ∞', '5'], 'contiguous'],
])('the integer states %j are refused', (rows, reason) => {
  expect(integerStateLabels(rows)).toEqual({ problem: expect.stringContaining(reason) });
});

// Whole numbers leave no shared edge: 5 taken out of 0 to 9 leaves 0 to 4 and 6 to 9. At the edge
// of a state, one side simply vanishes.
test.each([
  [['0 - 9'], '5', ['0 - 4', '5', '6 - 9']],
  [['5 - 9'], '5', ['5', '6 - 9']],
  [DEFAULTS, '-3', ['-∞ - -4', '-3', '-2 - -1', '0', '1 - ∞']],
  [['5'], '5', '5 is already a single point.'],
  [['0 - 9'], '12', '12 is not inside any existing state.'],
  [['0 - 9'], '', 'Point: enter a whole number.'],
])('%j with the point "%s"', (rows, point, result) => {
  expect(withPointAdded(rows, point)).toEqual(Array.isArray(result) ? { rows: result } : { problem: result });
});

test('integer states are added, opened and made anew', () => {
  expect(withStateAdded(DEFAULTS)).toEqual(['-∞ - -1', '0', '1', '2 - ∞']);
  expect(withOpenEnd(['0', '1 - 4'], true)).toEqual(['0', '1 - ∞']);
  // The upper limit is left out, so 0 to 10 holds ten numbers, dealt out here as 3, 4 and 3.
  expect(equalIntegerStates('3', '0', '10')).toEqual({ rows: ['0 - 2', '3 - 6', '7 - 9'] });
  expect(equalIntegerStates('10', '0', '5')).toEqual({
    problem: 'At most 5 whole intervals fit between 0 and 5.',
  });
});

/**
 * Three bins make four boundaries: -Infinity, -1, 1, Infinity. The tests below share this list, so
 * an edit must return a new one and leave it unchanged.
 */
const BINS = storedBoundaries(['-Infinity - -1', '-1 - 1', '1 - Infinity']);

// A single point is a boundary that stands twice. 0 is new and goes in twice; -1 is there already
// and needs one more.
test.each([
  ['0', ['-Infinity - -1', '-1 - 0', '0', '0 - 1', '1 - Infinity']],
  ['-1', ['-Infinity - -1', '-1', '-1 - 1', '1 - Infinity']],
])('the point %s cuts its bin', (point, labels) => {
  const edited = withBoundaryPoint(BINS, point);
  expect('boundaries' in edited && boundaryLabels(boundaryNumbers(edited.boundaries), false)).toEqual(labels);
});

test('a point is there once only', () => {
  expect(withBoundaryPoint(['0', '1', '1', '2'], '1')).toEqual({ problem: '1 is already a single point.' });
});

test('bins are split, added and opened', () => {
  // A bin open to one side has no middle, so it is cut one unit from its finite end: -1 gives -2.
  expect(withBinSplit(BINS, 0)).toEqual(['-Infinity', '-2', '-1', '1', 'Infinity']);
  expect(withBinSplit(BINS, 1)).toEqual(['-Infinity', '-1', '0', '1', 'Infinity']);
  expect(withBinAdded(BINS)).toEqual(['-Infinity', '-1', '1', '2', 'Infinity']);
  expect(withOpenFirst(BINS, false)[0]).toBe('-2');
});

test.each([
  ['0\r\n 2.5\nplus infinity\n', { boundaries: ['0', '2.5', 'Infinity'] }],
  ['0\n2,5\n5', { problem: 'Nothing pasted. Numbers need a decimal point.' }],
  ['5', { problem: expect.stringContaining('at least two') }],
])('of the pasted text %j all boundaries are taken or none', (text, result) => {
  expect(pastedBoundaries(text)).toEqual(result);
});

test.each([
  ['3', '0', '1', ['0', '0.33333', '0.66667', '1']],
  // Five digits would move these boundaries, or make them equal.
  ['2', '0', '123456', ['0', '61728', '123456']],
  ['4', '100000', '100010', ['100000', '100002.5', '100005', '100007.5', '100010']],
])('%s equal bins from %s to %s', (count, min, max, boundaries) => {
  // For the last row the step is 10 / 4 = 2.5, and 100002.5 cut to five digits would equal the
  // lower limit 100000.
  expect(equalBins(count, min, max)).toEqual({ boundaries });
});
