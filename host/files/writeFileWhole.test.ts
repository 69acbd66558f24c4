/*
 * Runs `writeFileWhole` and `removeFile` on real files and checks what is left on disk: the
 * content, the permissions, and no stray temporary files. The tests share one temporary folder and
 * keep apart by using different names in it. The last one looks for `.tmp` files in the whole top
 * level, so a leftover of an earlier test would fail it too.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFile, writeFileWhole } from './writeFileWhole';

const folder = mkdtempSync(join(tmpdir(), 'whole-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// On Windows few users may make links.
test.skipIf(process.platform === 'win32')(
  'replaces the file behind a symbolic link, keeps its permissions and leaves nothing beside it',
  async () => {
    const real = join(folder, 'real');
    mkdirSync(real);
    writeFileSync(join(real, 'model.txt'), 'old');
    // The write bits for group and others are ones a usual process mask of 022 removes, so they
    // survive only if the mode is set again after opening.
    chmodSync(join(real, 'model.txt'), 0o662);
    const link = join(folder, 'link.txt');
    // The link is relative, so it has to be resolved from the link's own folder and not from the
    // working directory.
    symlinkSync('real/model.txt', link);

    await writeFileWhole(link, 'new');

    expect(readFileSync(join(real, 'model.txt'), 'utf8')).toBe('new');
    expect(statSync(join(real, 'model.txt')).mode & 0o777).toBe(0o662);
    expect(readFileSync(link, 'utf8')).toBe('new');
    expect(readdirSync(real)).toEqual(['model.txt']);
  },
);

test('of several writes at once the last one stands', async () => {
  const file = join(folder, 'many.txt');
  // The last text is the shortest, 2 × 2,900 = 5,800 characters against 20,000 for the first, so
  // overlapping writes would probably let a longer one finish after it.
  const texts = Array.from({ length: 20 }, (_, i) => String(i).repeat(20_000 - 900 * i));
  await Promise.all(texts.map((text) => writeFileWhole(file, text)));
  expect(readFileSync(file, 'utf8')).toBe(texts.at(-1));
});

test('a file that is removed while it is written stays away', async () => {
  const file = join(folder, 'gone.txt');
  // Both calls queue under the same path in the order they are made, so the removal runs after the
  // write.
  await Promise.all([writeFileWhole(file, 'text'), removeFile(file)]);
  expect(existsSync(file)).toBe(false);
});

test('what a crash during a write has left goes with the next one', async () => {
  const own = join(folder, 'crashes');
  mkdirSync(own);
  // Only the first may go: the second stays fresh, the third belongs to `b.txt`, and the last
  // lacks the two numbers of a temporary name.
  const left = ['a.txt.1-1.tmp', 'a.txt.22-3.tmp', 'b.txt.1-1.tmp', 'a.txt.old.tmp'];
  for (const name of left) writeFileSync(join(own, name), 'half');
  const longAgo = new Date(Date.now() - 3_600_000);
  // Another computer may just be writing the second one.
  for (const name of left.toSpliced(1, 1)) utimesSync(join(own, name), longAgo, longAgo);
  await writeFileWhole(join(own, 'a.txt'), 'text');
  expect(readdirSync(own).sort()).toEqual(['a.txt', ...left.slice(1)].sort());
});

test('a failed write is told and leaves no temporary file', async () => {
  // A folder in the file's place is written to directly and gives EISDIR; in a missing folder,
  // opening the temporary file already fails with ENOENT.
  mkdirSync(join(folder, 'taken', 'inside'), { recursive: true });
  await expect(writeFileWhole(join(folder, 'taken'), 'text')).rejects.toThrow('EISDIR');
  await expect(writeFileWhole(join(folder, 'missing', 'a.txt'), 'text')).rejects.toThrow('ENOENT');
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});
