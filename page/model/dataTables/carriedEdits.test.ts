/*
 * Checks the three-way merge of a table: what it was before, what it is now and the copy that was
 * edited meanwhile. Each case in the list gives a state of now, and one shared edited copy is
 * merged with it unless the case brings its own. The last test covers rows that only their
 * identity tells apart.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { carriedEdits } from './carriedEdits';
import { editedRow } from './movedRows';

const table: DataTable = {
  id: 't',
  name: 'Days',
  columns: ['day', 'rain'],
  rows: [
    ['1', 'yes'],
    ['2', 'no'],
    ['4', 'no'],
    ['5', 'yes'],
  ],
  types: { rain: 'labelled' },
};
const withRows = (of: DataTable, ...texts: string[]) => ({
  ...of,
  rows: texts.map((text) => text.split(' ')),
});
/**
 * The typed row stands alone between the matched "1 yes" and "4 no", as "2 no" did, so the two are
 * paired by place. "6 new" has no old row and comes last.
 */
const typed = withRows(table, '1 yes', '2 typed', '4 no', '5 yes', '6 new');

// Without columns or an edited copy of its own, a case takes those of the table and the shared
// copy. The double space in "6  new" is an empty cell: the new row knows nothing of the added
// column.
test.each<[what: string, now: DataTable, rows: string[], columns?: string[], edited?: DataTable]>([
  [
    'a column has another name',
    { ...table, columns: ['day', 'shower'], types: { shower: 'boolean' } },
    ['1 yes', '2 typed', '4 no', '5 yes', '6 new'],
    ['day', 'shower'],
  ],
  [
    'a row was put in and another changed',
    withRows(table, '1 yes', '2 no', '3 put-in', '4 changed', '5 yes'),
    ['1 yes', '2 typed', '3 put-in', '4 changed', '5 yes', '6 new'],
  ],
  ['an edited row was removed', withRows(table, '1 yes', '5 yes'), ['1 yes', '2 typed', '5 yes', '6 new']],
  ['it was stored on another way', typed, ['1 yes', '2 typed', '4 no', '5 yes', '6 new']],
  [
    'there is a new column',
    withRows({ ...table, columns: ['day', 'wind', 'rain'] }, '1 w yes', '2 w no', '4 w no', '5 w yes'),
    ['1 w yes', '2 w typed', '4 w no', '5 w yes', '6  new'],
    ['day', 'wind', 'rain'],
  ],
  [
    'the column with the edits is taken back',
    withRows({ ...table, columns: ['day'] }, '1', '2', '4', '5'),
    ['1 yes', '2 typed', '4 no', '5 yes'],
    ['day', 'rain'],
    withRows(table, '1 yes', '2 typed', '4 no', '5 yes'),
  ],
  [
    'a column was deleted in the copy',
    withRows(table, '1 yes', '2 changed', '4 no', '5 yes'),
    ['yes', 'changed', 'no', 'yes'],
    ['rain'],
    withRows({ ...table, columns: ['rain'] }, 'yes', 'no', 'no', 'yes'),
  ],
])('edits stay when %s', (_, now, rows, columns = table.columns, edited = typed) => {
  const carried = carriedEdits(edited, table, now);
  expect(carried.rows.map((row) => row.join(' '))).toEqual(rows);
  expect(carried).toMatchObject({ columns, types: now.types });
});

test('among equal rows each keeps to the one that it was made of', () => {
  // Four separate arrays, so that equal rows can still be told apart as objects.
  const [a, b, c, d] = ['no', 'no', 'yes', 'yes'].map((state) => [state]);
  const before = { ...table, columns: ['rain'], rows: [a, b, c, d] };
  // The first row is deleted, the last one edited; meanwhile a state gets another name.
  const edited = { ...before, rows: [b, c, editedRow(['no'], d)] };
  const renamed = { ...before, rows: [a, b, ['wet'], ['wet']] };
  expect(carriedEdits(edited, before, renamed).rows.flat()).toEqual(['no', 'wet', 'no']);
});
