/*
 * Runs the registered channel handlers without a real platform or engine. A fake platform collects
 * handlers by channel and records what is pushed, while a fake service records each request in
 * sent, so that a test plays the engine by answering, failing or reporting progress itself.
 * openPage stands for one load of a page and can end it. Sent requests and pushes are cleared
 * before each test, but the status board, the page counter and the temporary folder are shared by
 * them all.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { EngineBridgeResult } from '../../common/bridge/bridgeTypes';
import { SidecarError } from '../../common/protocol/errorCodes';
import type { EngineService } from '../engineSidecar';
import type { PageLoad } from '../platform/index';
import { registerEngineChannels } from './engineChannels';
import { createEngineStatus } from './engineStatus';
import type { EngineRun } from './engineTypes';

const folder = mkdtempSync(join(tmpdir(), 'channels-'));
// This variable goes before the shared folder in engineServiceHome. A value set on the machine
// would otherwise make the settings test write its start.json there.
vi.stubEnv('ZORVIK_SIDECAR_HOME', folder);
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

interface Sent {
  route: string;
  body: Record<string, unknown>;
  progress(value: unknown): void;
  answer(value: unknown): void;
  fail(error: Error): void;
}

let sent: Sent[];
let pushed: unknown[];
/**
 * Each restart test assigns its own; the service calls it through an arrow function, so a later
 * assignment still takes effect.
 */
let replace: () => Promise<void>;
const board = createEngineStatus(() => {});
const handlers = new Map<string, (payload: unknown, page: PageLoad) => unknown>();

/** An engine service that answers when the test says so; a cancelled request fails as the real one's does. */
const service = {
  request(route: string, body: Record<string, unknown>, progress: (value: unknown) => void) {
    let cancel = () => {};
    const promise = new Promise((answer, fail) => {
      // The promise runs this at once, so the entry in sent and the working cancel both exist
      // before request returns.
      sent.push({ route, body, progress, answer, fail });
      cancel = () => fail(new SidecarError('Request cancelled', -32800));
    });
    return { promise, cancel };
  },
  replace: () => replace(),
} as unknown as EngineService;

registerEngineChannels(
  {
    onRequest: (channel, handler) => void handlers.set(channel, handler as never),
    onMessage: (channel, handler) => void handlers.set(channel, handler as never),
    push: (channel, payload, page) => void pushed.push([channel, payload, page?.id]),
  },
  { userData: folder, shared: folder, appVersion: '1', log: () => {} } as unknown as EngineRun,
  { service, board },
);

beforeEach(() => {
  sent = [];
  pushed = [];
});

/**
 * Not reset between tests, so no two page loads share an id and their keys cannot meet.
 */
let pages = 0;
function openPage() {
  const gone = new AbortController();
  const page: PageLoad = { id: ++pages, gone: gone.signal };
  const ask = (channel: string, payload?: unknown) => handlers.get(channel)!(payload, page);
  const request = (id: number, route = 'calculate/stream', params = {}) =>
    ask('engine:request', { id, route, params }) as Promise<EngineBridgeResult>;
  return { page, ask, request, leave: () => gone.abort() };
}

const CANCELLED = { error: { code: -32800, message: 'Request cancelled', cancelled: true, missing: false } };

test('requests with the same id stay apart after a reload, whose old requests are cancelled', async () => {
  const before = openPage();
  const old = before.request(1);
  // The handler reaches service.request without awaiting anything, so the call is already
  // registered when the page goes and its signal can cancel it.
  before.leave();
  expect(await old).toEqual(CANCELLED);

  const after = openPage();
  const other = openPage();
  const [mine, theirs] = [after.request(1), other.request(1)];
  // Entry 0 is the cancelled request of the first load; 1 and 2 belong to the two open pages, both
  // with request id 1.
  sent[1].progress('half');
  expect(pushed).toEqual([['engine:progress', { id: 1, value: 'half' }, after.page.id]]);
  // Cancels only this page's request 1, as the key holds the page id too. The unknown id 99 after
  // it must pass without an error.
  other.ask('engine:cancel', 1);
  other.ask('engine:cancel', 99);
  sent[1].answer({ status: 'success' });
  expect(await mine).toEqual({ answer: { status: 'success' } });
  expect(await theirs).toEqual(CANCELLED);
});

