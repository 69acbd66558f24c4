import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { columnLevels, guessColumnTypes } from '../../model/dataTables/columnTypes';

/** Opening a file with more values (rows × columns) asks first. */
export const LARGE_DATA_VALUES = 2_000_000;

/*
 * Edits of a data table's working copy. Each gives a new table; a row that was not changed stays the same.
 */

export function withCell(table: DataTable, row: number, column: number, text: string): DataTable {
  const cells = table.columns.map((_, i) => (i === column ? text : (table.rows[row][i] ?? '')));
  return { ...table, rows: table.rows.with(row, cells) };
}

export function withNewRow(table: DataTable): DataTable {
  return { ...table, rows: [...table.rows, table.columns.map(() => '')] };
}

export function withoutRow(table: DataTable, row: number): DataTable {
  return { ...table, rows: table.rows.toSpliced(row, 1) };
}

export function withNewColumn(table: DataTable): DataTable {
  const width = table.columns.length;
  return {
    ...table,
    columns: [...table.columns, `column ${width + 1}`],
    rows: table.rows.map((row) => [...table.columns.map((_, i) => row[i] ?? ''), '']),
  };
}

export function withoutColumn(table: DataTable, column: number): DataTable {
  const columns = table.columns.toSpliced(column, 1);
  const rows = table.rows.map((row) => row.toSpliced(column, 1));
  return withFacts({ ...table, columns, rows }, table.columns[column], undefined);
}

/** What is stated of the column goes along with its name. */
export function withColumnName(table: DataTable, column: number, name: string): DataTable {
  return withFacts({ ...table, columns: table.columns.with(column, name) }, table.columns[column], name);
}

/** Moves a column's type and levels to another name, or drops them. A second column of the same name keeps its own. */
function withFacts(table: DataTable, from: string, to: string | undefined): DataTable {
  if (from === to || table.columns.includes(from)) return table;
  const moved = <T>(record: Record<string, T> | undefined) => {
    if (!record || !Object.hasOwn(record, from)) return record;
    const { [from]: fact, ...others } = record;
    return to === undefined ? others : { ...others, [to]: fact };
  };
  return { ...table, types: moved(table.types), levels: moved(table.levels) };
}

export function withColumnType(table: DataTable, name: string, type: DataColumnType): DataTable {
  const types = { ...table.types, [name]: type };
  const { [name]: stated, ...others } = table.levels ?? {};
  if (type === 'ranked')
    return { ...table, types, levels: { ...others, [name]: stated ?? columnLevels(table, name) } };
  return { ...table, types, levels: type === 'labelled' && stated ? table.levels : others };
}

export function withMovedLevel(table: DataTable, name: string, position: number, step: 1 | -1): DataTable {
  const levels = columnLevels(table, name);
  const other = position + step;
  if (other < 0 || other >= levels.length) return table;
  const moved = levels.with(position, levels[other]).with(other, levels[position]);
  return { ...table, levels: { ...table.levels, [name]: moved } };
}

/** The table with the columns and rows of a text; nothing when it holds none. */
export function withText(table: DataTable, text: string): DataTable | undefined {
  const parsed = parseDelimitedText(text);
  return parsed && guessColumnTypes({ ...table, ...parsed });
}

/** Whether nothing was changed, or all of it was changed back. */
export function sameTable(a: DataTable, b: DataTable): boolean {
  if (a === b) return true;
  const sameList = (x: readonly string[], y: readonly string[]) =>
    x === y || (x.length === y.length && x.every((item, i) => item === y[i]));
  return (
    a.name === b.name &&
    sameList(a.columns, b.columns) &&
    JSON.stringify([a.types ?? {}, a.levels ?? {}]) === JSON.stringify([b.types ?? {}, b.levels ?? {}]) &&
    a.rows.length === b.rows.length &&
    a.rows.every((row, i) => sameList(row, b.rows[i]))
  );
}
