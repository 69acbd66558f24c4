import type { DataFileFailure, DataFileInfo } from '../../../common/bridge/bridgeTypes';
import {
  DATA_FILE_ACCEPT,
  DATA_FILE_KINDS_TEXT,
  type DataFileFormat,
  dataFileFormatIn,
  dataFileFormatOf,
  isArchiveFormat,
  particleFileSizeProblem,
  tableNameFromFile,
} from '../../../common/files/dataFileFormats';
import { gunzipBytes } from '../../../common/files/decompress';
import { type DelimitedTable, parseLongDelimitedText } from '../../../common/files/delimitedText';
import { textOfBytes } from '../../../common/files/textOfBytes';
import { readZipEntries } from '../../../common/files/zipEntries';
import { pageTurn, pausesEvery } from '../../model/document/pageTurns';
import { chooseFile } from '../../model/files/browserFiles';
import { bytesToBase64 } from '../../model/files/saveFiles';
import { askForTable } from './tableRoute';

/*
 * Data files become tables of text cells. What cannot be read is an error with a sentence for the user, and
 * then nothing of the file is used.
 */

export interface NamedTable extends DelimitedTable {
  name: string;
}

type ParquetReader = (bytes: Uint8Array) => Promise<DelimitedTable>;

/** Lets the user choose a data file; null when none was chosen. */
export async function pickDataFileTables(): Promise<{ name: string; tables: NamedTable[] } | null> {
  if (window.desktop?.pickDataFile) {
    const info = readInfo(await window.desktop.pickDataFile());
    if (!info) return null;
    refuseLargeArchive(info.name, info.size);
    return { name: info.name || 'Data', tables: await readDataFileInfoTables(info) };
  }
  const file = await chooseFile(DATA_FILE_ACCEPT);
  if (!file) return null;
  refuseLargeArchive(file.name, file.size);
  const bytes = new Uint8Array(await file.arrayBuffer());
  return { name: file.name, tables: await readDataTables(file.name, bytes, readParquetTable) };
}

/** What the host read; an error when it could not. */
export function readInfo(info: DataFileInfo | DataFileFailure | null): DataFileInfo | null {
  if (info && !info.ok) throw new Error(info.message || UNREADABLE);
  return info;
}

export const UNREADABLE = 'The file could not be read.';

function refuseLargeArchive(name: string, size: number) {
  const problem = particleFileSizeProblem(name, size);
  if (problem) throw new Error(problem);
}

/** macOS puts a file's attributes beside it into an archive, under the same ending. */
const MAC_ATTRIBUTES = /^__MACOSX\//;

/** One table, or one for each data file in an archive. */
export async function readDataTables(
  fileName: string,
  bytes: Uint8Array,
  readParquet: ParquetReader,
): Promise<NamedTable[]> {
  const format = dataFileFormatIn(fileName, bytes);
  if (!format) throw unknownFile(fileName);
  if (!isArchiveFormat(format)) return [await readOneDataFile(fileName, format, bytes, readParquet)];

  const members = await readZipEntries(bytes);
  const named = manifestNames(members.find(({ name }) => name === 'manifest.json')?.bytes);
  const data = members.flatMap((member) => {
    const own = dataFileFormatOf(member.name);
    return own && !isArchiveFormat(own) && !MAC_ATTRIBUTES.test(member.name)
      ? [{ ...member, format: own }]
      : [];
  });
  if (!data.length) throw new Error(`“${fileName}” holds no data files (CSV, tab-separated or Parquet).`);
  const listed = [...named.keys()].flatMap((file) => data.find(({ name }) => name === file) ?? []);
  const tables: NamedTable[] = [];
  for (const member of new Set([...listed, ...data])) {
    const table = await readOneDataFile(member.name, member.format, member.bytes, readParquet);
    tables.push({ ...table, name: named.get(member.name) ?? table.name });
  }
  return tables;
}

const unknownFile = (fileName: string) =>
  new Error(`“${fileName}” is not a data file this app reads: ${DATA_FILE_KINDS_TEXT}.`);

/** File → name of its table, in the manifest's order. A manifest that can't be read names nothing. */
function manifestNames(bytes: Uint8Array | undefined): Map<string, string> {
  if (!bytes) return new Map();
  try {
    const { networks } = JSON.parse(new TextDecoder().decode(bytes));
    return new Map(
      (networks as { file?: string; name?: string; id?: string }[]).flatMap(({ file, name, id }) =>
        typeof file === 'string' && file ? [[file, String(name || id || tableNameFromFile(file))]] : [],
      ),
    );
  } catch {
    return new Map();
  }
}

async function readOneDataFile(
  fileName: string,
  format: DataFileFormat,
  bytes: Uint8Array,
  readParquet: ParquetReader,
): Promise<NamedTable> {
  const name = tableNameFromFile(fileName);
  if (format === 'parquet') return { name, ...(await readParquet(bytes)) };
  const table = await parsedText(format, bytes);
  if (!table?.columns.length || !table.rows.length)
    throw new Error(`“${fileName}” has no rows of comma- or tab-separated values with a header row.`);
  return { name, ...table };
}

/** So long may the page stand still for a large file, in milliseconds. */
const SLICE = 30;

async function parsedText(format: string, bytes: Uint8Array) {
  await pageTurn();
  return parseLongDelimitedText(await decodedText(format, bytes), pausesEvery(SLICE));
}

async function decodedText(format: string, bytes: Uint8Array) {
  return textOfBytes(format.endsWith('.gz') ? await gunzipBytes(bytes) : bytes);
}

/** The engine reads Parquet. */
export async function readParquetTable(bytes: Uint8Array): Promise<DelimitedTable> {
  const { table } = await askForTable<{ table: DelimitedTable }>(
    { op: 'read', base64: bytesToBase64(bytes) },
    'table',
    'Could not read the Parquet file',
  );
  return { columns: table.columns, rows: table.rows };
}

function readDataFileInfoTables(info: DataFileInfo): Promise<NamedTable[]> {
  return readDataTables(info.name || info.path || 'data.csv', bytesOf(info), readParquetTable);
}

/** The one table of a linked file; a header alone is a table without rows. */
export async function readLinkedTable(info: DataFileInfo): Promise<DelimitedTable> {
  const bytes = bytesOf(info);
  const named = dataFileFormatOf(info.name);
  const format = dataFileFormatIn(named ? info.name : 'data.csv', bytes)!;
  // A text may have any ending, but a workbook is none.
  if (!named && (format !== 'csv' || textOfBytes(bytes).includes('\0'))) throw unknownFile(info.name);
  if (isArchiveFormat(format))
    throw new Error(
      'A zip or particle set holds several data sets, and a link keeps one data set per file: open it with Open data file instead (each becomes a data set).',
    );
  if (format === 'parquet') return readParquetTable(bytes);
  const table = await parsedText(format, bytes);
  if (!table) throw new Error('The file holds no rows: a header row, then one row per observation.');
  return table;
}

function bytesOf({ base64, text = '' }: DataFileInfo): Uint8Array {
  return base64 === undefined ? new TextEncoder().encode(text) : base64ToBytes(base64);
}

export function base64ToBytes(base64: string): Uint8Array {
  const characters = atob(base64);
  const bytes = new Uint8Array(characters.length);
  // A plain loop: these may be 50 million, and the page stands still meanwhile.
  for (let i = 0; i < characters.length; i++) bytes[i] = characters.charCodeAt(i);
  return bytes;
}
