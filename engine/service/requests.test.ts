/*
 * Sends requests to one running engine and checks how it answers when workers are busy, stuck or
 * dead, when input is malformed, and when several clients share slots or offer tools. Nearly all
 * tests use the same `engine`, so thread settings, cancelled names and stored slots outlast the
 * test that made them, and the order of the tests matters. Tests that close connections or need
 * several clients open their own with `connect`. `begun` and `cancelled` bracket long
 * calculations: the first returns once a worker has reported progress, the second once the
 * calculation has stopped.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { frameMessage } from '../../common/protocol/framing';
import { connectTo, startEngine, type TestClient, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
});
afterAll(() => engine.stop());

/** Starts a calculation that goes on until it is stopped, and waits until a worker has begun it. */
async function begun(client: TestClient, calcId: string, route = 'test/spin') {
  // A promise runs its executor at once, so this placeholder is replaced before `ask` receives
  // `begins`.
  let begins: (value: unknown) => void = () => {};
  const told = new Promise((resolve) => {
    begins = resolve;
  });
  // The calculation would last an hour, so within a test it ends only by being stopped. The first
  // progress report resolves `told`.
  const call = client.ask(route, { ms: 3600_000, calcId }, begins);
  // Turns a rejection into a value, so a call that fails before anybody awaits `end` does not
  // count as unhandled.
  const end = call.catch((error) => error);
  await told;
  return { id: call.id, end };
}

/** Cancels by name until the workers have let go. */
const cancelled = (calcId: string) =>
  expect
    .poll(() => engine.ask('calculate/cancel', { calcId }), { timeout: 10_000 })
    .toEqual(expect.objectContaining({ requested: true, stopped: true }));

/** What the service prints when it has to end a worker. */
const ENDED_BY_FORCE = /did not stop/;

test('while every worker calculates, state is read and requests are cancelled at once', async () => {
  // Two threads, and a worker beyond them for a request that waits.
  const long = await Promise.all([1, 2, 3].map((i) => begun(engine, `long ${i}`)));
  const waiting = engine.ask('test/spin', { calcId: 'long 4' });
  // This request is cancelled by id, which rejects it; the test looks at the raw reply instead of
  // awaiting it.
  waiting.catch(() => {});
  for (let i = 0; i < 20; i++) await engine.ask('version');

  // Who asks for something else right after a cancel hears of the cancelled ones first.
  engine.cancel(long[0].id);
  engine.cancel(waiting.id);
  await engine.ask('version');
  // `cancel` in `createPeer` settles a call as soon as the message is read, without waiting for
  // the worker. The last three replies are therefore the two cancelled ids in the order of their
  // cancelling, then the version.
  expect(engine.replies.slice(-3)).toEqual([
    ...[long[0].id, waiting.id].map((id) =>
      expect.objectContaining({ id, error: expect.objectContaining({ code: -32800 }) }),
    ),
    expect.objectContaining({ result: expect.anything() }),
  ]);

  // A cancel by name ends differently from one by id: the request gets an ordinary result with
  // status `failure`, not a protocol error.
  await cancelled('long 2');
  expect(await long[1].end).toMatchObject({
    type: 'error',
    status: 'failure',
    reason: 'cancelled',
    message: 'The calculation was cancelled.',
  });
  // Repeating the cancel after the calculation has ended must give the same answer, since
  // `cancelled` polls with this very request.
  await cancelled('long 2');
  // An unknown name is reported as not requested but is remembered: the request that brings it
  // later is cancelled on arrival.
  expect(await engine.ask('calculate/cancel', { calcId: 'never' })).toMatchObject({ requested: false });
  await cancelled('long 3');
  expect(await long[2].end).toMatchObject({ reason: 'cancelled' });
  // A cancel that overtakes its request.
  expect(await engine.ask('test/spin', { ms: 1, calcId: 'never' })).toMatchObject({ reason: 'cancelled' });
  expect(await engine.ask('test/spin', { ms: 1 })).toMatchObject({ results: 'spun' });
  expect(engine.output.join()).not.toMatch(ENDED_BY_FORCE);
});

