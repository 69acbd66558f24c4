import type { DataTable, Model, RowsFilter } from '../../../common/document/documentTypes';

/** "dt_" and 8 random letters and digits. */
export function newDataTableId(): string {
  const characters = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36));
  return `dt_${characters.join('')}`;
}

/** The name, or the first of "<name> 2", "<name> 3", … that no data table has. */
export function uniqueTableName(model: Pick<Model, 'dataTables'>, name: string): string {
  return numberedUntilFree(name, new Set(model.dataTables?.map((table) => table.name)));
}

/** The name, or the first of "<name> 2", "<name> 3", … that is not taken. */
export function numberedUntilFree(name: string, taken: ReadonlySet<string>): string {
  let candidate = name;
  for (let n = 2; taken.has(candidate); n++) candidate = `${name} ${n}`;
  return candidate;
}

/** The table with only the rows that the filter keeps. */
export function filterRows(table: DataTable, filter: RowsFilter | null | undefined): DataTable {
  const keeps = rowsFilterTest(table, filter);
  return keeps ? { ...table, rows: table.rows.filter(keeps) } : table;
}

/** Whether the filter keeps a row; nothing when it keeps them all. */
export function rowsFilterTest(
  { columns }: DataTable,
  filter: RowsFilter | null | undefined,
): ((row: string[]) => boolean) | undefined {
  const column = filter ? columns.indexOf(filter.column) : -1;
  if (column < 0 || !(filter!.only || filter!.leaveOut)) return undefined;
  const listed = new Set(filter!.only ?? filter!.leaveOut);
  return (row) => listed.has((row[column] ?? '').trim()) === !!filter!.only;
}

/** Why the filter no longer says which rows are meant: it would let in all, or none. */
export function rowsFilterProblem(
  { columns, rows }: DataTable,
  filter: RowsFilter | null | undefined,
): string | undefined {
  const { column = '', only, leaveOut } = filter ?? {};
  const listed = only ?? leaveOut ?? [];
  if (!listed.length) return undefined;
  const place = columns.indexOf(column);
  if (place < 0) return `The column “${column}”, by which its rows are chosen, is not in the data set.`;
  if (!rows.length || rows.some((row) => listed.includes((row[place] ?? '').trim()))) return undefined;
  const values = listed.map((value) => `“${value}”`).join(' or ');
  return `No row has ${values} in the column “${column}”, by which its rows are chosen.`;
}

/** Where the table came from, in words; "" when it is not known. */
export function dataTableOriginText({ link, origin }: DataTable): string {
  if (link) return `linked file ${(link.path || link.absPath).split(/[/\\]/).at(-1)}`;
  const { kind, from } = origin ?? {};
  if (!kind) return '';
  if (kind === 'library') return from ? `from the library: ${from}` : 'from the library';
  if (kind === 'copy') return `a copy of ${from || 'another data set'}`;
  return kind === 'dialog' ? 'made in an analysis’s dialog' : 'typed here';
}
