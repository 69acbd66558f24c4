/*
 * Pins down how the labels of a two-state node relate to true and false, where position counts and
 * not spelling. The cases cover finding the true state, putting labels in order, refusing typed
 * labels and spotting a comparison that selects the opposite state.
 */
import { expect, test } from 'vitest';
import {
  booleanStatesOrder,
  misplacedBooleanState,
  reservedBooleanStatesProblem,
  trueStateIndex,
} from './booleanStates';

test.each([
  [['No', 'Yes'], 1],
  [['Yes', 'No'], 0],
  [['Low', 'High'], 1],
  [['a', 'b', 'c'], -1],
])('the true state of %s', (labels, index) => {
  expect(trueStateIndex(labels)).toBe(index);
});

test('false stands before true where the labels say which is which', () => {
  const pairs = [
    ['True', 'False'],
    ['Yes', 'No'],
    ['yes', 'no'],
    ['On', 'Off'],
    ['No', 'Yes'],
  ];
  // On and Off stay as they are, since the reordering knows true, yes, false and no alone.
  expect(pairs.map((labels) => booleanStatesOrder(labels).join())).toEqual([
    'False,True',
    'No,Yes',
    'no,yes',
    'On,Off',
    'No,Yes',
  ]);
});

test('labels that would not mean what they say are refused', () => {
  expect(reservedBooleanStatesProblem(['off', 'False '])).toContain('"False " is reserved.');
  expect(reservedBooleanStatesProblem(['Yes', 'no'])).toContain('Choose the No / Yes preset');
  // Labels equal to the current ones pass, even Yes before No.
  expect(reservedBooleanStatesProblem(['Yes', 'No'], ['Yes', 'No'])).toBeUndefined();
  expect(reservedBooleanStatesProblem(['Yes', 'Maybe'])).toBeUndefined();
});

test('a comparison with True selects the second state', () => {
  // "True" means index 1, which here is labelled False.
  expect(misplacedBooleanState(['True', 'False'], 'True')).toBe('False');
  expect(misplacedBooleanState(['False', 'True'], 'True')).toBeUndefined();
  expect(misplacedBooleanState(['No', 'Yes'], 'True')).toBeUndefined();
});