test('a worker that does not stop or dies costs its own request alone', async () => {
  const stuck = await begun(engine, 'stuck', 'test/stuck');
  // The client has its answer although the worker has not let go yet, so `stopped` is still false
  // here.
  expect(await engine.ask('calculate/cancel', { calcId: 'stuck' })).toMatchObject({ stopped: false });
  expect(await stuck.end).toMatchObject({ reason: 'cancelled' });

  // Runs for 300 ms while another worker dies, to show that the loss does not spread.
  const bystander = engine.ask('test/spin', { ms: 300 });
  expect(await engine.ask('test/die')).toMatchObject({
    status: 'failure',
    messages: [expect.stringMatching(/again/)],
  });
  expect(await bystander).toMatchObject({ results: 'spun' });
  await expect(engine.ask('test/fault')).rejects.toMatchObject({ code: -32603 });
  expect(await engine.ask('test/endless')).toMatchObject({ messages: ['This has no end.'] });

  // Polls until the worker is gone. Only then can the output hold the line about ending it by
  // force.
  await cancelled('stuck');
  expect(engine.output.join()).toMatch(ENDED_BY_FORCE);
});

test('running out of memory fails the request in words', async () => {
  // An engine of its own, so the shared one keeps its memory limit. The option counts in GiB: 1
  // becomes the 2 ** 30 bytes that `version` reports below.
  const small = await startEngine({ args: ['--memory', '1'] });
  expect(await small.ask('test/hoard')).toMatchObject({ messages: [expect.stringContaining('memory')] });
  expect(await small.ask('version')).toMatchObject({ memoryMax: 2 ** 30 });
  await small.stop();
});

test('the thread setting applies to a service under way', async () => {
  // The result of four tasks should follow the thread setting: 4 with four threads, 1 with one.
  const together = async (ms: number) => (await engine.ask('test/meet', { tasks: 4, ms })).results;
  expect(await engine.ask('threads', { threads: 4 })).toMatchObject({ threads: 4 });
  expect(await together(60_000)).toBe(4);
  expect(await engine.ask('threads', { threads: 1 })).toMatchObject({ threads: 1 });
  expect(await together(100)).toBe(1);
  // Zero is accepted and answered with a positive number of threads, whereas a text fails.
  expect((await engine.ask('threads', { threads: 0 })).threads).toBeGreaterThan(0);
  expect(await engine.ask('threads', { threads: 'many' })).toMatchObject({ status: 'failure' });
  // Later tests use the same engine, and the next one counts on two workers.
  await engine.ask('threads', { threads: 2 });
});

test('fifty requests that spread their work share two workers without waiting for one another', async () => {
  const numbers = [1, 2, 3, 4, 5, 6, 7, 8];
  const answers = await Promise.all(
    Array.from({ length: 50 }, () => engine.ask('test/spread', { numbers, ms: 1 })),
  );
  // The squares must stand in the order of the numbers, whichever piece was finished first.
  for (const { results } of answers) expect(results).toEqual([1, 4, 9, 16, 25, 36, 49, 64]);
});

test('a short request need not wait for a long calculation that is spread over all workers', async () => {
  const long = engine.ask('test/spread', { numbers: Array(2000).fill(2), ms: 20, calcId: 'spread' });
  // If the short request had to queue behind the spread one, `first` would be the long result and
  // the match below would fail.
  const first = await Promise.race([long, engine.ask('test/spin', { ms: 1 })]);
  expect(first).toMatchObject({ results: 'spun' });
  await engine.ask('calculate/cancel', { calcId: 'spread' });
  expect(await long).toMatchObject({ reason: 'cancelled' });
});

