import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';

type Columns = Pick<DataTable, 'columns' | 'rows'>;
export type NameNow = (name: string) => string;
type Reads = Pick<ConstructDataBinding, 'map' | 'rows'>;

/** What is read of a table, after columns of it were called otherwise. */
export function withRenamedColumns<Read extends Reads>(read: Read, before: Columns, now: Columns): Read {
  const nameNow = renamedColumns(before, now);
  if (!nameNow) return read;
  const { map = {}, rows } = read;
  return {
    ...read,
    map: Object.fromEntries(Object.entries(map).map(([key, name]) => [key, nameNow(name)])),
    ...(rows && { rows: { ...rows, column: nameNow(rows.column) } }),
  };
}

/** The record with its members under the columns' new names. */
export function withKeys<Value>(record: Record<string, Value>, nameNow: NameNow): Record<string, Value> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [nameNow(name), value]));
}

/**
 * What columns are called now, if one was called otherwise before: where the columns are those of before, their places
 * tell, and else what they hold.
 */
export function renamedColumns(before: Columns, now: Columns): NameNow | undefined {
  if (before.columns === now.columns) return undefined;
  const { length } = before.columns;
  const kept = before.columns.filter((name) => now.columns.includes(name)).length;
  const areInPlace = length === now.columns.length && (kept * 2 >= length || hasRowOf(before.rows, now.rows));
  const count = Math.min(before.rows.length, now.rows.length);
  // Cells may have been edited too, and rows added.
  const holdsSame = (column: number, place: number) => {
    let same = 0;
    for (let i = 0; i < count; i++) if (before.rows[i][column] === now.rows[i][place]) same++;
    return same > 0 && same >= count * MOST_CELLS;
  };
  const found = before.columns.flatMap((name, column): [string, string][] => {
    if (now.columns.includes(name)) return [];
    const place = now.columns.findIndex(
      (each, i) => !before.columns.includes(each) && (areInPlace ? i === column : holdsSame(column, i)),
    );
    return place < 0 ? [] : [[name, now.columns[place]]];
  });
  const names = new Map(found);
  return names.size ? (name) => names.get(name) ?? name : undefined;
}

const MOST_CELLS = 0.8;

/** Edits leave the other rows as they are, unless columns come or go. */
function hasRowOf(before: DataTable['rows'], now: DataTable['rows']): boolean {
  const known = new Set(before);
  return now.some((row) => known.has(row));
}
