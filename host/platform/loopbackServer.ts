import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { PlatformOptions } from './index';
import { pageSource } from './pageSource';

/** Names the window for the system's taskbar. Every browser takes it for this machine. */
const WINDOW_HOST = 'modeller.localhost';
export const CHANNEL_PATH = '/platform/channel';
/** An empty page in the frame's colour: all that is served without the secret. */
export const START_PATH = '/platform/start';
const SCRIPT_PATH = '/platform/bridge.js';
const OWN_NAMES = [WINDOW_HOST, '127.0.0.1', 'localhost'];

export interface LoopbackServer {
  readonly port: number;
  /** The page's own address. By number: a name may lead to another user's server on the same port of "::1". */
  readonly address: string;
  readonly startAddress: string;
  /** The cookie that every request must carry. */
  readonly cookie: { name: string; value: string };
  /** Opens the page once in a browser that has no cookie yet. */
  readonly entryAddress: string;
  close(): void;
}

interface ServerOptions extends Pick<PlatformOptions, 'name' | 'page'> {
  /** Taken when it is free. */
  port?: number;
  background?: string;
  /** Served as the page's first script; absent where the window injects it. */
  script?: string;
  /** Given to the page with the entry address, behind a "#" that no server sees. */
  channelKey?: string;
  onConnect(socket: WebSocket): void;
}

const FRAME_POLICY = "frame-ancestors 'none'";
/** A script that found its way into a model's texts does not run. */
const PAGE_POLICY = `script-src 'self'; object-src 'none'; base-uri 'none'; ${FRAME_POLICY}`;

/** Serves the page and its channel on this machine's loopback address, only to those who know the secret of this run. */
export async function startLoopbackServer(options: ServerOptions): Promise<LoopbackServer> {
  const server = createServer();
  const port = await listen(server, options.port ?? 0);
  const cookie = { name: `modeller-${port}`, value: randomBytes(32).toString('base64url') };
  const source = pageSource(options.page, options.script === undefined ? undefined : SCRIPT_PATH);
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 2 ** 31 - 1 });
  let entryKey: string | undefined = randomBytes(24).toString('base64url');
  const address = `http://127.0.0.1:${port}/`;

  // A development server writes scripts into its pages.
  const policy = 'folder' in options.page ? PAGE_POLICY : FRAME_POLICY;

  const known = (request: IncomingMessage) =>
    cookiesOf(request).some(({ name, value }) => name === cookie.name && value === cookie.value);

  server.on('request', (request, response) => {
    response.setHeader('x-content-type-options', 'nosniff');
    response.setHeader('referrer-policy', 'no-referrer');
    response.setHeader('content-security-policy', policy);
    const [path, query] = (request.url ?? '/').split('?') as [string, string?];
    if (!isOwnHost(request)) return refuse(response);
    if (path === START_PATH) return html(response, 200, startPage(options));
    const key = new URLSearchParams(query).get('key');
    if (key && key === entryKey) {
      entryKey = undefined;
      response.setHeader('set-cookie', `${cookie.name}=${cookie.value}; Path=/; HttpOnly; SameSite=Strict`);
      return html(response, 200, enter(options.channelKey));
    }
    if (!known(request)) return refuse(response);
    if (key) return html(response, 200, enter());
    if (path === SCRIPT_PATH && options.script !== undefined) {
      return sendScript(response, options.script);
    }
    source.answer(request, response, path);
  });

  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    socket.on('error', () => socket.destroy());
    // A page of another port is of the same site, so its requests carry the cookie too: the origin tells them apart.
    const own = isOwnHost(request) && request.headers.origin === `http://${request.headers.host}`;
    if (!own || !known(request)) return socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
    if (request.url !== CHANNEL_PATH) return source.upgrade(request, socket, head);
    sockets.handleUpgrade(request, socket, head, options.onConnect);
  });

  return {
    port,
    address,
    startAddress: `http://${WINDOW_HOST}:${port}${START_PATH}`,
    cookie,
    entryAddress: `${address}?key=${entryKey}`,
    close() {
      for (const socket of sockets.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
    },
  };
}

async function listen(server: Server, port: number): Promise<number> {
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, '127.0.0.1', () => {
        server.off('error', reject);
        resolve();
      });
    });
  } catch (error) {
    if (port === 0) throw error;
    return listen(server, 0);
  }
  return (server.address() as AddressInfo).port;
}

/** Another name that leads to this machine would let a foreign page pass for ours. */
function isOwnHost(request: IncomingMessage) {
  const name = (request.headers.host ?? '').replace(/:\d+$/, '');
  return OWN_NAMES.includes(name);
}

function cookiesOf(request: IncomingMessage) {
  return (request.headers.cookie ?? '').split(';').map((pair) => {
    const [name = '', value = ''] = pair.trim().split('=');
    return { name, value };
  });
}

function sendScript(response: ServerResponse, script: string) {
  response.writeHead(200, { 'content-type': 'text/javascript; charset=utf-8', 'cache-control': 'no-store' });
  response.end(script);
}

function refuse(response: ServerResponse) {
  html(response, 403, REFUSED);
}

function html(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' });
  response.end(`<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark">${text}`);
}

/** Goes on from the page itself: a redirect of a followed link would not carry the new cookie. */
const enter = (key = '') =>
  `<meta http-equiv="refresh" content="0; url=/${key && `#${key}`}"><title>Modeller</title>`;
const REFUSED =
  '<title>Modeller</title><p style="font: 15px/22px system-ui; margin: 40px">This address does not open the modeller, ' +
  'or has been used before. Start the modeller again and open the address that it prints.';

const startPage = ({ name, background = '#FFFFFF' }: ServerOptions) =>
  `<title>${name}</title><meta name="theme-color" content="${background}"><style>html{background:${background}}</style>`;