test('a short request need not wait for long ones either that have every thread', async () => {
  // Asks for the setting instead of assuming it: with two threads, `whole 0` and `whole 1` take
  // both.
  const { threads } = await engine.ask('threads');
  const calcIds = Array.from({ length: threads }, (_, i) => `whole ${i}`);
  const long = calcIds.map((calcId) => engine.ask('test/spin', { ms: 60_000, calcId }));
  for (let i = 0; i < 3; i++)
    expect(await engine.ask('test/spin', { ms: 1 })).toMatchObject({ results: 'spun' });
  for (const calcId of calcIds) await engine.ask('calculate/cancel', { calcId });
  // None of them had ended by itself.
  for (const call of long) expect(await call).toMatchObject({ reason: 'cancelled' });
});

test('progress reaches its own request and never falls', async () => {
  const values: { current: number; total: number; message?: string }[] = [];
  await engine.ask('test/spin', { ms: 500 }, (value) => values.push(value));
  expect(values.length).toBeGreaterThan(1);
  // `map` makes a new array, so sorting leaves `values` as it is. Equal neighbours are allowed: 1,
  // 2, 2 passes, 1, 3, 2 does not.
  expect(values.map(({ current }) => current)).toEqual(
    values.map(({ current }) => current).sort((a, b) => a - b),
  );
  expect(values[0]).toMatchObject({ type: 'progress', message: 'Spinning' });
});

test('a client that goes away stops its calculations', async () => {
  const client = await engine.connect();
  // Both are under way when the connection closes. The peer's close handler then calls `onCancel`
  // for each open call.
  for (const i of [1, 2]) await begun(client, `left ${i}`);
  client.close();
  expect(await engine.ask('test/spin', { ms: 1 })).toMatchObject({ results: 'spun' });
});

test('a document is known by its content and holds what was calculated from it', async () => {
  const model = { id: 'm1', name: 'Dam' };
  const first = await engine.ask('test/keep', { model });
  const again = await engine.ask('test/keep', { model: { ...model } });
  expect(again.modelToken).toBe(first.modelToken);
  // The count is 3 because the model, its copy and the token all led to the same kept document.
  expect((await engine.ask('test/keep', { modelToken: first.modelToken })).results).toEqual({
    name: 'Dam',
    asked: 3,
  });

  // Five million characters are far beyond the 64 KiB that `createPeer` parses on receipt, so this
  // request takes the path through `receiveLong`.
  const long = { id: 'm2', name: 'x'.repeat(5_000_000) };
  const { modelToken } = await engine.ask('test/keep', { model: long });
  expect((await engine.ask('test/keep', { modelToken })).results.name).toHaveLength(5_000_000);
  expect(await engine.ask('test/keep', { modelToken: 'gone' })).toMatchObject({
    status: 'failure',
    reason: 'model_not_cached',
  });
});

