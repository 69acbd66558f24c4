/*
 * Checks how columns are classed, summarised and grouped before they are drawn, using small tables
 * of text cells. The cases centre on what is easily lost in a change: stated types against actual
 * cells, empty cells, ties and outliers.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { boxSummaries } from './boxSummaries';
import { columnKind, columnSummary, timeValueColumns, topCategories } from './chartData';

const table = (columns: string[], rows: string[][], types?: DataTable['types']): DataTable => ({
  ...{ id: 't', name: 'T', columns, rows, types },
});

test('a column is what it is stated to be, else what its cells are', () => {
  const rows = [
    ['1', '1', '', ''],
    ['2', 'x', '', ''],
    ['', '2', '', ''],
  ];
  const kinds = (types?: DataTable['types']) => {
    const each = table(['a', 'b', 'c', 'd'], rows, types);
    return each.columns.map((_, i) => columnKind(each, i));
  };
  // Without stated types, a single text among numbers makes a category.
  expect(kinds()).toEqual(['number', 'category', 'empty', 'empty']);
  // A stated category type wins even over empty cells, while a stated number type leaves an empty
  // column empty.
  expect(kinds({ a: 'labelled', c: 'integer', d: 'ranked' })).toEqual([
    'category',
    'category',
    'empty',
    'category',
  ]);
});

test('among stated numbers a text is a missing value', () => {
  const rows = [['30'], ['defect'], ['10'], ['20']];
  expect(columnSummary(table(['a'], rows), 0)).toMatchObject({ kind: 'category', count: 4 });
  expect(columnSummary(table(['a'], rows, { a: 'continuous' }), 0)).toMatchObject({
    ...{ kind: 'number', count: 3, missing: 1, min: 10, median: 20, max: 30 },
  });
});

test('the most frequent categories stay, and the others are one', () => {
  // Here b and c both occur twice; b was seen first and stays. The empty text is no category, not
  // even "other".
  const { labels, index } = topCategories(['a', 'b', 'b', '', 'c', 'c'], 1);
  expect(labels).toEqual(['b', 'other']);
  expect(['b', 'a', ''].map(index)).toEqual([0, 1, -1]);
  expect(topCategories(['a', 'b'], 2).index('z')).toBe(-1);
});

// A time column must increase, and a value with fractions is preferred to whole numbers.
test.each([
  [
    ['id', 'year', 'units', 'sales'],
    [
      ['7', '1990', '3', '2.5'],
      ['8', '1991', '4', '2'],
    ],
    { time: 1, value: 3 },
  ],
  [
    ['year', 'units'],
    [
      ['1991', '3'],
      ['1990', '4'],
    ],
    { time: -1, value: 1 },
  ],
  [['group'], [['a']], { time: -1, value: -1 }],
])('%j are first drawn as %#', (columns, rows, expected) => {
  expect(timeValueColumns(table(columns, rows))).toEqual(expected);
});

test('whiskers end at the last value within reach', () => {
  const values = ['1', '2', '3', '4', '100', 'x', ''];
  const [{ box }, { box: none }] = boxSummaries(
    table(['g', 'v'], [...values.map((value) => ['a', value]), ['b', ''], ['', '5']]),
    1,
    0,
  );
  // The reach is 1.5 * (4 - 2) = 3, so values from -1 to 7 are within it and 100 is not.
  expect(box).toMatchObject({
    count: 5,
    q1: 2,
    median: 3,
    q3: 4,
    low: 1,
    high: 4,
    max: 100,
    beyond: 1,
    mean: 22,
  });
  expect(none).toBeUndefined();

  // The reach ends at 7.75 - 5.25 = 2.5, and the first value within it is 10, inside the box; the
  // whisker stops at the quartile instead.
  const few = ['1', '10', '11', '12'].map((value) => ['a', value]);
  expect(boxSummaries(table(['g', 'v'], few), 1, 0)[0].box).toMatchObject({ q1: 7.75, low: 7.75, beyond: 1 });
});
