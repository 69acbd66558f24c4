/*
 * Writes a text through `secureStore`, reads it back and then damages the file. The stubbed user
 * folder must be set before the first key is made, which keeps the test out of the user's key
 * ring.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { secureStore } from './secureStore';

const folder = mkdtempSync(join(tmpdir(), 'secure-'));
beforeAll(() => void vi.stubEnv('ZORVIK_USER_DATA', folder));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

test('a kept text is encrypted, comes back, and a changed file gives none', async () => {
  const file = join(folder, 'secure-store.dat');
  const store = secureStore(file);
  expect(await store.read()).toBeNull();
  await store.write('refresh-token é');

  const bytes = readFileSync(file);
  expect(bytes.includes('refresh-token')).toBe(false);
  expect(await store.read()).toBe('refresh-token é');
  if (process.platform !== 'win32') {
    // The mask covers group and others: 0o600 gives 0, while 0o640 would give 0o040.
    expect(statSync(join(folder, 'secure-store.key')).mode & 0o077).toBe(0);
  }

  // One flipped bit in the encrypted text is enough for the authentication tag to fail.
  bytes[bytes.length - 1]! ^= 1;
  writeFileSync(file, bytes);
  expect(await store.read()).toBeNull();
});