// Each row holds a raw body and the part of the reply that matters. An id is found even in broken
// JSON, because `idIn` searches the text: the first row still yields 7. Where there is no usable
// id, as in the empty body or `{}`, the reply carries null. Names such as `toString` and
// `constructor` exist on every JavaScript object, so a careless lookup would find them.
test.each<[what: string, body: string, answer: object]>([
  ['no JSON', '{"jsonrpc":"2.0","id":7,"method":', { id: 7, error: { code: -32700 } }],
  ['an empty body', '', { id: null, error: { code: -32700 } }],
  ['a list', '[1,2]', { id: null, error: { code: -32600 } }],
  ['no method', '{"id":7}', { id: 7, error: { code: -32600 } }],
  ['an object as id', '{"id":{},"method":"handshake"}', { id: null, error: { code: -32600 } }],
  ['a method of every object', '{"id":7,"method":"toString"}', { id: 7, error: { code: -32601 } }],
  [
    'a route of every object',
    '{"id":7,"method":"public/v1/constructor"}',
    { id: 7, error: { code: -32601 } },
  ],
  ['wrong types', '{"id":7,"method":"shared.put","params":{"name":[]}}', { id: 7, error: { code: -32602 } }],
  [
    'params of a wrong type',
    '{"id":7,"method":"public/v1/test/keep","params":[1]}',
    { result: { status: 'failure' } },
  ],
  [
    'a model nested a million deep',
    `{"id":7,"method":"public/v1/test/keep","params":{"model":{"a":${'['.repeat(1e6)}${']'.repeat(1e6)}}}}`,
    { id: 7, result: { status: 'failure', messages: [expect.stringContaining('deep')] } },
  ],
  [
    'a long request with its members in another order',
    `{"params":{"ms":1,"x":"${'x'.repeat(100_000)}"},"method":"public/v1/test/spin","id":7}`,
    { id: 7, result: { results: 'spun' } },
  ],
])('answers %s in words and goes on', async (_, body, answer) => {
  // Ids need to be unique only among the open calls of one connection, so the fixed 7 and 8 cannot
  // clash with those of `engine`.
  const client = await engine.connect();
  const replies = () => client.replies;
  // The length counts bytes, not characters; a wrong one would shift the start of the following
  // message.
  client.write(`Content-Length: ${Buffer.byteLength(body)}\r\n\r\n${body}`);
  // An answer to this second request proves that the stream is still in step. It may overtake the
  // first, so both are looked for anywhere in the replies.
  client.write(frameMessage({ id: 8, method: 'public/v1/threads' }));
  await expect.poll(replies).toContainEqual(expect.objectContaining({ id: 8 }));
  await expect.poll(replies, { timeout: 10_000 }).toContainEqual(expect.objectContaining(deep(answer)));
  client.close();
});

test('refuses what it cannot follow, and clients of another protocol', async () => {
  const lost = await engine.connect();
  // The blank line ends a header without a content length, so `requestReader` gives up and the
  // peer refuses and closes.
  lost.write('GET / HTTP/1.1\r\nHost: x\r\n\r\n');
  await lost.closed;
  expect(lost.notifications).toEqual([{ method: '$/refused', params: { message: expect.any(String) } }]);

  const client = await connectTo(engine.pipe, { shakeHands: false });
  await expect(client.ask('version')).rejects.toThrow('handshake');
  // The parts are compared as numbers: 0.40 against 0.36 differs by 4 in the minor part, so the
  // engine is the older side.
  const newer = client.call('handshake', { protocol: '0.40' });
  await expect(newer).rejects.toMatchObject({ code: -32010, data: { fit: 'SIDECAR_TOO_OLD' } });
  await expect(client.call('handshake', {})).rejects.toMatchObject({ code: -32010 });
  client.close();
});

test('shared slots change only from the version that the writer knew, and every client hears of it', async () => {
  const other = await engine.connect();
  // Used as a file name as it stands, this would lead out of the `shared` folder, where the file
  // is looked for below. Version 0 stands for a slot not yet written.
  const put = { name: '../session', value: '{"token":"t"}', expectedVersion: 0, persist: true };
  expect(await engine.call('shared.get', { name: put.name })).toEqual({ version: 0 });
  // Both writers expect version 0. The first to be handled makes it 1, so the other is turned
  // down. Which one wins is open, hence the sorting.
  const both = await Promise.all([engine.call('shared.put', put), other.call('shared.put', put)]);
  expect(both.map(({ stored }) => stored).sort()).toEqual([false, true]);
  expect(await other.call('shared.get', { name: put.name })).toEqual({ version: 1, value: put.value });
  for (const { notifications } of [engine, other]) {
    expect(notifications).toContainEqual({
      method: '$/sharedChanged',
      params: { name: put.name, version: 1 },
    });
  }
  const folder = join(engine.home, 'shared');
  const [file] = readdirSync(folder);
  // The mask keeps the rights of group and others: mode 0600 gives 0, while 0644 would give 0044
  // and fail.
  if (process.platform !== 'win32') expect(statSync(join(folder, file)).mode & 0o077).toBe(0);

  // What is no longer to last must not come back with the next service.
  await engine.call('shared.put', { name: put.name, value: '{}', expectedVersion: 1, persist: false });
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([]);
  other.close();
});

