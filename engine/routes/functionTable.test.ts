/*
 * Checks that the table of functions agrees with itself: each name offered to a type of node has
 * an entry, and the first name is the expected default.
 */
import { expect, test } from 'vitest';
import { functions } from './functionTable';

test('every type of node is offered known functions, its default law first', () => {
  const { functions: known, nodeTypes } = functions().results;
  for (const { functions: offered } of Object.values(nodeTypes)) {
    expect(offered.filter((token) => !known[token])).toEqual([]);
  }
  expect(nodeTypes.ContinuousInterval.functions[0]).toBe('Normal');
  expect(nodeTypes.IntegerInterval.functions[0]).toBe('Poisson');
  // Editors lock a ranked node's bounds by these names.
  const locked = Object.keys(nodeTypes.Ranked.constraints!.TNormal.lockedParameters);
  // Both the names and their order count, since `toEqual` compares lists position by position.
  expect(known.TNormal.parameters).toEqual(['Mean', 'Variance', ...locked]);
});
