import type { DataFilePayload } from '../../../common/bridge/bridgeTypes';
import type { DataTable } from '../../../common/document/documentTypes';
import { askForTable } from './tableRoute';

export type WrittenFormat = 'csv' | 'tsv' | 'parquet';

type Cells = Pick<DataTable, 'columns' | 'rows'>;

/** The file's content, as the host writes it. */
export async function encodeDataTable(
  { columns, rows }: Cells,
  format: WrittenFormat,
): Promise<DataFilePayload> {
  if (format === 'parquet') {
    const request = { op: 'write', columns, rows };
    const failure = 'Could not write the Parquet file';
    const { base64 } = await askForTable<{ base64: string }>(request, 'base64', failure);
    return { base64 };
  }
  const lines = [columns, ...rows].map((row) => columns.map((_, i) => row[i] ?? ''));
  const text = lines.map((cells) =>
    format === 'tsv' ? cells.join('\t') : cells.map((cell) => quoted(cell, /[",\n]/)).join(','),
  );
  return { text: `${text.join('\n')}\n` };
}

/** As the editor exports it. */
export function tableAsCsv({ columns, rows }: Cells): string {
  return [columns, ...rows]
    .map((row) => `${row.map((cell) => quoted(cell ?? '', /[",\r\n]/)).join(',')}\r\n`)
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
  const usable = name.replace(/[\\/:*?"<>|]+/g, '-').trim();
  return `${usable || 'data set'}.csv`;
}

/** Whether both have the same columns and rows; a cell that is missing is a blank one. */
export function sameCells(a: Cells, b: Cells): boolean {
  const same = (x: readonly string[], y: readonly string[]) =>
    a.columns.every((_, i) => (x[i] ?? '') === (y[i] ?? ''));
  return (
    a.columns.length === b.columns.length &&
    a.rows.length === b.rows.length &&
    same(a.columns, b.columns) &&
    a.rows.every((row, i) => same(row, b.rows[i]))
  );
}
