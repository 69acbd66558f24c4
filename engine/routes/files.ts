/*
 * Turns files into models or tables, and tables into files, for requests that carry JSON. A
 * network file is named by its path and opened from disk, while older models and Parquet tables
 * travel inside the request as base64. Each handler checks the shape of its input, refuses with a
 * sentence for the user, and leaves the format itself to the imported readers and writers.
 */
import { isAbsolute } from 'node:path';
import { texts } from '../document/foreignRecords';
import { importNetworkFile } from '../files/importNetworkFile';
import { olderModel } from '../files/olderModel';
import { readParquet, type TextTable, writeParquet } from '../files/parquetTable';
import { Refusal } from '../work/refusal';

/** A network file of another tool as a model. */
export async function importFile({ path }: { path?: string }) {
  if (typeof path !== 'string' || !isAbsolute(path))
    throw new Refusal('The whole path of the file is needed.');
  return { results: await importNetworkFile(path) };
}

/** An older model file, its bytes in base64. */
export async function convertOlderModel({ file }: { file?: string }) {
  return { results: { model: await olderModel(bytesOf(file)) } };
}

type TableRequest =
  { op: 'read'; base64?: string } | ({ op: 'write'; textColumns?: string[] } & Partial<TextTable>);

/** A data table from and to Parquet. */
export async function dataTable(body: TableRequest) {
  if (body.op === 'read') return { table: await readParquet(bytesOf(body.base64)) };
  const { op, columns, rows, textColumns } = body;
  // The body comes from outside, so its declared type proves nothing at run time: an unknown `op`
  // or a missing list ends here, before `rows.map` could fail.
  if (op !== 'write' || !Array.isArray(columns) || !Array.isArray(rows)) {
    throw new Refusal('A table can be read from a file, or written with its columns and rows.');
  }
  const file = writeParquet({ columns: texts(columns), rows: rows.map(texts) }, texts(textColumns ?? []));
  return { base64: Buffer.from(file).toString('base64') };
}

/**
 * Node skips characters that are not base64 instead of throwing, so damaged text passes here and
 * shows up in the reader of the format.
 */
function bytesOf(base64: string | undefined): Uint8Array {
  if (typeof base64 !== 'string') throw new Refusal('The file did not come along.');
  return Buffer.from(base64, 'base64');
}
