import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { rolldown } from 'rolldown';
import { SidecarError } from '../../common/protocol/errorCodes';
import { frameMessage, MessageReader } from '../../common/protocol/framing';
import { watPlugin } from '../../scripts/watPlugin.mjs';

const ROOT = fileURLToPath(new URL('../../', import.meta.url));
const CACHE = join(ROOT, 'node_modules/.cache');
const DAY_MS = 24 * 3600_000;

// biome-ignore lint/suspicious/noExplicitAny: tests read whatever member they expect
type Answer = any;

/** A client of the engine, as small as tests need it. */
export interface TestClient {
  /** `onProgress` gets the values of the request's progress. The promise carries the request's id. */
  call<T = Answer>(method: string, params?: object, onProgress?: (value: Answer) => void): Call<T>;
  /** A route of the engine: `ask('tools/npt', {…})`. */
  ask<T = Answer>(route: string, body?: object, onProgress?: (value: Answer) => void): Call<T>;
  cancel(id: number): void;
  /** What came from the service unasked, the newest last. */
  notifications: { method: string; params: Answer }[];
  /** Every reply as it came, also to what `write` sent. */
  replies: object[];
  /** Writes bytes as they are. */
  write(bytes: string | Buffer): void;
  close(): void;
  closed: Promise<void>;
}
export type Call<T> = Promise<T> & { id: number };

/** An engine process on a home folder of its own, and a client that has shaken hands. */
export interface TestEngine extends TestClient {
  home: string;
  pipe: string;
  process: ChildProcess;
  /** Every line that it printed. */
  output: string[];
  connect(): Promise<TestClient>;
  stop(): Promise<void>;
}

interface EngineStart {
  home?: string;
  args?: string[];
  env?: Record<string, string>;
}

/** Starts the engine with the routes of `testRoutes.ts` beside its own. `stop` it when the tests are done. */
export async function startEngine(start: EngineStart = {}): Promise<TestEngine> {
  const home = start.home ?? mkdtempSync(join(tmpdir(), 'engine-home-'));
  const { process: child, line, output } = await launchEngine({ ...start, home });
  if (line._sidecar !== 'ready') throw new Error(`The engine did not start: ${JSON.stringify(line)}`);
  const pipe = line.pipe as string;
  const client = await connectTo(pipe);
  return {
    ...client,
    home,
    pipe,
    process: child,
    output,
    connect: () => connectTo(pipe),
    async stop() {
      client.close();
      child.kill();
      if (child.exitCode === null && child.signalCode === null)
        await new Promise((done) => child.once('exit', done));
      if (!start.home) rmSync(home, { recursive: true, force: true });
    },
  };
}

