import type { DataColumnType, DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import {
  type DecimalMark,
  isWrittenNumber,
  readWith,
  withPlainNumbers,
} from '../../../common/files/writtenNumbers';
import { pastedCells } from '../../kit/text/clipboardText';
import {
  columnCells,
  columnLevels,
  guessColumnType,
  guessColumnTypes,
  numberOrNull,
} from '../../model/dataTables/columnTypes';
import { editedRow } from '../../model/dataTables/movedRows';
import { withFactsNamed } from '../../model/dataTables/renamedColumns';

/** Opening a file with more values (rows × columns) asks first. */
export const LARGE_DATA_VALUES = 2_000_000;

/*
 * Edits of a data table's working copy. Each gives a new table; a row that was not changed stays the same. What the
 * cells don't tell is noted: which column was called otherwise, and that all is other data.
 */

const columnsBefore = (table: DataTable) => table.columnsBefore ?? table.columns;

export function withCell(table: DataTable, row: number, column: number, text: string): DataTable {
  const cells = table.columns.map((_, i) => (i === column ? text : (table.rows[row][i] ?? '')));
  return { ...table, rows: table.rows.with(row, editedRow(cells, table.rows[row])) };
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
    columnsBefore: [...columnsBefore(table), null],
    rows: table.rows.map((row) => editedRow([...table.columns.map((_, i) => row[i] ?? ''), ''], row)),
  };
}

export function withoutColumn(table: DataTable, column: number): DataTable {
  const columns = table.columns.toSpliced(column, 1);
  const rows = table.rows.map((row) => editedRow(row.toSpliced(column, 1), row));
  const before = columnsBefore(table).toSpliced(column, 1);
  return withFacts({ ...table, columns, columnsBefore: before, rows }, table.columns[column], undefined);
}

/** What is stated of the column goes along with its name. */
export function withColumnName(table: DataTable, column: number, name: string): DataTable {
  const named = { ...table, columns: table.columns.with(column, name), columnsBefore: columnsBefore(table) };
  return withFacts(named, table.columns[column], name);
}

/** Moves what is said of a column to another name, or drops it. A second column of the same name keeps its own. */
function withFacts(table: DataTable, from: string, to: string | undefined): DataTable {
  if (from === to || table.columns.includes(from)) return table;
  // On the way to its name the column may be called like another one, which keeps what is said of it.
  const isTaken = table.columns.indexOf(to!) !== table.columns.lastIndexOf(to!);
  return withFactsNamed(table, (name) => (name !== from ? name : isTaken ? undefined : to));
}

export function withColumnType(table: DataTable, name: string, type: DataColumnType): DataTable {
  const types = { ...table.types, [name]: type };
  const { [name]: stated, ...others } = table.levels ?? {};
  const typed = { ...table, types, chosenTypes: withName(table.chosenTypes, name) };
  if (type === 'ranked')
    return { ...typed, levels: { ...others, [name]: stated ?? columnLevels(table, name) } };
  return { ...typed, levels: type === 'labelled' && stated ? table.levels : others };
}

const withName = (names: string[] = [], name: string) => (names.includes(name) ? names : [...names, name]);

export function withMovedLevel(table: DataTable, name: string, position: number, step: 1 | -1): DataTable {
  const levels = columnLevels(table, name);
  const other = position + step;
  if (other < 0 || other >= levels.length) return table;
  const moved = levels.with(position, levels[other]).with(other, levels[position]);
  const chosenTypes = withName(table.chosenTypes, name);
  return { ...table, levels: { ...table.levels, [name]: moved }, chosenTypes };
}

/** The table once the user has said what the marks in an unclear column's numbers are; without one they stay as they are. */
export function withDecimalMark(table: DataTable, column: number, mark: DecimalMark | undefined): DataTable {
  const name = table.columns[column];
  const written = columnCells(table.rows, column);
  const cells = mark ? readWith(mark, written) : written;
  const rows = table.rows.map((row, i) =>
    row[column] === cells[i] ? row : editedRow(row.with(column, cells[i]), row),
  );
  const isGuessed = entryOf(table.types, name) && !table.chosenTypes?.includes(name);
  return {
    ...table,
    rows,
    ...(isGuessed && { types: { ...table.types, [name]: guessColumnType(cells).type } }),
    unclear: table.unclear?.filter((each) => each !== name),
  };
}

/** Tells of the columns that a file or a copied text left unclear; "" without any. */
export function unclearNote({ unclear = [], link }: Pick<DataTable, 'unclear' | 'link'>): string {
  if (!unclear.length) return '';
  const names = unclear.map((name) => `“${name}”`).join(', ');
  const columns = unclear.length > 1 ? `the columns ${names}` : `the column ${names}`;
  const help = link
    ? 'Write them there as plain numbers.'
    : `They stay as they are written until you choose at the head of the ${unclear.length > 1 ? 'columns' : 'column'}.`;
  return `The numbers in ${columns} can be read in two ways. ${help}`;
}

/**
 * The table with the columns and rows of a text; nothing when it holds none. What the user has said of a column holds for
 * the new one of its name.
 */
export function withText(table: DataTable, text: string): DataTable | undefined {
  const parsed = parseDelimitedText(text);
  if (!parsed) return undefined;
  const { columnsBefore: _, unclear: _old, ...others } = table;
  const guessed = guessColumnTypes({ ...others, ...parsed });
  const chosenTypes = table.chosenTypes?.filter((name) => parsed.columns.includes(name)) ?? [];
  const withChosen = <Fact>(facts: Record<string, Fact> = {}, before: Record<string, Fact> = {}) =>
    Object.fromEntries(
      parsed.columns.flatMap((name) => {
        const fact = (chosenTypes.includes(name) ? before : facts)[name];
        return fact === undefined ? [] : [[name, fact]];
      }),
    );
  return {
    ...guessed,
    types: withChosen(guessed.types, table.types),
    levels: withChosen(guessed.levels, table.levels),
    ...(chosenTypes.length && { chosenTypes }),
    isOther: true,
  };
}

/** Nothing stands between the cells of one column that was copied: the commas are those of its heading or its numbers. */
export function copiedText(text: string): string {
  const [heading, ...cells] = text.trim().split('\n');
  const hasComma = (line: string) => /[,;]/.test(line);
  const isOneCell = (line: string) => !/[,;"]/.test(line) || isWrittenNumber(line);
  // "Price, EUR" above 12,5: a comma between columns would be followed by the same in all lines.
  const isPhrase = !/[,;]\S/.test(heading) && !cells.some((line) => /[,;]\s/.test(line));
  const isOneColumn =
    !text.includes('\t') &&
    cells.every(isOneCell) &&
    (isWrittenNumber(heading) ||
      (cells.length > 0 && (isPhrase || !(hasComma(heading) && cells.some(hasComma)))));
  return isOneColumn ? `sep=\t\n${text}` : text;
}

/**
 * The cells of a block that was copied in a spreadsheet, their numbers read as those of a whole table are; nothing for a
 * text that one cell takes.
 */
export function copiedCells(text: string): string[][] | undefined {
  const cells = pastedCells(text);
  if (cells.length === 1 && cells[0].length === 1) return undefined;
  return cells.every(({ length }) => length === cells[0].length) ? withPlainNumbers(cells, '\t').rows : cells;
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
    const old = rows[row + i];
    const next = table.columns.map((_, k) => line[k - column] ?? old?.[k] ?? '');
    rows[row + i] = editedRow(next, old);
  });
  return { ...table, rows };
}
