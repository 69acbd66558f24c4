import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import {
  copiedCells,
  copiedText,
  fillsEmptyTable,
  withCells,
  withColumnType,
  withNewColumn,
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

test('a copied block lands where it was pasted, and never beside the table', () => {
  const paste = (row: number, column: number, text: string) =>
    withCells(table, row, column, copiedCells(text)!)?.rows;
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
  expect(paste(0, 1, '1,5\n1.250,75')).toEqual([
    ['A', '1.5'],
    ['B', '1250.75'],
  ]);
  expect(paste(0, 1, 'C\t3')).toBeUndefined();
  expect(copiedCells('one cell, whatever it holds\n')).toBeUndefined();
});

test('new rows leave a column the type that was chosen for it', () => {
  const typed = withColumnType({ ...table, types: { site: 'labelled', loss: 'integer' } }, 'loss', 'ranked');
  const next = withText(typed, 'loss\tsite\n3\t7\n2\t8')!;
  expect(next.types).toEqual({ loss: 'ranked', site: 'integer' });
  expect(next.levels).toEqual({ loss: ['1', '2'] });
  expect(withText(table, copiedText('1,5\r\n2\r\n'))).toMatchObject({
    ...{ columns: ['column 1'], rows: [['1.5'], ['2']] },
  });
});

test('a new column has a name of its own, also after another one was deleted', () => {
  const grown = withNewColumn(withNewColumn(table));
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
  expect(fillsEmptyTable(empty, copiedCells('A\t1\nB\t2')!)).toBe(false);
});
