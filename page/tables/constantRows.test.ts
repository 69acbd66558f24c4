/*
 * Checks how draft rows of constants turn into stored ones, how they follow changes from
 * elsewhere, and which names are refused. The cases start from two stored constants, a=1 and b=2.
 */
import { expect, test } from 'vitest';
import { constantNameProblem, constantRows, followedRows, writtenConstants } from './constantRows';

const stored = constantRows([
  { name: 'a', value: 1 },
  { name: 'b', value: 2 },
]);
/**
 * Lays each change over the stored row at its position; from the third on, over a new row with
 * nothing stored.
 */
const edited = (...changes: { name?: string; value?: string }[]) =>
  changes.map((change, i) => ({ ...(stored[i] ?? { name: '', value: '0' }), ...change }));

test('a constant that is unfinished stays as it was', () => {
  const written = (...changes: Parameters<typeof edited>) =>
    writtenConstants(edited(...changes), ['parent']).map((each) => each && `${each.name}=${each.value}`);
  expect(written({ name: ' c ', value: '0.5' }, {})).toEqual(['c=0.5', 'b=2']);
  expect(written({ name: '' }, { value: ' ' }, { name: 'parent' })).toEqual(['a=1', 'b=2', undefined]);
  // The first row still holds the name that the second would take.
  expect(written({ name: '' }, { name: 'a' }, { name: 'a' })).toEqual(['a=1', 'b=2', undefined]);
  expect(written({ name: '' }, { name: 'a' })).toEqual(['a=1', 'b=2']);
});

test('constants that another view changed are shown, beside what is still being typed', () => {
  // The first row is typed over but not committed: it shows 5 and still has 1 stored.
  const typed = [{ ...stored[0], value: '5' }, stored[1], { name: 'new', value: '0' }];
  expect(followedRows(typed, [{ name: 'a', value: 1 }, stored[1].stored!])).toBe(typed);
  // The changed a wins over the typed 5, the missing b goes, and the new row stays.
  const followed = followedRows(typed, [{ name: 'a', value: 7 }]);
  expect(followed.map(({ name, value }) => `${name}=${value}`)).toEqual(['a=7', 'new=0']);
});

test.each([
  [' ', 'Name required.'],
  ['1st', 'Letters, digits, underscore; start with a letter or underscore.'],
  ['pi', '"pi" is a reserved keyword.'],
  ['parent', '"parent" is a parent node id.'],
  ['b', 'Duplicate name.'],
  ['Pi', ''],
])('the name %j: %s', (name, problem) => {
  // The second row keeps the name b, which makes "b" a duplicate.
  expect(constantNameProblem(edited({ name }, {}), 0, ['parent'])).toBe(problem);
});
