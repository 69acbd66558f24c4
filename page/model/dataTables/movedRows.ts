import type { DataTable } from '../../../common/document/documentTypes';

type Row = readonly string[];

/** An edit makes a new row of cells: which one it was when the table was read. */
const readAs = new WeakMap<Row, Row>();

/** The row as it was read: the same for all that edits have made of it. */
export const origin = (row: Row): Row => readAs.get(row) ?? row;

/** The cells in place of those that the row had before an edit. */
export function editedRow<Cells extends Row>(cells: Cells, before: Row | undefined): Cells {
  if (before) readAs.set(cells, origin(before));
  return cells;
}

/**
 * Where the rows of a table are after it was changed, -1 for a row that is gone. A row is the one of the same time, else the
 * one that was edited. When nothing tells, as in other data without times, all stay in their places.
 */
export function movedRows(before: DataTable, now: DataTable, timeColumn: string | undefined): number[] {
  const [times, timesBefore] = [now, before].map((table) => timesIn(table, timeColumn));
  const sameTime = new Map(times && timesBefore && times.map((time, i) => [time, i]));
  // What no time says yet may be another one.
  sameTime.delete('');
  const placesByTime = before.rows.map((_, i) => sameTime.get(timesBefore?.[i] ?? '') ?? -1);
  const taken = new Set(placesByTime);
  const sameRow = new Map(now.rows.flatMap((row, i) => (taken.has(i) ? [] : [[origin(row), i]])));
  const places = placesByTime.map((place, i) =>
    place < 0 ? (sameRow.get(origin(before.rows[i])) ?? -1) : place,
  );
  const isTold = sameTime.size > 0 || places.some((place) => place >= 0);
  return isTold ? places : places.map((_, i) => (i < now.rows.length ? i : -1));
}

/** Nothing where they don't tell the rows apart. */
function timesIn({ columns, rows }: DataTable, name: string | undefined): string[] | undefined {
  const column = name === undefined ? -1 : columns.indexOf(name);
  const times = column < 0 ? [] : rows.map((row) => row[column]?.trim() ?? '');
  return times.length && new Set(times).size === times.length ? times : undefined;
}
