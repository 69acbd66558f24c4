import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningKind } from '../../../common/document/learningTypes';
import { columnProfile, looksLikeRowId, notMeasurementReason, suspectedMissingCode } from './columnProfile';
import { guessColumnsForRoles } from './guessColumnsForRoles';

const column = (count: number, cell: (row: number) => string | number) => ({
  columns: ['a'],
  rows: Array.from({ length: count }, (_, i) => [String(cell(i))]),
});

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
  expect(looksLikeRowId(columnProfile({ columns: ['column 1', 'Ozone'], rows }, 'column 1'), 4)).toBe(true);
  expect(looksLikeRowId(columnProfile({ columns: ['x', 'Ozone'], rows }, 'x'), 4)).toBe(false);
});

/** "name: cells", each a column. */
const tableOf = (...columns: string[]): DataTable => {
  const parts = columns.map((text) => text.split(/[:,] /));
  const [, ...first] = parts[0];
  return {
    ...{ id: 't', name: 'Data', columns: parts.map(([name]) => name) },
    rows: first.map((_, row) => parts.map((cells) => cells[row + 1])),
  };
};

const manyRows = (cells: (i: number) => string[], columns: string[]): DataTable => ({
  ...{ id: 't', name: 'Data', columns },
  rows: Array.from({ length: 30 }, (_, i) => cells(i)),
});

test.each<[LearningKind, DataTable, object]>([
  // Which of two numbers is what cannot be seen by them.
  ['eventRate', tableOf('Ward: A, B, C', 'beds: 30, 12, 44', 'stays: 2, 1, 9'), {}],
  [
    'eventRate',
    tableOf('Ward: A, B, C', 'patients: 30, 12, 44', 'falls: 2, 1, 9'),
    { events: 'falls', exposure: 'patients' },
  ],
  [
    'eventRate',
    tableOf('Accidents: 3, 1.5, 4', 'Hours worked: 900, 400, 10'),
    { events: 'Accidents', exposure: 'Hours worked' },
  ],
  [
    'lifetime',
    tableOf('Serial: 9001, 9002, 9003', 'hours: 12, 40, 7', 'failed: 1, 0, 1'),
    { time: 'hours', status: 'failed' },
  ],
  ['lifetime', tableOf('Lager: 17.88, 28.92, 33'), { time: 'Lager' }],
  // Whole hours or prices that all differ are no numbers of the rows.
  ['lifetime', manyRows((i) => [`u${i}`, String(900 + 37 * i)], ['unit', 'hours']), { time: 'hours' }],
  ['distributionFit', manyRows((i) => [String(i), String(900 + 37 * i)], ['x', 'price']), { value: 'price' }],
  ['distributionFit', manyRows((i) => [String(90 * i), String(i / 8)], ['people', 'area']), {}],
  ['distributionFit', tableOf('site: a, b, c', 'depth: 1.5, 2, 7'), { value: 'depth' }],
  ['distributionFit', tableOf('width: 5, 4, 6', 'depth: 1.5, 2, 7'), {}],
  [
    'betaBinomial',
    tableOf('Valve: V1, V2, V3', 'Demands: 12, 40, 70', 'Failures: 1, 0, 1'),
    { trials: 'Demands', successes: 'Failures' },
  ],
  ['betaBinomial', tableOf('a: 12, 40, 70', 'b: 1, 0, 1'), {}],
  ['multinomial', tableOf('Colour: red, red, blue', 'n: 3, 4, 5'), { category: 'Colour' }],
])('%s takes columns only where a name decides or one column fits: %j', (kind, table, found) => {
  const construct = { id: 'c', group: '', kind, spec: {} } as LearningConstruct;
  expect(guessColumnsForRoles(construct, table, {})).toEqual(found);
});
