/*
 * Turns a library item's data file into a new data table. The text is read and parsed first,
 * because the columns found in it decide which of the item's column notes are used. Those notes
 * then yield two optional parts, types and analysis roles, each left out when empty.
 */
import type { DataColumnType, DataTable, StatedDataRoles } from '../../../common/document/documentTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { newDataTableId } from '../../model/dataTables/dataTables';
import { readLibraryFile } from './libraryIndex';
import type { LibraryColumn, LibraryIndexEntry } from './libraryItem';

/** A copy of the item's data, with what the library knows of its columns. */
export async function libraryDataTable(entry: LibraryIndexEntry, name = entry.title): Promise<DataTable> {
  const parsed = parseDelimitedText(await readLibraryFile(entry, 'data'));
  if (!parsed) throw new Error(`The data in “${entry.title}” could not be read.`);
  // A column that the item describes but the file lacks is dropped here, so neither types nor
  // roles can name a missing column.
  const present = (entry.columns ?? []).filter((column) => parsed.columns.includes(column.name));
  const types = libraryColumnTypes(present);
  const stated = libraryDataRoles(present);
  return {
    id: newDataTableId(),
    name,
    ...parsed,
    ...(Object.keys(types).length && { types }),
    origin: { kind: 'library', from: entry.title },
    ...(stated && { stated }),
  };
}

const COLUMN_TYPES: Record<string, DataColumnType> = {
  binary: 'boolean',
  category: 'labelled',
  integer: 'integer',
  count: 'integer',
  number: 'continuous',
  ordinal: 'ranked',
  ranked: 'ranked',
};

function libraryColumnTypes(columns: LibraryColumn[]): Record<string, DataColumnType> {
  // A type without an entry, such as `date`, gives the column no type; `hasOwn` keeps inherited
  // names such as `toString` from matching.
  const typed = columns.filter(({ type }) => Object.hasOwn(COLUMN_TYPES, type));
  return Object.fromEntries(typed.map(({ name, type }) => [name, COLUMN_TYPES[type]]));
}

/** What the columns are for in an analysis; null when the library does not say. */
function libraryDataRoles(columns: LibraryColumn[]): StatedDataRoles | null {
  const named = (role: string) => columns.filter((column) => column.role === role).map(({ name }) => name);
  const outcomes = named('outcome');
  // A role for one column takes the first so marked; an absent role stays undefined, and the
  // filter below drops it.
  const given = {
    trialsColumn: named('trials')[0],
    values: listOrNothing(named('value')),
    timeColumn: named('time')[0],
    censorColumn: named('censor')[0],
    exposureColumn: named('exposure')[0],
    groups: listOrNothing(named('group')),
    weightColumn: named('weight')[0],
  };
  const roles = Object.entries(given).filter(([, value]) => value !== undefined);
  if (!outcomes.length && !roles.length) return null;
  // Absent, zero or negative trials are skipped; `Failures` with 8 trials gives `{ Failures: 8 }`.
  const trials = columns.flatMap(({ name, trials }) => (trials && trials >= 1 ? [[name, trials]] : []));
  return {
    outcomes,
    ...Object.fromEntries(roles),
    ...(trials.length && { trialsEach: Object.fromEntries(trials) }),
  };
}

const listOrNothing = (names: string[]) => (names.length ? names : undefined);
