/*
 * Checks how the key survives a round trip through the shared file, and what happens when that
 * file is changed or damaged from outside. The tests write the file either through the module or
 * directly with a chosen modification time, because the module caches the key by that time.
 * Console errors are captured, both to count failed reads and to prove that they do not leak the
 * key.
 */
import { mkdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testUserFolder } from '../testing/testPlatform';
import { hasLlmKey, readLlmKey, writeLlmKey } from './assistantKey';

let folder: string;
const logged = vi.spyOn(console, 'error').mockImplementation(() => {});

beforeEach(() => {
  folder = testUserFolder();
});
// Clears the recorded calls but keeps the silent implementation, so counts start at zero in each
// test.
afterEach(() => logged.mockClear());

/** As another application of the maker writes it, some seconds from now. */
function writeShared(content: unknown, seconds: number) {
  const file = join(folder, '.zorvik', 'llm', 'openrouter.json');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  // An explicit time, since two quick writes could otherwise share a modification time and the
  // cached key would be returned.
  const time = Date.now() / 1000 + seconds;
  utimesSync(file, time, time);
}

test.skipIf(process.platform === 'win32')(
  'a saved key comes back, in the file that the other applications read and only the user can',
  async () => {
    await writeLlmKey('  sk-secret-1 \n');
    expect([await hasLlmKey(), await readLlmKey()]).toEqual([true, 'sk-secret-1']);
    const file = join(folder, '.zorvik', 'llm', 'openrouter.json');
    const stored = { version: 1, protection: 'file-permissions', key: 'sk-secret-1' };
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(stored);
    expect(statSync(file).mode & 0o777).toBe(0o600);

    writeShared({ ...stored, key: 'sk-theirs' }, 5);
    expect(await readLlmKey()).toBe('sk-theirs');
    // Blanks trim to an empty key, which removes the file instead of storing anything.
    await writeLlmKey(' ');
    expect([await hasLlmKey(), await readLlmKey()]).toEqual([false, '']);
  },
);

test('a key that cannot be read counts as none but as saved, and the log does not quote it', async () => {
  const unreadable = [
    '{"key": sk-secret',
    { version: 1, protection: 'file-permissions', key: 'sk-secret\nx' },
    { version: 1, protection: 'dpapi-user', key: 'c2stc2VjcmV0' },
  ];
  for (const [index, content] of unreadable.entries()) {
    writeShared(content, index);
    // Reading yields "" on failure, while the check for a key looks only at whether the file
    // exists.
    expect([await readLlmKey(), await hasLlmKey()]).toEqual(['', true]);
    expect(logged).toHaveBeenCalledTimes(index + 1);
  }
  // Joining turns the logged errors into text, so their messages are searched too.
  expect(logged.mock.calls.flat().join()).not.toContain('sk-secret');
  // The é lies outside the printable ASCII that a key may hold, so this is rejected before
  // anything is written.
  await expect(writeLlmKey('sk-sécret')).rejects.toThrow('Copy it again');
});
