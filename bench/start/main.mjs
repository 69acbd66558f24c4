// How soon the start screen shows: from starting the host to the window's first picture. Two builds are started in
// turns, so that the rest of the machine slows both alike.
//   node bench/start/main.mjs [starts] [folder of a build]...
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { build, dist } from '../../scripts/build.mjs';

const [starts = '5', ...given] = process.argv.slice(2);
/** The first starts of a build fill the browser's store of compiled scripts. */
const WARMING = 2;
/** The window is looked at only when it has long been drawn. */
const REST_MS = 4000;

if (!given.length) await build();
const builds = (given.length ? given : [dist]).map((folder) => ({ folder, times: [] }));
const data = mkdtempSync(join(tmpdir(), 'start-'));
for (let i = 0; i < Number(starts) + WARMING; i++)
  for (const { folder, times } of builds) {
    const time = await timeOfStart(folder);
    if (i >= WARMING) times.push(time);
  }
for (const { folder, times } of builds) {
  times.sort((a, b) => a - b);
  console.log(`${folder}: median ${times[times.length >> 1]}, quickest ${times[0]} ms`);
}
// The engine service ends by itself when nobody has used it for ten seconds.
await wait(12_000);
rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
process.exit(0);

async function timeOfStart(folder) {
  const portFile = join(data, 'window', 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const started = Date.now();
  const host = spawn(process.execPath, [join(folder, 'host', 'main.mjs')], {
    env: { ...process.env, ZORVIK_USER_DATA: data, ZORVIK_HEADLESS: '1', ZORVIK_DEBUG_PORT: '1' },
    stdio: 'ignore',
  });
  try {
    await wait(REST_MS);
    while (!existsSync(portFile)) await wait(100);
    const browser = await chromium.connectOverCDP(
      `http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`,
    );
    const [page] = browser.contexts().flatMap((context) => context.pages());
    await page.getByRole('button', { name: 'New model', exact: true }).waitFor();
    const drawn = await page.evaluate(
      () => performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0].startTime,
    );
    return Math.round(drawn - started);
  } finally {
    host.kill();
    await once(host, 'exit');
  }
}