/** Starts the process and waits for its start line alone. */
export async function launchEngine({ home = '', args = [], env = {} }: EngineStart) {
  const folder = await bundleEngine();
  const child = spawn(process.execPath, [join(folder, 'main.mjs'), '--home', home, ...args], {
    env: { ...process.env, ZORVIK_ENGINE_THREADS: '2', ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const output: string[] = [];
  child.stderr.on('data', (chunk) => output.push(String(chunk)));
  const line = await new Promise<{ _sidecar: string; pipe?: string; reason?: string }>((resolve, reject) => {
    createInterface(child.stdout).on('line', (text) => {
      output.push(text);
      if (text.startsWith('{"_sidecar":')) resolve(JSON.parse(text));
    });
    child.on('exit', (code) => reject(new Error(`The engine ended (${code}): ${output.join('\n')}`)));
  });
  return { process: child, line, output };
}

export async function connectTo(pipe: string, { shakeHands = true } = {}): Promise<TestClient> {
  const socket = connect(pipe);
  const pending = new Map<
    number,
    { resolve(value: Answer): void; reject(error: Error): void; onProgress?: (value: Answer) => void }
  >();
  const notifications: TestClient['notifications'] = [];
  const replies: object[] = [];
  let lastId = 0;
  const reader = new MessageReader({
    onMessage(message) {
      const { id, method, params, result, error } = message as Answer;
      if (method === '$/progress') return pending.get(params.token)?.onProgress?.(params.value);
      if (method) return void notifications.push({ method, params });
      replies.push(message as object);
      if (error) pending.get(id)?.reject(new SidecarError(error.message, error.code, error.data));
      else pending.get(id)?.resolve(result);
      pending.delete(id);
    },
    onUnreadable: (reason) => socket.destroy(new Error(reason)),
    onOversize: () => socket.destroy(),
    onBadHeader: () => socket.destroy(),
  });
  socket.on('data', (chunk) => reader.push(chunk));
  socket.on('error', () => {});
  const closed = new Promise<void>((resolve) => {
    socket.on('close', () => {
      for (const { reject } of pending.values())
        reject(new SidecarError('The engine service closed the connection'));
      resolve();
    });
  });
  const call: TestClient['call'] = (method, params = {}, onProgress) => {
    const id = ++lastId;
    const answer = new Promise((resolve, reject) => pending.set(id, { resolve, reject, onProgress }));
    socket.write(frameMessage({ jsonrpc: '2.0', id, method, params }));
    return Object.assign(answer, { id }) as Call<Answer>;
  };
  if (shakeHands) await call('handshake', { protocol: '0.27', client: { name: 'Test', version: '1' } });
  return {
    call,
    ask: (route, body, onProgress) => call(`public/v1/${route}`, body, onProgress),
    cancel: (id) =>
      void socket.write(frameMessage({ jsonrpc: '2.0', method: '$/cancelRequest', params: { id } })),
    notifications,
    replies,
    write: (bytes) => void socket.write(bytes),
    close: () => void socket.end(),
    closed,
  };
}

let bundle: Promise<string> | undefined;

/** Bundles the engine unless this state of its sources was bundled before, by this or another test process. */
function bundleEngine(): Promise<string> {
  return (bundle ??= makeBundle());
}

async function makeBundle(): Promise<string> {
  const folder = join(CACHE, `engine-${stateOf(['engine', 'common', 'scripts/watPlugin.mjs'])}`);
  if (existsSync(folder)) return folder;
  const made = `${folder}-${process.pid}`;
  const build = await rolldown({
    input: { main: join(ROOT, 'engine/testing/main.ts'), worker: join(ROOT, 'engine/testing/worker.ts') },
    platform: 'node',
    plugins: [watPlugin()],
  });
  await build.write({ dir: made, entryFileNames: '[name].mjs', chunkFileNames: '[name]-[hash].mjs' });
  await build.close();
  try {
    renameSync(made, folder);
  } catch {
    // Another test process was faster with the same sources.
    rmSync(made, { recursive: true, force: true });
  }
  removeOldBundles();
  return folder;
}

/** Changes with every change of the source files. */
function stateOf(places: string[]): string {
  let newest = 0;
  let files = 0;
  const visit = (path: string) => {
    const { mtimeMs } = statSync(path);
    newest = Math.max(newest, mtimeMs);
    files += 1;
  };
  for (const place of places.map((place) => join(ROOT, place))) {
    visit(place);
    if (!statSync(place).isDirectory()) continue;
    for (const entry of readdirSync(place, { recursive: true }) as string[]) {
      if (!/\.test\.tsx?$/.test(entry)) visit(join(place, entry));
    }
  }
  return `${Math.round(newest)}-${files}`;
}

function removeOldBundles(): void {
  mkdirSync(CACHE, { recursive: true });
  for (const name of readdirSync(CACHE).filter((name) => name.startsWith('engine-'))) {
    // Another test may take one away just now.
    const { mtimeMs = 0 } = statSync(join(CACHE, name), { throwIfNoEntry: false }) ?? {};
    if (Date.now() - mtimeMs < DAY_MS) continue;
    rmSync(join(CACHE, name), { recursive: true, force: true });
  }
}
