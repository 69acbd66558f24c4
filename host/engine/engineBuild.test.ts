/*
 * Checks two decisions about engine builds: whether the app's own engine replaces a running one,
 * and which build name a jar carries. The first is a pure comparison, tried as a table with the
 * packaged and the development answer side by side. The second works on real files in one
 * temporary folder, with small archives put together by zipOf, because jarBuildOf remembers
 * results by path and modification time.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateRawSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { jarBuildOf, shouldReplace } from './engineBuild';

const folder = mkdtempSync(join(tmpdir(), 'build-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const STARTED = '2026-01-01T00:00:00Z';
/**
 * One millisecond on either side of the service's start, since shouldReplace asks for a strictly
 * later change.
 */
const before = Date.parse(STARTED) - 1;
const after = Date.parse(STARTED) + 1;

test.each([
  // own build, running engine, own file changed, packaged, development
  ['r2-14-g0a1b2c', '2.1.0 (r2-9-gffee00) ', before, true, true],
  ['r2-9-gffee00', '2.1.0 (r2-14-g0a1b2c)', before, false, true],
  ['r2-14-g0a1b2c-dirty', '2.1.0 (r2-14-g0a1b2c)', before, false, true],
  ['r2-14-g0a1b2c', '3.0.0 (r3-1-g123abc)', before, false, true],
  ['r2-14-g0a1b2c', '2.1.0 (r2-14-g0a1b2c)', after, false, true],
  ['r2-14-g0a1b2c', '2.1.0 (r2-14-g0a1b2c)', before, false, false],
  ['r2-14-g0a1b2c', '2.1.0', before, false, false],
  [null, '2.1.0 (r2-1-g0)', after, false, true],
])('own engine %s against %s', (build, engine, changed, packaged, development) => {
  const own = { file: 'core.jar', builtIn: false, command: 'java', build, changed };
  // Packaged apps compare only line and count: 14 commits against 9 in r2 replaces, 9 against 14
  // does not. In development any different numbered build replaces, and the file time decides the
  // rest.
  expect(shouldReplace({ engine, started: STARTED }, own, false)).toBe(packaged);
  expect(shouldReplace({ engine, started: STARTED }, own, true)).toBe(development);
});

test('the built-in engine gives way to no other but an older one of its own', () => {
  const own = { file: 'main.mjs', builtIn: true, command: 'node', build: 'b1-9-gabc', changed: after };
  // Development and a newer file would both speak for replacing, but a running engine without the
  // "built-in " prefix ends the question first.
  expect(shouldReplace({ engine: '2.1.0 (r2-1-g0)', started: STARTED }, own, true)).toBe(false);
  expect(shouldReplace({ engine: 'built-in 1.0.0 (b1-8-gabd)', started: STARTED }, own, false)).toBe(true);
});

test("a jar's build is read from its manifest, again once the jar has changed", async () => {
  const jar = join(folder, 'core.jar');
  const manifest = (build: string) => `Manifest-Version: 1.0\r\nImplementation-Version: ${build}\r\n`;
  writeFileSync(jar, zipOf({ 'a/B.class': 'x', 'META-INF/MANIFEST.MF': manifest('r2-1-gabc') }));
  expect(await jarBuildOf(jar)).toBe('r2-1-gabc');

  writeFileSync(
    jar,
    zipOf({ 'META-INF/MANIFEST.MF': manifest('r2-2-gabd') }, 'a comment behind the archive'),
  );
  // Both writes could otherwise carry the same time, and jarBuildOf would then answer from memory.
  // An older time serves as well, as it compares for equality.
  utimesSync(jar, 1, 1);
  expect(await jarBuildOf(jar)).toBe('r2-2-gabd');

  // At 57 bytes the text leaves offsets 35 down to 0 to be searched for an end record.
  writeFileSync(jar, 'no archive at all, but long enough to be searched for one');
  expect(await jarBuildOf(jar)).toBeNull();
  expect(await jarBuildOf(join(folder, 'missing.jar'))).toBeNull();
});

/** A ZIP archive with as much of each record as a reader looks at. */
function zipOf(files: Record<string, string>, comment = ''): Buffer {
  const bodies: Buffer[] = [];
  const directory: Buffer[] = [];
  let at = 0;
  for (const [name, text] of Object.entries(files)) {
    const data = deflateRawSync(text);
    const local = Buffer.alloc(30);
    // The reader skips 30 bytes plus this name to reach the data, so the other header fields may
    // stay 0.
    local.writeUInt16LE(name.length, 26);
    const entry = Buffer.alloc(46);
    entry.writeUInt16LE(8, 10);
    entry.writeUInt32LE(data.length, 20);
    entry.writeUInt16LE(name.length, 28);
    entry.writeUInt32LE(at, 42);
    bodies.push(local, Buffer.from(name), data);
    directory.push(entry, Buffer.from(name));
    // Counts characters as bytes, which holds only for ASCII names.
    at += local.length + name.length + data.length;
  }
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(Object.keys(files).length, 10);
  // After the loop this is the length of all bodies, hence where the directory begins.
  end.writeUInt32LE(at, 16);
  return Buffer.concat([...bodies, ...directory, end, Buffer.from(comment)]);
}