test('failures are answers that say what kind they are', async () => {
  const { request } = openPage();
  const results = [request(1), request(2)];
  sent[0].fail(new SidecarError('Unknown', -32601));
  // A system error has a code as well, but a text one. Only a SidecarError's code is passed on, so
  // the page gets null here.
  sent[1].fail(Object.assign(new Error('connect ENOENT'), { code: 'ENOENT' }));
  expect(await Promise.all(results)).toEqual([
    { error: { code: -32601, message: 'Unknown', cancelled: false, missing: true } },
    { error: { code: null, message: 'connect ENOENT', cancelled: false, missing: false } },
  ]);
});

test("a file route's file reaches the page as bytes and is removed, but not one that the page named", async () => {
  const { request } = openPage();
  // Plays the engine's part for the newest request: writes the file that the request's body names
  // and reports its path. The request must have been sent before this runs, which holds because
  // arguments are evaluated first.
  const finish = async (result: Promise<EngineBridgeResult>, answer: object) => {
    const { body } = sent.at(-1)!;
    const out = String(body.out);
    writeFileSync(out, 'rows');
    sent.at(-1)!.answer({ path: out, ...answer });
    return { ...(await result), out };
  };
  const given = await finish(request(1, 'tools/particles/export'), { status: 'success' });
  expect(String(given.bytes)).toBe('rows');
  // The path matches here too, so it is the status alone that keeps the bytes back.
  const failed = await finish(request(2, 'tools/particles/export'), { status: 'failure' });
  expect(failed.bytes).toBeUndefined();
  // The handler answers without waiting for the removal, so the folders may still exist for a
  // moment. Looking at the folder shows that more than the file is gone.
  await vi.waitFor(() => expect([given, failed].some(({ out }) => existsSync(dirname(out)))).toBe(false));

  const own = join(folder, 'own.csv');
  const kept = await finish(request(3, 'tools/particles/export', { out: own }), { status: 'success' });
  // With out given by the page no temporary file is made, so there is nothing to read back or
  // remove.
  expect(kept.bytes).toBeUndefined();
  expect(readFileSync(own, 'utf8')).toBe('rows');
});

test('settings are stored as automatic unless they are whole numbers above 0', async () => {
  const { ask } = openPage();
  const stored = () => JSON.parse(readFileSync(join(folder, 'engine-config.json'), 'utf8'));
  expect(await ask('engine:setThreads', 4)).toBe(true);
  expect(await ask('engine:setMemory', 2)).toBe(true);
  expect(await ask('engine:setEngineArgs', ' --debug true ')).toBe(true);
  // Three separate patches end up in one file, which shows that storing one setting keeps the
  // others. The typed options lose their outer spaces.
  expect(stored()).toEqual({ threads: 4, memoryGiB: 2, engineArgs: '--debug true' });
  expect(await ask('engine:memoryInfo')).toMatchObject({ currentGiB: 2 });
  // A fraction, a negative number and a non-text value are accepted without an error and stored as
  // automatic.
  await ask('engine:setThreads', 3.5);
  await ask('engine:setMemory', -1);
  await ask('engine:setEngineArgs', 7);
  expect(stored()).toEqual({ threads: 0, memoryGiB: 0, engineArgs: '' });
});

test('a restart succeeds only when the service was replaced', async () => {
  const { ask } = openPage();
  replace = async () => board.setEngineStatus('ready');
  expect(await ask('engine:restart')).toEqual({ ok: true });
  // The status is still ready from the step before, which means the old service serves on: a
  // failed restart, answered at once.
  replace = async () => Promise.reject(new Error('It belongs to another app'));
  expect(await ask('engine:restart')).toEqual({ ok: false, status: 'ready' });
  // The replacement still rejects, but now the wait loop gives the answer: it sees down on its
  // first look and does not pause.
  board.setEngineStatus('down');
  expect(await ask('engine:restart')).toEqual({ ok: false, status: 'down' });
});
