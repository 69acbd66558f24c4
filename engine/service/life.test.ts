/*
 * Starts real engine processes on a throwaway home folder and follows them from launch to exit:
 * one service per folder, stale files taken over, idle shutdown and the handover to a replacement.
 * Each test gets a new `home`, and whatever `start` launches is noted in `running`, so that
 * `afterEach` can stop it before the folder is removed. Tests that expect no lasting service use
 * `launchEngine` instead and look at the line that it reports.
 */
import { once } from 'node:events';
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { connectTo, launchEngine, startEngine, type TestEngine } from '../testing/bundledEngine';

/** Windows keeps the addresses of all programs in one place, out of reach for other users. */
const isPrivate = (folder: string) => process.platform === 'win32' || !(statSync(folder).mode & 0o077);

let home: string;
const running: TestEngine[] = [];
const start = async (options = {}) => {
  // The options come last, so a test can put a folder of its own in place of `home`.
  const engine = await startEngine({ home, ...options });
  running.push(engine);
  return engine;
};

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'engine-life-'));
});
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so no engine is carried into the next test.
  for (const engine of running.splice(0)) await engine.stop();
  rmSync(home, { recursive: true, force: true });
});

test('serves one home folder once, at an address that only the user can reach', async () => {
  const { pipe, process: child } = await start();
  const descriptor = JSON.parse(readFileSync(join(home, 'sidecar.json'), 'utf8'));
  expect(descriptor).toEqual({ pipe, started: expect.stringMatching(/^\d{4}-.*Z$/), pid: child.pid });
  // Systems limit the path of a Unix socket to little more than 100 bytes.
  expect(Buffer.byteLength(pipe)).toBeLessThan(100);
  expect(isPrivate(dirname(pipe))).toBe(true);

  const second = await launchEngine({ home });
  expect(second.line).toEqual({ _sidecar: 'running' });
  await once(second.process, 'exit');
  expect(second.process.exitCode).toBe(0);
});

test('a home folder with a long path still gets a short address', async () => {
  // The folder name alone has 120 characters, so an address inside this home could not pass the
  // check for 100 bytes.
  const engine = await start({ home: join(home, 'x'.repeat(120)) });
  expect(Buffer.byteLength(engine.pipe)).toBeLessThan(100);
  expect(isPrivate(dirname(engine.pipe))).toBe(true);
  await engine.stop();
  expect(existsSync(engine.pipe)).toBe(false);
});

test('takes over what a service that ended badly left behind', async () => {
  const first = await start();
  // SIGKILL cannot be caught, so the service has no chance to remove its lock.
  first.process.kill('SIGKILL');
  await once(first.process, 'exit');
  expect(readdirSync(home)).toContain('sidecar.lock');

  const second = await start();
  expect((await second.ask('version')).status).toBe('success');
  expect(existsSync(first.pipe)).toBe(false);
});

test('a lock from before the computer’s last start holds nobody up, even if its process id is in use again', async () => {
  const lock = join(home, 'sidecar.lock');
  // The test's own process id belongs to a living process, so only the lock's age can show that it
  // is stale. The next line dates it to one second after the start of 1970.
  writeFileSync(lock, String(process.pid));
  utimesSync(lock, 1, 1);
  const started = Date.now();
  await start();
  expect(Date.now() - started).toBeLessThan(9000);
});

test('says why it will not serve', async () => {
  writeFileSync(join(home, 'file'), '');
  const { line } = await launchEngine({ home: join(home, 'file') });
  expect(line).toEqual({ _sidecar: 'refused', reason: expect.stringContaining('could not start') });
});

test('ends some time after its last client has gone, and leaves nothing behind', async () => {
  const engine = await start({ env: { ENGINE_IDLE_MS: '150' } });
  const other = await engine.connect();
  engine.close();
  // More than twice the idle time of 150 ms: the service would be gone by now if the second client
  // did not count.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect((await other.ask('version')).status).toBe('success');

  other.close();
  await once(engine.process, 'exit');
  expect(engine.process.exitCode).toBe(0);
  expect(readdirSync(home).filter((name) => name.startsWith('sidecar'))).toEqual([]);
});

test('outlives the program that read its output', async () => {
  const engine = await start();
  engine.process.stdout!.destroy();
  engine.process.stderr!.destroy();
  // Each of these is logged.
  for (let i = 0; i < 3; i++) await expect(engine.ask('test/fault')).rejects.toThrow('x is undefined');
  expect((await engine.ask('version')).status).toBe('success');
});

test('hands over to a newer service: slots move, short requests end, long ones are to be asked again', async () => {
  const old = await start();
  const kept = { name: 'kept', value: '"secret"', expectedVersion: 0, persist: true };
  const passing = { name: 'passing', value: '"now"', expectedVersion: 0, persist: false };
  await old.call('shared.put', kept);
  await old.call('shared.put', passing);
  const short = old.ask('test/spin', { ms: 800 });
  const long = old.ask('test/spin', { ms: 60_000 });
  // The rejection comes before the test awaits `long`; without a handler it would count as
  // unhandled.
  long.catch(() => {});
  await new Promise((resolve) => setTimeout(resolve, 100));

  const newer = await start({ args: ['--replace'] });
  expect(old.notifications).toContainEqual({
    method: '$/engineReplaced',
    params: { engine: expect.stringMatching(/^built-in .*\(.+\)$/) },
  });
  await expect(old.ask('version')).rejects.toMatchObject({ code: -32030 });
  await expect(connectTo(old.pipe)).rejects.toMatchObject({ code: -32030 });
  expect(await short).toMatchObject({ results: 'spun' });
  await expect(long).rejects.toMatchObject({ code: -32030 });
  await old.closed;

  expect(await newer.call('shared.get', { name: 'kept' })).toEqual({ version: 1, value: '"secret"' });
  expect(await newer.call('shared.get', { name: 'passing' })).toEqual({ version: 1, value: '"now"' });
  // A process that has already exited sends no further `exit` event, so waiting for one would
  // hang.
  if (old.process.exitCode === null) await once(old.process, 'exit');
  expect(JSON.parse(readFileSync(join(home, 'sidecar.json'), 'utf8')).pid).toBe(newer.process.pid);
  expect((await launchEngine({ home })).line).toEqual({ _sidecar: 'running' });
});
