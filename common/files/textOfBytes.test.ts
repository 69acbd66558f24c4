/*
 * Decodes the same two letters from four encodings, then checks bytes whose signs depend on the
 * table for Windows-1252.
 */
import { expect, test } from 'vitest';
import { textOfBytes } from './textOfBytes';

test.each([
  ['UTF-8', [0xef, 0xbb, 0xbf, 0x47, 0xc3, 0xb6]],
  ['UTF-16', [0xff, 0xfe, 0x47, 0, 0xf6, 0]],
  ['UTF-16, the other way round', [0xfe, 0xff, 0, 0x47, 0, 0xf6]],
  ['Windows-1252', [0x47, 0xf6]],
])('reads %s', (_, bytes) => {
  // A byte order mark left in the text would fail here.
  expect(textOfBytes(new Uint8Array(bytes))).toBe('Gö');
});

test('reads the signs that only Windows-1252 has', () => {
  expect(textOfBytes(new Uint8Array([0xfc, 0x31, 0x80, 0x96, 0x9f]))).toBe('ü1€–Ÿ');
});