test('a tool call reaches the window that it is for', async () => {
  const offer = {
    app: 'app',
    tools: [{ name: 'read' }],
    openFiles: [] as string[],
    title: '',
    hidden: false,
  };
  const window = async (members: object) => {
    const client = await engine.connect();
    await client.call('app.offerTools', { ...offer, ...members });
    return client;
  };
  const back = await window({ focused: true });
  const front = await window({ focused: true });
  // `back` gives up the focus, so a call that names no window goes to `front`.
  await back.call('app.offerTools', { ...offer, focused: false });
  const hidden = await window({ hidden: true, openFiles: ['/a/dam.cmpx'] });
  const list = JSON.parse((await engine.call('app.call', { tool: 'list_windows' })).text);

  const callReaches = async (client: TestClient, args: object) => {
    // Not awaited yet: the result comes only after the window has answered further down.
    const result = engine.call('app.call', {
      tool: 'read',
      arguments: args,
      caller: { name: 'c', path: '/c' },
    });
    await expect.poll(() => client.notifications.at(-1)?.params.arguments).toEqual(args);
    const { callId, caller } = client.notifications.at(-1)!.params;
    expect(caller).toEqual({ name: 'c', path: '/c' });
    // A result with a foreign call id must not settle the call, or the text `not mine` would come
    // back.
    await front.call('app.toolResult', { callId: callId + 1, result: { text: 'not mine' } });
    await client.call('app.toolResult', { callId, result: { text: 'done', files: [] } });
    expect(await result).toEqual({ text: 'done', files: [] });
  };
  await callReaches(front, {});
  await callReaches(back, { window: list[0].window });
  // An open file is enough to find a window, even a hidden one.
  await callReaches(hidden, { model_file: '/a/dam.cmpx' });

  const cancelled = engine.call('app.call', { tool: 'read' });
  // The call must have reached the window before it is cancelled, otherwise there would be nothing
  // to call off there.
  await expect.poll(() => front.notifications.at(-1)?.method).toBe('$/app.callTool');
  engine.cancel(cancelled.id);
  await expect(cancelled).rejects.toMatchObject({ code: -32800 });
  await expect.poll(() => front.notifications.at(-1)?.method).toBe('$/app.cancelTool');

  const lost = engine.call('app.call', { tool: 'read', arguments: { window: list[0].window } });
  // The last call that `back` saw was the second of three, so an id above 3 shows that the new one
  // has arrived.
  await expect.poll(() => back.notifications.at(-1)?.params.callId).toBeGreaterThan(3);
  back.close();
  await expect(lost).rejects.toThrow('closed');
  front.close();
  hidden.close();
  // With both gone no window is left, so the next call has nobody to go to until `opened` makes
  // its offer.
  await Promise.all([front.closed, hidden.closed]);

  // A window that is just opening gets the call that came too early for it.
  const early = engine.call('app.call', { tool: 'read' });
  const opened = await window({});
  await expect.poll(() => opened.notifications.at(-1)?.method).toBe('$/app.callTool');
  opened.close();
  await expect(early).rejects.toThrow('closed');
  await expect(engine.call('app.call', { tool: 'read' })).rejects.toThrow('No open window offers read.');
});

/** Compares nested members by their part that is named. */
function deep(answer: object): object {
  // Wraps one level only: `{ error: { code: -32700 } }` also matches an error that carries a
  // message. Lists, null and plain values are compared as they are.
  return Object.fromEntries(
    Object.entries(answer).map(([key, value]) => [
      key,
      value && typeof value === 'object' && !Array.isArray(value) ? expect.objectContaining(value) : value,
    ]),
  );
}
