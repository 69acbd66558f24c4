/*
 * Starts real processes through launchDetached and checks that the caller sees the same kind of
 * child whether it was started directly, through the launcher, or directly after the launcher
 * failed. The launcher is bundled from its source before the tests, because a separate Node
 * process has to run it as a plain file.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { rolldown } from 'rolldown';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchDetached } from './launch';

const folder = mkdtempSync(join(tmpdir(), 'launch-'));
const launcher = join(folder, 'launcher.mjs');
const broken = join(folder, 'broken.mjs');

beforeAll(async () => {
  const input = fileURLToPath(new URL('../engineLauncher.ts', import.meta.url));
  const bundle = await rolldown({ input, platform: 'node' });
  await bundle.write({ file: launcher, format: 'esm' });
  await bundle.close();
  // Ends before it sends a pid message, so launchThrough rejects and the direct start takes over.
  writeFileSync(broken, 'process.exit(3)');
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each([
  ['directly', null, []],
  ['through the launcher', launcher, []],
  [
    'directly when the launcher fails',
    broken,
    [
      '[engine] the engine launcher could not start the engine service (it stopped with exit code 3); starting it directly',
    ],
  ],
])('a process started %s tells its id, its output and its end', async (_how, through, lines) => {
  const log: string[] = [];
  const program = 'console.log(process.pid, process.env.WORD); console.error("größe"); process.exitCode = 7';
  const env = { ...process.env, WORD: 'here' };
  const child = await launchDetached(
    process.execPath,
    ['-e', program],
    env,
    (line) => log.push(line),
    through,
  );
  // Listened for before the output is awaited: an exit that came in the meantime would otherwise
  // be missed.
  const ended = once(child, 'exit');
  const [[output], [errors]] = await Promise.all([once(child.stdout!, 'data'), once(child.stderr!, 'data')]);
  expect(String(output)).toBe(`${child.pid} here\n`);
  expect(String(errors)).toBe('größe\n');
  expect((await ended)[0]).toBe(7);
  expect(log).toEqual(lines);
});

test('a program that cannot be run is told as an error of the child', async () => {
  const child = await launchDetached(join(folder, 'missing'), [], {}, () => {}, launcher);
  // The launcher relays only an error's message, so the ENOENT code shows that this error comes
  // from the direct start that follows its failure.
  const [error] = await once(child, 'error');
  expect(error.code).toBe('ENOENT');
});
