import type { DataFilePayload } from '../../../common/bridge/bridgeTypes';
import type { DataTable } from '../../../common/document/documentTypes';
import { columnTypeOf, numberOrNull, numbersInColumn } from '../../model/dataTables/columnTypes';
import { askForTable } from './tableRoute';

export type WrittenFormat = 'csv' | 'tsv' | 'parquet';

type Cells = Pick<DataTable, 'columns' | 'rows'>;

/** The file's content, as the host writes it. */
export async function encodeDataTable(table: DataTable, format: WrittenFormat): Promise<DataFilePayload> {
  const { columns, rows } = table;
  if (format === 'parquet') {
    // A version "1.10" is no number.
    const textColumns = columns.filter((name) => !isNumeric(table, name));
    const request = { op: 'write', columns, rows, textColumns };
    const failure = 'Could not write the Parquet file';
    const { base64 } = await askForTable<{ base64: string }>(request, 'base64', failure);
    return { base64 };
  }
  const lines = [columns, ...rows].map((row) => columns.map((_, i) => row[i] ?? ''));
  const text = lines.map((cells) =>
    format === 'tsv' ? cells.join('\t') : cells.map((cell) => quoted(cell, /[",;\n]/)).join(','),
  );
  return { text: `${text.join('\n')}\n` };
}

/** As the editor exports it. */
export function tableAsCsv({ columns, rows }: Cells): string {
  return [columns, ...rows]
    .map((row) => `${row.map((cell) => quoted(cell ?? '', /[",;\r\n]/)).join(',')}\r\n`)
    .join('');
}

function quoted(cell: string, needsQuotes: RegExp) {
  return needsQuotes.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

/** As the editor copies it. */
export function tableAsTsv({ columns, rows }: Cells): string {
  return [columns, ...rows].map((row) => row.join('\t')).join('\n');
}

export function csvFileName(name: string): string {
  return dataFileName(name, 'csv');
}

/** Without the characters that a disk or a save dialog refuses. */
export function dataFileName(name: string, format: WrittenFormat): string {
  const usable = name.replace(/[\\/:*?"<>|]+/g, '-').trim();
  return `${usable || 'data set'}.${format}`;
}

/** A mistyped cell among numbers is kept as it stands, and with it the column's texts. */
function isNumeric(table: DataTable, name: string) {
  const type = columnTypeOf(table, name);
  const isNumber = type === 'continuous' || type === 'integer';
  return isNumber && !!numbersInColumn(table.rows, table.columns.indexOf(name));
}

/** Whether what was read of a file is the table; a cell that is missing is a blank one, and "1.50" is the number 1.5. */
export function readsBackAs(table: DataTable, read: Cells): boolean {
  const numeric = table.columns.map((name) => isNumeric(table, name));
  const sameCell = (a: string, b: string, column: number) =>
    a === b || (numeric[column] && numberOrNull(a) !== null && numberOrNull(a) === numberOrNull(b));
  return (
    read.columns.length === table.columns.length &&
    read.columns.every((name, i) => name === table.columns[i]) &&
    read.rows.length === table.rows.length &&
    read.rows.every((row, i) => numeric.every((_, k) => sameCell(row[k] ?? '', table.rows[i][k] ?? '', k)))
  );
}
