/*
 * Runs EngineService against real processes of the fake service and judges it by handshakes,
 * statuses and log lines. Each call of app() stands for a separate application, yet those of one
 * test share a temporary home. The sidecar.json there names the pipe of the running service, which
 * is how one app finds, or replaces, what another has started. The build name passed to app()
 * comes back in the handshake and so tells which process answered.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Connection } from './engine/connection';
import { runningBuild } from './engine/engineBuild';
import { type EngineLink, EngineService, type EngineServiceOptions } from './engineSidecar';

const SERVICE = fileURLToPath(new URL('./engine/fakeService.mjs', import.meta.url));

let home: string;
/**
 * Filled by the onConnected of each app and emptied after each test, so that no link is carried
 * over into the next one.
 */
const connections: Connection[] = [];
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'service-'));
});
afterEach(async () => {
  // The fake service ends itself once its last client has gone.
  for (const connection of connections.splice(0)) {
    connection.replacedBy = 'nothing';
    connection.close();
  }
  rmSync(home, { recursive: true, force: true });
});

/** One app's handle; `build` is the engine that it would start, with these options. */
function app(build: string, engineOptions: string[] = [], options: Partial<EngineServiceOptions> = {}) {
  const log: string[] = [];
  const statuses: string[] = [];
  const service = new EngineService({
    home,
    working: join(home, 'work'),
    // Marked as built-in, the script is run by Node itself: the command line becomes the heap
    // option, this file, then the service's options.
    program: async () => ({ file: SERVICE, builtIn: true, command: process.execPath, build, changed: 0 }),
    // The thread count reaches the service as ZORVIK_ENGINE_THREADS, which its version answer
    // returns as the string '3'.
    startValues: async () => ({
      heapGb: 1,
      jvmOptions: [],
      threads: 3,
      engineOptions: ['--build', build, ...engineOptions],
      priority: 'below-normal',
    }),
    development: false,
    clientVersion: '1.0.0',
    log: (line) => log.push(line),
    onStatus: (status, { message }) => statuses.push(message ? `${status}: ${message}` : status),
    onShared: () => {},
    onConnected: (connection) => connections.push(connection),
    onNotification: () => {},
    onClosed: () => {},
    times: { start: 5000, replace: 5000, retry: 20, look: 20 },
    ...options,
  });
  return { service, log, statuses };
}

const buildOf = ({ handshake }: EngineLink) => runningBuild(handshake.engine);

test('requests share one start; a second app finds the running service; a crash is followed by a new start', async () => {
  // Left behind by a service that ended badly.
  writeFileSync(join(home, 'sidecar.json'), JSON.stringify({ pipe: join(home, 'gone.sock') }));
  const one = app('b1-1-gaaa');
  // Both calls are made before there is a connection, so each needs a service; the single start
  // line in the log shows that they waited for the same one.
  const [version, echo] = await Promise.all([
    one.service.request('version').promise,
    one.service.request('echo', { text: 'größe' }).promise,
  ]);
  expect(version).toEqual({ coreBuild: 'b1-1-gaaa', threads: '3' });
  // The text has 5 characters but 7 bytes in UTF-8, so a frame measured in characters would be cut
  // short.
  expect(echo).toEqual({ text: 'größe' });
  expect(one.log.filter((line) => line.includes('starting the engine service'))).toHaveLength(1);
  expect(one.log).toContain(`[engine] working in ${join(home, 'work')}`);

  const two = app('b1-1-gaaa');
  // Equal process ids prove that the second app joined the first one's service.
  expect((await two.service.connect()).handshake.pid).toBe((await one.service.connect()).handshake.pid);
  expect(two.log.at(-1)).toContain('found running');

  // The service exits without answering, so the caller learns of it from the closed connection.
  await expect(one.service.request('die').promise).rejects.toThrow(
    'The engine service closed the connection',
  );
  expect(await one.service.request('echo', { again: 1 }).promise).toEqual({ again: 1 });
  await two.service.connect();
  expect(one.statuses).toEqual(['starting', 'ready', 'restarting', 'ready']);
});

// Windows has no sockets that are files.
test.skipIf(process.platform === 'win32')(
  'a service that still lets clients in while it ends is followed by a new one',
  async () => {
    const pipe = join(home, 'ending.sock');
    // Lets one client in, drops it before any handshake and then stops listening, so a connection
    // that opens is no proof of a service that serves.
    const ending = createServer((client) => {
      client.destroy();
      ending.close();
    });
    await new Promise<void>((resolve) => ending.listen(pipe, resolve));
    writeFileSync(join(home, 'sidecar.json'), JSON.stringify({ pipe }));
    const { service, statuses } = app('b1-1-gaaa');
    await service.connect();
    expect(statuses).toEqual(['starting', 'ready']);
  },
);

