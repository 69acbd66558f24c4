/*
 * Runs a real loopback server over a temporary folder and checks from outside what it gives to
 * whom. One server, cookie and set of channels serve all the tests. Plain requests go through
 * `get`, malformed ones through raw sockets, and channel connections through `ask`, whose "double"
 * request travels over the socket to the handler registered before the start. The entry key works
 * once per server, so a single test may spend it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request as openRequest } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { CHANNEL_PATH, type LoopbackServer, START_PATH, startLoopbackServer } from './loopbackServer';
import { pageChannels } from './pageChannels';

const folder = mkdtempSync(join(tmpdir(), 'served-'));
const key = 'the key of this run';
const channels = pageChannels(() => {});
let server: LoopbackServer;
let cookie: string;

beforeAll(async () => {
  mkdirSync(join(folder, 'page'));
  writeFileSync(
    join(folder, 'page', 'index.html'),
    '<!doctype html><head><script src="a.js"></script></head>',
  );
  writeFileSync(join(folder, 'page', 'a.js'), 'one');
  // Beside the page's folder, not in it, so a path that climbs out with ".." would reach this
  // text.
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  // Its name begins with the page folder's own name, so a check that compares bare path prefixes
  // would let it through.
  mkdirSync(join(folder, 'page-other'));
  writeFileSync(join(folder, 'page-other', 'x.txt'), 'other');
  channels.onRequest('double', (value: number) => 2 * value);
  server = await startLoopbackServer({
    name: 'Modeller',
    page: { folder: join(folder, 'page') },
    script: 'bridge',
    channelKey: 'secret',
    // Sockets must say `key`, while the entry page hands out the separate `channelKey`; here the
    // two differ, so each can be recognised by its text.
    onConnect: (socket) => channels.connect(socket, key),
  });
  // Taken from the server object rather than from a response, so the other tests need not spend
  // the entry key first.
  cookie = `${server.cookie.name}=${server.cookie.value}`;
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Sends the path as written, which `fetch` would tidy up first. */
function get(path: string, headers: Record<string, string> = {}) {
  return new Promise<{ status: number; headers: Record<string, unknown>; text: string }>(
    (resolve, reject) => {
      const call = openRequest({ port: server.port, host: '127.0.0.1', path, headers }, async (answer) => {
        let text = '';
        for await (const part of answer) text += part;
        resolve({ status: answer.statusCode!, headers: answer.headers, text });
      });
      call.on('error', reject).end();
    },
  );
}

test('whoever does not know the secret gets nothing', async () => {
  // The list mixes existing pages, a wrong key and targets that do not parse as addresses; the
  // refusal comes before the path is looked up.
  for (const path of ['/', '/a.js', '/platform/bridge.js', '/?key=guessed', '//', 'http://[', '/%']) {
    expect((await get(path)).status, path).toBe(403);
    expect((await get(path, { cookie: `${server.cookie.name}=guessed` })).status, path).toBe(403);
    // Even the right cookie does not help under a foreign host name, because the host is checked
    // first.
    expect((await get(path, { cookie, host: 'foreign.example' })).status, path).toBe(403);
  }
  // The start page is answered before the cookie check, so its text must not give the cookie away.
  expect((await get(START_PATH)).text).not.toContain(server.cookie.value);
});

test('the printed address gives the secret once, and to this browser only', async () => {
  const { pathname, search } = new URL(server.entryAddress);
  const entered = await get(pathname + search);
  expect(entered.text).toContain('url=/#secret"');
  expect(String(entered.headers['set-cookie'])).toMatch(/; HttpOnly; SameSite=Strict$/);
  expect(String(entered.headers['set-cookie'])).toContain(cookie);
  // The first visit cleared the key, so without a cookie the same address is now refused.
  expect((await get(pathname + search)).status).toBe(403);
  // With the cookie a used address still leads to the page, but the answer no longer carries the
  // channel key.
  const again = await get(pathname + search, { cookie });
  expect(again.status).toBe(200);
  expect(again.text).not.toContain('secret');
});

