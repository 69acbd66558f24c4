import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { appPaths } from './appPaths';
import { type BrowserPipe, browserPipe } from './browserPipe';
import { findBrowser } from './findBrowser';
import type { WindowOptions } from './index';

interface BrowserProcess {
  pipe: BrowserPipe;
  /** Settles when the process has ended. */
  ended: Promise<void>;
}

/** The browser is there, but no window could be opened with it. */
export class WindowFailure extends Error {}

/** A browser that just closed may still hold its folder, and then hands a new start over to itself. */
const HANDOVER_TRIES = 20;
const HANDOVER_WAIT = 250;
/** A browser that ends by itself after this time was closed by its user. */
const HANDOVER_TIME = 5000;
/** A company's policy can forbid that the browser is driven; its window then stands, but it never answers. */
const ANSWER_TIME = 20_000;
const FORBIDDEN = /remote debugging is disallowed/i;
const LAST_WORDS = 600;
const OWNER_WRITE_TIME = 1000;

const ARGUMENTS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--disable-pinch',
  // Chrome and Edge would start themselves again on Windows, and the new process would have no pipe.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  '--disable-features=msForceBrowserSignIn',
];

/** A hidden page goes on calculating and laying out. */
const AWAKE_ARGUMENTS = [
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
];

/**
 * Starts the browser with one empty application window. It ends when this process does, since its pipe closes.
 * Each copy of the application that runs has a browser folder of its own.
 */
export async function startBrowser(address: string, options: WindowOptions): Promise<BrowserProcess> {
  const program = findBrowser();
  const folder = takeBrowserFolder();
  const commandArguments = [
    ...windowArguments(address, folder, options),
    '--remote-debugging-pipe',
    ...(options.hidden ? AWAKE_ARGUMENTS : []),
    ...(options.devtools ? ['--auto-open-devtools-for-tabs'] : []),
    ...(process.env.ZORVIK_HEADLESS === '1' ? ['--headless=new'] : []),
    ...(process.env.ZORVIK_DEBUG_PORT === '1' ? ['--remote-debugging-port=0'] : []),
  ];

  for (let tries = 1; ; tries++) {
    // A group of its own: Ctrl+C in the terminal is for the host.
    const child = spawn(program, commandArguments, {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
    });
    const started = Date.now();
    const lastWords = collectLastWords(child);
    const ended = new Promise<void>((settle) => {
      child.on('error', () => settle());
      child.on('exit', () => settle());
    });
    const pipe = browserPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    let silent = false;
    const giveUp = () => {
      silent = true;
      endBrowser(child);
    };
    const limit = setTimeout(giveUp, ANSWER_TIME);
    child.stderr?.on('data', (text) => FORBIDDEN.test(text) && giveUp());
    process.on('exit', giveUp);
    try {
      await pipe.send('Browser.getVersion');
      ended.then(() => rmSync(ownerFile(folder), { force: true }));
      return { pipe, ended };
    } catch {
      await ended;
      const handedOver = !silent && child.exitCode === 0 && Date.now() - started < HANDOVER_TIME;
      if (!handedOver || tries === HANDOVER_TRIES) {
        rmSync(ownerFile(folder), { force: true });
        throw new WindowFailure(
          silent
            ? `${program} does not let itself be driven.`
            : `${program} ended before its window stood. ${lastWords()}`.trim(),
        );
      }
      await wait(HANDOVER_WAIT);
    } finally {
      clearTimeout(limit);
      process.off('exit', giveUp);
    }
  }
}

/**
 * Opens an application window that this process does not drive, for a page that manages without.
 * The answer settles when the window has been closed; it is undefined when no window came.
 */
export async function startPlainBrowser(address: string, options: WindowOptions) {
  const folder = takeBrowserFolder();
  const child = spawn(findBrowser(), windowArguments(address, folder, options), {
    stdio: 'ignore',
    detached: process.platform !== 'win32',
  });
  const ended = new Promise<void>((settle) => {
    child.on('error', () => settle());
    child.on('exit', () => settle());
  });
  ended.then(() => rmSync(ownerFile(folder), { force: true }));
  const stands = await Promise.race([ended.then(() => false), wait(HANDOVER_TIME, true)]);
  process.on('exit', () => endBrowser(child));
  return stands ? { ended } : undefined;
}

function windowArguments(address: string, folder: string, { width = 1440, height = 900 }: WindowOptions) {
  return [
    `--app=${address}`,
    `--user-data-dir=${folder}`,
    `--window-size=${width},${height}`,
    ...ARGUMENTS,
    // The browser's own protection does not work for the system's administrator.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

/** With all its processes, also when the program is a script that started the browser. */
function endBrowser(child: ChildProcess) {
  try {
    if (process.platform === 'win32') child.kill();
    else process.kill(-child.pid!, 'SIGTERM');
  } catch {
    // It has just ended.
  }
}

const ownerFile = (folder: string) => join(folder, 'host.pid');

/** The first folder that no running copy of the application uses. */
function takeBrowserFolder(): string {
  for (let count = 1; ; count++) {
    const folder = join(appPaths().localData, count === 1 ? 'window' : `window-${count}`);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = ownerFile(folder);
    if (ownerLives(file)) continue;
    removeDeadOwner(file);
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      return folder;
    } catch (error) {
      // Another copy took it at the same moment. A full disk would refuse every further folder too.
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      rmSync(file, { force: true });
      throw Object.assign(error as Error, { path: folder });
    }
  }
}

/** Of several copies that start at once one alone can move the old file away. */
function removeDeadOwner(file: string) {
  const old = `${file}.${process.pid}`;
  try {
    renameSync(file, old);
  } catch {
    return;
  }
  // It was the new file of a copy that was faster.
  if (ownerLives(old)) renameSync(old, file);
  else rmSync(old, { force: true });
}

function ownerLives(file: string) {
  try {
    const text = readFileSync(file, 'utf8');
    // Just made: its owner is about to write into it.
    if (!text) return Date.now() - statSync(file).mtimeMs < OWNER_WRITE_TIME;
    const owner = Number(text);
    if (!owner || owner === process.pid) return false;
    process.kill(owner, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

function collectLastWords({ stderr }: ChildProcess) {
  let text = '';
  stderr?.setEncoding('utf8').on('data', (part: string) => {
    text = (text + part).slice(-LAST_WORDS);
  });
  return () => text.trim().split('\n').at(-1) ?? '';
}
