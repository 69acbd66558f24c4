/*
 * Calls the file routes' handlers directly, with no engine started, and checks what they answer
 * and what they refuse. File contents go in and out as base64 text, so small helpers encode the
 * bytes and unwrap the table. Refusals are matched by a fragment of their sentence, which ties
 * these tests to the wording that users see.
 */
import { gzipSync } from 'node:zlib';
import { parquetWriteBuffer } from 'hyparquet-writer';
import { expect, test } from 'vitest';
import { convertOlderModel, dataTable, importFile } from './files';

const base64 = (bytes: string | ArrayBuffer | Uint8Array) =>
  Buffer.from(bytes as Uint8Array).toString('base64');
/**
 * The answer is a table for a read and base64 for a write, so the `in` check narrows the type
 * before the table is taken.
 */
const reading = async (bytes: ArrayBuffer | string) => {
  const answer = await dataTable({ op: 'read', base64: base64(bytes) });
  return 'table' in answer ? answer.table : undefined;
};

test('a table reads back from Parquet as it was written', async () => {
  const columns = ['number', 'code', 'long', 'text', 'version', 'empty'];
  // Each column holds a text that a careless conversion to numbers would change: 007 would lose
  // its zeros, 1.10 its last digit, and 12345678901234567890 lies beyond the 2^53 up to which a
  // double holds every whole number.
  const rows = [
    ['1', '007', '12345678901234567890', 'a, "b"\n', '1.10', ''],
    ['-2.5e-7', '12', '1', 'ä', '2', ''],
    ['', '', '2', '', '', ''],
  ];
  const written = await dataTable({ op: 'write', columns, rows, textColumns: ['version'] });
  const read = await dataTable({ op: 'read', base64: 'base64' in written ? written.base64 : '' });
  expect(read).toEqual({ table: { columns, rows } });
  expect(await dataTable({ op: 'write', columns: ['a'], rows: [] })).toHaveProperty('base64');
});

test('values of other writers come as short texts', async () => {
  const day = new Date('2024-02-29T00:00:00Z');
  // As a double, the single-precision 0.1 is 0.10000000149011612, yet the text must be 0.1. 2^60
  // must keep all its digits, where a JavaScript number would print 1152921504606847000. Null and
  // NaN both come back as empty cells.
  const file = parquetWriteBuffer({
    columnData: [
      { name: 'single', type: 'FLOAT', data: [0.1, null, Number.NaN] },
      { name: 'whole', type: 'INT64', data: [1n, 2n ** 60n, null] },
      { name: 'time', type: 'TIMESTAMP', data: [day, null, day] },
      { name: 'truth', type: 'BOOLEAN', data: [true, false, null] },
    ],
    codec: 'GZIP',
    compressors: { GZIP: (bytes) => gzipSync(bytes) },
  });
  expect(await reading(file)).toEqual({
    columns: ['single', 'whole', 'time', 'truth'],
    rows: [
      ['0.1', '1', '2024-02-29T00:00:00.000Z', 'true'],
      ['', '1152921504606846976', '', 'false'],
      ['', '', '2024-02-29T00:00:00.000Z', ''],
    ],
  });
  await expect(reading('a,b\n1,2')).rejects.toThrow('This Parquet file cannot be read: ');
  // A Parquet file ends with its footer, so losing the last 20 bytes leaves data that no reader
  // can locate.
  await expect(reading(file.slice(0, -20))).rejects.toThrow('This Parquet file cannot be read: ');
});

test('an older model file opens when it holds the model as text', async () => {
  const model = { networks: [{ id: 'n', name: 'N', nodes: [], links: [] }] };
  const text = JSON.stringify({ model });
  for (const file of [text, gzipSync(text)]) {
    expect(await convertOlderModel({ file: base64(file) })).toEqual({ results: { model } });
  }
  await expect(convertOlderModel({ file: base64('\u0000\u0001binary') })).rejects.toThrow(
    'older binary format',
  );
});

test('only a whole path of an ordinary file is opened', async () => {
  await expect(importFile({ path: 'model.net' })).rejects.toThrow('whole path');
  // The root folder is absolute and exists, so it passes the first two checks and reaches the
  // third.
  await expect(importFile({ path: '/no/such/model.net' })).rejects.toThrow('no longer there');
  await expect(importFile({ path: '/' })).rejects.toThrow('not a file');
});
