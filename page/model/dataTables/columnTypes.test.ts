/*
 * Checks how text cells are read: which type a column gets, its numbers and levels, which cells
 * break its type, how a filter picks rows, and what summaries and time axes make of them. Most
 * tests pass small lists of strings, alone or as a table with one column. One uses thousands of
 * rows, to see that edits leave the numbers of earlier rows alone.
 */
import { expect, test } from 'vitest';
import { summariseColumn } from './columnSummaries';
import {
  cellTypeProblem,
  columnLevels,
  columnNumbers,
  guessColumnType,
  numbersInColumn,
} from './columnTypes';
import { filterRows } from './dataTables';
import { timeAxisValues } from './timeAxis';

const table = (cells: string[], changes = {}) => ({
  id: 't',
  name: 'T',
  columns: ['c'],
  rows: cells.map((cell) => [cell]),
  ...changes,
});

// Splitting at spaces makes the empty text one empty cell. A case without levels expects a result
// without them.
test.each([
  ['', 'continuous'],
  ['1.0 1e3 0x10', 'integer'],
  ['0 1 0', 'integer'],
  ['5 1.5', 'continuous'],
  ['5 1,000', 'labelled'],
  ['yes No YES', 'boolean'],
  ['yes no maybe', 'labelled'],
  ['Medium', 'labelled'],
  ['Low high LOW', 'ranked', ['LOW', 'high']],
  ['mid high', 'ranked', ['mid', 'high']],
])('the cells "%s" are %s', (cells, type, levels?: string[]) => {
  expect(guessColumnType(cells.split(' '))).toEqual({ type, ...(levels && { levels }) });
});

test('a text among many numbers is a mistake, not a category of them', () => {
  // These run from 0 to 19.5 and all differ. The last case has just five values among its forty
  // numbers, and there a single text is enough for a labelled column.
  const numbers = Array.from({ length: 40 }, (_, i) => `${i / 2}`);
  const typeOf = (...cells: string[]) => guessColumnType([...numbers, ...cells]).type;
  expect([typeOf('49,32'), typeOf('defect', 'defect')]).toEqual(['continuous', 'continuous']);
  expect(typeOf('A1', 'A2', 'A3')).toBe('labelled');
  // Grades with one that was not given.
  expect(guessColumnType([...numbers.map((_, i) => `${i % 5}`), 'none']).type).toBe('labelled');
});

test('the numbers of a long column follow each edit, and the rows of before keep theirs', () => {
  const rows = Array.from({ length: 6000 }, (_, i) => [String(i), i % 2 ? 'odd' : '']);
  expect(columnNumbers(rows, 0)[7]).toBe(7);
  // Only the outer array is copied; the other rows stay the same objects.
  const edited = rows.with(7, ['70', '3']);
  const again = edited.with(7, ['x', '3']);
  expect([columnNumbers(edited, 0)[7], columnNumbers(edited, 1)[7]]).toEqual([70, 3]);
  expect(columnNumbers(again, 0).slice(6, 9)).toEqual(Float64Array.of(6, Number.NaN, 8));
  expect(columnNumbers(rows, 0)[7]).toBe(7);
  // One text leaves the column as a whole without numbers, while columnNumbers gives NaN in that
  // place.
  expect(numbersInColumn(again, 0)).toBeUndefined();
});

test('stated levels come first, and those that are gone drop out', () => {
  const levels = { c: ['low', 'medium', 'high'] };
  expect(columnLevels(table(['high', 'extreme', 'low'], { levels }), 'c')).toEqual([
    'low',
    'high',
    'extreme',
  ]);
});

test('cells are checked against their column', () => {
  expect(cellTypeProblem('integer', '1.5')).toBe('not a whole number');
  expect(cellTypeProblem('continuous', '12%')).toBe('not a number');
  expect(cellTypeProblem('boolean', ' T ')).toBeUndefined();
});

test('a filter keeps or leaves out rows', () => {
  const rows = (filter: object) =>
    filterRows(table(['a', ' b', 'c']), { column: 'c', ...filter }).rows.length;
  // Cells are trimmed before they are compared, an empty list keeps no row, and a filter on an
  // unknown column keeps all three.
  expect([
    rows({ only: ['b'] }),
    rows({ only: [] }),
    rows({ leaveOut: ['a'] }),
    rows({ column: 'x', only: [] }),
  ]).toEqual([1, 0, 2, 3]);
});

test('summaries of numbers and of categories', () => {
  expect(summariseColumn(['1', '', '4', '2', '3'])).toMatchObject({
    count: 4,
    missing: 1,
    median: 2.5,
    max: 4,
  });
  // With min equal to max there is no width to divide by, so both values land in the first bin.
  expect(summariseColumn(['7', '7'])).toMatchObject({ min: 7, max: 7, bins: [2, ...Array(11).fill(0)] });
  expect(summariseColumn(['a', 'b', 'b'])).toMatchObject({
    levels: [
      { label: 'b', n: 2 },
      { label: 'a', n: 1 },
    ],
  });
});

// Dates become hours since the first one, so 06:00 on the next day is 30. One plain number among
// dates turns the dates into NaN, and a day that does not exist does so even to the valid date
// beside it.
test.each([
  [
    ['3', ' 5 ', '8.5'],
    [3, 5, 8.5],
  ],
  [
    ['2024-01-01', '2024-01-02 06:00', '2024-01-03T00:00:30'],
    [0, 30, 48 + 1 / 120],
  ],
  [
    ['2024-03-31', '2024-04-01'],
    [0, 24],
  ],
  [
    ['1', '', '3'],
    [1, Number.NaN, 3],
  ],
  [
    ['2024-01-01', '5'],
    [Number.NaN, 5],
  ],
  [
    ['2024-02-30', '2024-03-01'],
    [Number.NaN, Number.NaN],
  ],
])('the times of %j', (cells, times) => {
  expect(timeAxisValues(cells)).toEqual(times);
});
