/*
 * Tries the choice of engine and Java runtime on a made-up installation in a temporary folder. The
 * helpers write empty jars and shell scripts that pose as runtimes, so no real engine or Java is
 * needed. Each test gets a fresh folder and log from beforeEach, then adds pieces step by step and
 * asks findEngine again, so the order of steps within a test matters.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findEngine } from './engineProgram';
import type { EngineRun } from './engineTypes';

let run: EngineRun;
let log: string[];

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'program-'));
  log = [];
  run = {
    appVersion: '1.0.0',
    packaged: true,
    userData: join(folder, 'data'),
    shared: join(folder, 'shared'),
    resources: join(folder, 'resources'),
    repository: join(folder, 'modeller'),
    builtInEngine: join(folder, 'resources', 'engine', 'main.mjs'),
    launcher: null,
    log: (line) => log.push(line),
  };
  // Only these two need making by hand; write creates the parent folders of the files it is given.
  for (const path of [run.userData, run.repository]) mkdirSync(path);
  write(run.builtInEngine);
  write(join(run.resources, 'engine', 'build.json'), '{"build":"b1-2-gabc"}');
  // No runtime of this machine may take part.
  vi.stubEnv('PATH', '/usr/bin/none');
  vi.stubEnv('JAVA_HOME', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  // The parent of userData is the temporary folder itself, so this removes the whole installation.
  rmSync(dirname(run.userData), { recursive: true, force: true });
});

function write(path: string, text = '') {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  return path;
}

/** A runtime that tells its version, as real ones do, on the error output. */
function java(path: string, version: string) {
  // Needs a Unix shell, which is why the test that uses it is skipped on Windows.
  write(path, `#!/bin/sh\necho 'openjdk version "${version}" 2024-01-01' >&2\n`);
  chmodSync(path, 0o755);
  return path;
}

function installCore(folder = join(run.resources, 'engine')) {
  mkdirSync(join(folder, 'lib'), { recursive: true });
  // A decoy: by name it sorts before the real jar, since "-" comes before ".", yet the test
  // expects the other one.
  write(join(folder, 'com.quellary.core-2.1-sources.jar'));
  return write(join(folder, 'com.quellary.core-2.1.jar'));
}

test.skipIf(process.platform === 'win32')(
  'the installed engine is taken with the newest runtime that can run it, else the built-in one',
  async () => {
    const builtIn = { file: run.builtInEngine, builtIn: true, command: process.execPath, build: 'b1-2-gabc' };
    expect(await findEngine(run)).toMatchObject(builtIn);

    const jar = installCore();
    // Keeps the expected complaint out of the test output and records it for the check below.
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
    // Version 1.8.0_382 is the old way of writing Java 8, as the message below expects.
    const old = java(join(run.shared, 'tools', 'jdk', '8', 'bin', 'java'), '1.8.0_382');
    expect(await findEngine(run)).toMatchObject(builtIn);
    expect(errors.mock.calls[0][0]).toBe(`[engine] no Java 21+ runtime found. Too old: ${old} (Java 8)`);

    java(join(run.shared, 'tools', 'jre', '21.0.9', 'bin', 'java'), '21.0.9');
    // Compared as text, 21.0.9 would come after 21.0.10, so this pair shows that the parts are
    // compared as numbers.
    const newest = java(join(run.shared, 'tools', 'jre', '21.0.10', 'bin', 'java'), '21.0.10');
    expect(await findEngine(run)).toMatchObject({ file: jar, builtIn: false, command: newest });

    // Remembered: a better candidate is not even run, until the remembered one changes.
    const shipped = java(join(run.resources, 'jre', 'bin', 'java'), '25');
    expect((await findEngine(run)).command).toBe(newest);
    // The remembered runtime now reports Java 17, below the required 21, so the choice is made
    // anew and falls on the shipped 25.
    java(newest, '17.0.1-replaced');
    expect((await findEngine(run)).command).toBe(shipped);
  },
);

test('a development run looks where the branch says, and tells why there is no engine', async () => {
  // The built-in bundle is missing here, so it cannot step in and hide the errors.
  run = { ...run, packaged: false, builtInEngine: join(run.resources, 'none.mjs') };
  const core = join(run.shared, 'tools', 'core');
  await expect(findEngine(run)).rejects.toThrow(`No engine is installed in ${core}.`);
  // The file names the version folder to use; its line break must not end up in the path.
  write(join(core, 'current'), '2.1\n');
  await expect(findEngine(run)).rejects.toThrow(`${join(core, '2.1')} is incomplete`);
  installCore(join(core, '2.1'));
  await expect(findEngine(run)).rejects.toThrow('No Java 21 or newer runtime was found');

  // Goes before the complete engine installed under tools, so the error names this folder instead.
  vi.stubEnv('ZORVIK_ENGINE_HOME', '/nowhere');
  await expect(findEngine(run)).rejects.toThrow('No core jar with lib/ beside it in /nowhere');
  expect(log[0]).toBe(
    '[engine] development engine source: tools, from engine-source.json for no branch (default)',
  );
});
