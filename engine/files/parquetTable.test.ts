/*
 * Checks that a table whose pages are packed with Zstandard comes back from `readParquet` as
 * texts.
 */
import { parquetWriteBuffer } from 'hyparquet-writer';
import { expect, test } from 'vitest';
import { readParquet } from './parquetTable';

/** A frame of one block that holds the bytes as they are. */
function zstandard(bytes: Uint8Array): Uint8Array {
  const head = Buffer.from([0x28, 0xb5, 0x2f, 0xfd, 0xa0, 0, 0, 0, 0, 0, 0, 0]);
  head.writeUInt32LE(bytes.length, 5);
  // The block's header is its size shifted left by three, type 0 for raw bytes and the lowest bit
  // set for the last block: 16 bytes give 129.
  head.writeUIntLE(bytes.length * 8 + 1, 9, 3);
  return Buffer.concat([head, bytes]);
}

test('a file compressed with Zstandard is read on every runtime', async () => {
  const columnData = [{ name: 'load', data: [1.5, 2.25], type: 'DOUBLE' as const }];
  const file = parquetWriteBuffer({ columnData, codec: 'ZSTD', compressors: { ZSTD: zstandard } });
  expect(await readParquet(new Uint8Array(file))).toEqual({ columns: ['load'], rows: [['1.5'], ['2.25']] });
});