test('only files of the page are served, with the bridge first and never from an old build', async () => {
  expect((await get('/', { cookie })).text).toContain(
    '<head><script src="/platform/bridge.js"></script><script',
  );
  expect((await get('/', { cookie })).headers['content-security-policy']).toContain("script-src 'self'");
  // With the cookie these get past the refusal and reach the file lookup: climbs in plain and
  // encoded form, a null byte, a broken UTF-8 sequence and a missing name.
  for (const path of [
    '/../secret.txt',
    '/%2e%2e/secret.txt',
    '/..%2fpage-other/x.txt',
    '/%00',
    '/%E0',
    '/none',
  ]) {
    expect((await get(path, { cookie })).status, path).toBe(404);
  }
  const { headers } = await get('/a.js', { cookie });
  expect(headers['content-type']).toBe('text/javascript; charset=utf-8');
  // Sending the tag back gives 304 while the file is unchanged; after the rewrite the same tag
  // must bring the new text.
  const tag = { cookie, 'if-none-match': String(headers.etag) };
  expect((await get('/a.js', tag)).status).toBe(304);
  writeFileSync(join(folder, 'page', 'a.js'), 'two, longer');
  expect((await get('/a.js', tag)).text).toBe('two, longer');
});

test('no request, however odd, ends the server', async () => {
  // With these lines a request passes the host, origin and cookie checks, so odd input also
  // reaches the code behind them.
  const own = `Host: 127.0.0.1:${server.port}\r\nOrigin: http://127.0.0.1:${server.port}\r\nCookie: ${cookie}\r\n`;
  const upgrade = 'Connection: Upgrade\r\nUpgrade: websocket\r\n';
  for (const start of [
    'GET //',
    'GET http://[',
    'OPTIONS *',
    'CONNECT x:1',
    `GET ${CHANNEL_PATH}`,
    'nonsense',
  ]) {
    for (const headers of [
      '',
      own,
      own + upgrade,
      `${own}${upgrade}Sec-WebSocket-Key: x\r\n`,
      'Host: [\r\n',
    ]) {
      // Any outcome counts: data or 500 ms of silence destroys the socket, and the close that
      // follows settles the promise. What matters is whether the server still answers afterwards.
      await new Promise((settle) => {
        const socket = connect(server.port, '127.0.0.1').on('error', settle).on('close', settle);
        socket.on('data', () => socket.destroy()).setTimeout(500, () => socket.destroy());
        // Each header set ends its own lines, so the last line break here makes the empty line
        // that ends the head.
        socket.write(`${start} HTTP/1.1\r\n${headers}\r\n`);
      });
    }
  }
  expect((await get('/', { cookie })).status).toBe(200);
});

/** What a socket gets in answer to a hello and a request: the answer, or "refused". */
function ask(headers: Record<string, string>, origin: string, said: string) {
  // The first settlement wins: after an answer, the "refused" from the later close has no effect.
  return new Promise((settle) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}${CHANNEL_PATH}`, { headers, origin });
    socket.on('open', () => {
      // Both messages go out without waiting, so the host must be listening for the second as soon
      // as it has accepted the hello.
      socket.send(JSON.stringify({ kind: 'hello', key: said }));
      socket.send(JSON.stringify({ kind: 'invoke', id: 1, channel: 'double', payload: 21 }));
    });
    socket.on('message', (data) => {
      settle(JSON.parse(String(data)).value);
      socket.close();
    });
    socket.on('error', () => settle('refused'));
    socket.on('close', () => settle('refused'));
  });
}

test('a channel needs the cookie, the page’s own origin and the key that came with the address', async () => {
  const own = `http://127.0.0.1:${server.port}`;
  expect(await ask({ cookie }, own, key)).toBe(42);
  expect(await ask({}, own, key)).toBe('refused');
  expect(await ask({ cookie }, 'http://127.0.0.1:1', key)).toBe('refused');
  // Here the upgrade itself succeeds and the hello is turned down; the two cases before end with a
  // 403 in place of the upgrade.
  expect(await ask({ cookie }, own, 'guessed')).toBe('refused');
});
