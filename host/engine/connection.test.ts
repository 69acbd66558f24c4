/*
 * Tests `Connection` over a real local socket or named pipe. `connection` is the app's end and
 * `service` the engine's, on which the tests write the raw bytes of replies and notifications
 * themselves. Nothing answers a request by itself, so each test controls the order, and the
 * damage, of what arrives.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createConnection, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { frameMessage, frameReply } from '../../common/protocol/framing';
import { Connection } from './connection';

/**
 * One MiB instead of the usual limit, so that a reply of 3 MiB is already too large.
 */
const LIMIT = 2 ** 20;
let folder: string;
let server: Server;
let connection: Connection;
let service: Socket;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'link-'));
  // Windows wants a name under its pipe prefix, other systems a socket file. The fresh folder
  // makes either one unique to the test.
  const pipe = process.platform === 'win32' ? `\\\\.\\pipe\\${folder}` : join(folder, 'pipe');
  server = createServer();
  await new Promise<void>((resolve) => server.listen(pipe, resolve));
  // Listening starts before the connection is made, so that its arrival cannot be missed.
  const accepted = new Promise<Socket>((resolve) => server.once('connection', resolve));
  connection = new Connection(createConnection(pipe), { maxReplyBytes: LIMIT });
  // Reads and discards what the app's end sends, as no test looks at the requests themselves.
  service = (await accepted).resume();
});
afterEach(() => {
  service.destroy();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** How each request ended: its result, or its error's message. */
const outcomes = (requests: Promise<unknown>[]) =>
  Promise.all(requests.map((request) => request.catch((error) => error.message)));

test('replies and progress in any order find their requests', async () => {
  const progress: unknown[] = [];
  const one = connection.request('one', {}, (value) => progress.push(value));
  const two = connection.request('two', { a: 1 }, () => progress.push('wrong'));
  const notified: unknown[] = [];
  connection.onNotification = (...note) => notified.push(note);

  service.write(frameMessage({ method: '$/progress', params: { token: one.id, value: 0.5 } }));
  service.write(frameMessage({ method: '$/other', params: { b: 2 } }));
  // No request has this id, so the reply is ignored and disturbs neither of the two that wait.
  service.write(frameReply(99, { result: 'nobody asked' }));
  service.write(frameReply(two.id, { error: { code: -32601, message: 'unknown', data: 7 } }));
  service.write(frameReply(one.id, { result: [1] }));

  // Messages are handled in the order written, so once this last reply is in, the progress and the
  // notification before it have been handled too.
  expect(await one).toEqual([1]);
  await expect(two).rejects.toMatchObject({ message: 'unknown', code: -32601, data: 7 });
  expect(progress).toEqual([0.5]);
  expect(notified).toEqual([['$/other', { b: 2 }]]);
});

test('a reply that cannot be read fails only its own request', async () => {
  const requests = [1, 2, 3].map(() => connection.request('any'));
  // The closing brace is missing, so parsing fails. The id is then taken from the last match in
  // the text, which gives 1; the 3 inside the result must not fail the third request.
  const unreadable = '{"result": {"id": 3}, "id":1';
  service.write(`Content-Length: ${unreadable.length}\r\n\r\n${unreadable}`);
  service.write(frameReply(2, { result: 'x'.repeat(3 * LIMIT) }));
  service.write(frameReply(3, { result: 'fine' }));
  expect(await outcomes(requests)).toEqual([
    expect.stringMatching(/^The engine's reply could not be read \(.+\)\.$/),
    expect.stringContaining('larger than the app can read: 3 MB (at most 1 MB)'),
    'fine',
  ]);
});

// The first two cases end the link, and its closing fails the requests with the reason. In the
// last two the link stays open, but no id tells which request is concerned, so all fail.
test.each([
  ['garbage', 'HTTP/1.1 400 Bad Request\r\n\r\n', 'The engine service closed the connection'],
  ['a refusal', frameMessage({ method: '$/refused', params: { message: 'Too many apps' } }), 'Too many apps'],
  ['an unreadable body without an id', 'Content-Length: 1\r\n\r\n?', /could not be read/],
  ['a body that is no message', 'Content-Length: 4\r\n\r\nnull', /could not be read/],
])('%s fails every request', async (_what, bytes, message) => {
  const requests = [connection.request('one'), connection.request('two')];
  service.write(bytes);
  for (const request of requests) await expect(request).rejects.toThrow(message);
});

test('a request on a closed connection fails at once', async () => {
  service.destroy();
  // Waits until the app's end has noticed the closing; after that a request is rejected without
  // being sent.
  await connection.closed;
  await expect(connection.request('late')).rejects.toThrow('The engine service closed the connection');
});
