/*
 * Checks the pure edits of an elicitation record: ends of a range, directions, interactions and
 * the order of factors. The edits are chained, as when a user makes one after the other.
 */
import { expect, test } from 'vitest';
import { elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { moveInOrder, partitionByAfterReorder } from './columnOrder';
import { withDirection, withInteractionPartners, withRangeEnd } from './setupChanges';

/**
 * The one numeric factor. It can't split a table, while "wet" and "road" can.
 */
const speed = nodeOfType('speed', { type: 'ContinuousInterval', states: ['0.0 - 50.0', '50.0 - 100.0'] });
const { record } = elicitedFamily(yesNo('slip'), [yesNo('wet'), labelled('road', 'dirt', 'tar'), speed]);

test('both ends of a range can be typed anew, one after the other', () => {
  // In between the range is [80, 50]; it must not be put right, or the 80 would be lost.
  expect(withRangeEnd(withRangeEnd([0, 50], 'low', 80), 'high', 90)).toEqual([80, 90]);
  expect(withRangeEnd(undefined, 'high', 5)).toEqual([4, 5]);
});

test('a factor has one direction, and the interactions that were chosen last', () => {
  const up = withDirection(withDirection(record, 'wet', 'decreasing'), 'wet', 'increasing');
  expect(up.constraints).toEqual([{ parent: 'wet', direction: 'increasing' }]);
  expect(withDirection(up, 'wet', undefined).constraints).toEqual([]);
  const paired = withInteractionPartners(record, 'wet', ['road', 'speed']);
  // The second call drops each pair with "road", so wet–road goes, while wet–speed stays.
  expect(withInteractionPartners(paired, 'road', ['speed']).interactions).toEqual([
    ['wet', 'speed'],
    ['road', 'speed'],
  ]);
});

test('what is moved to the front of a split table splits it, unless it is a number', () => {
  const split = { ...record, partitionBy: ['wet'] };
  const order = ['wet', 'road', 'speed'];
  expect(partitionByAfterReorder(split, moveInOrder(order, 1, -1))).toEqual(['road']);
  expect(partitionByAfterReorder(split, ['speed', 'wet', 'road'])).toEqual(['wet']);
  // The very same array comes back, not a copy.
  expect(moveInOrder(order, 2, 1)).toBe(order);
});
