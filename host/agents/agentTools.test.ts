/*
 * Checks how the host lets AI apps use the page's tools, with the test playing the page, the
 * window and the AI app. In most tests a call goes into a real engine service, comes to the host
 * as a notification, reaches the page as an "agent:call" event and returns through "agent:reply".
 * The engine is shared by all tests, so the consent that one test writes is still there in the
 * next; folders are new for each test and connections are closed after it. Where only timing or
 * the protocol version matters, a fake connection takes the engine's place.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AgentCall, AppToolDefinition } from '../../common/bridge/agentTypes';
import { startEngine, type TestEngine } from '../../engine/testing/bundledEngine';
import { Connection } from '../engine/connection';
import type { EngineHandshake } from '../engineSidecar';
import type { PageLoad, Platform, PlatformWindow } from '../platform/index';
import { testUserFolder } from '../testing/testPlatform';
import { createAgentTools } from './agentTools';
import { createAgentConsent } from './consentList';

const TOOLS: AppToolDefinition[] = ['read', 'edit'].map((name) => ({
  name,
  description: `Can ${name}.`,
  inputSchema: { type: 'object' },
  kind: 'app',
}));
/**
 * Sent with each call and also written into the consent list, so both sides carry the same name
 * and path.
 */
const CALLER = { name: 'Writer', path: '/apps/writer' };

let engine: TestEngine;
let folder: string;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());
beforeEach(() => {
  folder = testUserFolder();
});
const ends: (() => void)[] = [];
afterEach(() => {
  // Emptying the list while reading it keeps a connection from being closed again after the next
  // test.
  for (const end of ends.splice(0)) end();
});

/** A host with one window, whose page is played by the test. */
function startHost({ agentMode = false } = {}) {
  const requests = new Map<string, (payload: unknown, page: PageLoad) => unknown>();
  // Empty until attach registers the window's handlers; a test calls them to play what happens to
  // the window.
  const told: { focus(focused: boolean): void; stopped(): void; closed(): void } = {} as never;
  const events: { channel: string; payload: AgentCall }[] = [];
  const log: string[] = [];
  const window = {
    focused: true,
    flash: vi.fn(),
    show: async () => {},
    onFocus: (handler: typeof told.focus) => void (told.focus = handler),
    onStopped: (handler: typeof told.stopped) => void (told.stopped = handler),
    onClosed: (handler: typeof told.closed) => void (told.closed = handler),
  };
  const platform = {
    window: window as unknown as PlatformWindow,
    onRequest: (channel: string, handler: () => unknown) => void requests.set(channel, handler),
    push: (channel: string, payload: AgentCall) => void events.push({ channel, payload }),
    quit: vi.fn(),
    end: vi.fn(),
  };
  const consent = createAgentConsent((method, params) => engine.call(method, params));
  const agents = createAgentTools({
    platform: platform as unknown as Platform,
    log: (line) => log.push(line),
    agentMode,
    // Any path with "library" in it counts as lying in the model library, so a test's other paths
    // must not contain the word.
    refusedPath: async (path) => path.includes('library'),
    refusal: consent.refusal,
    owner: { id: 'modeller', name: 'Modeller', version: '1', launch: { command: 'node', args: ['--mcp'] } },
  });
  agents.attach(platform.window);
  // One controller stands for one load of the page. A request carries the signal of the load that
  // made it, so reloading ends the old load and later requests belong to the new one.
  let gone = new AbortController();
  return {
    ...agents.tools,
    consentChanged: agents.consentChanged,
    platform,
    window,
    told,
    events,
    log,
    invoke: (channel: string, payload?: unknown) =>
      requests.get(channel)!(payload, { id: 1, gone: gone.signal }) as Promise<never>,
    reload() {
      gone.abort();
      gone = new AbortController();
    },
    async connect() {
      const connection = await Connection.open(engine.pipe);
      ends.push(() => connection.close());
      // Set before the handshake, so that no notification of the engine is missed.
      connection.onNotification = (method, params) => agents.tools.notified(connection, method, params);
      const hello = { protocol: '0.27', client: { name: 'Host', version: '1' } };
      agents.tools.connected(connection, (await connection.request('handshake', hello)) as EngineHandshake);
      // The value does not matter. What the host sends on connecting is not awaited, and this
      // round trip on the same connection gives the engine time to take it in.
      await connection.request('shared.get', { name: 'x' });
    },
    /** The call that the page got last. */
    async called(tool: string) {
      // Looks at the last call only, so a second call of the same tool in a row could be mistaken
      // for the first. The tests therefore alternate between "read" and "edit" or look at the
      // events themselves.
      const last = () => events.findLast(({ channel }) => channel === 'agent:call')?.payload;
      await expect.poll(() => last()?.tool).toBe(tool);
      return last()!;
    },
  };
}

