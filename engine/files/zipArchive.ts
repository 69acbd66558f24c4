import { crc32, deflateRawSync } from 'node:zlib';
import type { ZipEntry } from '../../common/files/zipEntries';

const LOCAL_SIGNATURE = 0x04034b50;
const RECORD_SIGNATURE = 0x02014b50;
const END_SIGNATURE = 0x06054b50;
const VERSION = 20;
const UTF8_NAMES = 0x0800;
const STORED = 0;
const DEFLATED = 8;
/** 1 January 1980: the same content gives the same archive. */
const FIRST_DAY = 0x21;
const LARGEST = 0xffffffff;

/** A zip archive of these files. Packed ones, such as Parquet, are stored as they are. */
export function writeZip(entries: readonly ZipEntry[]): Uint8Array {
  const parts: Uint8Array[] = [];
  const records: Uint8Array[] = [];
  let at = 0;
  for (const { name, bytes } of entries) {
    const packed = name.endsWith('.parquet') ? bytes : deflateRawSync(bytes);
    const method = packed === bytes ? STORED : DEFLATED;
    const nameBytes = new TextEncoder().encode(name);
    // What the header before a file and its record in the directory have in common.
    const common = fields(
      [2, VERSION],
      [2, UTF8_NAMES],
      [2, method],
      [2, 0],
      [2, FIRST_DAY],
      [4, crc32(bytes)],
    );
    const sizes = fields([4, packed.length], [4, bytes.length], [2, nameBytes.length], [2, 0]);
    parts.push(fields([4, LOCAL_SIGNATURE]), common, sizes, nameBytes, packed);
    records.push(
      fields([4, RECORD_SIGNATURE], [2, VERSION]),
      common,
      sizes,
      fields([2, 0], [2, 0], [2, 0], [4, 0], [4, at]),
      nameBytes,
    );
    at += 30 + nameBytes.length + packed.length;
    if (at > LARGEST)
      throw new Error('The archive would be larger than 4 GB. Ask for fewer networks or rows.');
  }
  const size = records.reduce((sum, { length }) => sum + length, 0);
  const count = entries.length;
  const end = fields([4, END_SIGNATURE], [2, 0], [2, 0], [2, count], [2, count], [4, size], [4, at], [2, 0]);
  return Buffer.concat([...parts, ...records, end]);
}

/** Numbers of two or four bytes, the lowest first. */
function fields(...numbers: [bytes: 2 | 4, value: number][]): Uint8Array {
  const out = Buffer.alloc(numbers.reduce((sum, [bytes]) => sum + bytes, 0));
  let at = 0;
  for (const [bytes, value] of numbers) at = out.writeUIntLE(value, at, bytes);
  return out;
}
