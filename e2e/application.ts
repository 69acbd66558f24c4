import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll } from 'vitest';
import { clickInDialog, dialogTexts } from '../host/testing/clickInDialog';
import { dist } from '../scripts/build.mjs';

const START_MS = 30_000;
const PAGE_ADDRESS = /^http:\/\/127\.0\.0\.1:\d+\/$/;

/** The running modeller: its host, its window, which nobody sees, and the engine service that it found or started. */
export interface Application {
  page: Page;
  /** Dialogs of the host, which lie over the page and out of its reach. */
  dialogs: {
    click(text: string, clicks?: number): Promise<void>;
    /** Waits until a dialog shows the text; answers all texts of the dialogs then open. */
    texts(text: string): Promise<string[]>;
  };
  /** Holds everything that the application writes, the user's documents included. */
  folder: string;
  documents: string;
  /** What the host printed, line by line. */
  log: string[];
  /** Waits for a line of the log. */
  logged(pattern: RegExp): Promise<RegExpExecArray>;
  /** The host's exit code, once it has ended. */
  ended: Promise<number | null>;
  /** Closes the window as its own close button does: the page may object. */
  closeWindow(): Promise<void>;
  /** Ends host and window without asking the page. */
  close(): Promise<void>;
  /** Ends the host at once, as a crash does. */
  kill(): Promise<void>;
  /** Ends it when it still runs, and starts it on the same data. */
  startAgain(): Promise<Application>;
}

export interface ApplicationStart {
  /** The data of an application started before; a new folder when absent. */
  folder?: string;
  env?: Record<string, string>;
  /** Arguments of its command line. */
  args?: string[];
  /** A line for its standard input, which stays open. */
  input?: string;
}

const running = new Set<Application>();
const folders = new Set<string>();

/** Whatever a file's tests started ends with them, also when one failed. */
afterAll(async () => {
  await Promise.all([...running].map((application) => application.close()));
  await Promise.all([...folders].map(removeFolder));
});

async function removeFolder(folder: string) {
  await endEngineService(engineHome(folder));
  // A browser that is ending still writes for a moment.
  await until(`${folder} is removed`, () => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return false;
    }
  });
}

/** A folder that is removed after the file's last test, with the engine service that serves it. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'modeller-e2e-'));
  folders.add(folder);
  return folder;
}

/** Where the engine service leaves its address for the applications of this data folder. */
export const engineHome = (folder: string) => join(folder, '.zorvik', 'sidecar');

/** Starts the built application (`ZORVIK_BUILD`, else `dist`) as `npm start` does. */
export async function startApplication(start: ApplicationStart = {}): Promise<Application> {
  const folder = start.folder ?? temporaryFolder();
  const started = Date.now();
  const host = spawn(process.execPath, [join(dist, 'host', 'main.mjs'), ...(start.args ?? [])], {
    env: {
      ...process.env,
      ZORVIK_USER_DATA: folder,
      ZORVIK_HEADLESS: '1',
      ZORVIK_DEBUG_PORT: '1',
      ZORVIK_ENGINE_THREADS: '2',
      ...start.env,
    },
    stdio: ['pipe', 'pipe', 'pipe'],
  });
  if (start.input) host.stdin.write(`${start.input}\n`);
  const ended = once(host, 'exit').then(([code]) => code as number | null);
  const log = readLog(host);
  let browser: Browser | undefined;

  const end = async (signal: NodeJS.Signals) => {
    running.delete(application);
    host.kill(signal);
    await ended;
    // The browser ends by itself when its host has gone.
    while (browser?.isConnected()) await wait(20);
  };
  const application: Application = {
    page: undefined as unknown as Page,
    dialogs: {
      click: (text, clicks) => clickInDialog(application.page, text, clicks),
      texts: (text) => dialogTexts(application.page, text),
    },
    folder,
    documents: join(folder, 'Documents'),
    log,
    logged: (pattern) =>
      until(`the host's log shows ${pattern}`, () => {
        for (const line of log) if (pattern.test(line)) return pattern.exec(line);
      }),
    ended,
    closeWindow: () => application.page.close({ runBeforeUnload: true }),
    async close() {
      // An engine service that is just starting would outlive the folder.
      await Promise.race([ended, application.logged(/engine service (found|started|is unavailable)/)]);
      await end('SIGTERM');
    },
    kill: () => end('SIGKILL'),
    async startAgain() {
      await application.close();
      return startApplication({ ...start, folder });
    },
  };
  running.add(application);

  const port = await until('the window stands', () => {
    if (host.exitCode !== null) throw new Error(`The modeller ended at once:\n${log.join('\n')}`);
    return debuggingPort(folder, host.pid!, started);
  });
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const pages = () => browser!.contexts().flatMap((context) => context.pages());
  application.page = await until('the page is there', () =>
    pages().find((page) => PAGE_ADDRESS.test(page.url())),
  );
  // The host answers the question before leaving, and Playwright must not be faster.
  application.page.on('dialog', () => {});
  await application.page.waitForLoadState();
  return application;
}

/** Asks again and again until there is an answer. */
export async function until<Answer>(
  what: string,
  ask: () => Answer | undefined | null | false | Promise<Answer | undefined | null | false>,
  limit = START_MS,
): Promise<Answer> {
  for (const deadline = Date.now() + limit; Date.now() < deadline; await wait(20)) {
    const answer = await ask();
    if (answer) return answer;
  }
  throw new Error(`Waited ${limit / 1000} s in vain until ${what}.`);
}

/** Ends the engine service of a home folder, which would otherwise wait for further clients. */
async function endEngineService(home: string) {
  const service = engineProcess(home);
  if (!service) return;
  try {
    process.kill(service, 'SIGTERM');
    // On Windows it is ended at once, and its lock stays.
    await until('the engine service has ended', () => !isRunning(service));
  } catch {
    // It had ended before, and badly.
  }
}

export function isRunning(pid: number) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** The process id of the engine service that serves a home folder. */
export function engineProcess(home: string): number | undefined {
  try {
    return Number(readFileSync(join(home, 'sidecar.lock'), 'utf8')) || undefined;
  } catch {
    return undefined;
  }
}

/** Each copy of the application has a browser folder of its own. A port file from an earlier run does not count. */
function debuggingPort(folder: string, host: number, started: number): string | undefined {
  for (const name of readdirSync(folder).filter((each) => each.startsWith('window'))) {
    try {
      const portFile = join(folder, name, 'DevToolsActivePort');
      const owner = Number(readFileSync(join(folder, name, 'host.pid'), 'utf8'));
      if (owner !== host || statSync(portFile).mtimeMs < started) continue;
      const [port, path] = readFileSync(portFile, 'utf8').split('\n');
      if (path) return port;
    } catch {
      // Not written yet.
    }
  }
}

function readLog({ stdout, stderr }: ChildProcess): string[] {
  const log: string[] = [];
  for (const stream of [stdout!, stderr!]) createInterface(stream).on('line', (line) => log.push(line));
  return log;
}
