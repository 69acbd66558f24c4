/*
 * Checks how a column's profile is turned into judgements: whether it is a row id, why it is no
 * measurement, and whether a number in it stands for a missing value. Small generated tables sit
 * just on either side of the limits on row count and share, so changing a limit in the tested code
 * shows up here.
 */
import { expect, test } from 'vitest';
import { columnProfile, looksLikeRowId, notMeasurementReason, suspectedMissingCode } from './columnProfile';

const column = (count: number, cell: (row: number) => string | number) => ({
  columns: ['a'],
  rows: Array.from({ length: count }, (_, i) => [String(cell(i))]),
});

// 21 rows is the first count above the limit of 20. The weights run from 3500 to 3900, a span of
// 400 where row numbers would span 20, so being all different does not make them ids.
test.each([
  ['numbers of the rows', column(21, (i) => i), true, 'row id'],
  ['names of the rows', column(21, (i) => `unit ${i}`), true, 'row id'],
  ['too few rows to tell', column(20, (i) => i), false, undefined],
  ['a row without a number', column(21, (i) => i || ''), false, undefined],
  ['measurements', column(21, (i) => i / 10 + 0.01), false, undefined],
  ['weights in grams', column(21, (i) => 3500 + i * i), false, undefined],
  ['yes or no', column(21, (i) => i % 2), false, 'two values'],
])('%s', (_, table, isRowId, reason) => {
  const { rows } = table;
  const facts = columnProfile(table, 'a');
  expect(looksLikeRowId(facts, rows.length)).toBe(isRowId);
  const found = notMeasurementReason(facts, rows.length);
  if (reason) expect(found).toContain(reason);
  else expect(found).toBeUndefined();
});

// 18 of 30 cells give 0.6, and 15 of 30 meet the limit of 0.5 exactly. Zero fills 27 cells but is
// neither negative nor made of nines.
test.each([
  [column(30, (i) => (i < 18 ? -1 : i % 3)), { value: '-1', share: 0.6 }],
  [column(30, (i) => (i < 15 ? 999 : i)), { value: '999', share: 0.5 }],
  [column(30, (i) => (i < 27 ? 0 : i)), undefined],
  // A share counts blank cells too.
  [column(30, (i) => (i < 10 ? '' : i < 20 ? -1 : i)), undefined],
  [column(30, (i) => (i < 18 ? -1 : ['a', 'b', 'c'][i % 3])), undefined],
])('a number that stands for a missing value', (table, found) => {
  expect(suspectedMissingCode(columnProfile(table, 'a'), table.rows.length)).toEqual(found);
});

test('a declared type counts: other texts are blanks, and a first column without a heading names the rows', () => {
  const rows = ['4', 'lost', '2.5', ''].map((cell, i) => [String(i + 1), cell]);
  const facts = columnProfile(
    { columns: ['column 1', 'Ozone'], rows, types: { Ozone: 'continuous' } },
    'Ozone',
  );
  expect(facts).toMatchObject({ kind: 'number', label: false, levels: 2, missing: 0.5 });
  // Four rows are too few for a column with a heading, but the unnamed first column needs only to
  // be unique.
  expect(looksLikeRowId(columnProfile({ columns: ['column 1', 'Ozone'], rows }, 'column 1'), 4)).toBe(true);
  expect(looksLikeRowId(columnProfile({ columns: ['x', 'Ozone'], rows }, 'x'), 4)).toBe(false);
});
