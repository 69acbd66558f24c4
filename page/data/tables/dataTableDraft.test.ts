/*
 * Checks the edits of a table's working copy: pasting text and blocks, types, column names and
 * decimal marks. The edits are plain functions that return a new table, so the tests chain them on
 * one shared table without resetting it. Several tests then ask renamedColumns whether a column
 * can still be traced to its earlier name.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { carriedEdits } from '../../model/dataTables/carriedEdits';
import { renamedColumns, withNotesSince } from '../../model/dataTables/renamedColumns';
import {
  copiedCells,
  copiedText,
  fillsEmptyTable,
  withCell,
  withCells,
  withColumnName,
  withColumnType,
  withDecimalMark,
  withNewColumn,
  withNewRow,
  withoutColumn,
  withText,
} from './dataTableDraft';

const table: DataTable = {
  id: 't',
  name: 'Losses',
  columns: ['site', 'loss'],
  rows: [
    ['A', '1'],
    ['B', '2'],
  ],
};

// In the last case the heading "a,b" has a comma with no space after it and the lines below have
// commas too, so the commas separate columns. "Price, EUR" has a space after its comma, which no
// number below has, so it stays one heading.
test.each([
  ['numbers', '1,5\r\n2\r\n', ['column 1', '1.5', '2']],
  ['numbers below a heading with a comma', 'Mean of 5, mm\n12.5\n\n13', ['Mean of 5, mm', '12.5', '', '13']],
  ['the same with decimal commas', 'Price, EUR\n12,5\n13', ['Price, EUR', '12.5', '13']],
  ['no copied cells, but a text', 'a,b\n1,5\n2,7', ['a b', '1 5', '2 7']],
])('a copied column has no separator: %s', (_, text, lines) => {
  const { columns, rows } = withText(table, copiedText(text))!;
  expect([columns, ...rows].map((cells) => cells.join(' '))).toEqual(lines);
});

test('a copied block lands where it was pasted, and never beside the table', () => {
  const paste = (row: number, column: number, text: string) =>
    withCells(table, row, column, copiedCells(text)!)?.rows;
  // The block starts at row 1 of two: C replaces B, and D needs a new row. The line break at its
  // end adds none.
  expect(paste(1, 0, 'C\t3\r\nD\t4\r\n')).toEqual([
    ['A', '1'],
    ['C', '3'],
    ['D', '4'],
  ]);
  // A blank line of the block is a blank cell.
  expect(paste(0, 1, '7\n\n9')).toEqual([
    ['A', '7'],
    ['B', ''],
    ['', '9'],
  ]);
  // The numbers of a block are read together; 1.250,75 has both marks, with the comma as the
  // decimal one.
  expect(paste(0, 1, '1,5\n1.250,75')).toEqual([
    ['A', '1.5'],
    ['B', '1250.75'],
  ]);
  // Two cells from column 1 on would need three columns, and the table has two.
  expect(paste(0, 1, 'C\t3')).toBeUndefined();
  expect(copiedCells('one cell, whatever it holds\n')).toBeUndefined();
});

test('new rows leave a column the type that was chosen for it', () => {
  const typed = withColumnType({ ...table, types: { site: 'labelled', loss: 'integer' } }, 'loss', 'ranked');
  const next = withText(typed, 'loss\tsite\n3\t7\n2\t8')!;
  // Only loss is in chosenTypes. It keeps its type and its old levels 1 and 2, though the new
  // cells are 3 and 2, while site is guessed anew from 7 and 8.
  expect(next.types).toEqual({ loss: 'ranked', site: 'integer' });
  expect(next.levels).toEqual({ loss: ['1', '2'] });
  // What the rows alone told is told anew.
  const guessed = withText(withCell(withText(table, 'n\n1\n2')!, 0, 0, '4.5'), 'n\n1.5\n2')!;
  expect(guessed.types).toEqual({ n: 'continuous' });
});

test('a column is followed to the name that it is given, and no other takes the place of one that has gone', () => {
  // Gives the present name of both columns; one that can't be followed shows its old name.
  const now = (edited: DataTable, before = table) =>
    ['site', 'loss'].map((name) => renamedColumns(before, edited)?.(name) ?? name).join();
  // columnsBefore is noted at the first rename and kept at the second, so cost leads back to loss
  // and not to los.
  const renamed = withColumnName(withColumnName(table, 1, 'los'), 1, 'cost');
  expect(now(renamed)).toBe('site,cost');
  // Between the two steps both columns are called loss; they are told apart by position.
  expect(now(withColumnName(withColumnName(table, 0, 'loss'), 1, 'site'))).toBe('loss,site');
  // From one edit to the next, and back.
  expect(renamedColumns(renamed, withColumnName(renamed, 1, 'price'))!('cost')).toBe('price');
  expect(renamedColumns(renamed, table)!('cost')).toBe('loss');
  // The added column has null in columnsBefore, so gain is not taken for the former loss.
  const replaced = withColumnName(withNewColumn(withoutColumn(table, 1)), 1, 'gain');
  expect(now(replaced)).toBe('site,loss');
  expect(now(withText(table, 'site\tgain\nA\t1\nB\t2')!)).toBe('site,loss');
});

test('a column whose name is typed past that of another one leaves what is said of that', () => {
  const ranked = withColumnType(withColumnType(table, 'loss', 'continuous'), 'site', 'ranked');
  // The type of loss moves to sit and is dropped at site, a name that column 0 holds. The step to
  // site2 then leaves the ranked type with column 0.
  const typed = ['sit', 'site', 'site2'].reduce((now, name) => withColumnName(now, 1, name), ranked);
  expect(typed).toMatchObject({ columns: ['site', 'site2'], types: { site: 'ranked' } });
});

test('a column that gets its name while the table changes is followed too', () => {
  const stored = withColumnName(table, 1, 'cost');
  const { columnsBefore: _, ...now } = stored;
  // The draft began at table, so its note still says loss; it has to start from cost once that
  // name is stored.
  const since = withNotesSince(withColumnName(stored, 1, 'price'), table, stored);
  expect(renamedColumns(now, since)!('cost')).toBe('price');
  const grown = withNewRow(table);
  expect(renamedColumns(grown, carriedEdits(stored, table, grown))!('loss')).toBe('cost');
});

test('an unclear column is read as the user says', () => {
  // 12,345 may be twelve thousand or a little over twelve, and 950 does not settle it.
  const pasted = withText(table, 'site\tloss\nA\t12,345\nB\t950')!;
  expect(pasted).toMatchObject({ unclear: ['loss'], types: { loss: 'labelled' } });
  const read = (mark: '.' | ',') => withDecimalMark(pasted, 1, mark);
  // The type is guessed again since the user had not chosen labelled.
  expect(read('.')).toMatchObject({ unclear: [], types: { loss: 'integer' } });
  expect([read('.'), read(',')].map(({ rows }) => rows[0][1])).toEqual(['12345', '12.345']);
});

test('a new column has a name of its own, also after another one was deleted', () => {
  const grown = withNewColumn(withNewColumn(table));
  // Three columns are left, so the search starts at 4, finds that taken and goes on to 5.
  expect(withNewColumn(withoutColumn(grown, 0)).columns).toEqual([
    'loss',
    'column 3',
    'column 4',
    'column 5',
  ]);
});

test('only an empty table takes its names from the block', () => {
  const empty = { ...table, rows: [['', '']] };
  const named = copiedCells('Site\tLoss\nA\t1')!;
  expect(fillsEmptyTable(empty, named)).toBe(true);
  expect(fillsEmptyTable(table, named)).toBe(false);
  // The first line holds a number, so it is data and not a row of names.
  expect(fillsEmptyTable(empty, copiedCells('A\t1\nB\t2')!)).toBe(false);
});
