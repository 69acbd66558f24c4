/*
 * Checks the edits behind the table forms as plain functions, without rendering a form. The tests
 * chain edits, feeding the result of one into the next, so they also show what survives a sequence
 * such as changing a gate's function and changing it back. Most expectations use `toMatchObject`,
 * which ignores properties that are not named.
 */
import { expect, test } from 'vitest';
import type { AsymmetricSpec, BooleanFunctionSpec } from '../../../common/document/tableTypes';
import { childNetwork, nodeOf } from '../../model/tables/testing/tableTestNetwork';
import {
  NO_ASYMMETRIC_RULES,
  withFragmentAdded,
  withFragmentCells,
  withFragmentConstant,
  withFragmentsNormalised,
  withoutFragment,
} from './asymmetricEdits';
import { booleanFunctionOf, withFunction, withLeastTrue, withParent } from './booleanFunctionEdits';
import { firstStepRows } from './DynamicRoleEditor';

test('fragments are added, take each other’s place and keep constants until typed over', () => {
  const two = withFragmentAdded(withFragmentAdded(NO_ASYMMETRIC_RULES, 2), 2);
  expect(two).toMatchObject({ defaultFragmentId: 'f1', fragments: [{ id: 'f1' }, { id: 'f2' }] });
  const ruled: AsymmetricSpec = { ...two, rules: [{ id: 'r1', conditions: [], fragmentId: 'f1' }] };
  const left = withoutFragment(ruled, 'f1');
  expect(left).toMatchObject({ defaultFragmentId: 'f2', rules: [{ fragmentId: 'f2' }] });
  // The id that was freed is given out again, while the name follows the number of fragments, here
  // one left plus one.
  expect(withFragmentAdded(left, 2).fragments[1]).toMatchObject({ id: 'f1', name: 'Fragment 2' });
  // With no fragment left to follow, the references are emptied instead of keeping a removed id.
  expect(withoutFragment(left, 'f2')).toMatchObject({ defaultFragmentId: '', rules: [{ fragmentId: '' }] });

  const bound = withFragmentConstant(two, 2, 1, 1, { name: 'c', value: 0.3 });
  expect(bound.fragments[1]).toMatchObject({ probs: [1, 0.3], probRefs: [null, 'c'] });
  // The block reaches past the grid on both sides, and one of its cells is no number.
  const pasted = withFragmentCells(bound, 2, 1, 0, [
    [Number.NaN, 0.2, 7],
    [7, 7, 7],
  ]);
  // Writing starts at state 1 of fragment 0. The NaN is skipped, so the first column stays [1, 0];
  // 0.2 replaces the constant in the second; the first 7 has no fragment, and the second row would
  // be state 2 of two.
  expect(pasted.fragments).toMatchObject([{ probs: [1, 0] }, { probs: [1, 0.2], probRefs: [null, null] }]);

  const sums = (probs: number[]) =>
    withFragmentsNormalised({ ...two, fragments: [{ id: 'f1', name: '', probs }] }).fragments[0].probs;
  // 0.2 of a sum of 0.4 gives 0.5. A column of zeros has no shares to scale and is left as it is.
  expect([sums([0.2, 0.2]), sums([0, 0])]).toEqual([
    [0.5, 0.5],
    [0, 0],
  ]);
});

test('a gate keeps its parents in their order, with what it needs of each', () => {
  const order = ['a', 'b', 'c'];
  const selected = (spec: BooleanFunctionSpec, ...ids: string[]) =>
    ids.reduce((now, id) => withParent(now, id, true, order), spec);
  const all = selected({ fn: 'and', parentIds: [] }, 'c', 'a', 'b');
  expect(all.parentIds).toEqual(order);
  // A negation takes one parent, so only the first is kept, and going back to `and` does not
  // restore the others.
  expect(withFunction(withFunction(all, 'not'), 'and').parentIds).toEqual(['a']);

  const voting = withFunction(all, 'mfromn');
  // Empty text and x both fall back to 1, 7 is cut to the three parents, and 2.6 is rounded to 3.
  expect(['', 'x', '7', '2.6'].map((text) => withLeastTrue(voting, text, 3).m)).toEqual([1, 1, 3, 3]);
  // The starting count is 2, but never more than the number of parents, hence 1 for a single one.
  expect([voting.m, withFunction({ fn: 'or', parentIds: ['a'] }, 'mfromn').m]).toEqual([2, 1]);

  const noisy = withFunction({ ...all, probs: { b: '0.9' } }, 'noisyand');
  // The strength already given for b wins over the starting value that a and c receive.
  expect(noisy).toMatchObject({ leak: '0', probs: { a: '0.5', b: '0.9', c: '0.5' } });
  // Leak and strengths outlast a change to a function that has no use for them, so changing back
  // finds them again.
  expect(withFunction(noisy, 'or')).toMatchObject({ leak: '0', probs: noisy.probs });
});

test('a gate shows the strengths of its expression, which may have been edited as a text', () => {
  const states = ['False', 'True'];
  const record: BooleanFunctionSpec = {
    fn: 'noisyor',
    parentIds: ['a'],
    probs: { a: '0.5', b: '0.7' },
    leak: '0',
  };
  // The expression disagrees with the record on purpose: its 0.8 and 0.1 must win over 0.5 and 0,
  // while the strength of b, which it doesn't mention, comes from the record.
  const child = nodeOf('child', 'Boolean', states, {
    type: 'Expression',
    expressions: ['Comparative(noisyor(a, 0.8, 0.1))'],
    boolean: record,
    mode: 'boolean',
  });
  const network = childNetwork([nodeOf('a', 'Boolean', states), nodeOf('b', 'Boolean', states), child]);
  expect(booleanFunctionOf(network, child)).toEqual({
    ...record,
    probs: { a: '0.8', b: '0.7' },
    leak: '0.1',
  });
});

test.each([
  [
    ['1', '1', '2'],
    [[0.25], [0.25], [0.5]],
  ],
  [
    ['3', ''],
    [[1], [0]],
  ],
  [['0', '0'], null],
  [['-1', '2'], undefined],
])('the first step’s shares %j are written as %j', (texts, rows) => {
  // Each text is divided by the sum, so 1 of 4 gives 0.25, and an empty text counts as 0. A zero
  // sum yields null and a negative number undefined, two results that `toEqual` keeps apart.
  expect(firstStepRows(texts)).toEqual(rows);
});
