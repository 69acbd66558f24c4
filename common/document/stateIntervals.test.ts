/*
 * Pins how interval states travel between text and numbers: labels are split into bounds, bounds
 * become a boundary list, and the list turns back into labels. The integer flag decides whether a
 * state's upper end belongs to it, so most tables run both ways.
 */
import { describe, expect, it } from 'vitest';
import {
  boundariesProblem,
  boundaryLabels,
  formatIntervalState,
  formatSignificant,
  formatStateLabel,
  intervalBoundaries,
  parseBound,
  uniformBounds,
} from './stateIntervals';

it.each([
  [['minus ∞', '- inf', '-INFINITY'], -Infinity],
  [['∞', '+inf', 'plus infinity', ' Infinity '], Infinity],
  [['', '0', '-0.0'], 0],
  [['abc', '-', '1 2'], Number.NaN],
  [['1e3', ' 1000 '], 1000],
])('reads the bounds %j as %d', (texts, value) => {
  // toBe tells -0 from 0, so adding 0 turns the -0 read from "-0.0" into 0; NaN and the infinities
  // stay as they are.
  for (const text of texts) expect(parseBound(text) + 0).toBe(value);
});

describe('labels and boundaries', () => {
  it.each([
    [false, ['-Infinity - -1', '-1 - 1', '1 - Infinity'], [-Infinity, -1, 1, Infinity]],
    [false, ['0', '0 - 10'], [0, 0, 10]],
    [true, ['-Infinity - -1', '0 - 9', '10 - Infinity'], [-Infinity, 0, 10, Infinity]],
  ])('turn into each other (integer: %s)', (integer, labels, boundaries) => {
    // With integers each upper end gains 1: "0 - 9" gives 10, where the next state starts.
    expect(intervalBoundaries(labels, integer)).toEqual(boundaries);
    expect(boundaryLabels(boundaries, integer)).toEqual(labels);
  });

  it('take a single whole number as a state of its own', () => {
    expect(intervalBoundaries(['3'], true)).toEqual([3, 4]);
    // The label built here is "3 - 3"; formatting folds equal ends into one number.
    expect(formatIntervalState(boundaryLabels([3, 4], true)[0], true)).toBe('3');
  });

  // The first failing check decides the message, so each list passes the checks before its own.
  it.each([
    [[1], false, 'Need at least two boundaries (one bin).'],
    [[0, Number.NaN], false, 'Boundaries must be numbers or Infinity.'],
    [[0, 0, 10], true, 'Boundaries must strictly increase.'],
    [[0, 0, 10], false, ''],
    [[0, 5, 5, 5], false, 'A point takes its value twice, not more often.'],
    [[0, -1], false, 'Boundaries must not decrease (repeat a value for a point).'],
    [[0, 2.5, 10], true, 'Integer node: boundaries must be whole numbers.'],
    [[0, 10, Infinity], true, ''],
  ])('judges the boundaries %j (integer: %s): %s', (boundaries, integer, problem) => {
    expect(boundariesProblem(boundaries, integer)).toBe(problem);
  });
});

// Narrow ranges of large numbers keep more digits: 1000020 / 10 is just above 10^5, which asks for
// 8 instead of 5.
it.each([
  ['0.333333333 - 1.0000001', false, '0.33333 - 1'],
  ['-inf - 2.000001', false, '-inf - 2'],
  ['1000010 - 1000020', false, '1000010 - 1000020'],
  ['low', false, 'low'],
  ['', false, ''],
  ['3.0 - 3', true, '3'],
  ['- inf - 4', true, '-inf - 4'],
])('shows the state %j shortened', (label, integer, shown) => {
  expect(formatStateLabel(label, integer)).toBe(shown);
});

it('writes numbers with few digits', () => {
  expect([123456.789, 0.000123456, 0, Number.NaN].map((value) => formatSignificant(value, 5))).toEqual([
    '123460',
    '0.00012346',
    '0',
    'NaN',
  ]);
});

it('reads the range of a plain uniform law only', () => {
  expect(uniformBounds(' Uniform( -2.5,.5 )')).toEqual({ min: -2.5, max: 0.5 });
  // Names, exponents and anything after the bracket give undefined.
  expect(['Uniform(a, 10)', 'Uniform(1e3, 2)', 'Uniform(0, 1) + 1'].map(uniformBounds)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