test('a call in flight goes on in the service that takes over; a cancelled one ends', async () => {
  const { service } = app('b1-1-gaaa');
  const progress: unknown[] = [];
  // Cancelled from the progress callback, which proves that the service already holds the call;
  // the error is then the service's own answer.
  const cancelled = service.request('long', {}, () => cancelled.cancel());
  await expect(cancelled.promise).rejects.toMatchObject({ code: -32800 });

  const unsent = service.request('long');
  unsent.cancel();
  // The fake service would say 'cancelled', so this wording shows that the call ended on the
  // client's side.
  await expect(unsent.promise).rejects.toMatchObject({ code: -32800, message: 'Request cancelled' });

  const newer = app('b1-2-gbbb');
  let started: () => void;
  const running = new Promise<void>((resolve) => {
    started = resolve;
  });
  const long = service.request('long', {}, (value) => {
    progress.push(value);
    started();
  });
  // The old service must hold the call before the newer app connects, or there would be nothing in
  // flight to carry over.
  await running;
  expect(buildOf(await newer.service.connect())).toBe('b1-2-gbbb');
  expect(await long.promise).toBe('b1-2-gbbb');
  // The old service reports progress and leaves the call open. Its successor, started with
  // --replace, receives the call again, reports its own build and answers at once, hence one value
  // from each.
  expect(progress).toEqual(['b1-1-gaaa', 'b1-2-gbbb']);
  expect(newer.log.join('\n')).toMatch(/the running engine \(b1-1-gaaa, started .+\) is not this app's/);
});

test('an engine that cannot take over leaves the running one in use', async () => {
  await app('b1-1-gaaa').service.connect();
  // With --start the new process prints this line and ends without sending handOver, so the old
  // service is never asked to leave.
  const newer = app('b1-2-gbbb', ['--start', '{"_sidecar":"refused","reason":"No room"}']);
  expect(buildOf(await newer.service.connect())).toBe('b1-1-gaaa');
  expect(newer.log.join('\n')).toContain(
    'could not take over (No room); staying on the running engine service',
  );
  expect(newer.statuses).toEqual(['starting', 'ready']);
});

test('a service too old for this app is replaced; the same answer of its replacement is final', async () => {
  // Each process counts its refusals for itself, so the replacement, started with the same
  // options, refuses as well.
  const refusing = app('b1-1-gaaa', ['--refuse', '2']);
  // The first handshake comes from its own starter, which replaces it by one that refuses too.
  await expect(refusing.service.connect()).rejects.toThrow('Too old.');
  expect(refusing.statuses).toEqual(['starting', 'down: Too old.']);
  // Exactly one replacement: a second one would mean that two apps could go on replacing services
  // without end.
  expect(
    refusing.log.filter((line) => line.includes("Starting this modeller's engine in its place")),
  ).toHaveLength(1);
});

// The reason is the one in the start line where there is one, else the last line printed. The
// single space of the third case is a blank line, which is not kept, so the exit code has to serve
// as the reason.
test.each([
  ['a refusal', ['--start', '{"_sidecar":"refused","reason":"No room"}'], 'No room'],
  ['an error before the start line', ['--fail', 'out of luck'], 'out of luck'],
  ['an end without a word', ['--start', ' '], 'The engine service exited (code 0) before it served'],
  [
    'another start that never serves',
    ['--start', '{"_sidecar":"running"}'],
    'The engine service another app started did not come up',
  ],
])('%s is told as the reason', async (_what, options, message) => {
  // These times replace the whole default object. The start limit is short because the last case
  // waits for a descriptor that nobody writes.
  const { service, statuses } = app('b1-1-gaaa', options, { times: { start: 1200, look: 20 } });
  await expect(service.connect()).rejects.toThrow(message);
  expect(statuses).toEqual(['starting', `down: ${message}`]);
});

test('without an engine or its runtime the start fails with a sentence', async () => {
  // Not being built-in is what makes the message name Java; the command points to a file that does
  // not exist.
  const program = { file: SERVICE, builtIn: false, command: join(home, 'java'), build: null, changed: null };
  const { service } = app('b1-1-gaaa', [], { program: async () => program });
  await expect(service.connect()).rejects.toThrow(/^Java could not be launched: .*ENOENT/);
  // The descriptor is written only by a service that listens, so its absence shows that none came
  // up.
  expect(() => readFileSync(join(home, 'sidecar.json'))).toThrow();
});
