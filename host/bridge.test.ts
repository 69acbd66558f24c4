/*
 * Tests the page's side of the bridge against fake host channels. Each request lands in `sent`
 * together with the functions that settle it, and `push` plays an event from the host to the
 * current `listeners`. The bridge does its work while it is being imported, so the module is
 * loaded anew before each test, after both lists are emptied and the page's globals are stubbed.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { DesktopBridge } from '../common/bridge/bridgeTypes';

type Callback = (payload?: unknown) => void;

/**
 * `answer` and `fail` settle the promise that `invoke` returned, so a test decides when and in
 * which order requests end. Messages sent one way get empty ones.
 */
const sent: { channel: string; payload: unknown; answer(value: unknown): void; fail(error: Error): void }[] =
  [];
const listeners: [channel: string, callback: Callback][] = [];
const push = (channel: string, payload?: unknown) => {
  // The loop runs over a copy, since a callback may end its own subscription and so shorten
  // `listeners` meanwhile.
  for (const [of, callback] of [...listeners]) if (of === channel) callback(payload);
};

vi.mock('./platform/inPage/hostChannels', () => ({
  hostChannels: () => ({
    platform: 'linux',
    settings: {},
    invoke: (channel: string, payload: unknown) =>
      new Promise((answer, fail) => sent.push({ channel, payload, answer, fail })),
    send: (channel: string) => sent.push({ channel, payload: undefined, answer() {}, fail() {} }),
    subscribe(channel: string, callback: Callback) {
      const entry: [string, Callback] = [channel, callback];
      listeners.push(entry);
      return () => listeners.splice(listeners.indexOf(entry), 1);
    },
    guardKeys() {},
    pathForFile: () => Promise.reject(new Error('no path')),
    setZoomFactor() {
      throw new Error('refused');
    },
  }),
}));

const opened = new EventTarget();
let desktop: DesktopBridge;

beforeEach(async () => {
  // Emptied in place, because the fake channels hold on to these same arrays, and before the
  // import, which already adds subscriptions.
  sent.length = listeners.length = 0;
  vi.stubGlobal('window', { addEventListener() {}, open: () => opened });
  vi.stubGlobal('navigator', { platform: 'Linux x86_64' });
  // Without the reset the import would return the module already loaded: request ids would go on
  // from the last test and its subscriptions would be missing.
  vi.resetModules();
  await import('./bridge');
  desktop = window.desktop!;
});

it('gives each engine request its own progress, and none after its answer', async () => {
  const values: string[] = [];
  const first = desktop.engine.request('calculate', { a: 1 }, (value) => values.push(`first ${value}`));
  const second = desktop.engine.request('calculate', {}, (value) => values.push(`second ${value}`));
  const silent = desktop.engine.request('version');
  expect([first.id, second.id, silent.id]).toEqual([1, 2, 3]);
  expect(sent[0]).toMatchObject({
    channel: 'engine:request',
    payload: { id: 1, route: 'calculate', params: { a: 1 } },
  });

  // The third request has no progress callback, so its value goes nowhere. The other two arrive in
  // the order they were pushed, not the order of the requests.
  for (const id of [2, 1, 3]) push('engine:progress', { id, value: id });
  sent[0].answer({ answer: 'done' });
  expect(await first.promise).toEqual({ answer: 'done' });
  sent[1].fail(new Error('lost'));
  await expect(second.promise).rejects.toThrow('lost');
  for (const id of [1, 2]) push('engine:progress', { id, value: 'late' });
  expect(values).toEqual(['second 2', 'first 1']);
});

it('cancels a request again that the host asked for once more', async () => {
  const { id, promise } = desktop.engine.request('calculate', { a: 1 });
  desktop.engine.cancel(id);
  // Null makes the bridge send the request a second time, and the cancel with it: four messages in
  // all.
  sent[0].answer(null);
  await vi.waitFor(() => expect(sent).toHaveLength(4));
  const [request, cancel] = ['engine:request', 'engine:cancel'];
  expect(sent.map(({ channel }) => channel)).toEqual([request, cancel, request, cancel]);
  sent[2].answer({ answer: 'done' });
  expect(await promise).toEqual({ answer: 'done' });
});

it('ends exactly the subscription whose end was called', () => {
  const seen: string[] = [];
  const end = desktop.onEngineStatus((status) => seen.push(`a ${status}`));
  desktop.onEngineStatus((status) => seen.push(`b ${status}`));
  // Each status has its own channel, so one `onEngineStatus` call makes several subscriptions, and
  // `end` has to remove them all.
  push('engine:ready');
  end();
  push('engine:down');
  expect(seen).toEqual(['a ready', 'b ready', 'b down']);
});

it('lets a page close that has never asked to settle its changes, and no other', () => {
  push('app:request-close');
  expect(sent.map(({ channel }) => channel)).toEqual(['app:confirm-close']);
  const end = desktop.onRequestClose(() => {});
  end();
  // Having subscribed once is enough: even with the subscription ended, the bridge no longer
  // confirms by itself, so `sent` keeps its single entry.
  push('app:request-close');
  expect(sent).toHaveLength(1);
});

it('keeps the browser’s shortcuts out of a window that the page opens', () => {
  window.open('about:blank', 'about');
  const prevented = ['n', 'c'].map((key) => {
    const preventDefault = vi.fn();
    // A plain `Event` has no `key` or `ctrlKey`, so they are added, along with a spy that covers
    // the inherited `preventDefault`.
    opened.dispatchEvent(Object.assign(new Event('keydown'), { key, ctrlKey: true, preventDefault }));
    return preventDefault.mock.calls.length;
  });
  expect(prevented).toEqual([1, 0]);
});

it('answers null, or nothing, where the platform fails', async () => {
  expect(await desktop.pathForFile({} as File)).toBeNull();
  expect(() => desktop.setZoomFactor(-1)).not.toThrow();
});
