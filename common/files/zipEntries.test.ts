/*
 * Builds small zip archives in memory and reads them back, whole and by entry name, then damages
 * single fields to see that both readers refuse them. `zipOf` writes the archives byte by byte, so
 * a test can choose the compression method and the comment length and knows where each field lies.
 * The last test puts the unpacking limit to the proof on gzip data.
 */
import { deflateRawSync, gzipSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { gunzipBytes } from './decompress';
import { readZipEntries, zipReadEntry } from './zipEntries';

const files: ZipFile[] = [
  { name: 'data/', text: '', method: 0 },
  { name: 'data/ä.csv', text: 'a,b\n1,2\n', method: 8 },
  { name: 'manifest.json', text: '{"networks":[]}', method: 0 },
];
const DAMAGED = 'This is not a zip file (or it is damaged).';

describe('a zip archive', () => {
  test('gives its files, stored or deflated, also behind the longest comment', async () => {
    // The longest comment puts the end record as far from the end as the backward search goes.
    const archive = zipOf(files, 65_535);
    const entries = await readZipEntries(archive);
    expect(entries.map(({ name, bytes }) => [name, textOf(bytes)])).toEqual([
      ['data/ä.csv', 'a,b\n1,2\n'],
      ['manifest.json', '{"networks":[]}'],
    ]);
    expect(textOf((await zipReadEntry(archive, 'manifest.json'))!)).toBe('{"networks":[]}');
    expect(await zipReadEntry(archive, 'other.json')).toBeUndefined();
  });

  test('with another compression is refused by name', async () => {
    const archive = zipOf([{ name: 'a.csv', text: 'a', method: 12 }]);
    await expect(readZipEntries(archive)).rejects.toThrow('“a.csv” in the zip uses a compression');
    expect(await zipReadEntry(archive, 'a.csv')).toBeUndefined();
  });

  test('is damaged when an offset or a size points outside it', async () => {
    const whole = zipOf([{ name: 'a.csv', text: 'a', method: 0 }]);
    // Without a comment the end record is the last 22 bytes.
    const end = whole.length - 22;
    const directory = new DataView(whole.buffer).getUint32(end + 16, true);
    // In turn: where the directory starts, the packed size of the entry, and where its local
    // header starts.
    for (const field of [end + 16, directory + 20, directory + 42]) {
      // Each round damages a fresh copy, so that only one field is wrong at a time.
      const archive = whole.slice();
      new DataView(archive.buffer).setUint32(field, 0x7fffffff, true);
      await expect(readZipEntries(archive)).rejects.toThrow(DAMAGED);
      await expect(zipReadEntry(archive, 'a.csv')).rejects.toThrow(DAMAGED);
    }
    await expect(readZipEntries(new Uint8Array(5))).rejects.toThrow(DAMAGED);
  });
});

test('unpacking stops at its limit and names damaged data', async () => {
  // Zeros pack to a few thousand bytes, so the first 1000 are a stream cut off in the middle.
  const packed = gzipSync(Buffer.alloc(3_000_000));
  expect(await gunzipBytes(packed, 3_000_000)).toHaveLength(3_000_000);
  await expect(gunzipBytes(packed, 2_999_999)).rejects.toThrow('The file is too large when unpacked.');
  await expect(gunzipBytes(packed.subarray(0, 1000))).rejects.toThrow('The file is damaged');
});

interface ZipFile {
  name: string;
  text: string;
  method: number;
}

/**
 * Fills in only the fields that the reader looks at. The extra fields are 3 bytes long in the
 * local header and 2 in the directory, so a reader that took the length from the wrong one would
 * start the data a byte off.
 */
function zipOf(entries: ZipFile[], commentLength = 0): Uint8Array {
  const parts: Buffer[] = [];
  const records: Buffer[] = [];
  let offset = 0;
  for (const { name, text, method } of entries) {
    const nameBytes = Buffer.from(name);
    const data = method === 8 ? deflateRawSync(text) : Buffer.from(text);
    const header = Buffer.alloc(30);
    header.writeUInt16LE(nameBytes.length, 26);
    header.writeUInt16LE(3, 28);
    const record = Buffer.alloc(46);
    record.writeUInt32LE(0x02014b50, 0);
    record.writeUInt16LE(method, 10);
    record.writeUInt32LE(data.length, 20);
    record.writeUInt16LE(nameBytes.length, 28);
    record.writeUInt16LE(2, 30);
    record.writeUInt32LE(offset, 42);
    records.push(record, nameBytes, Buffer.alloc(2));
    const local = Buffer.concat([header, nameBytes, Buffer.alloc(3), data]);
    parts.push(local);
    offset += local.length;
  }
  const end = Buffer.alloc(22 + commentLength);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(offset, 16);
  end.writeUInt16LE(commentLength, 20);
  // The copy has a buffer of its own that starts at 0, so offsets in the archive hold for
  // `archive.buffer` too.
  return new Uint8Array(Buffer.concat([...parts, ...records, end]));
}

function textOf(bytes: Uint8Array) {
  return new TextDecoder().decode(bytes);
}
