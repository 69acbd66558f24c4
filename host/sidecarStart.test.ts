/*
 * Checks how the settings for starting the engine are settled: what ends up in the shared start
 * file, which memory figure wins, and how free options split into tokens. Each test gets a fresh
 * temporary folder as both user data and shared folder, so the app's own settings and start.json
 * lie side by side.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, totalmem } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { defaultHeapGiB } from '../common/protocol/engineMemory';
import { changeEngineConfig, settingsHeapGiB, sidecarStart } from './engine/engineConfig';
import type { EngineRun } from './engine/engineTypes';
import { parseEngineOptions } from './sidecarStart';

let run: EngineRun;
let file: string;
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'start-'));
  run = { appVersion: '1.0.0', userData: folder, shared: folder, log: () => {} } as unknown as EngineRun;
  vi.stubEnv('ZORVIK_SIDECAR_HOME', folder);
  file = join(folder, 'start.json');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(run.userData, { recursive: true, force: true });
});

test('a changed setting replaces only its own value of what another program wrote', async () => {
  const theirs = { heapGb: '4', jvmOptions: ['-Xa'], threads: 12, engineOptions: [], priority: 'normal' };
  writeFileSync(file, JSON.stringify({ ...theirs, writtenBy: 'Other', written: '2020-01-01T00:00:00.000Z' }));
  // Both changes run at once on the same files, so neither may write back a state it read before
  // the other finished.
  await Promise.all([
    changeEngineConfig(run, { memoryGiB: 3 }, 'heapGb'),
    changeEngineConfig(run, { engineArgs: "--name 'a b'" }, 'engineOptions'),
  ]);
  const written = JSON.parse(readFileSync(file, 'utf8'));
  expect(written).toMatchObject({
    ...theirs,
    heapGb: 3,
    engineOptions: ['--name', 'a b'],
    writtenBy: 'Zorvik modeller 1.0.0',
  });
  expect(Date.parse(written.written)).toBeGreaterThan(Date.parse('2020-01-02'));
  expect(JSON.parse(readFileSync(join(run.userData, 'engine-config.json'), 'utf8'))).toEqual({
    memoryGiB: 3,
    engineArgs: "--name 'a b'",
  });
  expect(readdirSync(run.userData).sort()).toEqual(['engine-config.json', 'start.json']);
});

test.each([
  '{"heapGb": 0}',
  '{"heapGb": "much"}',
  '{"heapGb": 2, "jvmOptions": [1]}',
  '{"heapGb": 2, "threads": -1}',
  'null',
  '{',
])('an invalid start file is written anew: %s', async (text) => {
  // One bad field voids the whole file: with threads -1 even the valid heapGb 2 is dropped for the
  // automatic figure.
  writeFileSync(file, text);
  const start = await sidecarStart(run);
  expect(start).toMatchObject({
    heapGb: defaultHeapGiB(totalmem()),
    jvmOptions: [],
    threads: 0,
    priority: 'below-normal',
  });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(start);
});

test('the automatic memory leaves room for the app and the system', () => {
  // 15.8 GiB gives 7, as its half is rounded down; the smallest totals still give 1, since
  // readSidecarStart rejects less.
  const heaps = [0.5, 1, 4, 8, 15.8, 16, 24, 32, 64].map((total) => defaultHeapGiB(total * 2 ** 30));
  expect(heaps).toEqual([1, 1, 2, 4, 7, 8, 16, 24, 48]);
});

// The setting 3 wins over 6G, while 0 leaves the choice to the variable. A missing unit, gb or 0g
// falls through to the automatic figure, and 2.5 and -1 do not count as settings.
test.each([
  ['6g', 0, 6],
  ['6G', 3, 3],
  ['6', 0, defaultHeapGiB(totalmem())],
  ['6gb', 2.5, defaultHeapGiB(totalmem())],
  ['0g', -1, defaultHeapGiB(totalmem())],
])('memory from the environment %s and the setting %s', (variable, setting, heap) => {
  vi.stubEnv('ZORVIK_ENGINE_MEMORY', variable);
  expect(settingsHeapGiB(setting)).toBe(heap);
});

// Quotes may start inside a word and keep the other kind as text; an empty pair still makes a
// token, and an unclosed one runs to the end.
test.each([
  ['--debug true  --logLevel 10 ', ['--debug', 'true', '--logLevel', '10']],
  [`--a="x 'y' z"w ''`, [`--a=x 'y' zw`, '']],
  ["--open 'to the end", ['--open', 'to the end']],
  ['  ', []],
])('engine options %s', (text, tokens) => {
  expect(parseEngineOptions(text)).toEqual(tokens);
});
