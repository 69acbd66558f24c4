/*
 * Pins down which typed identifiers are refused, how other text is turned into valid ones, and
 * from what length a name gets a note.
 */
import { expect, test } from 'vitest';
import {
  nameLengthWarning,
  nodeIdentifierProblem,
  safeIdentifier,
  sanitizeIdentifier,
  termIdentifier,
  uniqueIdentifier,
} from './identifiers';

// "COST" passes because the node's own id is left out of the comparison, while "risk" clashes with
// "Risk".
test.each([
  ['  Risk_1 ', ''],
  ['COST', ''],
  ['Pi', ''],
  ['   ', 'Identifier cannot be empty.'],
  ['1Risk', 'Identifier must start with a letter or underscore.'],
  ['Risk level', 'Only letters, numbers and underscores are allowed (no spaces or symbols).'],
  ['mean', '"mean" is a reserved keyword and cannot be used.'],
  ['risk', 'Another node already uses this identifier.'],
])('the identifier "%s" of the node "cost"', (candidate, problem) => {
  expect(nodeIdentifierProblem(candidate, ['Risk', 'cost'], 'cost')).toBe(problem);
});

test('any text gives an identifier', () => {
  // The arrow function keeps `map` from handing its index over as `prefix`: "2019", at index 1,
  // would become "12019".
  expect(['Sales (2019)', '2019', '!!', '_a__b_'].map((text) => sanitizeIdentifier(text))).toEqual([
    'Sales_2019',
    '_2019',
    'id',
    'a_b',
  ]);
  expect([' (rate per year) ', '2nd group', '%'].map(safeIdentifier)).toEqual([
    'rate_per_year',
    'c_2nd_group',
    'c_x',
  ]);
  expect(termIdentifier('a × b × c')).toBe('a_x_b_c');
});

test('a new identifier is free in any letter case, never reserved, and taken from then on', () => {
  const taken = new Set(['a_b', 'A_B_2']);
  // "a_b_2" is passed over because "A_B_2" is taken; the first call adds "a_b_3" to the set, so
  // the second moves on to "a_b_4".
  expect(['a b', 'a b', 'mean'].map((text) => uniqueIdentifier(text, taken))).toEqual([
    'a_b_3',
    'a_b_4',
    'mean_2',
  ]);
});

test('long names get a note', () => {
  expect(nameLengthWarning('x'.repeat(50))).toBe('');
  expect(nameLengthWarning('x'.repeat(51))).toBe(
    '51 characters — names over 50 get truncated in pickers and charts.',
  );
});
