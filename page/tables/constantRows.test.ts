import { expect, test } from 'vitest';
import { constantNameProblem, constantRows, writtenConstants } from './constantRows';

const stored = constantRows([
  { name: 'a', value: 1 },
  { name: 'b', value: 2 },
]);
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

test.each([
  [' ', 'Name required.'],
  ['1st', 'Letters, digits, underscore; start with a letter or underscore.'],
  ['pi', '"pi" is a reserved keyword.'],
  ['parent', '"parent" is a parent node id.'],
  ['b', 'Duplicate name.'],
  ['Pi', ''],
])('the name %j: %s', (name, problem) => {
  expect(constantNameProblem(edited({ name }, {}), 0, ['parent'])).toBe(problem);
});
