import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningKind } from '../../../common/document/learningTypes';
import { columnProfile, looksLikeRowId, notMeasurementReason, suspectedMissingCode } from './columnProfile';
import { guessColumnsForRoles } from './guessColumnsForRoles';

const column = (count: number, cell: (row: number) => string | number) =>
  Array.from({ length: count }, (_, i) => [String(cell(i))]);

test.each([
  ['numbers of the rows', column(21, (i) => i), true, 'row id'],
  ['names of the rows', column(21, (i) => `unit ${i}`), true, 'row id'],
  ['too few rows to tell', column(20, (i) => i), false, undefined],
  ['a row without a number', column(21, (i) => i || ''), false, undefined],
  ['measurements', column(21, (i) => i / 10 + 0.01), false, undefined],
  ['yes or no', column(21, (i) => i % 2), false, 'two values'],
])('%s', (_, rows, isRowId, reason) => {
  const facts = columnProfile(rows, 0);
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
])('a number that stands for a missing value', (rows, found) => {
  expect(suspectedMissingCode(columnProfile(rows, 0), rows.length)).toEqual(found);
});

test('columns are guessed by what they hold, when no name tells', () => {
  const table: DataTable = {
    ...{ id: 't', name: 'Repairs', columns: ['id', 'site', 'ended', 'hours'] },
    rows: Array.from({ length: 24 }, (_, i) => [
      `R${i}`,
      i % 3 ? 'north' : 'south',
      String(i % 2),
      (i * 1.37 + 0.5).toFixed(2),
    ]),
  };
  const guess = (kind: LearningKind) =>
    guessColumnsForRoles({ id: 'c', group: '', kind, spec: {} } as LearningConstruct, table, {});
  expect(guess('lifetime')).toEqual({ status: 'ended', time: 'hours' });
  expect(guess('distributionFit')).toEqual({ value: 'hours' });
  expect(guess('multinomial')).toEqual({ category: 'site' });
  // Only their names could tell trials from successes.
  expect(guess('betaBinomial')).toEqual({});

  // Among several that would do, the names say which.
  Object.assign(table, {
    columns: ['Year', 'Pumps', 'Operating hours', 'Failures', 'Repair cost'],
    rows: Array.from({ length: 24 }, (_, i) =>
      [2000 + (i % 5), 9 + (i % 7), 900 + i, i % 4, i / 4].map(String),
    ),
  });
  expect(guess('eventRate')).toEqual({ events: 'Failures', exposure: 'Operating hours' });
});