const allow = async (allowed: boolean) => {
  // The engine outlives each test, so the version has to be read first: a put that expects another
  // one is not stored.
  const { version } = await engine.call('shared.get', { name: 'zorvik.agents' });
  const value = JSON.stringify({ agents: [{ ...CALLER, allowed }] });
  await engine.call('shared.put', {
    name: 'zorvik.agents',
    value,
    expectedVersion: version,
    persist: false,
  });
};
const call = (tool: string, onProgress?: (value: unknown) => void) =>
  engine.call('app.call', { tool, arguments: { a: 1 }, caller: CALLER }, onProgress);
/**
 * Names no caller and needs no consent: the first test gets its answer before anything is allowed.
 */
const windows = async () => JSON.parse((await engine.call('app.call', { tool: 'list_windows' })).text);

test('a call of an allowed app reaches the page, and its progress and answer come back', async () => {
  const host = startHost();
  await host.connect();
  expect(await host.invoke('agent:offer', { tools: TOOLS, instructions: 'Ask first.' })).toEqual({
    offered: 2,
    hidden: false,
  });
  // Only real paths may come through: the empty string and the number are expected to be dropped.
  await host.invoke('agent:state', { openFiles: ['/a/dam.cmpx', '', 5], title: 'Dam' });
  await expect
    .poll(windows)
    .toMatchObject([{ title: 'Dam', openFiles: ['/a/dam.cmpx'], focused: true, hidden: false }]);

  await allow(true);
  const progress: unknown[] = [];
  // Without the focus, a question to the user has to make the window flash.
  host.window.focused = false;
  const answer = call('read', (value) => progress.push(value));
  const { id, ...got } = await host.called('read');
  expect(got).toEqual({ tool: 'read', arguments: { a: 1 }, caller: CALLER });
  // The asking flag is meant for the host alone; the AI app gets just the message, as the progress
  // list below shows.
  await host.invoke('agent:reply', { id, progress: { message: 'Waiting', asking: true } });
  expect(host.window.flash).toHaveBeenCalledOnce();
  await host.invoke('agent:reply', { id, result: { text: 'done', figures: { mean: 2 } } });
  expect(await answer).toEqual({ text: 'done', files: [], figures: { mean: 2 } });
  expect(progress).toEqual([{ message: 'Waiting' }]);

  const failed = call('edit');
  await host.invoke('agent:reply', { id: (await host.called('edit')).id, error: 'There is no node “A”.' });
  // Anchored at both ends, because the page's words must arrive with nothing put before or after
  // them.
  await expect(failed).rejects.toThrow(/^There is no node “A”\.$/);

  const manifest = JSON.parse(await readFile(join(folder, '.zorvik/mcp/manifests/modeller.json'), 'utf8'));
  expect(manifest).toMatchObject({ format: 1, instructions: 'Ask first.', tools: TOOLS });
});

test('the page never sees a call of an app that the user has not allowed, or has just refused', async () => {
  const host = startHost();
  await host.connect();
  await host.invoke('agent:offer', { tools: TOOLS });
  // One call succeeds first, so the refusals below must come from the changed consent and not from
  // a host that never worked.
  await allow(true);
  const first = call('read');
  await host.invoke('agent:reply', { id: (await host.called('read')).id, result: { text: 'ok' } });
  await first;

  // Also what it has under way ends, such as a question to the user.
  const open = call('edit');
  const { id } = await host.called('edit');
  await allow(false);
  // The list is changed before the host is told, so that a fresh look at it finds the refusal.
  host.consentChanged();
  await expect(open).rejects.toThrow('Allow Writer');
  expect(host.events.at(-1)).toEqual({ channel: 'agent:cancel', payload: { id } });

  // Emptied in place, since the fake platform keeps pushing into this same array.
  host.events.length = 0;
  await expect(call('read')).rejects.toThrow('Allow Writer');
  await expect(engine.call('app.call', { tool: 'read' })).rejects.toThrow('that it can name');
  expect(host.events).toEqual([]);
});

test('a call ends when the app cancels it, and when the page or the window goes away', async () => {
  const host = startHost();
  await host.connect();
  await host.invoke('agent:offer', { tools: TOOLS });
  await allow(true);

  const cancelled = call('read');
  const { id } = await host.called('read');
  engine.cancel(cancelled.id);
  await expect(cancelled).rejects.toMatchObject({ code: -32800 });
  await expect.poll(() => host.events.at(-1)).toEqual({ channel: 'agent:cancel', payload: { id } });
  // The page may answer before it hears of the cancelling, so a late reply is no error and is only
  // logged.
  await host.invoke('agent:reply', { id, result: { text: 'too late' } });
  expect(host.log.at(-1)).toContain('cancelled');

  const left = call('edit');
  await host.called('edit');
  host.reload();
  await expect(left).rejects.toThrow('reloaded');

  // Between two loads nobody listens; the new page offers its tools and ends what was lost.
  const lost = call('read');
  // Waits until the call was sent to the page; an offer made earlier would have no lost call to
  // end.
  await expect.poll(() => host.events.at(-1)?.payload.tool).toBe('read');
  await host.invoke('agent:offer', { tools: TOOLS });
  await expect(lost).rejects.toThrow('reloaded');

  const open = call('edit');
  await expect.poll(() => host.events.at(-1)?.payload.tool).toBe('edit');
  host.told.closed();
  await expect(open).rejects.toThrow('closed');
  await expect.poll(windows).toEqual([]);
});

