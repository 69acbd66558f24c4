/*
 * Answers the page's requests either from a built folder or by passing them to a development
 * server. `pageSource` chooses between the two by whether the options name a folder, and both give
 * back the same pair of methods. In both, HTML is held whole so that `withScript` can put the
 * host's script in, while other files are streamed. Failures that can still be told to the browser
 * go through `plain`.
 */
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { type IncomingMessage, request as openRequest, type ServerResponse } from 'node:http';
import { extname, join, resolve, sep } from 'node:path';
import type { Duplex } from 'node:stream';
import type { PlatformOptions } from './index';

/** Where the page's files come from. */
interface PageSource {
  answer(request: IncomingMessage, response: ServerResponse, path: string): void;
  /** A socket that the page opens beside the host's own channel. */
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.md': 'text/markdown; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
};

/** `script`: the address of a script to run before those of the page. */
export function pageSource(page: PlatformOptions['page'], script?: string): PageSource {
  const withScript = (html: string) => {
    // The space before any attributes keeps `<header>` from being taken for `<head>`.
    const head = /<head(\s[^>]*)?>/i;
    // The second pattern also matches the empty text at the start, so a page without head or
    // doctype still gets the script. It goes after a doctype, which must stay first or the browser
    // falls into quirks mode.
    const start = head.test(html) ? head : /^(\s*<!doctype[^>]*>)?/i;
    // A function as replacement, because in a plain string a "$" in the address could be read as a
    // replacement pattern.
    return script ? html.replace(start, (found) => `${found}<script src="${script}"></script>`) : html;
  };
  return 'folder' in page ? builtPage(page.folder, withScript) : developmentServer(page.address, withScript);
}

function builtPage(folder: string, withScript: (html: string) => string): PageSource {
  const root = resolve(folder);

  async function answer(request: IncomingMessage, response: ServerResponse, path: string) {
    const file = fileAt(root, path);
    const found = file ? await stat(file).catch(() => undefined) : undefined;
    // A folder, a missing file, a path outside the root and a method other than GET or HEAD all
    // get the same 404.
    if (!found?.isFile() || !['GET', 'HEAD'].includes(request.method ?? '')) {
      return plain(response, 404, 'There is no such file.');
    }
    const type = CONTENT_TYPES[extname(file!).toLowerCase()] ?? 'application/octet-stream';
    if (type.startsWith('text/html')) {
      // The script changes the length of the text, so the size on disk cannot be sent as its
      // length.
      const html = withScript(await readFile(file!, 'utf8'));
      response.writeHead(200, { 'content-type': type, 'cache-control': 'no-store' });
      return response.end(html);
    }
    // Always asked again, so that a new build is never mixed with files of the last.
    const tag = `"${found.size}-${found.mtimeMs}"`;
    const headers = { 'content-type': type, 'cache-control': 'no-cache', etag: tag };
    // Compared as a whole: a file of 120 bytes changed at 5000 ms has the tag "120-5000" in
    // quotes, and a header that lists several tags gets the full file.
    if (request.headers['if-none-match'] === tag) return response.writeHead(304, headers).end();
    response.writeHead(200, { ...headers, 'content-length': found.size });
    if (request.method === 'HEAD') return response.end();
    // By now the headers are out, so a failed read can only break the connection off.
    createReadStream(file!)
      .on('error', () => response.destroy())
      .pipe(response);
  }

  return {
    answer: (request, response, path) =>
      void answer(request, response, path).catch((error) => plain(response, 500, String(error))),
    upgrade: (_, socket) => socket.destroy(),
  };
}

/** The file that a request's path names, or undefined when it would lie outside the folder. */
function fileAt(root: string, path: string): string | undefined {
  try {
    // Decoded before joining, so that encoded dots are resolved too: with the root "/srv/page",
    // "/%2e%2e/x" becomes "/srv/x" and is refused below. A malformed escape such as "%zz" throws
    // and ends as undefined.
    const file = join(root, decodeURIComponent(path.endsWith('/') ? `${path}index.html` : path));
    // The separator matters: without it "/srv/page-old" would pass as part of "/srv/page".
    return file.startsWith(root + sep) && !file.includes('\0') ? file : undefined;
  } catch {
    return undefined;
  }
}

/** Passes everything on, so that the page has the same origin and the same guards as the built one. */
function developmentServer(address: string, withScript: (html: string) => string): PageSource {
  const target = new URL(address);
  const forward = (request: IncomingMessage) => {
    // Without `accept-encoding` the server is not invited to compress, and the HTML can be read as
    // text to insert the script. The cookies stay with this host.
    const { 'accept-encoding': _, cookie: __, ...headers } = request.headers;
    // The server sees its own origin in place of this host's, but only where the browser sent one.
    const origin = request.headers.origin ? { origin: target.origin } : {};
    return openRequest(target, {
      // As it came: a path such as "//other" would lead to another server.
      path: request.url,
      method: request.method,
      headers: { ...headers, ...origin, host: target.host },
    });
  };
  return {
    answer(request, response) {
      const onward = forward(request);
      onward.on('error', () =>
        plain(
          response,
          502,
          `No development server answers at ${address}. Start it and load the page again.`,
        ),
      );
      onward.on('response', async (answer) => {
        if (!answer.headers['content-type']?.startsWith('text/html')) {
          response.writeHead(answer.statusCode ?? 502, answer.headers);
          return answer.pipe(response);
        }
        // The server's headers are dropped for HTML, since its length no longer fits once the
        // script is in.
        const parts: Buffer[] = [];
        for await (const part of answer) parts.push(part);
        response.writeHead(answer.statusCode ?? 502, { 'content-type': 'text/html; charset=utf-8' });
        response.end(withScript(Buffer.concat(parts).toString('utf8')));
      });
      request.pipe(onward);
    },
    upgrade(request, socket, head) {
      const onward = forward(request);
      onward.on('error', () => socket.destroy());
      // An ordinary response means that the server declined the upgrade.
      onward.on('response', () => socket.destroy());
      onward.on('upgrade', (answer, other, rest) => {
        // The handshake is written out by hand, as the socket has no response object. `rawHeaders`
        // alternates names and values, so "Upgrade", "websocket" becomes the line "Upgrade:
        // websocket".
        const lines = [`HTTP/1.1 101 ${answer.statusMessage}`];
        for (let i = 0; i < answer.rawHeaders.length; i += 2) {
          lines.push(`${answer.rawHeaders[i]}: ${answer.rawHeaders[i + 1]}`);
        }
        socket.write(`${lines.join('\r\n')}\r\n\r\n`);
        // Both sides may have read bytes beyond the handshake. They have to go out before the
        // pipes start, or the stream would be out of order.
        socket.write(rest);
        other.write(head);
        other.on('error', () => socket.destroy());
        socket.on('close', () => other.destroy());
        socket.pipe(other).pipe(socket);
      });
      onward.end();
    },
  };
}

function plain(response: ServerResponse, status: number, text: string) {
  // Once headers are sent the status cannot change; cutting the connection shows the browser that
  // the answer is incomplete.
  if (response.headersSent) return response.destroy();
  response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' });
  response.end(text);
}
