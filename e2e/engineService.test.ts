/*
 * Runs the application against real engine processes: one engine is killed, one is shared by two
 * applications, one is replaced in the middle of a calculation, and one serves alone from a
 * terminal. Requests go through `ask`, which runs inside the page, so an answer shows that page,
 * bridge and engine are connected. Which process serves is read from the engine's home folder, and
 * comparing process ids tells a kept engine from a new one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { EngineStatus } from '../common/bridge/bridgeTypes';
import { connectTo, launchEngine } from '../engine/testing/bundledEngine';
import { root } from '../scripts/build.mjs';
import {
  type Application,
  engineHome,
  engineProcess,
  startApplication,
  temporaryFolder,
  until,
} from './application';
import { engineIsReady } from './workbenchPage';

/** Asks the engine through the page's bridge. */
const ask = ({ page }: Application, route: string, params = {}) =>
  page.evaluate(([to, body]) => window.desktop!.engine.request(to, body).promise, [route, params] as const);

const answered = { answer: expect.objectContaining({ status: 'success' }) };

test('an engine that is killed comes back, and the page follows', async () => {
  const application = await startApplication();
  await engineIsReady(application);
  // The array lives in the page and the handle points to it, so later reads see what was pushed
  // since. It must listen before the kill, or 'restarting' could be missed.
  const seen = await application.page.evaluateHandle(() => {
    const statuses: EngineStatus[] = [];
    window.desktop!.onEngineStatus((status) => statuses.push(status));
    return statuses;
  });
  const killed = engineProcess(engineHome(application.folder))!;
  process.kill(killed, 'SIGKILL');

  // The whole list is compared, so a repeated or additional status fails too.
  await expect.poll(() => seen.jsonValue(), { timeout: 20_000 }).toEqual(['restarting', 'ready']);
  await engineIsReady(application);
  expect(await ask(application, 'version')).toEqual(answered);
  expect(engineProcess(engineHome(application.folder))).not.toBe(killed);
});

test('a second modeller uses the engine of the first, and keeps it when the first ends', async () => {
  const first = await startApplication();
  // The id is captured as text; it is compared as text with the second log and turned into a
  // number for `engineProcess`.
  const [, pid] = await first.logged(/engine service started: .* pid (\d+)/);
  const second = await startApplication({ folder: first.folder });
  expect((await second.logged(/engine service found running: .* pid (\d+)/))[1]).toBe(pid);
  await first.kill();
  expect(await ask(second, 'version')).toEqual(answered);
  expect(engineProcess(engineHome(first.folder))).toBe(Number(pid));
});

test('a calculation goes on while a newer engine takes over', async () => {
  const folder = temporaryFolder();
  const home = engineHome(folder);
  // Engines with a route that lasts as long as it is told to.
  await launchEngine({ home });
  const application = await startApplication({ folder });
  await application.logged(/engine service found running/);

  // Neither request is awaited here: both have to be under way when the newer engine arrives.
  const short = ask(application, 'test/spin', { ms: 1000 });
  // Longer than the old engine stays: the new one has to be asked again.
  const long = ask(application, 'test/spin', { ms: 3000 });
  // Gives both requests time to reach the old engine before it is replaced.
  await new Promise((resolve) => setTimeout(resolve, 200));
  const newer = await launchEngine({ home, args: ['--replace'] });
  expect(newer.line._sidecar).toBe('ready');

  expect(await Promise.all([short, long])).toEqual([answered, answered]);
  expect(engineProcess(home)).toBe(newer.process.pid);
});

// A program cannot press Ctrl+C for another on Windows.
test.skipIf(process.platform === 'win32')(
  '`npm run engine` serves alone in the foreground until Ctrl+C',
  async () => {
    const folder = temporaryFolder();
    const home = engineHome(folder);
    const working = join(folder, 'work');
    const npm = spawn('npm', ['run', 'engine', '--', '--home', home, '--directoryWorking', working], {
      cwd: root,
      // As a terminal does, so that one signal reaches all.
      detached: true,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // Listening starts before anything can end the process; an exit that came before the listener
    // would leave the wait below hanging.
    const ended = once(npm, 'exit');
    try {
      // Output arrives in pieces that may split the line, so the pattern is tried on all the text
      // so far.
      let output = '';
      npm.stdout.on('data', (text) => (output += text));
      const [, pipe] = await until('the engine serves', () =>
        /"_sidecar":"ready","pipe":"(.+)"/.exec(output),
      );
      const client = await connectTo(pipe);
      expect(await client.ask('version')).toMatchObject({ status: 'success' });
      expect(existsSync(working)).toBe(true);
      client.close();
    } finally {
      // A negative id signals the whole process group, which `detached` made npm the leader of.
      // The engine below npm gets the signal as well.
      process.kill(-npm.pid!, 'SIGINT');
      await ended;
    }
    await expect.poll(() => readdirSync(home).filter((name) => name.startsWith('sidecar'))).toEqual([]);
  },
);
