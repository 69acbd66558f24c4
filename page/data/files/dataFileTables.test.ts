/*
 * Checks the way from file bytes to tables of text cells and back. Archives built in memory go
 * through readDataTables and readLinkedTable, which share their parsing but differ in what they
 * accept: the first wants rows and takes several tables, the second takes a lone header but one
 * table. The writing tests then encode tables, parse the text again and compare, and look at the
 * exported CSV and its file name.
 */
import { deflateRawSync, gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { DataFileInfo } from '../../../common/bridge/bridgeTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { readDataTables, readLinkedTable } from './readDataFiles';
import { csvFileName, encodeDataTable, readsBackAs, tableAsCsv } from './writeDataFiles';

/**
 * A reader that rejects: if one of these files were taken for Parquet, its test would fail with
 * this message.
 */
const noParquet = () => Promise.reject(new Error('no Parquet here'));
const read = (name: string, content: Uint8Array) => readDataTables(name, content, noParquet);

/** A zip archive as other programs write it. */
function zip(files: Record<string, string>) {
  const local: Buffer[] = [];
  const central: Buffer[] = [];
  let offset = 0;
  for (const [name, text] of Object.entries(files)) {
    const data = deflateRawSync(text);
    // The sizes here stay zero. The compressed size stands in the central record below, so a
    // reader has to take it from there.
    const head = Buffer.alloc(30);
    head.writeUInt32LE(0x04034b50);
    head.writeUInt16LE(8, 8);
    // Counts UTF-16 units, while Buffer.from writes UTF-8 bytes; the two agree for ASCII names,
    // which the archives here must therefore use.
    head.writeUInt16LE(name.length, 26);
    const record = Buffer.alloc(46);
    record.writeUInt32LE(0x02014b50);
    record.writeUInt16LE(8, 10);
    record.writeUInt32LE(data.length, 20);
    record.writeUInt16LE(name.length, 28);
    record.writeUInt32LE(offset, 42);
    central.push(record, Buffer.from(name));
    local.push(head, Buffer.from(name), data);
    // The next member's local header starts here, and its central record must point to it.
    offset += head.length + name.length + data.length;
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50);
  end.writeUInt16LE(Object.keys(files).length, 10);
  end.writeUInt32LE(offset, 16);
  return new Uint8Array(Buffer.concat([...local, ...central, end]));
}

test('an archive gives its tables in the order and with the names of its manifest, then the others', async () => {
  // “gone.csv” is listed but not in the archive, and is passed over. The member under __MACOSX
  // also ends in .csv, so its folder is what keeps it out.
  const manifest = JSON.stringify({ networks: [{ file: 'b.csv', name: 'Second' }, { file: 'gone.csv' }] });
  const archive = zip({
    'a.csv': 'x\n1',
    'b.csv': 'y\n2',
    '__MACOSX/._a.csv': '\0',
    'manifest.json': manifest,
  });
  expect(await read('all.zip', archive)).toEqual([
    { name: 'Second', columns: ['y'], rows: [['2']] },
    { name: 'a', columns: ['x'], rows: [['1']] },
  ]);
  // One unusable member fails the whole reading, although “a.csv” is good.
  await expect(read('all.zip', zip({ 'a.csv': 'x\n1', 'b.csv': 'only a header' }))).rejects.toThrow(
    '“b.csv” has no rows',
  );
  await expect(read('none.qups', zip({ 'notes.md': 'z' }))).rejects.toThrow('holds no data files');
});

test('a linked file may hold a header alone, but never several tables or a workbook', async () => {
  const linked = (name: string, bytes: Uint8Array) => {
    const base64 = Buffer.from(bytes).toString('base64');
    return readLinkedTable({ ok: true, path: `/${name}`, name, base64 } as DataFileInfo);
  };
  expect(await linked('a.csv.gz', gzipSync('\ufeffx,y\n'))).toEqual({ columns: ['x', 'y'], rows: [] });
  await expect(linked('a.csv.gz', gzipSync('\n'))).rejects.toThrow('The file holds no rows');
  const archive = zip({ 'a.csv': 'x\n1' });
  await expect(linked('a.zip', archive)).rejects.toThrow('one data set per file');
  // The same zip bytes under an unknown ending: the name decides, so neither reader opens them as
  // an archive.
  const refusal = '“book.xlsx” is not a data file this app reads: CSV';
  await expect(linked('book.xlsx', archive)).rejects.toThrow(refusal);
  await expect(read('book.xlsx', archive)).rejects.toThrow(refusal);
});

test('what a written file would lose is seen when it is read back', async () => {
  const keeps = async (columns: string[], rows: string[][], format: 'csv' | 'tsv' = 'csv') => {
    const table = { id: 't', name: 'T', columns, rows };
    const { text } = await encodeDataTable(table, format);
    return readsBackAs(table, parseDelimitedText(text!)!);
  };
  expect(await keeps(['a', 'b'], [['x, "y"', ''], ['2']])).toBe(true);
  expect(await keeps(['1990', '1991'], [['1', '2']])).toBe(false);
  expect(await keeps(['a'], [['x\ny']])).toBe(false);
  // The blank cell of a single column is written as an empty line, and the row is lost in reading.
  expect(await keeps(['a'], [['1'], [''], ['2']])).toBe(false);
  // One column puts no tab into the text, so nothing shows that the comma belongs to the cell.
  expect(await keeps(['a'], [['1,5']], 'tsv')).toBe(false);
});

test('the exported file quotes what would split a cell, and has a name that disks take', () => {
  expect(tableAsCsv({ columns: ['a', 'b'], rows: [['1,2', 'x\ry']] })).toBe('a,b\r\n"1,2","x\ry"\r\n');
  expect(['', 'Q1/Q2 results', '?:*'].map(csvFileName)).toEqual([
    'data set.csv',
    'Q1-Q2 results.csv',
    '-.csv',
  ]);
});