test('a hidden copy offers itself as hidden until it is shown', async () => {
  const host = startHost({ agentMode: true });
  // Offered before there is a connection: the host has to keep the tools and hand them over once
  // it is connected.
  await host.invoke('agent:offer', { tools: TOOLS });
  await host.connect();
  // A focus event must not make a hidden copy count as focused; only showing it does.
  host.told.focus(true);
  expect(await windows()).toMatchObject([{ hidden: true, focused: false }]);
  expect(await host.invoke('agent:show')).toEqual({ shown: true });
  await expect.poll(windows).toMatchObject([{ hidden: false, focused: true }]);
});

test('a hidden copy ends after ten minutes without a call, a shown one never', async () => {
  // Must come before the hosts start, so that their countdowns run on the fake clock.
  vi.useFakeTimers();
  try {
    const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000);
    const [busy, shown] = [startHost({ agentMode: true }), startHost({ agentMode: true })];
    await shown.invoke('agent:show');
    const link = { isOpen: true, request: vi.fn(async () => ({})) } as unknown as Connection;
    await busy.invoke('agent:offer', { tools: TOOLS });
    await minutes(9);
    // The call restarts the countdown: after the next nine minutes 18 have passed since the start
    // but only 9 since the call. A further 1.1 make 10.1, and the copy quits.
    busy.notified(link, '$/app.callTool', { callId: 1, tool: 'read' });
    await minutes(9);
    expect(busy.platform.quit).not.toHaveBeenCalled();
    await minutes(1.1);
    expect(busy.platform.quit).toHaveBeenCalledOnce();
    expect(busy.platform.end).not.toHaveBeenCalled();
    // The fake quit does nothing, like one that gets stuck, so a minute later the host has to end
    // the program outright.
    await minutes(1);
    expect(busy.platform.end).toHaveBeenCalledOnce();
    expect(shown.platform.quit).not.toHaveBeenCalled();
  } finally {
    // Later tests poll in real time and would wait for ever on a stopped clock.
    vi.useRealTimers();
  }
});

test('an engine service that is too old is offered nothing, which the log tells once', async () => {
  const host = startHost();
  const request = vi.fn(async () => ({}));
  const link = { isOpen: true, request } as unknown as Connection;
  await host.invoke('agent:offer', { tools: TOOLS });
  // Both a lower version and a missing one count as too old, and the two together give a single
  // log line.
  for (const protocol of ['0.31', undefined]) host.connected(link, { protocol } as EngineHandshake);
  await expect.poll(() => host.log.filter((line) => line.includes('speaks protocol'))).toHaveLength(1);
  expect(request).not.toHaveBeenCalled();
  // The major number decides first: 1.0 is newer than 0.31 although its minor number is smaller.
  host.connected(link, { protocol: '1.0' } as EngineHandshake);
  await expect.poll(() => request.mock.calls.length).toBe(1);
});

test('a model is saved for an AI app as a new file alone', async () => {
  const host = startHost();
  const save = (path: string) =>
    host.invoke('agent:saveNew', { path, contents: new TextEncoder().encode('model') });
  // The capitals show that the case of the ending does not matter.
  const file = join(folder, 'Dam.CMPX');
  expect(await save(file)).toEqual({ path: file });
  expect(await readFile(file, 'utf8')).toBe('model');

  await writeFile(file, 'mine');
  // The folder exists, so saving into it can fail only because of the library rule and not for
  // want of a folder.
  await mkdir(join(folder, 'library'));
  for (const [path, reason] of [
    ['dam.cmpx', 'absolute'],
    [join(folder, 'dam.json'), '.cmpx'],
    [join(folder, 'library/dam.cmpx'), 'model library'],
    [join(folder, 'none/dam.cmpx'), 'does not exist'],
    [file, 'already exists'],
  ]) {
    // A refusal comes back as an answer with its reason, not as a rejected request.
    expect(await save(path)).toEqual({ error: expect.stringContaining(reason) });
  }
  expect(await readFile(file, 'utf8')).toBe('mine');
  // A refused save must leave no temporary file behind either.
  expect((await readdir(folder)).filter((name) => name.endsWith('.tmp'))).toEqual([]);
  expect(existsSync(join(folder, 'library/dam.cmpx'))).toBe(false);
});
