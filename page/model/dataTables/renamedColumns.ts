import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';

type Columns = Pick<DataTable, 'columns' | 'rows'>;
type Reads = Pick<ConstructDataBinding, 'map' | 'rows'>;

/** What is read of a table, after columns of it were called otherwise. */
export function withRenamedColumns<Read extends Reads>(read: Read, before: Columns, now: Columns): Read {
  const names = before.columns === now.columns ? undefined : renamedColumns(before, now);
  if (!names?.size) return read;
  const { map = {}, rows } = read;
  const nameNow = (name: string) => names.get(name) ?? name;
  return {
    ...read,
    map: Object.fromEntries(Object.entries(map).map(([key, name]) => [key, nameNow(name)])),
    ...(rows && { rows: { ...rows, column: nameNow(rows.column) } }),
  };
}

/** By their old names: where the columns are those of before, their places tell, and else what they hold. */
function renamedColumns(before: Columns, now: Columns): Map<string, string> {
  const { length } = before.columns;
  const kept = before.columns.filter((name) => now.columns.includes(name)).length;
  const areInPlace = length === now.columns.length && kept * 2 >= length;
  const holdsSame = (column: number, place: number) =>
    before.rows.length > 0 &&
    before.rows.length === now.rows.length &&
    before.rows.every((row, i) => row[column] === now.rows[i][place]);
  const found = before.columns.flatMap((name, column): [string, string][] => {
    if (now.columns.includes(name)) return [];
    const place = now.columns.findIndex(
      (each, i) => !before.columns.includes(each) && (areInPlace ? i === column : holdsSame(column, i)),
    );
    return place < 0 ? [] : [[name, now.columns[place]]];
  });
  return new Map(found);
}
