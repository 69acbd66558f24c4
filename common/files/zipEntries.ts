import { decompressBytes, UNPACKED_LIMIT } from './decompress';

export interface ZipEntry {
  name: string;
  bytes: Uint8Array;
}

/** An entry as the central directory lists it. */
interface ZipRecord {
  name: string;
  method: number;
  compressedSize: number;
  localHeader: number;
}

const END_SIGNATURE = 0x06054b50;
const END_LENGTH = 22;
const RECORD_SIGNATURE = 0x02014b50;
const RECORD_LENGTH = 46;
const LOCAL_HEADER_LENGTH = 30;
const LONGEST_COMMENT = 65_535;
const STORED = 0;
const DEFLATED = 8;

/** Every file in a zip archive, unpacked, in the archive's order; folders are left out. */
export async function readZipEntries(archive: Uint8Array): Promise<ZipEntry[]> {
  const view = viewOf(archive);
  const end = endOfDirectory(view);
  if (end === undefined) throw damagedZip();
  const entries: ZipEntry[] = [];
  // Many entries may share the same packed data, so the limit is one for the whole archive.
  let room = UNPACKED_LIMIT;
  for (const record of directoryRecords(archive, view, end)) {
    if (record.name.endsWith('/')) continue;
    const bytes = await unpacked(archive, view, record, room);
    if (!bytes) throw new Error(`“${record.name}” in the zip uses a compression this app does not read.`);
    room -= bytes.length;
    entries.push({ name: record.name, bytes });
  }
  return entries;
}

/** One entry of a zip archive, unpacked; undefined when it is absent or compressed in a way not read here. */
export async function zipReadEntry(archive: Uint8Array, entryName: string): Promise<Uint8Array | undefined> {
  const view = viewOf(archive);
  const end = endOfDirectory(view);
  if (end === undefined) return undefined;
  for (const record of directoryRecords(archive, view, end)) {
    if (record.name === entryName) return unpacked(archive, view, record, UNPACKED_LIMIT);
  }
  return undefined;
}

function viewOf(bytes: Uint8Array) {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

function damagedZip() {
  return new Error('This is not a zip file (or it is damaged).');
}

/** The end record stands last, followed only by the archive's comment. */
function endOfDirectory(view: DataView): number | undefined {
  const last = view.byteLength - END_LENGTH;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (view.getUint32(at, true) === END_SIGNATURE) return at;
  }
  return undefined;
}

function* directoryRecords(archive: Uint8Array, view: DataView, end: number): Generator<ZipRecord> {
  const count = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  for (let i = 0; i < count; i++) {
    requireInside(view, at, 4);
    if (view.getUint32(at, true) !== RECORD_SIGNATURE) return;
    requireInside(view, at, RECORD_LENGTH);
    const nameLength = view.getUint16(at + 28, true);
    const extraLength = view.getUint16(at + 30, true);
    const commentLength = view.getUint16(at + 32, true);
    const nameStart = at + RECORD_LENGTH;
    requireInside(view, nameStart, nameLength);
    yield {
      name: new TextDecoder().decode(archive.subarray(nameStart, nameStart + nameLength)),
      method: view.getUint16(at + 10, true),
      compressedSize: view.getUint32(at + 20, true),
      localHeader: view.getUint32(at + 42, true),
    };
    at = nameStart + nameLength + extraLength + commentLength;
  }
}

/** An entry's data; its size comes from the directory, since the local header may leave it open. */
async function unpacked(
  archive: Uint8Array,
  view: DataView,
  { method, compressedSize, localHeader }: ZipRecord,
  room: number,
): Promise<Uint8Array | undefined> {
  if (method !== STORED && method !== DEFLATED) return undefined;
  requireInside(view, localHeader, LOCAL_HEADER_LENGTH);
  const nameLength = view.getUint16(localHeader + 26, true);
  const extraLength = view.getUint16(localHeader + 28, true);
  const start = localHeader + LOCAL_HEADER_LENGTH + nameLength + extraLength;
  requireInside(view, start, compressedSize);
  const data = archive.subarray(start, start + compressedSize);
  return method === STORED ? data : decompressBytes(data, 'deflate-raw', room);
}

function requireInside(view: DataView, start: number, length: number) {
  if (start + length > view.byteLength) throw damagedZip();
}
