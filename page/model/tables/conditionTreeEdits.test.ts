/*
 * Exercises the path-based edits of a condition tree on one shared tree, comparing each result
 * with a tree built by hand, and the text search for nodes compared with True or False.
 */
import { expect, test } from 'vitest';
import type { ConditionTree } from '../../../common/document/tableTypes';
import {
  addConditionAt,
  conditionAt,
  parentsComparedToBoolean,
  removeConditionAt,
  ungroupConditionAt,
  updateConditionAt,
} from './conditionTreeEdits';

const is = (parentId: string): ConditionTree => ({ kind: 'discrete', parentId, state: 's' });
const group = (join: 'all' | 'any', ...children: ConditionTree[]): ConditionTree => ({
  kind: 'group',
  join,
  children,
});
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(is);
/**
 * Path [0] is the inner group, [0, 1] is `b` and [1] is the leaf `c`.
 */
const tree = group('all', group('any', a, b), c);

test.each([
  ['ungroup', ungroupConditionAt(tree, [0]), group('all', a, b, c)],
  ['remove', removeConditionAt(tree, [0, 1]), group('all', group('any', a), c)],
  ['add', addConditionAt(tree, [0], d), group('all', group('any', a, b, d), c)],
  ['add to the root', addConditionAt(tree, [], d), group('all', group('any', a, b), c, d)],
  ['change', updateConditionAt(tree, [1], () => d), group('all', group('any', a, b), d)],
])('%s', (_what, edited, expected) => {
  expect(edited).toEqual(expected);
});

test('a path that leads nowhere changes nothing', () => {
  expect(conditionAt(tree, [0, 1])).toBe(b);
  expect(conditionAt(tree, [1, 0])).toBeUndefined();
  // The root has no group to dissolve into, [1] is a leaf and [5] is out of range; `toBe` demands
  // the same object, not an equal copy.
  for (const path of [[], [1], [5]]) expect(ungroupConditionAt(tree, path)).toBe(tree);
  expect([
    removeConditionAt(tree, []),
    removeConditionAt(tree, [1, 0]),
    addConditionAt(tree, [1], d),
  ]).toEqual([tree, tree, tree]);
});

test('finds the nodes compared with True or False', () => {
  const expression = 'if(x == "True" && my_y!="False" && z == "Yes", 1, 0)';
  // `y` is left out because names match whole, and `z` because "Yes" is neither True nor False.
  expect(parentsComparedToBoolean(expression, ['x', 'y', 'z', 'my_y'])).toEqual(['x', 'my_y']);
});
