import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { isWrittenNumber, withPlainNumbers } from '../../../common/files/writtenNumbers';
import { pastedCells } from '../../kit/text/clipboardText';
import {
  columnFacts,
  columnLevels,
  guessColumnTypes,
  numberOrNull,
} from '../../model/dataTables/columnTypes';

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
  let number = table.columns.length + 1;
  while (table.columns.includes(`column ${number}`)) number++;
  return {
    ...table,
    columns: [...table.columns, `column ${number}`],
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

/**
 * The table with the columns and rows of a text; nothing when it holds none. What the user has said of a column holds for
 * the new one of its name.
 */
export function withText(table: DataTable, text: string): DataTable | undefined {
  const parsed = parseDelimitedText(text);
  if (!parsed) return undefined;
  const guessed = guessColumnTypes({ ...table, ...parsed });
  const chosen = parsed.columns.filter((name) => isTypeChosen(table, name));
  const withChosen = <Fact>(facts: Record<string, Fact> = {}, before: Record<string, Fact> = {}) =>
    Object.fromEntries(
      parsed.columns.flatMap((name) => {
        const fact = (chosen.includes(name) ? before : facts)[name];
        return fact === undefined ? [] : [[name, fact]];
      }),
    );
  return {
    ...guessed,
    types: withChosen(guessed.types, table.types),
    levels: withChosen(guessed.levels, table.levels),
  };
}

/** Nothing stands between the cells of one column that was copied: the commas are those of its numbers. */
export function copiedText(text: string): string {
  const isOneColumn = !text.includes('\t') && text.trim().split('\n').every(isWrittenNumber);
  return isOneColumn ? `sep=\t\n${text}` : text;
}

/** Every type is stated after an import: those that were chosen differ from what the cells say. */
function isTypeChosen({ types, columns, rows }: DataTable, name: string): boolean {
  const column = columns.indexOf(name);
  if (column < 0 || !types?.[name]) return false;
  const { present, guess } = columnFacts(rows, column);
  return present.length > 0 && types[name] !== guess.type;
}

/**
 * The cells of a block that was copied in a spreadsheet, their numbers read as those of a whole table are; nothing for a
 * text that one cell takes.
 */
export function copiedCells(text: string): string[][] | undefined {
  const cells = pastedCells(text);
  if (cells.length === 1 && cells[0].length === 1) return undefined;
  return cells.every(({ length }) => length === cells[0].length) ? withPlainNumbers(cells, '\t') : cells;
}

/** Whether the table is still empty, and the block brings a row of names with it. */
export function fillsEmptyTable({ rows }: DataTable, [names, ...cells]: string[][]): boolean {
  const isNumber = (cell: string) => numberOrNull(cell) !== null;
  return (
    rows.every((row) => row.every((cell) => !cell?.trim())) &&
    names.every((name) => name && !isNumber(name)) &&
    cells.some((row) => row.some(isNumber))
  );
}

/** The table with the block from that cell on, and with more rows where it needs them; nothing where it is too wide. */
export function withCells(
  table: DataTable,
  row: number,
  column: number,
  cells: string[][],
): DataTable | undefined {
  const width = table.columns.length;
  if (cells.some((line) => column + line.length > width)) return undefined;
  const rows = [...table.rows];
  cells.forEach((line, i) => {
    const old = rows[row + i] ?? [];
    rows[row + i] = table.columns.map((_, k) => line[k - column] ?? old[k] ?? '');
  });
  return { ...table, rows };
}
