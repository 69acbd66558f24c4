import type { DataTable } from '../../../common/document/documentTypes';
import type { ConstructDataBinding } from '../../../common/document/learningTypes';

type Columns = Pick<DataTable, 'columns' | 'columnsBefore'>;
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

/** The edited copy of a table, once a part of its edits was stored: its notes tell the names that columns have there now. */
export function withNotesSince(edited: DataTable, before: Columns, stored: Columns): DataTable {
  const nameNow = renamedColumns(before, stored);
  if (!nameNow || !edited.columnsBefore) return edited;
  return { ...edited, columnsBefore: edited.columnsBefore.map((name) => name && nameNow(name)) };
}

/** The table with what it says of its columns under their new names; without one it goes. */
export function withFactsNamed(table: DataTable, nameNow: (name: string) => string | undefined): DataTable {
  const namesNow = (names: string[]) => names.flatMap((name) => nameNow(name) ?? []);
  const named = <Fact>(facts: Record<string, Fact>) =>
    Object.fromEntries(
      Object.entries(facts).flatMap(([name, fact]) => namesNow([name]).map((now) => [now, fact])),
    );
  const { types, levels, chosenTypes, unclear } = table;
  return {
    ...table,
    ...(types && { types: named(types) }),
    ...(levels && { levels: named(levels) }),
    ...(chosenTypes && { chosenTypes: namesNow(chosenTypes) }),
    ...(unclear && { unclear: namesNow(unclear) }),
  };
}

/**
 * What columns are called now, if one was called otherwise before. Whoever names a column anew notes that in the table;
 * a column that merely looks like another one is not the same.
 */
export function renamedColumns(before: Columns, now: Columns): NameNow | undefined {
  if (before.columns === now.columns) return undefined;
  const [was, is] = [before, now].map(({ columns, columnsBefore = columns }) => columnsBefore);
  const names = new Map(
    before.columns.flatMap((name, i): [string, string][] => {
      const place = was[i] === null ? -1 : is.indexOf(was[i]);
      return place < 0 || now.columns[place] === name ? [] : [[name, now.columns[place]]];
    }),
  );
  return names.size ? (name) => names.get(name) ?? name : undefined;
}
