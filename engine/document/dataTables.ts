import type { DataTable } from '../../common/document/documentTypes';
import { records, texts } from './foreignRecords';
import type { DataColumns } from './networkModel';

/** The table's cells by column; a row that is too short has missing values at its end. */
export function dataColumns({ name, columns, rows, link }: DataTable): DataColumns {
  const cells = records(rows).map(texts);
  const named = texts(columns).map((column, i): [string, string[]] => [
    column,
    cells.map((row) => row[i] ?? ''),
  ]);
  const fileWithoutRows = link && !cells.length ? String(link.absPath) : undefined;
  return { name: String(name), rows: cells.length, columns: new Map(named), fileWithoutRows };
}
